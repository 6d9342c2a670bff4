#include "plant/settings_keeper.h"

#include "base/log.h"
#include "engine/image.h"
#include "engine/project_loader.h"

TSettingsKeeper::TSettingsKeeper(TProject& project, const QByteArray& image) : project(project) {
    ProjectSaved(image);
}

void TSettingsKeeper::ProjectSaved(const QByteArray& now) {
    image = now;
    sample = WriteSettingsImage(project);
    saved.reset();
    imageKept = false;
}

void TSettingsKeeper::Keep(TFileWriter& files) {
    const QByteArray settings = WriteSettingsImage(project);
    if (settings.isEmpty()) return;
    if (!std::exchange(imageKept, true)) files.Write(project.GetServedImageName(), image);
    if (SameSettingsLayout(settings, sample)) {
        saved.reset();
        files.Write(project.GetSettingsFileName(), settings);
        return;
    }
    files.Write(project.GetUnsavedSettingsFileName(), settings);
    const TQuietLog quiet(llFatal);  // what fails in the copy's blocks has been told of the project's own
    if (!saved) saved = LoadProjectFromMemory(image);
    if (!saved) return;
    const TScoped role(saved->NodeRole, project.NodeRole);
    saved->FileName = project.FileName;
    saved->StartTime = project.StartTime;
    for (int n = 1; saved->Dev(n); ++n) saved->Dev(n)->CopySettings(project);
    if (const QByteArray fitting = WriteSettingsImage(*saved); SameSettingsLayout(fitting, sample))
        files.Write(project.GetSettingsFileName(), fitting);
}
