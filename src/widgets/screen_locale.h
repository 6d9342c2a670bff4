// How numbers and dates are written in every window of a program: on frames, in lists and in forms. The designer leaves
// the plain locale, with "."; runner sets the country's at its start.
#pragma once

#include "base/pattern.h"

extern TLocale ScreenLocale;
