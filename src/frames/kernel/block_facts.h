// What elements ask about a block at a bind, beside its tags. Each answer is a copy: nothing points into the project.
#pragma once

#include <optional>

#include "frames/kernel/names.h"

struct TBlockFacts {
    QString Comment;
    quint16 Index;  // among the members of its aggregate
};
std::optional<TBlockFacts> BlockFacts(QStringView fbName);  // none when the project has no such block

// The full name of the block behind a reference, which the block must have; empty when it names none.
QString ReferredBlock(QStringView fbName, QStringView reference);

// Throws the element's own message, a pattern with a place for the name, when a block is named that the project lacks.
void RequireBlock(const TFbName& fb, QStringView message);

// Some blocks have other names for their bounds and bound flags. Gives the path of the name that this block has.
QString Either(const TFbName& fb, QStringView name, QStringView other);
