// The project of the present connection, for those who ask its blocks and not only their tags.
#pragma once

#include "engine/project.h"
#include "frames/kernel/data_source.h"

// Null without one. Its blocks are asked under TProjectDataLock.
inline TProject* LiveProject() {
    return DataSource() ? DataSource()->Project() : nullptr;
}

// For a thread that may outlive the connection.
inline std::shared_ptr<TProject> SharedLiveProject() {
    return LiveProject() ? LiveProject()->weak_from_this().lock() : nullptr;
}

// By the plant's clock, which also knows its shifts; the workstation may stand in another time zone.
inline TDateTime PlantNow() {
    return IsConnected() ? DataSource()->PlantTime() : Now();
}
