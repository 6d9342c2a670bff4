// The question at the beginning of each shift: who works it. The answer is recorded in the system database, where the
// shift's reports find it.
#pragma once

#include <functional>
#include <future>

#include <QDeadlineTimer>

#include "base/shift_list.h"
#include "reports/report_query.h"
#include "runner/database/db_window.h"

class QWidget;

TShiftList LiveShifts();  // a copy of the project's; none without a link

// The shift that holds a moment, with its dates; between shifts the whole day stands for it.
TDateRange ShiftAround(const TShiftList& shifts, TDateTime moment);

// dbRefused when nobody was chosen, dbUnreachable when nobody could be asked. A choice that could not be recorded is
// told, and stands. The question may have stood all night: whoever answers it works the shift of that moment, so the
// shift is asked for then.
TDbOutcome SelectShiftEmployee(QString& name, const std::function<TDateRange()>& presentShift,
                               QWidget* parent = nullptr);

// Waits for a system database that was out of reach when a shift began. It is asked in the background, since it may
// hang and the operator works meanwhile.
class TDatabaseWatch {
public:
    void Await(bool on) { isAwaited = on; }
    bool IsBack();  // True once; asked each second

private:
    bool isAwaited = false;
    std::future<TReportRows> answer;
    QDeadlineTimer pause;
};
