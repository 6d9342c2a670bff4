#include "reports/dates/date_time_edit.h"

#include <algorithm>
#include <cmath>

#include <QKeyEvent>
#include <QRegularExpression>
#include <QTimer>

#include "base/ask.h"
#include "base/errors.h"
#include "base/format.h"
#include "reports/dates/calendar_dialog.h"
#include "widgets/icon.h"
#include "widgets/screen_locale.h"

namespace {

// The numbers of the text belong to the parts of the pattern, in their order.
std::optional<TDateTime> ReadByPattern(const QString& text, const QString& pattern) {
    static const QRegularExpression parts(u"d+|m+|y+|h+|n+|s+"_s), numbers(u"[0-9]+"_s);
    constexpr int lastTwoDigitYear = 70;  // of this century
    TCivilTime t;
    QRegularExpressionMatchIterator typed = numbers.globalMatch(text);
    char16_t before = 0;
    for (const QRegularExpressionMatch& part : parts.globalMatch(pattern)) {
        if (!typed.hasNext()) return {};
        const int number = typed.next().captured().toInt();
        const char16_t letter = part.captured().front().unicode();
        switch (letter == u'm' && before == u'h' ? u'n' : letter) {
            case u'd': t.Day = number; break;
            case u'm': t.Month = number; break;
            case u'y': t.Year = number + (number <= lastTwoDigitYear ? 2000 : number < 100 ? 1900 : 0); break;
            case u'h': t.Hour = number; break;
            case u'n': t.Minute = number; break;
            default: t.Second = number;
        }
        before = letter;
    }
    const bool isSound = IsCivilDate(t.Year, t.Month, t.Day) && QTime::isValid(t.Hour, t.Minute, t.Second);
    return isSound && !typed.hasNext() ? std::optional(JoinDateTime(t)) : std::nullopt;
}

// The text with a place for a digit instead of each digit.
QString MaskLike(const QString& text) {
    QString mask;
    for (const QChar c : text) mask += c.isDigit() ? u"9"_s : u'\\' + QString(c);
    return mask + u";_"_s;
}

}  // namespace

TQvDBDTEdit::TQvDBDTEdit(QWidget* parent) : TMomentLine(parent) {
    connect(addAction(NamedIcon("ellipsis"), TrailingPosition), &QAction::triggered, this,
            [this] { Guarded([this] { ButtonClick(); }); });
}

// Each part has two digits at least, so that the mask fits every value.
QString TQvDBDTEdit::Pattern() const {
    static const QRegularExpression single(u"(?<![a-z])([dmhns])(?![a-z])"_s);
    const QString date = ScreenLocale.DateFormat, time = u"hh:nn:ss"_s;
    const QString patterns[] = {date, time, date + u' ' + time, editFormat};
    return patterns[kind].toLower().replace(single, u"\\1\\1"_s);
}

void TQvDBDTEdit::SetKind(TDateTimeKind to) {
    kind = to;
    SetPattern(Pattern());
    setInputMask(Pattern().isEmpty() ? QString() : MaskLike(FormatDateTime(Pattern(), Now(), ScreenLocale)));
    SetValue(value);
}

void TQvDBDTEdit::SetEditFormat(const QString& format) {
    editFormat = format;
    SetKind(dtkCustomEh);
}

void TQvDBDTEdit::SetValue(TDateTime to) {
    value = to;
    setText(value == 0 ? QString() : FormatDateTime(Pattern().isEmpty() ? u"c"_s : Pattern(), value, ScreenLocale));
    setCursorPosition(0);
    shown = text();
}

void TQvDBDTEdit::UpdateData() {
    const QString typed = text();
    if (typed == shown) return;
    if (std::ranges::none_of(typed, [](QChar c) { return c.isLetterOrNumber(); })) return SetValue(0);
    if (const auto read = Pattern().isEmpty() ? ParseDateTime(typed, ScreenLocale) : ReadByPattern(typed, Pattern()))
        return SetValue(*read);
    const bool wasEmpty = value == 0;
    SetValue(wasEmpty ? std::floor(Now()) : value);
    throw EConvertError(wasEmpty ? u"Неправильно введена дата и время"_s
                                 : Format(u"'%s' не является датой и временем", typed));
}

void TQvDBDTEdit::ButtonClick() {
    UpdateData();
    const TDateTime chosen = ChooseDate(kind != dtkDateEh, value == 0 ? Now() : value, this);
    if (!isReadOnly()) SetValue(chosen);
    if (hasFocus()) selectAll();
    if (OnButtonClick) OnButtonClick();
}

void TQvDBDTEdit::keyPressEvent(QKeyEvent* e) {
    const bool isEnter = e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter;
    if (isEnter && !Guarded([this] { UpdateData(); })) return;
    TMomentLine::keyPressEvent(e);
}

void TQvDBDTEdit::focusOutEvent(QFocusEvent* e) {
    TMomentLine::focusOutEvent(e);
    if (e->reason() == Qt::ActiveWindowFocusReason || e->reason() == Qt::PopupFocusReason) return;
    try {
        UpdateData();
    } catch (const EError& error) {
        // No box may open while the keyboard is on its way to another control.
        QTimer::singleShot(0, this, [text = error.Message] { Ask(akError, text); });
    }
}
