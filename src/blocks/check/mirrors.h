// A mirror is a container whose fields stand for those that its references name. The picker and the check both look
// through it, at the field behind.
#pragma once

#include "engine/data_container.h"
#include "engine/registry.h"

inline bool IsMirror(const TFB& fb) {
    return fb.Kind == fkVector && FBInTypeGroup(fb, grLinkedContainers);
}

// The reference that stands behind a field of a mirror; 0 for any other field.
inline int RefBehind(const TFB& fb, int field) {
    if (field == 0 || field > fb.OwnFieldCount || !IsMirror(fb)) return 0;
    const auto* data = dynamic_cast<const TFBData*>(&fb);
    return !data ? field : field > data->FirstDataField() ? data->MapDataField(field) : 0;
}
