#include "runner/alerter.h"

#include <utility>

#include "exchange/data_cache.h"
#include "exchange/plant_settings.h"
#include "frames/kernel/binding.h"
#include "runner/message_viewer.h"

namespace {

bool HasAlarmSource(const TTagSession& session, const TMessInfo& message) {
    const TFB* fb = session.Project().FBByGlobalId(message.FBNumber);
    if (!fb) return false;
    const auto [first, count] = session.TagsOf(*fb);
    for (int tag = first; tag < first + count; ++tag)
        if (session.Info(tag).Field == message.FieldIndex && session.Info(tag).IsAlarm()) return true;
    return false;
}

struct TAlerter {
    explicit TAlerter(TClientDataCache& cache)
        : Cache(cache), MessViewer(MessCount, [&cache] { return cache.ExtractMessage(); }) {
        MessCount.OnDblClick = [this] { MessViewer.PopupViewer(); };
        cache.CollectMessages(true);
    }
    ~TAlerter() { Cache.CollectMessages(false); }

    // The sources that the new project has will report their state by themselves.
    void Connected() {
        if (const auto& session = Cache.Session())
            MessViewer.EndOrphans([&](const TMessInfo& m) { return HasAlarmSource(*session, m); }, ServerTime);
    }

    TClientDataCache& Cache;
    TMessCount MessCount;
    TMessViewer MessViewer;
    TTagNotify Notify{[this](bool connected) {
        if (connected) Connected();
    }};
};
// Not a static object: when the screen goes away, Qt ends the program at once, and windows must not end after Qt.
TAlerter* alerter = nullptr;

}  // namespace

void CreateAlerter(TClientDataCache& cache) {
    Assert(!alerter);
    if (PlantSettings.ShowAlerter) alerter = new TAlerter(cache);
}

void ShowAlerter() {
    if (!alerter) return;
    alerter->MessCount.show();
    alerter->MessViewer.RefreshTimer.start();
}

void FreeAlerter() {
    delete std::exchange(alerter, nullptr);
}
