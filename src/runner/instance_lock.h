// Allows one workstation for each settings folder, so that several plants can be watched side by side.
#pragma once

#include "base/file_lock.h"

class TInstanceLock : TFileLock {
public:
    explicit TInstanceLock(const QString& settingsFolder);
    bool FirstInstance() const { return Taken(); }
};
