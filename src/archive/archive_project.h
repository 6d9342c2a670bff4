// The project as it was when an hour of the archive began.
#pragma once

#include "engine/project_loader.h"

// Null when there is no init section, or one that this program cannot read, which then stands in the log.
std::shared_ptr<TProject> LoadProjectFromArchive(QByteArrayView initSection);
