// Resolves names in the context of a block: a property form or a program says "Level" or "Mill.M1.State"
// and finds that block's own fields first, then the containers that it can see, then the rest of
// the plant. Also finds names that would hide each other there.
#pragma once

#include "engine/device.h"

// A bare field name among the containers that fb's whole controller knows. The text is the container's, also when the
// address leads on to the field behind it.
TFBAddr FindFieldInVectors(const TFB& fb, QStringView name, QString* text = nullptr);

// The address that a typed text has for fb; 0 when there is none. "resolved" takes the full form of what was tried
// last.
TFBAddr ResolveFieldRefText(const TFB& fb, const QString& text, QString* resolved = nullptr);
TFBAddr ResolveFBRefText(const TFB& fb, const QString& text);

// One line for each field whose name an earlier block of the list (or an earlier field) has already.
QString ListDuplicateFieldNames(const std::vector<const TFB*>& blocks);
// The names that fb's fields hide from its own context.
QString FindFieldNameClashes(const TFB& fb);
