#include "runner/alerter.h"

#include <optional>

#include "exchange/data_cache.h"
#include "exchange/plant_settings.h"
#include "runner/message_viewer.h"

namespace {

struct TAlerter {
    explicit TAlerter(TClientDataCache& cache)
        : Cache(cache), MessViewer(MessCount, [&cache] { return cache.ExtractMessage(); }) {
        MessCount.OnDblClick = [this] { MessViewer.PopupViewer(); };
        cache.CollectMessages(true);
    }
    ~TAlerter() { Cache.CollectMessages(false); }

    TClientDataCache& Cache;
    TMessCount MessCount;
    TMessViewer MessViewer;
};
std::optional<TAlerter> alerter;

}  // namespace

void CreateAlerter(TClientDataCache& cache) {
    Assert(!alerter);
    if (PlantSettings.ShowAlerter) alerter.emplace(cache);
}

void ShowAlerter() {
    if (!alerter) return;
    alerter->MessCount.show();
    alerter->MessViewer.RefreshTimer.start();
}

void FreeAlerter() {
    alerter.reset();
}
