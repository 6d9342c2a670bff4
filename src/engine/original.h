// For a check that may be run on a form's working copy. The copy has its declared references bound meanwhile, but what
// other blocks give to a block, or what its InitRefs gathers, is known only to the block itself.
#pragma once

#include "engine/project.h"

template <class T>
const T& OriginalOf(const T& fb) {
    const auto* original =
        fb.IsWorkingCopy() ? dynamic_cast<const T*>(fb.Project()->FBByGlobalId(fb.GlobalId())) : nullptr;
    return original ? *original : fb;
}
