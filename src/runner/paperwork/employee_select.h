// The question at the beginning of each shift: who works it. The answer is recorded in the system database, where the
// shift's reports find it.
#pragma once

#include <functional>

#include "base/shift_list.h"

class QWidget;

TShiftList LiveShifts();  // a copy of the project's; none without a link

// The shift that holds a moment, with its dates; between shifts the whole day stands for it.
TDateRange ShiftAround(const TShiftList& shifts, TDateTime moment);

// False when nobody was chosen. A choice that could not be recorded is told, and stands. The question may have stood
// all night: whoever answers it works the shift of that moment, so the shift is asked for then.
bool SelectShiftEmployee(QString& name, const std::function<TDateRange()>& presentShift, QWidget* parent = nullptr);
