#include "widgets/time_span_edit.h"

#include <cmath>

#include <QApplication>
#include <QGridLayout>
#include <QLineEdit>

#include "base/pattern.h"
#include "widgets/date_edit.h"

namespace {

QString ClockText(TDateTime moment) {
    return FormatDateTime(u"hh:nn:ss", moment);
}

}  // namespace

TTimeSpanEdit::TTimeSpanEdit(QWidget* fromCaption, QWidget* toCaption, QWidget* parent)
    : QWidget(parent), grid(new QGridLayout(this)) {
    grid->setContentsMargins({});
    for (const TSpanEnd end : {seFrom, seTo}) {
        TRow& row = rows[end];
        row.Date = new TOrvDateEdit(this);
        row.Date->setObjectName(end == seFrom ? u"DateFrom"_s : u"DateTo"_s);
        row.Time = new TMomentLine(this);
        row.Time->SetPattern(u"hh:nn:ss"_s);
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
