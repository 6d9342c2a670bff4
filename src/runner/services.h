// Services of the workstation that need the system database. Without one they answer as for a missing service.
#pragma once

#include <QString>

struct TShift;

// Who works in this shift; False when nobody could be chosen.
bool SelectShiftEmployee(const TShift& shift, QString& name);
