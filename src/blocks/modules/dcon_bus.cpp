// The bus as a block, and the states of its modules. What happens on the line is in dcon_exchange.cpp.
#include "blocks/modules/dcon_bus.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "blocks/modules/dcon_models.h"
#include "engine/device.h"
#include "engine/naming.h"

namespace {

constexpr qint64 longSilence = 200;  // whoever has given an order no longer reckons with it

qint64 TicksOf(const TTickTimer& timer) {
    return timer.Elapsed();
}

bool ExchangeHasFailed(const TFBIO& module) {
    return module.Al_TimeOut || module.Al_Error || module.Al_Checksum;
}

// One that has just answered a reset no longer does, though its alarm stays until more has gone well. And an order does
// not wait because some answers got lost: where the same hardware answers for another block, it is there.
bool KeepsFailing(const TFBIO& module) {
    const auto fails = [](const TFBIO* part) { return part->AL_SlowServ && ExchangeHasFailed(*part); };
    return fails(&module) && (!module.IsOutputModule() || std::ranges::all_of(PartsOf(module), fails));
}

// How long a module may wait for the line. One that keeps failing must not hold up the others.
qint32 AllowedWait(const TFBIO& module) {
    return KeepsFailing(module) ? module.WathcDogTime : module.MaxNoServe;
}

// The ticks by which a module's next command is late.
qint64 UrgencyOf(const TFBIO& module) {
    if (module.PollState == plIdle)
        return TicksOf(AnswersOnlyOrders(module) ? module.HeardTimer : module.WatchDogTimer) - module.WathcDogTime;
    if (module.PollState == plReset && !module.AL_SlowServ) return TicksOf(module.StateTimer);
    return TicksOf(module.StateTimer) - AllowedWait(module);
}

bool IsStopping(TFBIO& module) {
    TFBIOBoolOut* outputs = DiscreteOutputs(module);
    return outputs && outputs->Held.Stops(outputs->Order());
}

}  // namespace

TTypeDesc TFBDisp7188::Describe() {
    using T = TFBDisp7188;
    return {
        {fkDispatcher, 1},
        fbLink,
        {F<&T::AveReady>(u"AveReady"_s, u"Среднее количество модулей УСО, готовых к обмену"_s, dtComputed),
         F<&T::AveWait>(u"AveWait"_s, u"Среднее время ожидания обмена"_s, dtComputed),
         F<&T::UseCheckSum>(u"UseCheckSum"_s, u"Использовать контрольную сумму"_s, dtEditor),
         F<&T::HostOKPause>(u"HostOKPause"_s, u"Минимальная пауза между посылками команды Host OK"_s, dtTuning),
         F<&T::Main8000>(u"Main8000"_s, u"Основная коризина на 8000"_s, dtEditor),
         F<&T::IsAnotherMaster>(u"IsAnotherMaster"_s, u"Обнаружено присутствие другого мастера"_s, dtAlarm).Alarm(4),
         F<&T::SendDebugStr>(u"SendDebugStr"_s, u"Команда для наладки УСО"_s, dtCommand),
         F<&T::RecvDebugStr>(u"RecvDebugStr"_s, u"Ответ на команду для наладки УСО"_s, dtStatus),
         F<&T::DebugTimeout>(u"DebugTimeout"_s, u"Таймаут команд для наладки УСО"_s, dtTuning),
         F<&T::DebugParam>(u"DebugParam"_s, u"Скорость порта (или номер слота) для команд наладки УСО"_s, dtSetPoint)},
        {PortRef<&T::Port>(), R<&T::Cond>(rkAny, u"Cond"_s, u"Флаг выполнения"_s, acOptional)}};
}

void TFBDisp7188::InitRefs() {
    TFBDisp::InitRefs();
    for (TFBIO* module : Modules()) LendSpeed(*module);  // those that stand before the bus in the project
}

void TFBDisp7188::Start() {
    TFBDisp::Start();
    IsAnotherMaster = false;
    AveReady = AveWait = 0;
    next.reset();
    current.reset();
    initBudget = waitSum = readySum = 0;
    scanPos = 0;
    step = {};
    polling = arrivalsSeen = false;
}

void TFBDisp7188::PresServe() {
    ForgetArrivals();
    arrivalsSeen = true;
    if (!Cond.Or(true)) {
        for (TFBIO* module : Modules()) AwaitContacts(*module);
        Ok = true;
        return;
    }
    if (!polling) BeginPolling();
    if (RunsElsewhere()) {
        Ok = true;
        return TFB::PresServe();
    }
    constexpr int manyErrors = 3;
    if (!IsAnotherMaster && Errors > 0 && (Errors >= manyErrors || Errors >= ModuleCount() / 3)) {
        IsAnotherMaster = true;
        if (current) current->Received.clear();
    }

    if (Port && Port->EnsureConnected()) {
        AskForLineWork();
        ServeLine();
        return ReleaseOutputs();
    }
    if (current) {
        current->Received.clear();
        if (Overdue()) GiveUp();
    }
    UpdateModules();
    if (!Port) Ok = true;
}

void TFBDisp7188::WorkOnLine() {
    ForgetArrivals();
    if (Port && Port->Connected == psConnected) Guarded(u"TFBDisp7188.WorkOnLine", this, [this] { ServeLine(); });
}

void TFBDisp7188::ExecCommand(int n) {
    if (!IsField<&TFBDisp7188::SendDebugStr>(n)) return;
    RecvDebugStr.clear();
    if (SendDebugStr.isEmpty() || ProjectState().RefEditMode) return;
    SendDebugNow(SendDebugStr);
    SendDebugStr.clear();
}

void TFBDisp7188::CommandToNU(int n) {
    if (IsField<&TFBDisp7188::SendDebugStr>(n)) SendDebugStr.truncate(MaxDconLine);
}

QString TFBDisp7188::CheckConfig() {
    QString text;
    for (const TFBIO* module : ModulesToCheck())
        for (const TFBIO* other : LaterOnSamePlace(*module))
            if (other->Speed != module->Speed)
                AddLine(text, Format(u"%s и %s должны быть настроены на одинаковую скорость обмена", DescribeFB(module),
                                     DescribeFB(other)));
    if (Main8000 && UseCheckSum)
        AddLine(text, Format(u"В %s нельзя одновременно устанавливать использование контрольной суммы и работу с "
                             u"основной корзиной 8000",
                             DescribeFB(this)));
    return text;
}

// ── Modules come and go ─────────────────────────────────────────────────────────────────────────────────────────────

void TFBDisp7188::AddModule(TFBIO& module) {
    const bool newcomer = module.Dispatcher != this;
    TFBDisp::AddModule(module);
    LendSpeed(module);
    if (!newcomer || !polling) return;
    ModuleStarted(module);
    Enlist(module);
}

void TFBDisp7188::RemoveModule(TFBIO& module) {
    DropCommandsOf(module);
    TFBDisp::RemoveModule(module);
}

void TFBDisp7188::LendSpeed(TFBIO& module) const {
    if (module.Speed == 0 && Port) module.Speed = Port->Speed;
}

void TFBDisp7188::ModuleStarted(TFBIO& module) {
    if (const auto* format = DconInputFormat(module)) static_cast<TFBIOFlt&>(module).SetRange(format->Range);
    if (const auto* format = DconOutputFormat(module)) static_cast<TFBIOFlt&>(module).SetRange(format->Range);
}

TModuleChoices TFBDisp7188::UnitTypeList(const TFBIO* module) const {
    return DconModelList(module);
}
TModuleChoices TFBDisp7188::Prop1Values(const TFBIO& module) const {
    return DconProp1Values(module);
}
TModuleChoices TFBDisp7188::Prop2Values(const TFBIO& module) const {
    return DconProp2Values(module);
}
int TFBDisp7188::MaxChannels(const TFBIO& module) const {
    return DconChannels(module);
}

void TFBDisp7188::BeginPolling() {
    for (TFBIO* module : Modules()) Enlist(*module);
    initTimer.Start();
    passTimer.Start();
    polling = true;
}

// Nothing is known of the module yet. That is an alarm, but no failure to count.
void TFBDisp7188::Enlist(TFBIO& module) {
    module.SetPollState(plReset);
    module.WatchDogTimer.Start();
    module.HeardTimer.Start();
    module.Al_NoServ = module.Al_WatchDog = module.Al_NoData = true;
    module.Ok = module.RunsElsewhere();
    NoServs = ModulesWith(&TFBIO::Al_NoServ);
    WatchDogs = ModulesWith(&TFBIO::Al_WatchDog);
    initBudget += 2 * (qint64(module.MaxNoServe) + module.MaxTimeout);
}

// ── The states of the modules ───────────────────────────────────────────────────────────────────────────────────────

// New analog data is marked as such for one cycle of the blocks that use it.
void TFBDisp7188::ForgetArrivals() {
    if (!std::exchange(arrivalsSeen, false)) return;
    for (TFBIO* module : Modules())
        if (module->Type == ioAI) module->DataArrived = false;
}

void TFBDisp7188::UpdateModules() {
    FollowFirstReading();
    AskOneOfTheSilent();
    for (TFBIO* module : Modules()) UpdateModule(*module);
    NoDatas = ModulesWith(&TFBIO::Al_NoData);
}

// The controller waits until every module has answered or failed; then all outputs are written once. A lost answer is
// no failure yet: a motor whose contact came late would be found running unasked, and stopped.
void TFBDisp7188::FollowFirstReading() {
    if (!Ok) {
        constexpr int wrongAnswers = 3;  // they never come in a series, since they end a silence
        const auto heard = [](const TFBIO* module) {
            return module->Ok || module->AL_SlowServ || module->NError + module->NChecksum >= wrongAnswers;
        };
        Ok = std::ranges::all_of(Modules(), heard) || TicksOf(initTimer) > initBudget;
        outputsOwed = true;
    } else if (outputsOwed && Device()->CanLocalOutput) {
        outputsOwed = false;
        for (TFBIO* module : Modules())
            if (module->IsOutputModule() && module->PollState == plIdle) module->SetPollState(plDue);
    }
}

void TFBDisp7188::UpdateModule(TFBIO& module) {
    const bool output = module.IsOutputModule();
    if (module.PollState != plAwaited && !module.Al_WatchDog && TicksOf(module.WatchDogTimer) > module.MaxWatchDog)
        WatchdogSuspected(module);

    const qint64 waited = TicksOf(module.StateTimer);
    if (module.PollState == plIdle) {
        if (waited > module.MinNoServe && (!output || module.ChannelsChanged())) module.SetPollState(plDue);
    } else if (module.PollState == plReset || module.PollState == plDue) {
        // One that is silent too, among others: the answer to a reset tells whose it is, so nobody has to wait for it.
        const bool silent = module.Al_TimeOut && ModuleCount() > 1;
        if ((output || silent) && KeepsFailing(module) && module.PollState == plDue) module.SetPollState(plReset);
        if (waited > AllowedWait(module) && !module.Al_NoServ) module.SetNoServ();
    }
    module.Al_NoData = module.Al_NoServ || module.Al_WatchDog || ExchangeHasFailed(module);
}

void TFBDisp7188::WatchdogSuspected(const TFBIO& module) {
    for (TFBIO* part : PartsOf(module)) {
        part->SetPollState(plReset);
        part->SetWatchDog();
    }
}

void TFBDisp7188::StatusWasReset(const TFBIO& module) {
    const bool wasSilent =
        std::ranges::all_of(PartsOf(module), [](const TFBIO* part) { return TicksOf(part->HeardTimer) > longSilence; });
    for (TFBIO* part : PartsOf(module)) {
        part->ClearWatchDogAndError();
        if (part != &module) part->SetTimeout(false);
        part->WatchDogTimer.Start();
        TFBIOBoolOut* outputs = DiscreteOutputs(*part);
        if (outputs && wasSilent && Device()->CanLocalOutput) outputs->Held.WasAway(outputs->Order());
        if (part->PollState != plReset && part->PollState != plAwaited && !AnswersOnlyOrders(*part)) continue;
        const bool output = part->IsOutputModule(), heldBack = output && !Device()->CanLocalOutput;
        part->SetPollState(heldBack ? plIdle : output ? plBack : plDue);
        if (heldBack) part->Ok = true;
    }
}

// What has brought one module back, the power of a cabinet or the line, has perhaps brought others too.
void TFBDisp7188::AskTheSilent() {
    for (TFBIO* module : Modules())
        if (module->PollState == plReset && KeepsFailing(*module)) module->StateTimer.StartAt(module->WathcDogTime);
}

// A stop may wait for it, and the others would keep the line busy. The first to answer brings its whole cabinet back,
// so the time-outs cost no more than one a second.
void TFBDisp7188::AskOneOfTheSilent() {
    constexpr quint32 pause = 100, itsTurn = 50;
    if (silentTimer.Running() && silentTimer.Elapsed() < pause) return;
    silentTimer.Start();
    TFBIO* longest = nullptr;
    for (TFBIO* module : Modules())
        if (module->PollState == plReset && KeepsFailing(*module) &&
            (!longest || module->StateTimer.Elapsed() > longest->StateTimer.Elapsed()))
            longest = module;
    const qint64 soon = longest ? longest->WathcDogTime - qint64(itsTurn) : 0;
    if (longest && TicksOf(longest->StateTimer) < soon) longest->StateTimer.StartAt(qint32(soon));
}

// A module that has not answered may have lost its power for a moment. The contacts tell what has become of the
// machines, and an order from before could start one.
void TFBDisp7188::AwaitContacts(const TFBIO& module) {
    for (TFBIO* part : PartsOf(module))
        if (part->IsOutputModule() && (part->PollState == plIdle || part->PollState == plDue))
            part->SetPollState(plBack);
}

// The contacts of a module's machines may hang on another, which has been away with it. One that stays silent is asked
// once, and all of them are waited for a second at most.
bool TFBDisp7188::ContactsRead(qint64 within) const {
    constexpr qint64 patience = 100;
    bool all = true;
    for (TFBIO* module : Modules()) {
        const bool silent = module->PollState == plReset;
        if (module->Type != ioDI || TicksOf(silent ? module->StateTimer : module->HeardTimer) <= within) continue;
        if (silent) module->StateTimer.StartAt(module->WathcDogTime);
        all = false;
    }
    return all || within > patience;
}

// A push turns its machine over, so it waits for the contacts, once. Whatever else is to start waits until the machines
// know what the module has lost, and a stop for nobody.
bool TFBDisp7188::MustWait(TFBIO& module) const {
    TFBIOBoolOut* outputs = DiscreteOutputs(module);
    if (!outputs) return false;
    return outputs->Held.HasLost() ? outputs->Held.Late(outputs->Order())
                                   : !outputs->HasWaited && outputs->HasLatePush();
}

// The blocks are served before the line goes on. So whatever had run on a module that is back is found fallen off, and
// the rest goes on as the plant wants it now.
void TFBDisp7188::ReleaseOutputs() {
    for (TFBIO* module : Modules()) {
        TFBIOBoolOut* outputs = DiscreteOutputs(*module);
        const qint64 waited = TicksOf(module->StateTimer);
        const bool waits = module->PollState == plBack;
        if (outputs && waits && waited > longSilence) outputs->Held.WasAway(outputs->Order());
        if (outputs && outputs->Held.HasLost() && module->PollState != plReset) outputs->TellMachines();
        const bool isBack = waits && (!MustWait(*module) || ContactsRead(waited));
        if (isBack) {
            module->SetPollState(plDue);
            module->StateTimer.StartAt(module->MaxNoServe / 2);  // it has waited, so its turn comes soon
        }
        if (!outputs) continue;
        outputs->HasWaited = outputs->HasWaited || isBack;
        if (isBack || (contactsChanged && module->PollState != plReset)) outputs->ReconsiderPushes();
    }
    contactsChanged = false;
}

void TFBDisp7188::ModuleStateChanged(TFBIO& module, TPollState state) {
    if (state == plReset || state == plBack) {
        DropCommandsOf(module);
        if (TFBIOBoolOut* outputs = DiscreteOutputs(module)) outputs->HasWaited = false;
    }
    if (module.PollState == plDue) NoteWait(module);
}

// Each sum is a hundred times a mean over about a hundred exchanges.
void TFBDisp7188::NoteWait(const TFBIO& module) {
    const qint64 waited = TicksOf(module.StateTimer);
    waitSum = waitSum == 0 ? 100 * waited : waitSum + waited - waitSum / 100;
    readySum = AveReady == 0 ? 100 * readyCount : readySum + readyCount - readySum / 100;
    AveWait = qint16((10 * waitSum + 50) / 100);
    AveReady = qint16((readySum + 50) / 100);
}

// The scan begins at another place each time, so that equally urgent modules take turns.
TFBIO* TFBDisp7188::ChooseNext() {
    const std::vector<TFBIO*>& all = Modules();
    const size_t first = scanPos < all.size() ? scanPos : 0;
    TFBIO* best = nullptr;
    qint64 bestUrgency = 0;
    readyCount = 0;
    for (size_t n = 0; n < all.size(); ++n) {
        const size_t i = (first + n) % all.size();
        if (all[i]->PollState == plAwaited || all[i]->PollState == plBack) continue;
        if (all[i]->PollState == plDue) ++readyCount;
        qint64 urgency = UrgencyOf(*all[i]);
        if (!step.IsKept() && IsStopping(*all[i])) urgency += all[i]->MaxNoServe;  // on a bad line all takes long
        if (best && urgency <= bestUrgency) continue;
        best = all[i];
        bestUrgency = urgency;
        scanPos = i + 1;
    }
    ++scanPos;
    return best;
}
