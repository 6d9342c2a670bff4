#include "widgets/date_edit.h"

#include <QAction>
#include <QApplication>
#include <QCalendarWidget>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QTimer>

#include "base/ask.h"
#include "base/errors.h"
#include "base/format.h"
#include "base/text.h"
#include "widgets/icon.h"
#include "widgets/placement.h"

namespace {

constexpr int partWidths[] = {2, 2, 4};

// Also what was pasted: "25.11.2026", "5.3.26", "25112026".
QDate ReadDate(const QString& text) {
    static const QRegularExpression form(
        u"\\A\\s*(?:(\\d{1,2})[.,/-](\\d{1,2})[.,/-](\\d{4}|\\d\\d)|(\\d\\d)(\\d\\d)(\\d{4}))\\s*\\z"_s);
    constexpr int lastTwoDigitYear = 70;  // of this century
    const QRegularExpressionMatch match = form.match(text);
    const int at = match.capturedLength(1) > 0 ? 1 : 4;
    const int year = match.captured(at + 2).toInt();
    return {year + (year <= lastTwoDigitYear ? 2000
                    : year < 100             ? 1900
                                             : 0),
            match.captured(at + 1).toInt(), match.captured(at).toInt()};
}

// Gives the keys to the parts, from one of them on, and tells where the last one went; nothing when they are too many.
std::optional<int> Distribute(const QString& keys, int part, std::array<QString, 3>& parts) {
    QString now;
    for (const QChar key : keys) {
        if (!key.isDigit() && now.isEmpty()) continue;
        if (!key.isDigit() || now.size() == partWidths[part]) {
            if (++part == std::ssize(partWidths)) return {};
            now.clear();
        }
        if (key.isDigit()) parts[part] = now += key;
    }
    return part;
}

}  // namespace

TOrvDateEdit::TOrvDateEdit(QWidget* parent) : QLineEdit(parent) {
    connect(addAction(NamedIcon("calendar"), TrailingPosition), &QAction::triggered, this, &TOrvDateEdit::DropDown);
    connect(this, &QLineEdit::editingFinished, this, &TOrvDateEdit::TakeText);
    SetDate(QDate::currentDate());
}

void TOrvDateEdit::SetDate(QDate to) {
    date = to;
    setText(date.toString(u"dd.MM.yyyy"));
    told.clear();
}

void TOrvDateEdit::Take(QDate to) {
    const bool isNew = to != date;
    SetDate(to);
    if (isNew && OnEdit) OnEdit();
}

bool TOrvDateEdit::TakeText() {
    const QDate read = ReadDate(text());
    if (read.isValid()) Take(read);
    return read.isValid();
}

// A dialog may be answered by a key while the keyboard is still here.
void TOrvDateEdit::Check() {
    if (TakeText()) return;
    told = text();
    throw EConvertError(
        Format(u"%s не является правильной датой. Дату нужно задавать в формате %s", text(), u"dd.mm.yyyy"));
}

// ── Typing ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TOrvDateEdit::keyPressEvent(QKeyEvent* e) {
    const bool isTyped = !(e->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)) &&
                         e->text().size() == 1 && e->text().front().isPrint();
    if (e->key() == Qt::Key_Down) return DropDown();
    if (e->key() == Qt::Key_Backspace && GoesOnTyping() && typed.size() > 1) return TypeOver(typed.chopped(1));
    if (!isTyped || !(GoesOnTyping() || BeginTyping())) return QLineEdit::keyPressEvent(e);
    if (e->text().front().isDigit() || QStringView(u".,/- ").contains(e->text())) TypeOver(typed + e->text());
}

// False when the text has lost its parts: it is then edited like any other.
bool TOrvDateEdit::BeginTyping() {
    typed.clear();
    first = 0;
    before = {};
    if (selectedText() == text()) return !text().isEmpty();
    const QStringList parts = text().split(u'.');
    if (parts.size() != std::ssize(before)) return false;
    std::ranges::copy(parts, before.begin());
    const QStringList passed = text().left(hasSelectedText() ? selectionStart() : cursorPosition()).split(u'.');
    first = int(passed.size()) - 1;
    typed = passed.last();
    if (typed.size() < partWidths[first]) return true;
    typed.clear();  // behind a full part begins the next
    first = (first + 1) % int(before.size());
    return true;
}

// Too much for the parts from the clicked one on is a whole date, or a key too many.
void TOrvDateEdit::TypeOver(const QString& keys) {
    TParts parts = before;
    std::optional<int> last = Distribute(keys, first, parts);
    if (!last && first > 0) last = Distribute(keys, first = 0, parts = before);
    if (!last) return QApplication::beep();
    typed = keys;
    QStringList line(parts.begin(), parts.end());
    while (line.size() > *last + 1 && line.last().isEmpty()) line.removeLast();
    setText(line.join(u'.'));
    const bool isFull = parts[*last].size() == partWidths[*last];
    setCursorPosition(int(line.mid(0, *last + 1).join(u'.').size()));
    if (isFull && *last + 1 < line.size()) SelectPart(*last + 1);
    look = Look();
}

void TOrvDateEdit::SelectPart(int part) {
    const QStringList parts = text().split(u'.');
    if (part >= parts.size()) return;
    setSelection(int(parts.mid(0, part).join(u'.').size()) + (part > 0), int(parts[part].size()));
}

void TOrvDateEdit::mouseReleaseEvent(QMouseEvent* e) {
    QLineEdit::mouseReleaseEvent(e);
    if (e->button() == Qt::LeftButton && !hasSelectedText()) SelectPart(int(text().left(cursorPosition()).count(u'.')));
}

void TOrvDateEdit::focusInEvent(QFocusEvent* e) {
    QLineEdit::focusInEvent(e);
    if (e->reason() == Qt::TabFocusReason || e->reason() == Qt::BacktabFocusReason) SelectPart(0);
}

// ── A wrong date, and the calendar ──────────────────────────────────────────────────────────────────────────────────

void TOrvDateEdit::focusOutEvent(QFocusEvent* e) {
    QLineEdit::focusOutEvent(e);
    if (e->reason() != Qt::ActiveWindowFocusReason && e->reason() != Qt::PopupFocusReason) TellLater();
}

// A box would take the mouse from the button that it is on: that may cancel the dialog, or judge the date by itself.
void TOrvDateEdit::TellLater() {
    QTimer::singleShot(QApplication::mouseButtons() ? 50 : 0, this, [this] {
        if (QApplication::mouseButtons()) return TellLater();
        if (isVisible() && isEnabled() && text() != told) Guarded([this] { Check(); });
    });
}

void TOrvDateEdit::DropDown() {
    auto* calendar = new QCalendarWidget(this);
    calendar->setWindowFlags(Qt::Popup);
    calendar->setAttribute(Qt::WA_DeleteOnClose);
    calendar->setLocale(QLocale::Russian);
    calendar->setFirstDayOfWeek(Qt::Monday);
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    calendar->setSelectedDate(ReadDate(text()).isValid() ? ReadDate(text()) : date);
    const auto pick = [this, calendar](QDate day) {
        calendar->close();
        Take(day);
    };
    connect(calendar, &QCalendarWidget::clicked, this, pick);
    connect(calendar, &QCalendarWidget::activated, this, pick);
    calendar->resize(calendar->sizeHint());
    calendar->move(mapToGlobal(rect().bottomLeft()));
    MoveOntoScreen(*calendar);
    calendar->show();
    calendar->setFocus();
}
