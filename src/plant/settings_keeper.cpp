#include "plant/settings_keeper.h"

#include <algorithm>

#include "base/crc32.h"
#include "engine/image.h"

TSettingsKeeper::TPace& TSettingsKeeper::PaceOf(int tag) {
    if (paces.size() <= size_t(tag)) paces.resize(size_t(tag) + 1);
    return paces[size_t(tag)];
}

void TSettingsKeeper::Changed(int tag, TMoment now) {
    TPace& pace = PaceOf(tag);
    if (now >= pace.Until) {
        pace.Gap = now - pace.Until > longest ? shortest : std::clamp<TMsec>(2 * pace.Gap, shortest, longest);
        pace.Until = now + pace.Gap;
    }
    due = std::min(due, std::max(now + shortest, last + pace.Gap));
}

bool TSettingsKeeper::IsDue() const {
    const TMoment now = Moment();
    return now - last >= shortest && (now >= due || orders != project.Orders.Changes());
}

void TSettingsKeeper::Keep(TFileWriter& files) {
    last = Moment();
    due = last + longest;
    orders = project.Orders.Changes();
    if (!project.KeepsSettings() || project.IsTrial) return;
    if (const QByteArray settings = WriteSettingsImage(project, true); !settings.isEmpty())
        written = files.Write(project.GetSettingsFileName(), settings);
}

bool TSettingsKeeper::Fails() {
    if (written.valid() && written.wait_for(TMsec(0)) == std::future_status::ready) fails = !written.get();
    return fails;
}

void TSettingsKeeper::BeforeSave(const QByteArray& image, TFileWriter& files) {
    constexpr size_t mostFiles = 4;  // whoever takes an older one back finds his text there
    std::vector<quint32>& marks = project.Kept.Files;
    marks.push_back(CalcCRC32(image));
    if (marks.size() > mostFiles) marks.erase(marks.begin());
    Keep(files);
}
