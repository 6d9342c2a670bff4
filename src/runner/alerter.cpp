#include "runner/alerter.h"

#include <utility>

#include "exchange/data_cache.h"
#include "exchange/plant_settings.h"
#include "frames/kernel/data_source.h"
#include "runner/message_viewer.h"

namespace {

bool HasAlarmSource(const TTagSession& session, const TMessInfo& message) {
    const TFB* fb = session.Project().FBByGlobalId(message.FBNumber);
    const int tag = fb ? session.TagOf(*fb, message.FieldIndex) : -1;
    return session.HasCome(tag) && session.Info(tag).IsAlarm();
}

struct TAlerter {
    explicit TAlerter(TClientDataCache& cache)
        : Cache(cache), MessViewer(MessCount, [&cache] { return cache.ExtractMessage(); }) {
        MessCount.OnDblClick = [this] { MessViewer.PopupViewer(); };
        cache.CollectMessages(true);
    }
    ~TAlerter() { Cache.CollectMessages(false); }

    // The sources that the new connection tells of will report their state by themselves.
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
