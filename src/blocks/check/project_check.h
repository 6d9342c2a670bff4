// Looks through a project, or one block, for the mistakes of which the running engine says nothing: clashing names,
// wrong references, channels with two owners, blocks on a level that they are not made for, values out of range. The
// findings are lines for an engineer, each kind apart from the next by an empty line. Whatever this node is, they hold
// for the server that runs the plant. All take the project's lock.
#pragma once

#include "engine/project.h"

struct TFinding {
    const TFB* FB;  // nil: it concerns the project as a whole
    QString Text;
};
std::vector<TFinding> FindMistakes(TProject& project);

// True when nothing was found; the one line then says so.
bool CheckProject(TProject& project, QStringList& messages);
bool CheckFB(TFB& fb, QStringList& messages);  // a working copy too
