// An output that no block writes any more would stay on, with a machine behind it that nobody can stop.
#pragma once

#include <QSet>

#include "engine/project.h"

// The values that blocks of the project write by their references, and the blocks that they name as a whole, in which
// they may write anything.
QSet<const void*> WrittenTargets(TProject& project);
