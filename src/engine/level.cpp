#include "engine/level.h"

#include "engine/project.h"

bool FBOnlyOnUpperLevel(const TFB* fb) {
    if (!fb || !fb->Device()) return true;
    const TDevice& dev = *fb->Device();
    const bool devOnly = dev.HasFlag(fbUpperOnly) && !dev.HasFlag(fbLowerOnly);
    if (fb == &dev) return devOnly;
    if (fb->HasFlag(fbUpperOnly)) return true;
    const TAgr* agr = fb->Aggregate();
    return (agr && agr->HasFlag(fbUpperOnly)) || devOnly;
}

bool FBRefOnlyOnUpperLevel(const TDevice& dev, TFBAddr a) {
    return FBOnlyOnUpperLevel(dev.FBByAddr(a));
}
