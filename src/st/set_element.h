// A controller timer is started by programs like the element of a set: what they store into its result says whether it
// is wanted, and the result becomes true only with the timer's own consent. So the value is a pair of bytes, field 1
// and 2.
#pragma once

#include "engine/fb.h"

// The timer whose result this field is, itself or as the field that it stands for; nil for any other field.
TFB* SetElementOf(TFB* fb, int field);
