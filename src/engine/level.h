// On which level of the plant a block lives. Whether it stands still in this program, because its controller runs it,
// is asked in every cycle and so of the block itself: TFB::RunsElsewhere.
#pragma once

#include "engine/fb.h"

bool FBOnlyOnUpperLevel(const TFB* fb);  // no controller knows of it; nil is no block of a controller either
bool FBRefOnlyOnUpperLevel(const TDevice& dev, TFBAddr a);
// Whether the upper level serves the block. Its controller may do so too.
inline bool FBServedOnSU(const TFB& fb) {
    return fb.HasFlag(fbLink) || !fb.HasFlag(fbLowerOnly);
}
