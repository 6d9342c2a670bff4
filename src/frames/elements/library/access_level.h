// The operator's access level as a property, and as a value that elements follow.
#pragma once

#include "engine/field_types.h"
#include "frames/kernel/types.h"

FRAME_ENUM_NAMES(TSecureMode, smOper, smTuning, smAdmin, smSimulate, smEditor)

inline const QString AccessLevelPath = u"SYSTEM.SecureMode"_s;
