#include "plant/settings_keeper.h"

#include "base/log.h"
#include "engine/image.h"
#include "engine/project_loader.h"

using namespace std::chrono_literals;

TSettingsKeeper::TSettingsKeeper(TProject& project, const QByteArray& image) : project(project) {
    ProjectSaved(image);
}

void TSettingsKeeper::ProjectSaved(const QByteArray& now) {
    image = now;
    mark = SettingsMark(image);
    sample = WriteSettingsImage(project);
    saved.reset();
    imageKept = {};
}

void TSettingsKeeper::Keep(TFileWriter& files) {
    QByteArray settings = WriteSettingsImage(project);
    if (settings.isEmpty()) return;
    // A disk that was full takes the small settings first.
    const bool failed = imageKept.valid() && imageKept.wait_for(0s) == std::future_status::ready && !imageKept.get();
    if (!imageKept.valid() || failed) imageKept = files.Write(project.GetServedImageName(), image).share();
    if (SameSettingsLayout(settings, sample)) {
        saved.reset();
    } else {
        const TQuietLog quiet(llFatal);  // what fails in the copy's blocks has been told of the project's own
        if (!saved) saved = LoadProjectFromMemory(image);
        if (!saved) return;
        const TScoped role(saved->NodeRole, project.NodeRole);
        saved->FileName = project.FileName;
        saved->StartTime = project.StartTime;
        for (int n = 1; saved->Dev(n); ++n) saved->Dev(n)->CopySettings(project);
        settings = WriteSettingsImage(*saved);
        if (!SameSettingsLayout(settings, sample)) return;
    }
    files.Write(project.GetSettingsFileName(), settings + OrdersBlock(project) + mark);
}
