// The controller's declaration and its cycle. Addresses and names are in device_refs.cpp, what it stores in
// device_store.cpp.
#include "engine/device.h"

#include "base/scoped.h"
#include "engine/data_container.h"
#include "engine/external_simulation.h"
#include "engine/field_vector.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/profile.h"
#include "engine/project.h"

namespace {

template <TBool TProjectState::*Member>
void* SharedFlag(TFB& fb) {
    return &(fb.ProjectState().*Member);
}

const TValueNames turnedOffNames{{u"Включен"_s, u"Только PreServe"_s, u"Отключен"_s},
                                 {u"On"_s, u"OnlyPreServe"_s, u"Off"_s}};
const TValueNames canImitNames{{u"Запрещена"_s, u"Разрешена"_s}, {}};
const TValueNames statusNames{{u"Отключен"_s, u"IsMaster=FALSE"_s, u"ИТОУ - нет связи"_s, u"УСО - ждём иницализации"_s,
                               u"НУ - нет связи"_s, u"Архитектурный ФБ блокирует Serve"_s, u"Serve отключен"_s,
                               u"Работает"_s, u"Подключение библиотеки"_s, u"Проверка проекта"_s},
                              {u"TurnOff"_s, u"NoMaster"_s, u"WaitImit"_s, u"WaitIO"_s, u"WaitLink"_s, u"Arch"_s,
                               u"NoServe"_s, u"On"_s, u"Attach"_s, u"Check"_s}};

enum TTurnedOff : quint8 { toOn, toOnlyPreServe, toOff };
enum TDeviceCommand { dcForbidLowSim = 1, dcAllowLowSim, dcSaveLow, dcLowSimAsHere };

constexpr quint32 saveTimeout = 6000;  // the lower level has a minute to report its save

bool UpperLevelGhost(const TFB& fb) {
    return fb.HasFlag(fbLowerOnly) && fb.HasFlag(fbUpperOnly);
}

TServedCompanion* CompanionOf(const TDevice& dev) {
    return dynamic_cast<TServedCompanion*>(dev.Companion.get());
}

// Gives whether all its blocks are ready. One may take itself off the list meanwhile.
bool ServePreServeList(std::vector<TFB*>& list) {
    bool ready = true;
    std::erase(list, nullptr);
    for (size_t i = 0; i < list.size(); ++i) {
        TFB* fb = list[i];
        if (!fb) continue;
        Guarded(u"TFB.PresServe", fb, [&] { fb->PresServe(); });
        AccountServeTime(fb->GlobalId());
        ready = ready && fb->Ok;
    }
    return ready;
}

// False while the controller has to wait for the project that simulates its plant.
bool ServeCompanion(TDevice& dev) {
    TServedCompanion* companion = CompanionOf(dev);
    if (!companion) return true;
    bool ready = false;
    Guarded(u"TDDev.Serve", &dev, [&] {
        companion->Allow(dev.CanImit);
        ready = !dev.CanImit || companion->Serve();
    });
    return ready;
}

}  // namespace

TTypeDesc TDevice::Describe() {
    return {
        {fkController, 0},
        fbLink,
        {F<&TDevice::Command>(u"DevCmd"_s, u"Команда"_s, dtCommand),
         FieldAt(u"True"_s, u"Константа TRUE"_s, dtComputedBoth, fdtBool, SharedFlag<&TProjectState::ConstantTrue>),
         FieldAt(u"False"_s, u"Константа FALSE"_s, dtComputedBoth, fdtBool, SharedFlag<&TProjectState::ConstantFalse>),
         F<&TDevice::Real48>(u"Real48"_s, u"На НУ нет сопроцессора"_s, dtEditor),
         F<&TDevice::MaxSaveDelay>(u"MaxSaveDelay"_s, u"Min время между сохранениями в файл на НУ"_s, dtTuningSU),
         F<&TDevice::SavePause>(u"SavePause"_s, u"Задержка перед сохранением в файл на НУ"_s, dtTuningSU),
         F<&TDevice::SaveBytePerScan>(u"SaveBytePerScan"_s, u"Количество байтов, сохраняемое за скан на НУ"_s,
                                      dtTuning),
         F<&TDevice::SaveFBPerScan>(u"SaveFBPerScan"_s, u"Количество ФБ, сохраняемое за скан на НУ"_s, dtTuning),
         F<&TDevice::ShowSaveTime>(u"ShowSaveTime"_s, u"Выводить информацию о времени сохранения файла на НУ"_s,
                                   dtTuning),
         F<&TDevice::Incarn>(u"Incarn"_s, u"Количество переустановок GlobalId"_s, dtAutoProjectSU),
         F<&TDevice::NotLink>(u"NotLink"_s, u"Нет связи с НУ"_s, dtAlarm),
         FieldAt(u"ShiftEnd"_s, u"Окончание смены"_s, dtStatusSU, fdtBool, SharedFlag<&TProjectState::ShiftEnd>),
         FieldAt(u"ShiftBegin"_s, u"Начало смены"_s, dtStatusSU, fdtBool, SharedFlag<&TProjectState::ShiftBegin>),
         F<&TDevice::CanLocalOutput>(u"CanLocalOutput"_s, u"Разрешён локалный вывод данных"_s, dtComputedBoth),
         F<&TDevice::CanRemoteOutput>(u"CanRemoteOutput"_s, u"Разрешён удалённый вывод данных"_s, dtValueDirective),
         F<&TDevice::TurnedOff>(u"TurnedOff"_s, u"Контроллер временно выключен"_s, dtTuning).Names(turnedOffNames),
         F<&TDevice::QxcCrc32>(u"QxcCrc32"_s, u"Код совместимости с проектом НУ"_s, dtAutoProject),
         F<&TDevice::QxcMaxFBSize>(u"QxcMaxFBSize"_s, u"Максимальный размер одного ФБ в QXC-файле"_s, dtAutoProject),
         F<&TDevice::QxcMaxOnlineData>(u"QxcMaxOnlineData"_s, u"Максимальный размер данных для одного Online ФБ"_s,
                                       dtTuning),
         F<&TDevice::LowSimPrj>(u"LowSimPrj"_s, u"Имитация на НУ разрешена"_s, dtStatus),
         F<&TDevice::SaveSettingsPeriod>(u"SaveSettingsPeriod"_s, u"Период сохранения уставок на НУ"_s, dtEditor),
         F<&TDevice::LowSaveCnt>(u"LowSaveCnt"_s, u"Счётчик сохранений контроллера на НУ"_s, dtSavedStatus),
         F<&TDevice::LowSaveError>(u"LowSaveError"_s, u"Ошибка сохранения контроллера на НУ"_s, dtAlarmSU),
         FieldAt(u"DevInited"_s, u"Выполняется Serve"_s, dtComputedBoth, fdtBool,
                 [](TFB& fb) -> void* { return &fb.Ok; }),
         F<&TDevice::LowResetByPower>(u"LowResetByPower"_s, u"НУ перезапущен из-за пропадания питания"_s, dtStatus),
         F<&TDevice::LowResetCount>(u"LowResetCount"_s, u"Количество перезапусков на НУ"_s, dtSavedStatus),
         F<&TDevice::IsMaster>(u"IsMaster"_s, u"Работа в режиме мастера"_s, dtComputedBoth),
         F<&TDevice::UseLowLevel>(u"UseLowLevel"_s, u"Проект имеет нижний уровень (NOT WithoutLowLevel)"_s, dtStatusSU),
         F<&TDevice::FirstScan>(u"FirstScan"_s, u"Выполняется первый скан"_s, dtComputedBoth),
         F<&TDevice::DevIndex>(u"DevIndex"_s, u"Номер контроллера"_s, dtAutoProject),
         F<&TDevice::CanImit>(u"CanImit"_s, u"Разрешена внешняя имитация"_s, dtTuning).Names(canImitNames),
         F<&TDevice::Status>(u"Status"_s, u"Состояние контроллера"_s, dtStatusSU).Names(statusNames)},
        {},
        {{u"Запретить имитацию на НУ"_s, {}},
         {u"Разрешить имитацию на НУ"_s, {}},
         {u"Немедленно сохранить проект на НУ"_s, {}},
         {u"Имитация на НУ как на СУ"_s, {}}}};
}

// Menus, tables and programs all get the captions.
QString TDevice::CommandList(TCommandListKind) const {
    return TFBObj::CommandList(cmdCaptions);
}

void TDevice::Constructed() {
    DevIndex = Index;
    LowSimPrj = SimPrj();
    lowSimCmd = LowSimPrj;
}

void TDevice::Done() {
    Companion.reset();
    savedValues.clear();
    VectorList.clear();
    presServeList.clear();
    linkFB = archFB = nullptr;
    for (TFBOwner<TAgr>& slot : agrs) const TFBOwner<TAgr> agr = std::move(slot);
    TFBObj::Done();
}

void TDevice::SetAgr(int n, TFBOwner<TAgr> agr) {
    Assert(n > 0 && n <= MaxAggregates);
    agrs[size_t(n)] = std::move(agr);
}

int TDevice::ChildCount() const {
    int top = MaxAggregates;
    while (top > 0 && !agrs[size_t(top)]) --top;
    return top;
}

std::vector<TFBVect*> TDevice::Extenders() {
    std::vector<TFBVect*> list;
    ForEachFB([&list](TFB& fb) {
        if (auto* vector = dynamic_cast<TFBVect*>(&fb)) list.push_back(vector);
    });
    return list;
}

void TDevice::Start() {
    ResetSaveTimer();
    NUChanged = false;
    LowResetByPower = false;
    UseLowLevel = !SimulateOnSU();
    NotLink = true;
    linkFB = archFB = nullptr;
    LinkBusy = linkWasOk = false;
    CanLocalOutput = CanRemoteOutput = false;
    LowSimPrj = SimPrj();
    lowSimCmd = LowSimPrj;
    IsMaster = false;
    FirstScan = true;
    SinceFirstScan.Reset();
    Status = dsTurnedOff;
    LowSaveError = false;
    VectorList.clear();
    presServeList.clear();

    for (int a = 1; a <= MaxAggregates; ++a) {
        TAgr* agr = Agr(a);
        if (!agr) continue;
        Guarded(u"TAgr.Start", agr, [&] { agr->Start(); });
        for (int m = 1; m <= agr->ChildCount(); ++m) {
            TFB* fb = agr->Member(m);
            if (!fb || UpperLevelGhost(*fb)) continue;
            const bool here = FBServedOnSU(*fb);
            const auto takeSingle = [&](TFB*& place) {
                Assert(!place, u"Второй ФБ связи или архитектуры в контроллере: "_s + DescribeFB(fb));
                place = fb;
            };
            switch (fb->Kind) {
                case fkDispatcher:
                case fkMonitor:
                case fkPort:
                    if (SimulateOnSU() || here) presServeList.push_back(fb);
                    break;
                case fkLink:
                    if (here) takeSingle(linkFB);
                    break;
                case fkArchitecture:
                    if (here) takeSingle(archFB);
                    break;
                case fkVector:
                    if (auto* data = dynamic_cast<TFBData*>(fb); data && data->InVectorList())
                        VectorList.push_back(data);
                    break;
            }
        }
    }
    Companion.reset();
    if (ExternalSimulation && MakeCompanion && DevNo() != 0)
        Companion = MakeCompanion(*this, {[this] { ServeAggregates(); }, [this] { ServePreServeList(presServeList); }});
}

void TDevice::AddToPresServe(TFB& fb) {
    if (std::ranges::find(presServeList, &fb) == presServeList.end()) presServeList.insert(presServeList.begin(), &fb);
}

bool TDevice::RemoveFromPresServe(const TFB& fb) {
    const auto it = std::ranges::find(presServeList, &fb);
    if (it == presServeList.end()) return false;
    *it = nullptr;
    return true;
}

void TDevice::Forget(const TFB& fb) {
    RemoveFromPresServe(fb);
    if (linkFB == &fb) linkFB = nullptr;
    if (archFB == &fb) archFB = nullptr;
    if (TServedCompanion* companion = CompanionOf(*this)) companion->Forget(fb);
    ++project->LayoutChanges;
}

void TDevice::PresServe() {
    if (!ServeCompanion(*this)) {
        Ok = false;
        Status = dsWaitImit;
    }
    const bool ready = Ok;
    if (ready && FirstScan) Status = dsWaitIO;
    if (!ServePreServeList(presServeList)) Ok = false;
    if (ready && !Ok) Status = dsWaitIO;
}

void TDevice::ServeLink() {
    if (!Ok || !linkFB) return;
    {
        const TScoped busy(LinkBusy, true);
        Guarded(u"TFB.PresServe", linkFB, [&] { linkFB->PresServe(); });
        AccountServeTime(linkFB->GlobalId());
    }
    // Once up, a link that fails later no longer stops the cycle.
    linkWasOk = linkWasOk || linkFB->Ok;
    Ok = linkWasOk;
    if (!Ok) Status = dsWaitLink;
}

void TDevice::CheckMaster() {
    if (archFB) {
        Guarded(u"TFB.PresServe", archFB, [&] { archFB->PresServe(); });
        return;
    }
    constexpr int connected = 2;
    IsMaster = true;
    NotLink = !(SimulateOnSU() || !linkFB ||
                IntegerValue(linkFB->FieldAddr(linkFB->FieldNumberByName(u"Connected")), fdtByte) == connected);
    CanLocalOutput = Ok;
    CanRemoteOutput = !NotLink;
}

void TDevice::ServeAggregates() {
    if (TurnedOff != toOn) {
        Status = dsNoServe;
        return;
    }
    Status = dsOn;
    for (int a = 1; a <= MaxAggregates; ++a) {
        TAgr* agr = Agr(a);
        if (!agr || UpperLevelGhost(*agr) || (agr->HasFlag(fbLowerOnly) && !agr->HasFlag(fbLink) && !SimulateOnSU()))
            continue;
        Guarded(u"TAgr.Serve", agr, [&] { agr->Serve(); });
        AccountServeTime(agr->GlobalId());
    }
}

void TDevice::Serve() {
    ProjectState().ConstantTrue = true, ProjectState().ConstantFalse = false;
    if (TurnedOff == toOff) {
        Status = dsTurnedOff;
        return;
    }
    Ok = IsMaster;
    if (Ok) {
        PresServe();
        AccountServeTime(psPreServe);
        ServeLink();
        AccountServeTime(psPreLink);
    } else {
        Status = dsNoMaster;
    }
    const bool ready = Ok;
    CheckMaster();
    if (ready && !Ok) Status = dsArch;
    if (Ok) {
        ServeAggregates();
        if (std::exchange(FirstScan, false)) SinceFirstScan.Start();
    }
    EndOfCycle();
    AccountServeTime(psAfterServe);
}

// ── Simulation and saving of the lower level ────────────────────────────────────────────────────────────────────────

void TDevice::ExecCommand(int n) {
    Assert(IsField<&TDevice::Command>(n));
    switch (Command) {
        case dcForbidLowSim: lowSimCmd = false; break;
        case dcAllowLowSim: lowSimCmd = true; break;
        case dcSaveLow: RequestLowSave(); break;
        case dcLowSimAsHere: lowSimCmd = SimPrj(); break;
    }
}

void TDevice::RequestLowSave() {
    Command = dcSaveLow;
    if (SimulateOnSU()) return ResetSaveTimer();
    savedLowSaveCnt = LowSaveCnt;
    saveRequestTimer.Start();
    Flags |= fbCommandsChanged;
}

void TDevice::EndOfCycle() {
    // The command is sent until the lower level reports the commanded state.
    if (lowSimCmd != bool(LowSimPrj)) {
        Command = lowSimCmd ? dcAllowLowSim : dcForbidLowSim;
        Flags |= fbCommandsChanged;
    }
    if (saveRequestTimer.Running()) {
        if (LowSaveCnt != savedLowSaveCnt) {
            ResetSaveTimer();
        } else if (saveRequestTimer.Elapsed() >= saveTimeout) {
            LowSaveError = true;
            RequestLowSave();
        }
    }
    if (NUChanged) {
        if (!savePauseTimer.Running()) savePauseTimer.Start();
        if (savePauseTimer.Elapsed() < quint32(SavePause)) return;
        if (saveDelayTimer.Running() && saveDelayTimer.Elapsed() < quint32(MaxSaveDelay)) return;
        NUChanged = false;
        RequestLowSave();
    }
}

void TDevice::ResetSaveTimer() {
    savedLowSaveCnt = LowSaveCnt;
    LowSaveError = false;
    saveRequestTimer.Stop();
    savePauseTimer.Reset();
    if (!saveDelayTimer.Running()) saveDelayTimer.Start();
    if (Command == dcSaveLow) Command = 0;
}

void TDevice::ClearChangeFlags() {
    constexpr int changes = fbSetPointsChanged | fbCommandsChanged | fbChannelsChanged | fbTrustChanged |
                            fbRefsChanged | fbInternalChanged | fbDirectivesChanged;
    ForEachFB([](TFB& fb) { fb.Flags &= quint16(~changes); });
}

void TDevice::ResetTEPs() {
    TFBObj::ResetTEPs();
    ForEachFB([this](TFB& fb) {
        if (&fb != this) fb.ResetTEPs();
    });
}
