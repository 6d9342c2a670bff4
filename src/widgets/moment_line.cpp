#include "widgets/moment_line.h"

#include <algorithm>

#include <QApplication>
#include <QHash>
#include <QKeyEvent>
#include <QMenu>
#include <QRegularExpression>

#include "base/text.h"

namespace {

// A place that a mask leaves open shows "_".
QStringList NumbersIn(const QString& text) {
    static const QRegularExpression sign(u"[^0-9_]"_s);
    return text.split(sign);
}

constexpr QChar timeBegins = u'\t';  // a mark among the keys

}  // namespace

void TMomentLine::SetPattern(const QString& pattern) {
    static const QRegularExpression form(u"d+|m+|y+|h+|n+|s+"_s);
    static const QHash<QChar, int> most{{u'd', 31}, {u'm', 12}, {u'y', 9999}, {u'h', 23}, {u'n', 59}, {u's', 59}};
    const QString letters = QString(pattern).replace(u"h:mm"_s, u"h:nn"_s);
    numbers.clear();
    for (const QRegularExpressionMatch& match : form.globalMatch(letters)) {
        const qsizetype at = match.capturedStart();
        numbers.push_back({at > 0 ? letters[at - 1] : QChar(), int(match.capturedLength()), most[letters[at]]});
    }
    clock = int(std::ranges::find(numbers, most[u'h'], &TNumber::Most) - numbers.begin());
}

void TMomentLine::keyPressEvent(QKeyEvent* e) {
    if (e->matches(QKeySequence::Paste)) return Paste(QClipboard::Clipboard);
    const bool goesOn = look == Look(), isBackspace = e->key() == Qt::Key_Backspace;
    if (isBackspace || e->matches(QKeySequence::Delete)) {
        if (goesOn && isBackspace) typed.chop(1);
        // A deleted number comes back when what is typed next belongs elsewhere.
        if (goesOn || (BeginTyping() && selectedText() == before[first])) return TypeOver(typed);
    }
    const bool isTyped = !(e->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)) &&
                         e->text().size() == 1 && e->text().front().isPrint();
    if (!isTyped || !(goesOn || BeginTyping())) return QLineEdit::keyPressEvent(e);
    TypeOver(typed + e->text());
}

void TMomentLine::Paste(QClipboard::Mode from) {
    const QString text = QApplication::clipboard()->text(from).trimmed();
    if (!text.isEmpty()) BeginTyping() ? TypeOver(text) : insert(text);
}

// Qt would put the text among the old numbers.
void TMomentLine::contextMenuEvent(QContextMenuEvent* e) {
    QMenu* menu = createStandardContextMenu();
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (QAction* action : menu->actions()) {
        if (!action->text().startsWith(tr("&Paste"))) continue;
        action->disconnect(this);
        connect(action, &QAction::triggered, this, [this] { Paste(QClipboard::Clipboard); });
    }
    menu->popup(e->globalPos());
}

// False when the text has no such numbers: it is then edited like any other.
bool TMomentLine::BeginTyping() {
    if (typed.isEmpty() && look == Look()) return true;  // where a number was deleted
    const QString text = displayText();
    before = NumbersIn(text);
    if (numbers.empty() || before.size() > std::ssize(numbers)) return false;
    if (clock == 0 && selectedText() == text) before.clear();  // 8:00 is then not 08:00:07
    before.resize(std::ssize(numbers));
    const QStringList passed = NumbersIn(text.left(hasSelectedText() ? selectionStart() : cursorPosition()));
    first = int(passed.size()) - 1;
    typed = passed.last();
    if (typed.size() == numbers[size_t(first)].Width) {  // behind a full one begins the next
        typed.clear();
        first = (first + 1) % int(numbers.size());
    }
    typed.remove(u'_');
    return true;
}

std::optional<TMomentLine::TLaid> TMomentLine::Lay(const QString& keys, int from) const {
    if (from == std::ssize(numbers)) return {};
    const bool isDateWithTime = clock > 0 && clock < std::ssize(numbers);
    TLaid laid{.Numbers = before, .Next = from};
    QString now;
    for (const QChar key : keys) {
        const bool isDigit = key >= u'0' && key <= u'9';
        if (!isDigit && !key.isPunct() && !key.isSpace()) return {};
        // The hour comes next.
        if (isDateWithTime && key == timeBegins) laid.Next = now.isEmpty() ? clock : std::max(laid.Next, clock - 1);
        const TNumber* number = &numbers[size_t(laid.Next)];
        const bool isFull = now.size() == number->Width || (laid.Next >= clock && now.toInt() * 10 > number->Most);
        if (isDigit ? isFull : !now.isEmpty()) {
            if (++laid.Next == std::ssize(numbers)) return {};
            if (isDateWithTime && laid.Next >= clock && key == numbers[1].Sign) return {};  // 5.1 is no time
            ++number;
            now.clear();
        }
        if (!isDigit) continue;
        laid.Count += now.isEmpty();
        now += key;
        laid.IsSound &= now.toInt() <= number->Most;
        // "2" for a year is not yet 2002.
        laid.Numbers[laid.Next] = number->Width > 2 ? now : now.rightJustified(number->Width, u'0');
    }
    return laid;
}

void TMomentLine::TypeOver(const QString& keys) {
    // Only the colon tells 5.1 22:30 from 5.1 22.
    static const QRegularExpression beforeHour(u"(^| )(?=[0-9]{1,2}:)"_s);
    const QString entry = QString(keys).replace(beforeHour, timeBegins);
    std::optional<TLaid> laid = Lay(entry, first);
    if (!laid || laid->Count > 1) {
        const auto whole = Lay(entry, first < clock ? 0 : clock);
        if (whole && (whole->IsSound || !laid)) laid = whole;
        if (!laid) laid = Lay(entry, 0);  // 5.1 over the time
    }
    if (!laid) return QApplication::beep();
    typed = keys;
    QStringList& texts = laid->Numbers;
    if (keys.isEmpty()) texts[first].clear();
    if (clock == 0) std::ranges::replace(texts, QString(), u"00"_s);
    while (texts.size() > laid->Next + 1 && texts.last().isEmpty()) texts.removeLast();
    QString text = texts.first();
    for (qsizetype n = 1; n < texts.size(); ++n) text += numbers[size_t(n)].Sign + texts[n];
    setText(text);
    SelectNumber(laid->Next);
    if (!keys.isEmpty()) setCursorPosition(selectionEnd());
    look = Look();
    emit textEdited(text);
}

void TMomentLine::SelectNumber(int n) {
    const QStringList texts = NumbersIn(displayText());
    if (n < texts.size()) setSelection(int(texts.first(n).join(u'.').size()) + (n > 0), int(texts[n].size()));
}

void TMomentLine::mouseReleaseEvent(QMouseEvent* e) {
    if (e->button() == Qt::MiddleButton) return Paste(QClipboard::Selection);
    QLineEdit::mouseReleaseEvent(e);
    if (e->button() == Qt::LeftButton && !hasSelectedText()) SelectNumberAt(e->position().toPoint());
}

// Qt would take the sign or the number behind it, but it also counts the clicks: a third one selects all.
void TMomentLine::mouseDoubleClickEvent(QMouseEvent* e) {
    QLineEdit::mouseDoubleClickEvent(e);
    if (e->button() == Qt::LeftButton) SelectNumberAt(e->position().toPoint());
}

void TMomentLine::SelectNumberAt(QPoint point) {
    if (numbers.empty()) return;
    // Behind a number a mask moves the cursor on to the next one.
    const int place = cursorPositionAt(point);
    SelectNumber(int(NumbersIn(displayText().left(place)).size()) - 1);
}

void TMomentLine::focusInEvent(QFocusEvent* e) {
    QLineEdit::focusInEvent(e);
    const bool isByKey = e->reason() == Qt::TabFocusReason || e->reason() == Qt::BacktabFocusReason;
    if (isByKey && !numbers.empty()) SelectNumber(0);
}
