#include "runner/services.h"

bool SelectShiftEmployee(const TShift&, QString&) {
    return false;
}
