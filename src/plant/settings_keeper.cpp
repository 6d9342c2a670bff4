#include "plant/settings_keeper.h"

#include <algorithm>

#include "base/crc32.h"
#include "engine/image.h"

using namespace std::chrono_literals;

namespace {

constexpr TMsec settled = 500ms, period = 60s;
constexpr int nowAndThen = 6;  // changes a minute

}  // namespace

bool TSettingsKeeper::HasSettled(const TChange& change, TMoment now) {
    return !change.Kept && now - change.Last >= settled;
}

void TSettingsKeeper::Changed(int tag, TMoment now) {
    TChange& change = changed[tag];
    change.Last = now;
    change.Kept = false;
}

void TSettingsKeeper::Ordered() {
    for (TChange& change : changed) change.Times = 0;
}

bool TSettingsKeeper::IsDue() const {
    const TMoment now = Moment();
    return now - minute >= period || orders != project.Orders.Changes() ||
           std::ranges::any_of(
               changed, [now](const TChange& change) { return HasSettled(change, now) && change.Times < nowAndThen; });
}

void TSettingsKeeper::Keep(TFileWriter& files) {
    const TMoment now = Moment();
    orders = project.Orders.Changes();
    for (TChange& change : changed)
        if (HasSettled(change, now)) change.Kept = true, ++change.Times;
    if (now - minute >= period) {
        minute = now;
        changed.clear();
    }
    if (!project.KeepsSettings() || project.IsTrial) return;
    if (const QByteArray settings = WriteSettingsImage(project, true); !settings.isEmpty())
        files.Write(project.GetSettingsFileName(), settings);
}

void TSettingsKeeper::BeforeSave(const QByteArray& image, TFileWriter& files) {
    constexpr size_t mostFiles = 4;  // whoever takes an older one back finds his text there
    std::vector<quint32>& marks = project.Kept.Files;
    marks.push_back(CalcCRC32(image));
    if (marks.size() > mostFiles) marks.erase(marks.begin());
    Keep(files);
}
