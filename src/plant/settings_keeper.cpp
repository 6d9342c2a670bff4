#include "plant/settings_keeper.h"

#include <algorithm>

#include "base/crc32.h"
#include "engine/image.h"

using namespace std::chrono_literals;

namespace {

constexpr TMsec settled = 500ms, period = 60s;
constexpr int nowAndThen = 6;  // times in a period

}  // namespace

TSettingsKeeper::TChange& TSettingsKeeper::ChangeOf(int tag) {
    if (changes.size() <= size_t(tag)) changes.resize(size_t(tag) + 1);
    return changes[size_t(tag)];
}

void TSettingsKeeper::Entered(int tag) {
    ChangeOf(tag).Times = 0;
    ChangeOf(tag).Often = false;
}

void TSettingsKeeper::Changed(int tag, TMoment now) {
    TChange& change = ChangeOf(tag);
    if (now - std::exchange(change.Last, now) >= settled && ++change.Times > nowAndThen) change.Often = true;
    if (!std::exchange(change.Open, true)) open.push_back(tag);
}

bool TSettingsKeeper::IsDue() const {
    const TMoment now = Moment();
    if (now - last < settled) return false;
    return now - minute >= period || orders != project.Orders.Changes() || std::ranges::any_of(open, [&](int tag) {
               const TChange& change = changes[size_t(tag)];
               return !change.Often && now - change.Last >= settled;
           });
}

void TSettingsKeeper::Keep(TFileWriter& files) {
    const TMoment now = last = Moment();
    orders = project.Orders.Changes();
    std::erase_if(open, [&](int tag) {
        TChange& change = changes[size_t(tag)];
        return now - change.Last >= settled && std::exchange(change.Open, false);
    });
    if (now - minute >= period) {
        minute = now;
        for (TChange& change : changes) change.Often = std::exchange(change.Times, 0) > nowAndThen;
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
