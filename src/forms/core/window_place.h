// A window that opens where it was last closed, for each size of the screen apart.
#pragma once

#include "base/settings.h"

class QWidget;

void SavePlacement(const QWidget& window, TSettings to);
bool RestorePlacement(QWidget& window, const TSettings& from);  // false: nothing is stored
