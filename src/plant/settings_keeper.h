// Keeps what operators have set for a restart of the server, which begins with the project on the disk. The running
// project may have other fields than that one: an engineer has applied a reference without saving, or a program has
// changed a vector. Its values are kept as the project on the disk would hold them. That project lies beside them: when
// it is another one by the next start, the values go on by the names of blocks and fields.
#pragma once

#include "engine/project.h"
#include "plant/file_writer.h"

class TSettingsKeeper {
public:
    TSettingsKeeper(TProject& project, const QByteArray& image);  // as it has just been loaded and started
    void Keep(TFileWriter& files);
    void ProjectSaved(const QByteArray& image);

private:
    TProject& project;
    QByteArray image, mark, sample;  // the project on the disk, its mark, and settings that fit it
    std::shared_future<bool> imageKept;
    std::shared_ptr<TProject> saved;  // made from the image while the fields differ; it never runs
};
