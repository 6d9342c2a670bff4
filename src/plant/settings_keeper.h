// Keeps what outlives a restart of the server. A change is on the disk half a second later, whoever has made it. For a
// field that changes again and again, like a meter, the file is written ever more rarely, in the end once a minute.
#pragma once

#include "engine/project.h"
#include "plant/file_writer.h"

class TSettingsKeeper {
public:
    explicit TSettingsKeeper(TProject& project) : project(project) {}  // as it has just been started

    // ── The value of a field that outlives a restart has changed, or somebody enters it. Fields are told apart by
    // their tags.
    void Changed(int tag, TMoment now);
    void Entered(int tag) { PaceOf(tag) = {}; }

    bool IsDue() const;
    void Keep(TFileWriter& files);
    bool Fails();  // the disk has refused the last file
    // The project's file is about to become this image. The entries in it are no part of its text.
    void BeforeSave(const QByteArray& image, TFileWriter& files);

private:
    static constexpr TMsec shortest{500}, longest{60000};
    struct TPace {
        TMsec Gap{};      // between two writes for this field
        TMoment Until{};  // changes before this moment count as one
    };
    TPace& PaceOf(int tag);

    TProject& project;
    std::vector<TPace> paces;                  // by tag
    TMoment last{}, due = Moment() + longest;  // when the file was written, and when it will be
    quint32 orders = 0;
    std::future<bool> written;
    bool fails = false;
};
