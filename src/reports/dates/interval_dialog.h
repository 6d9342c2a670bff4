// Asks for the start and the end of a period, when a template wants one of its own.
#pragma once

#include <QDialog>

#include "base/datetime.h"

class TQvDBDTEdit;

class TFrm_ChoiceInterval final : public QDialog {
public:
    TFrm_ChoiceInterval(QWidget* parent, bool withTime, TDateTime start, TDateTime end);

    void accept() override;  // stays open unless the end is later than the start
    void done(int result) override;

    TQvDBDTEdit *const StartDate, *const EndDate;

private:
    void Place();
    void CheckInterval();

    const bool withTime;
};

bool ChooseInterval(bool withTime, TDateTime& start, TDateTime& end);
