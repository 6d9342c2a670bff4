// An output that no block names any more would stay on, with a machine behind it that nobody can stop. One that is only
// read counts as used, too: not every block that writes says so.
#pragma once

#include <QSet>

#include "engine/project.h"

// The values to which references of the project lead, and the blocks that they name as a whole.
QSet<const void*> UsedTargets(TProject& project);
