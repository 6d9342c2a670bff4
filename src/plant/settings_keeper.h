// Keeps what outlives a restart of the server. What people enter is on the disk a second later, and so is a state that
// changes now and then. What runs all the time, like a meter, waits for its minute.
#pragma once

#include "engine/project.h"
#include "plant/file_writer.h"

class TSettingsKeeper {
public:
    explicit TSettingsKeeper(TProject& project) : project(project) {}  // as it has just been started

    // ── The value of a kept field has changed, or somebody enters it. Fields are told apart by their tags.
    void Changed(int tag, TMoment now);
    void Entered(int tag);

    bool IsDue() const;
    void Keep(TFileWriter& files);
    // The project's file is about to become this image. The entries in it are no part of its text.
    void BeforeSave(const QByteArray& image, TFileWriter& files);

private:
    struct TChange {
        TMoment Last;
        int Times = 0;  // in this minute; a value that moves on and on counts once
        bool Often = false, Open = false;
    };
    TChange& ChangeOf(int tag);

    TProject& project;
    std::vector<TChange> changes;     // by tag
    std::vector<int> open;            // the tags whose last values are not yet in the file
    TMoment minute = Moment(), last;  // when the current one began, and when the file was written
    quint32 orders = 0;
};
