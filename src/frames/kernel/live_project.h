// The project of the present connection, for those who ask its blocks and not only their tags.
#pragma once

#include "frames/kernel/data_source.h"

// Null without one. Its blocks are asked under TProjectDataLock.
inline TProject* LiveProject() {
    return DataSource() ? DataSource()->Project() : nullptr;
}
