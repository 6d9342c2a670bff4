// Allows one workstation for each settings folder, so that several plants can be watched side by side.
#pragma once

#include <QFile>

class TInstanceLock {
public:
    explicit TInstanceLock(const QString& settingsFolder);

    bool FirstInstance() const { return first; }  // false only while another living process holds the lock

private:
    QFile file;
    bool first = true;
};
