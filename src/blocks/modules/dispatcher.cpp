#include "blocks/modules/dispatcher.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "engine/original.h"
#include "engine/project.h"

QString TModuleChoices::TextOf(int value) const {
    const auto item = std::ranges::find(Items, value, &TModuleChoice::Value);
    return item == Items.end() ? QString() : item->Text;
}

TModuleChoices TModuleChoices::Numbered(const QString& caption, const QStringList& texts, int first) {
    TModuleChoices choices{caption};
    for (const QString& text : texts) choices.Items.push_back({text, first++});
    return choices;
}

TTypeDesc TFBDisp::Describe() {
    using T = TFBDisp;
    return {{fkDispatcher, 0},
            fbLink,
            {F<&T::NoServs>(u"NoServs"_s, u"Количество УСО, опрос которых запаздывает"_s, dtAlarm).Alarm(3),
             F<&T::TimeOuts>(u"TimeOuts"_s, u"Количество УСО с таймаутом"_s, dtAlarm).Alarm(3),
             F<&T::WatchDogs>(u"WatchDogs"_s, u"Количество УСО с возможным срабатыванием WatchDоg"_s, dtAlarm).Alarm(3),
             F<&T::Errors>(u"Errors"_s, u"Количество УСО с ошибками ввода-вывода"_s, dtAlarm).Alarm(3),
             F<&T::Checksums>(u"Checksums"_s, u"Количество УСО с ошибками контрольной суммы"_s, dtAlarm).Alarm(3),
             F<&T::NoDatas>(u"NoDatas"_s, u"Количество УСО с неверными данными"_s, dtAlarm).Alarm(5),
             F<&T::SlowServs>(u"SlowServs"_s, u"Количество УСО с медленным опросом"_s, dtAlarm).Alarm(6),
             F<&T::Ok>(u"Started"_s, u"Произошла первичная вычитка данных"_s, dtStatus),
             F<&T::NNoServ>(u"NNoServ"_s, u"Количество запаздываний опроса по всем УСО"_s, dtAlarm).Alarm(2),
             F<&T::NTimeOut>(u"NTimeOut"_s, u"Количество таймаутов по всем УСО"_s, dtAlarm).Alarm(2),
             F<&T::NWatchDog>(u"NWatchDog"_s, u"Количество возможных срабатываний WatchDоg по всем УСО"_s, dtAlarm)
                 .Alarm(2),
             F<&T::NError>(u"NError"_s, u"Количество ошибок ввода-вывода по всем УСО"_s, dtAlarm).Alarm(2),
             F<&T::NChecksum>(u"NChecksum"_s, u"Количество ошибок контрольной суммы по всем УСО"_s, dtAlarm).Alarm(2)}};
}

void TFBDisp::Start() {
    ClearOwnCounters();
    Ok = RunsElsewhere();
}

void TFBDisp::Done() {
    for (TFBIO* module : modules) module->Dispatcher = nullptr;
    modules.clear();
    TFB::Done();
}

void TFBDisp::ClearOwnCounters() {
    NoServs = TimeOuts = WatchDogs = Errors = Checksums = NoDatas = SlowServs = 0;
    NNoServ = NTimeOut = NWatchDog = NError = NChecksum = 0;
}

void TFBDisp::ClearCounters() {
    ClearOwnCounters();
    for (TFBIO* module : modules) module->ClearCounters();
}

void TFBDisp::AddModule(TFBIO& module) {
    std::erase(modules, &module);
    if (modules.size() == MaxModules) ThrowOutOfRange();
    modules.push_back(&module);
    module.Dispatcher = this;
}

void TFBDisp::RemoveModule(TFBIO& module) {
    const bool wasHere = std::erase(modules, &module) != 0;
    Assert(wasHere);
    module.WithdrawAlarms();
    module.Dispatcher = nullptr;
}

quint8 TFBDisp::ModulesWith(TBool TFBIO::*alarm) const {
    const auto count = std::ranges::count_if(modules, [alarm](const TFBIO* module) { return bool(module->*alarm); });
    return quint8(std::min<qint64>(count, 255));
}

const std::vector<TFBIO*>& TFBDisp::ModulesToCheck() const {
    return OriginalOf(*this).modules;
}

std::vector<const TFBIO*> TFBDisp::LaterOnSamePlace(const TFBIO& module) const {
    const std::vector<TFBIO*>& all = ModulesToCheck();
    std::vector<const TFBIO*> later;
    for (auto other = std::ranges::find(all, &module); other != all.end(); ++other)
        if (*other != &module && (*other)->UnitNo == module.UnitNo) later.push_back(*other);
    return later;
}

QString TFBDisp::NumberedChannelName(const TFBIO& module, int i) {
    return module.NamePrefix().toString() + QString::number(i + module.FstChanNum);
}
