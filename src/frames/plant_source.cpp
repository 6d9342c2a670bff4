#include "frames/plant_source.h"

#include "base/ask.h"
#include "base/format.h"

TPlantSource::TPlantSource(TClientDataCache& cache) : session(cache.Session()), cache(&cache) {
    cache.OnSession = [](const TSessionPtr& s) { NotifyTags(s != nullptr); };
}

// A plant that says nothing of it counts as simulated: the engineer who tries things out gets every menu.
bool TPlantSource::IsSimulation() const {
    return !IsConnected() || Value(stSimPrj).Raw != 0;
}

int TPlantSource::Find(QStringView path) const {
    return IsConnected() ? session->Find(path) : -1;
}

bool TPlantSource::Write(int tag, const TFieldValue& v, bool send) {
    if (!IsConnected() || !cache) return false;
    cache->WriteData(tag, v);
    if (send) cache->Send();  // a refusal stands in the log; no screen waits for the answer
    return true;
}

int TPlantSource::FbNumber(QStringView name) const {
    const TFB* fb = IsConnected() ? Project()->FindFBByPath(name) : nullptr;
    return fb ? fb->GlobalId() : 0;
}

QString TPlantSource::FbName(int number) const {
    const TFB* fb = Block(number);
    return fb ? Project()->GetFullFBName(fb) : QString();
}

TFBKey TPlantSource::FbType(int number) const {
    const TFB* fb = Block(number);
    return fb ? fb->Key() : TFBKey();
}

QString TPlantSource::FieldName(int number, QStringView field) const {
    const TFB* fb = Block(number);
    return fb ? fb->FieldName(fb->FieldNumberByName(field)) : QString();
}

// A command's place in the list is its number, so one without a caption stays. Some blocks make their commands of texts
// that arrive from the plant.
QStringList TPlantSource::Commands(int number) const {
    const TFB* fb = Block(number);
    if (!fb) return {};
    const TProjectDataLock locked;
    QStringList commands = fb->CommandList(0).split(u';');
    if (commands.last().isEmpty()) commands.removeLast();
    return commands;
}

QString TPlantSource::Unit(int number) const {
    const TFB* fb = Block(number);
    const int n = fb ? fb->FieldNumberByName(u"EU") : 0;
    if (n == 0) return {};
    const TProjectDataLock locked;
    return fb->FieldValueText(n);
}

void TPlantSource::ShowDetail(QStringView fbName) {
    if (!IsConnected()) {
        Ask(akWarning, u"Проект не загружен, поэтому форма детализации не может быть показана."_s);
        return;
    }
    TFB* fb = Project()->FindFBByPath(fbName);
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
