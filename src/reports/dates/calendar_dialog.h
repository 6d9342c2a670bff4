// Picks a date, and a time of day if asked, from a month's calendar.
#pragma once

#include <QDialog>

#include "base/datetime.h"

class QCalendarWidget;
class QComboBox;
class QLabel;
class QSpinBox;
class QTimeEdit;

class TCalendarFrm final : public QDialog {
public:
    TCalendarFrm(QWidget* parent, bool withTime, TDateTime value);  // 0: now
    TDateTime Value() const;

    QComboBox* const MonthBox;
    QSpinBox* const YearEdit;
    QTimeEdit* const TimeEdit;
    QCalendarWidget* const Calendar;
    QLabel* const TimeTxt;

private:
    void Arrange();
    void TakeMonthAndYear();
    void ShowChoice();

    const bool withTime;
};

TDateTime ChooseDate(bool withTime, TDateTime value, QWidget* parent = nullptr);  // the value given after Cancel
