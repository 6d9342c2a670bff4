// A quantity that a drive measures about itself, with the number of its measurements. Both are members of the live
// block and no fields, so they are shown and reset only where the plant runs.
#pragma once

#include "forms/core/rows.h"

// A group with the value and "Сброс".
TRows& AddUluParamShowFrame(TRows& rows, TPlantAccess& access, const QString& title, float& value, qint32& count);
// A line for the tuning that the value measures: its entry, the value, "Задать " to take it over, and "Сброс".
TRows& AddUluParamTuneFrame(TRows& rows, TPlantAccess& access, TFBDraft& draft, int field, float& value, qint32& count);
