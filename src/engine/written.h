// An output that no block writes any more would stay on, with a machine behind it that nobody can stop.
#pragma once

#include <span>

#include "engine/project.h"

// A bit for each of these values that a block of the project writes by a reference.
quint32 WrittenBits(TProject& project, std::span<const TBool> values);
