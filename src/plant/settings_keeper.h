// Keeps what operators have set for a restart of the server, which begins with the project on the disk. The running
// project may have other fields than that one: an engineer has applied a reference without saving, or a program has
// changed a vector. Then its values are also kept as the project on the disk would hold them, and the settings of its
// own fields lie beside these, in case it is saved and nobody learns of it. The project on the disk is kept as well:
// when an engineer has built another one by the next start, it hands the values on.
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
    QByteArray image, sample;  // the project on the disk, and settings that fit it
    bool imageKept = false;
    std::shared_ptr<TProject> saved;  // made from the image while the fields differ; it never runs
};
