#include "frames/plant_source.h"

#include <QTimer>

#include "base/ask.h"
#include "base/format.h"
#include "base/split.h"

TPlantSource::TPlantSource(TClientDataCache& cache) : session(cache.Session()), cache(&cache) {
    cache.OnSession = [](const TSessionPtr& s) { NotifyTags(s != nullptr); };
    cache.OnOrdersFailed = [this](const QString& text) { TellLostOrders(text); };
}

// By an event of its own: the box stands until somebody reads it, and the cache has more to deliver meanwhile.
void TPlantSource::TellLostOrders(const QString& text) {
    QTimer::singleShot(0, &receiver, [text] { Ask(akError, text); });
}

// A plant that says nothing of it counts as simulated: the engineer who tries things out gets every menu.
bool TPlantSource::IsSimulation() const {
    return !IsConnected() || !session->HasCome(stSimPrj) || Value(stSimPrj).Raw != 0;
}

int TPlantSource::Find(QStringView path) const {
    return IsConnected() ? session->Find(path) : -1;
}

void TPlantSource::Write(std::span<const TTagWrite> values, std::function<void()> confirmed) {
    for (const TTagWrite& v : values) cache->WriteData(v.Tag, v.Value);
    if (!confirmed) return cache->Send();
    cache->Send({&receiver, [this, confirmed](const TWriteResult& result) {
                     result.Confirmed ? confirmed() : TellLostOrders(result.Problem);
                 }});
}

int TPlantSource::FbNumber(QStringView name) const {
    if (!IsConnected()) return 0;
    const TProjectDataLock locked(*Project());
    const TFB* fb = Project()->FindFBByPath(name);
    return fb ? fb->GlobalId() : 0;
}

QString TPlantSource::FbName(int number) const {
    const TFB* fb = Block(number);
    if (!fb) return {};
    const TProjectDataLock locked(*Project());
    return Project()->GetFullFBName(fb);
}

TFBKey TPlantSource::FbType(int number) const {
    const TFB* fb = Block(number);
    return fb ? fb->Key() : TFBKey();
}

QString TPlantSource::FieldName(int number, QStringView field) const {
    const TFB* fb = Block(number);
    if (!fb) return {};
    const TProjectDataLock locked(*Project());
    return fb->FieldName(fb->FieldNumberByName(field));
}

// A command's place in the list is its number, so one without a caption stays. Some blocks make their commands of texts
// that arrive from the plant.
QStringList TPlantSource::Commands(int number) const {
    const TFB* fb = Block(number);
    if (!fb) return {};
    const TProjectDataLock locked(*Project());
    return SplitByChar(fb->CommandList(cmdCaptions), u';');
}

QString TPlantSource::Unit(int number) const {
    const TFB* fb = Block(number);
    if (!fb) return {};
    const TProjectDataLock locked(*Project());
    return fb->Unit();
}

void TPlantSource::ShowDetail(QStringView fbName) {
    if (!IsConnected()) {
        Ask(akWarning, u"Проект не загружен, поэтому форма детализации не может быть показана."_s);
        return;
    }
    TFB* fb = Block(FbNumber(fbName));
    if (!fb) {
        Ask(akWarning, Format(u"ФБ (%s) отсутствует в проекте.", fbName));
        return;
    }
    if (OnShowDetail)
        OnShowDetail(*fb);
    else
        Ask(akInfo,
            Format(u"Для данного ФБ (BaseTyp = %u, SubType = %u) форма детализации отсутствует.", fb->Kind, fb->Type));
}
