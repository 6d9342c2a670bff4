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

}  // namespace

TOrvDateEdit::TOrvDateEdit(QWidget* parent) : TMomentLine(parent) {
    SetPattern(u"dd.mm.yyyy"_s);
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
    selectAll();  // the next date goes over it
    throw EConvertError(
        Format(u"%s не является правильной датой. Дату нужно задавать в формате %s", text(), u"dd.mm.yyyy"));
}

void TOrvDateEdit::keyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_Down) return DropDown();
    TMomentLine::keyPressEvent(e);
}

// ── A wrong date, and the calendar ──────────────────────────────────────────────────────────────────────────────────

void TOrvDateEdit::focusOutEvent(QFocusEvent* e) {
    TMomentLine::focusOutEvent(e);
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
