// From when until when: two rows with a date and a time of day each. The dialog around it gives the captions, and
// decides which spans it refuses.
#pragma once

#include <functional>

#include <QWidget>

#include "base/datetime.h"

class QGridLayout;
class TMomentLine;
class TOrvDateEdit;

enum TSpanEnd : quint8 { seFrom, seTo };

class TTimeSpanEdit : public QWidget {
public:
    // The captions, labels or radio buttons, stand before the rows.
    TTimeSpanEdit(QWidget* fromCaption, QWidget* toCaption, QWidget* parent = nullptr);
    void AddButton(TSpanEnd end, QWidget* button);  // behind a row; enabled with it

    // A moment that was set comes back to the millisecond until somebody edits its row.
    TDateTime Moment(TSpanEnd end) const { return rows[end].Moment; }
    void HideTimes();  // for whole days
    void SetMoment(TSpanEnd end, TDateTime moment);
    TDateRange Span();  // throws while a date that was typed is none
    void SetSpan(TDateRange span) { SetMoment(seFrom, span.From), SetMoment(seTo, span.To); }
    void SetEndEnabled(TSpanEnd end, bool enabled);

    std::function<void(TSpanEnd)> OnEdit;  // not for SetMoment

private:
    void Edited(TSpanEnd end);

    struct TRow {
        TOrvDateEdit* Date = nullptr;
        TMomentLine* Time = nullptr;
        QWidget* Button = nullptr;
        TDateTime Moment = 0;
    } rows[2];
    QGridLayout* const grid;
};
