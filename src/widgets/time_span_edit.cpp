#include "widgets/time_span_edit.h"

#include <cmath>

#include <QApplication>
#include <QClipboard>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLineEdit>

#include "base/pattern.h"
#include "widgets/date_edit.h"

namespace {

QString ClockText(TDateTime moment) {
    return FormatDateTime(u"hh:nn:ss", moment);
}

// Its mask alone would judge each digit together with the old one behind it: 20:30 typed over 08:00 became 08:30, and
// 6:30 became 20:30 where 20:00 had been.
class TClockLine final : public QLineEdit {
public:
    using QLineEdit::QLineEdit;

protected:
    void keyPressEvent(QKeyEvent* e) override {
        if (e->key() == Qt::Key_Shift) return QLineEdit::keyPressEvent(e);  // some need it for the colon
        if (clicked > 0 && e->matches(QKeySequence::Paste) && QApplication::clipboard()->text().contains(u':'))
            setCursorPosition(0);  // a whole time, as below
        const QChar key = e->text().size() == 1 ? e->text().front() : QChar();
        if (IsWholeTime(key)) return TypeFromHours(std::exchange(typed, {}) + key);
        if (key.isDigit())
            typed += key;
        else
            clicked = 0;
        const bool isBehindColon = std::exchange(wasColon, key.isPunct());
        if (const QChar tens = std::exchange(lone, QChar()); key.isDigit() && !tens.isNull()) {
            setCursorPosition(lonePlace);
            return insert(QString(tens) + key);
        }
        const int place = hasSelectedText() ? selectionStart() : cursorPosition();
        const bool isAfterTens = std::exchange(afterTens, -1) == place && !hasSelectedText();
        if (key.isPunct() && isAfterTens) {  // the digit before it was no ten
            const QChar unit = displayText()[place - 1];
            setCursorPosition(place - 1);
            return insert(u'0' + QString(unit));
        }
        constexpr int pair = 3;  // with its colon
        if (!key.isDigit() || place % pair != 0) return QLineEdit::keyPressEvent(e);
        const bool isHour = place == 0;
        if (key > (isHour ? u'2' : u'5')) return insert(u'0' + QString(key));
        if (isBehindColon) {  // 5:2 is whole, unless another digit follows
            lone = key, lonePlace = place;
            return insert(u'0' + QString(key));
        }
        if (isHour && key == u'2' && displayText()[1] > u'3') {
            insert(u"20"_s);
            setCursorPosition(1);
        } else {
            QLineEdit::keyPressEvent(e);
        }
        afterTens = place + 1;
    }

    // As in the date beside it: what is typed then goes over the part that was clicked.
    void mouseReleaseEvent(QMouseEvent* e) override {
        QLineEdit::mouseReleaseEvent(e);
        constexpr int pair = 3, lastPair = 6;
        if (e->button() != Qt::LeftButton || hasSelectedText()) return;
        clicked = std::min(cursorPosition() / pair * pair, lastPair);
        before = displayText();
        typed.clear();
        setSelection(clicked, 2);
    }

private:
    // 22:30 typed over the minutes or behind the text means what it says, and so do more digits than find room there.
    bool IsWholeTime(QChar key) const {
        const bool isFull = typed.size() >= 6 - clicked / 3 * 2;
        return clicked > 0 && (key.isPunct() ? !typed.isEmpty() : key.isDigit() && isFull);
    }
    void TypeFromHours(const QString& keys) {
        clicked = 0;
        setText(before);
        setCursorPosition(0);
        for (const QChar key : keys) {
            QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, key);
            keyPressEvent(&press);
        }
    }

    int clicked = 0;        // the pair of digits that was clicked last, until something else than digits is typed
    QString before, typed;  // the text then, and the digits since
    int afterTens = -1;     // where the cursor stands after the first digit of a pair
    bool wasColon = false;  // the last key
    QChar lone;             // the digit that was typed right behind a colon, and where it stands
    int lonePlace = 0;
};

}  // namespace

TTimeSpanEdit::TTimeSpanEdit(QWidget* fromCaption, QWidget* toCaption, QWidget* parent)
    : QWidget(parent), grid(new QGridLayout(this)) {
    grid->setContentsMargins({});
    for (const TSpanEnd end : {seFrom, seTo}) {
        TRow& row = rows[end];
        row.Date = new TOrvDateEdit(this);
        row.Date->setObjectName(end == seFrom ? u"DateFrom"_s : u"DateTo"_s);
        row.Time = new TClockLine(this);
        row.Time->setObjectName(end == seFrom ? u"TimeFrom"_s : u"TimeTo"_s);
        row.Time->setInputMask(u"99:99:99;0"_s);  // what is left blank reads as zeros
        grid->addWidget(end == seFrom ? fromCaption : toCaption, end, 0);
        grid->addWidget(row.Date, end, 1);
        grid->addWidget(row.Time, end, 2);
        SetMoment(end, std::floor(Now()));
        row.Date->OnEdit = [this, end] { Edited(end); };
        connect(row.Time, &QLineEdit::textEdited, this, [this, end] { Edited(end); });
    }
    grid->setColumnStretch(1, 1);
}

void TTimeSpanEdit::AddButton(TSpanEnd end, QWidget* button) {
    grid->addWidget(rows[end].Button = button, end, 3);
}

void TTimeSpanEdit::HideTimes() {
    for (const TRow& row : rows) row.Time->hide();
}

TDateRange TTimeSpanEdit::Span() {
    for (const TRow& row : rows)
        if (row.Date->isEnabled()) row.Date->Check();
    return {Moment(seFrom), Moment(seTo)};
}

void TTimeSpanEdit::SetMoment(TSpanEnd end, TDateTime moment) {
    TRow& row = rows[end];
    const TCivilTime day = SplitDateTime(row.Moment = moment);
    row.Date->SetDate({day.Year, day.Month, day.Day});
    row.Time->setText(ClockText(moment));
    row.Time->setCursorPosition(0);
}

void TTimeSpanEdit::SetEndEnabled(TSpanEnd end, bool enabled) {
    for (QWidget* part : std::initializer_list<QWidget*>{rows[end].Date, rows[end].Time, rows[end].Button})
        if (part) part->setEnabled(enabled);
}

void TTimeSpanEdit::Edited(TSpanEnd end) {
    TRow& row = rows[end];
    const QTime time = QTime::fromString(row.Time->displayText(), u"HH:mm:ss"_s);
    if (!time.isValid()) {
        QApplication::beep();
        const int place = row.Time->cursorPosition();
        row.Time->setText(ClockText(row.Moment));
        row.Time->setCursorPosition(std::max(place - 1, 0) / 3 * 3);  // before its pair of digits
        return;
    }
    const QDate date = row.Date->Date();
    row.Moment = JoinDateTime({date.year(), date.month(), date.day(), time.hour(), time.minute(), time.second()});
    if (OnEdit) OnEdit(end);
}
