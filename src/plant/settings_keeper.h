// Keeps what outlives a restart of the server. What people enter is on the disk a second later, and so is a state that
// changes now and then. What runs all the time, like a meter, waits for its minute.
#pragma once

#include <QHash>

#include "engine/project.h"
#include "plant/file_writer.h"

class TSettingsKeeper {
public:
    explicit TSettingsKeeper(TProject& project) : project(project) {}  // as it has just been started

    void Changed(int tag, TMoment now);  // the value of a kept field
    void Ordered();                      // by people: whatever comes of it is urgent, however often it has changed
    bool IsDue() const;
    void Keep(TFileWriter& files);
    // The project's file is about to become this image. The entries in it are no part of its text.
    void BeforeSave(const QByteArray& image, TFileWriter& files);

private:
    struct TChange {
        TMoment Last;
        bool Kept = false;  // the settings have been written since
        int Times = 0;      // in this minute
    };
    static bool HasSettled(const TChange& change, TMoment now);

    TProject& project;
    QHash<int, TChange> changed;  // by tag
    TMoment minute = Moment();
    quint32 orders = 0;
};
