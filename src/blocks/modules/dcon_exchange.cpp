// What happens on the line of a DCON bus. The next command is chosen while an answer is awaited, and goes out in the
// cycle in which that answer is complete.
#include <algorithm>
#include <utility>

#include "blocks/modules/dcon_bus.h"
#include "blocks/modules/dcon_models.h"

namespace {

QByteArray FromAnswerOn(const QByteArray& bytes) {
    const auto begins = [](char c) { return c == '!' || c == '>' || c == '?'; };
    return bytes.mid(std::find_if(bytes.cbegin(), bytes.cend(), begins) - bytes.cbegin());
}

bool IsWholeAnswer(const QByteArray& received) {
    return received.contains('\r') || received.size() >= MaxDconLine;
}

// The question costs an exchange, so it is left out right after an answer: nothing loses its power and is back so soon.
bool MustAskFirst(TFBIOBoolOut& outputs) {
    constexpr quint32 justNow = 5;
    return outputs.Held.MustAsk(outputs.Order(), outputs.HeardTimer.Elapsed() <= justNow);
}

}  // namespace

void TFBDisp7188::ServeLine() {
    if (!current) return Send();
    if (Receive()) {
        // The answer to a reset changes the states of modules, so what follows it is chosen afterwards.
        const bool wasReset = current->Kind == dkReset;
        if (!wasReset && !next) Prepare();
        HandleAnswer(*std::exchange(current, {}));
        if (wasReset && next && next->Purpose != TTurn::tpDebug) next.reset();
        Send();
    } else if (Overdue()) {
        GiveUp();
        if (!current) Send();
    } else if (!next) {
        Prepare();
    }
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBDisp7188::Prepare() {
    if (passTimer.Elapsed() > 0) {
        UpdateModules();
        passTimer.Start();
    }
    if (!SendDebugStr.isEmpty()) {
        next = TTurn{TTurn::tpDebug, nullptr, To1251(std::exchange(SendDebugStr, {}))};
        return;
    }
    TFBIO* module = ChooseNext();
    if (module && module->PollState != plIdle) {
        next = TTurn{module->PollState == plReset ? TTurn::tpReset : TTurn::tpData, module};
        return;
    }
    const auto due = [this](const TTickTimer& timer) { return qint64(timer.Elapsed()) >= HostOKPause; };
    if (due(module ? module->WatchDogTimer : sendTimer))
        next = TTurn{TTurn::tpHostOK, module};
    else if (module && AnswersOnlyOrders(*module) && due(module->HeardTimer))
        next = TTurn{TTurn::tpData, module};  // the same order again: the answer tells that the module still has power
    else
        next = TTurn();
}

void TFBDisp7188::Send() {
    if (!next) Prepare();
    if (!SwitchSpeed()) return;
    const TTurn turn = *std::exchange(next, {});
    const std::optional<TDconCommand> command = CommandOf(turn);
    if (!command) return;
    Transmit(command->Text);
    if (command->Kind == dkHostOK) {
        for (TFBIO* module : Modules())
            if (SpeedOf(*module) == Port->Speed) module->WatchDogTimer.Start();
        return;
    }
    current = TExchange{command->Kind, turn.Module, turn.Module ? turn.Module->MaxTimeout : DebugTimeout};
    if (!turn.Module) return;
    turn.Module->SetPollState(plAwaited);
    turn.Module->ClearNoServ();
}

// A port at speed 0 would never open again, so such a module goes with the others.
qint32 TFBDisp7188::SpeedOf(const TFBIO& module) const {
    if (Main8000) return module.UnitNo;
    return module.Speed > 0 ? module.Speed : Port->Speed;
}

// False: the port is being opened at the speed of the next command, which waits.
bool TFBDisp7188::SwitchSpeed() {
    qint32 speed = next->Module ? SpeedOf(*next->Module) : Port->Speed;
    if (next->Purpose == TTurn::tpDebug && (Main8000 || DebugParam > 0)) speed = DebugParam;
    if (speed == Port->Speed) return true;
    Port->Speed = speed;
    Port->Open();
    return Port->Connected == psConnected;
}

std::optional<TDconCommand> TFBDisp7188::CommandOf(const TTurn& turn) {
    if (turn.Purpose == TTurn::tpNothing) return {};
    if (turn.Purpose == TTurn::tpHostOK) return TDconCommand();
    if (turn.Purpose == TTurn::tpDebug) return TDconCommand{dkDebug, turn.DebugText};

    TFBIO& module = *turn.Module;
    const quint8 address = Main8000 ? 0 : module.UnitNo;
    if (turn.Purpose == TTurn::tpReset) return DconResetCommand(address);
    TFBIOBoolOut* outputs = DiscreteOutputs(module);
    if (outputs && Reconsider(*outputs)) {
        module.SetPollState(plBack);
        module.StateTimer.StartAt(module.MaxNoServe);  // its contacts have been read, so it waits for the blocks alone
        return {};
    }
    if (outputs && MustAskFirst(*outputs)) {
        outputs->Held.Asked();
        return DconOutputsQuestion(module, address);
    }
    std::optional<TDconCommand> command;
    if (Guarded(u"TFBDisp7188.BuildDataCommand", &module, [&] { command = DconDataCommand(module, address); })) {
        module.MarkChannelsSent();
        if (outputs) {
            outputs->Held.Sent(outputs->Order());
            outputs->Reconsidered = false;
        }
    } else {  // a module that is set up wrongly fails like one that answers wrongly, and the others get their turns
        module.SetError(true);
        module.SetPollState(plDue);
    }
    return command;
}

// A push could turn a machine back that has just tripped. So what is about to be switched on waits for the blocks when
// contacts have changed since they were served; but only once, or a contact that flickers would hold it up for good.
bool TFBDisp7188::Reconsider(TFBIOBoolOut& outputs) const {
    if (!contactsChanged || outputs.Reconsidered || !outputs.Held.Late(outputs.Order())) return false;
    return outputs.Reconsidered = true;
}

void TFBDisp7188::Transmit(const QByteArray& text) {
    Port->DiscardInput();
    Port->Write(DconLine(text, UseCheckSum));
    sendTimer.Start();
    lineTimer.Start();
}

// The engineer's command breaks in. The module that was asked is asked again, since nobody could tell the answers
// apart.
void TFBDisp7188::SendDebugNow(const QString& text) {
    Assert(Port, u"У диспетчера нет порта"_s);
    if (current) BeginDoubt(current->Timeout);
    if (current && current->Module) current->Module->SetPollState(current->Kind == dkReset ? plReset : plDue);
    Transmit(To1251(text));
    current = TExchange{.Kind = dkDebug, .Module = nullptr, .Timeout = DebugTimeout, .Wanted = false};
}

void TFBDisp7188::DropCommandsOf(const TFBIO& module) {
    if (next && next->Module == &module) next.reset();
    if (current && current->Module == &module) {
        current->Module = nullptr;
        current->Wanted = false;
    }
}

// ── Answers ─────────────────────────────────────────────────────────────────────────────────────────────────────────

// True when the answer is complete, or too long to be one. In doubt, it is so only once nothing follows it.
bool TFBDisp7188::Receive() {
    QByteArray& received = current->Received;
    for (int reads = 0; reads < MaxReadsInCycle; ++reads) {
        const QByteArray bytes = Port->Read(MaxDconLine - int(received.size()));
        if (bytes.isEmpty()) break;
        lineTimer.Start();
        received = FromAnswerOn(WithoutLateResets(received + bytes));
        if (!InDoubt() && IsWholeAnswer(received)) return true;
        for (qsizetype end; (end = received.indexOf('\r')) >= 0;) {
            const QByteArray later = FromAnswerOn(received.mid(end));
            if (later.isEmpty()) break;
            received = later;
            current->Spoilt = true;
            doubt.Start();  // a gateway that has kept many commands passes on the answers to all
        }
    }
    return IsWholeAnswer(received) && (!InDoubt() || qint64(lineTimer.Elapsed()) >= current->Timeout);
}

QByteArray TFBDisp7188::WithoutLateResets(const QByteArray& received) const {
    if (lateResets.empty()) return received;
    QByteArray kept;
    qsizetype from = 0;
    for (qsizetype end; (end = received.indexOf('\r', from)) >= 0; from = end + 1)
        if (!IsLateReset(FromAnswerOn(received.sliced(from, end - from))))
            kept += received.sliced(from, end + 1 - from);
    return kept + received.sliced(from);
}

bool TFBDisp7188::IsLateReset(const QByteArray& line) const {
    if (!current->Module) return false;
    const QByteArray answer = UseCheckSum ? WithoutDconChecksum(line).value_or(QByteArray()) : line;
    return TakeDconAnswer(answer, dkReset, *current->Module) && std::ranges::any_of(lateResets, [&](quint8 address) {
               const bool asked = current->Kind == dkReset && current->Module->UnitNo == address;
               return !asked && DconAnswerFits(answer, dkReset, address);
           });
}

void TFBDisp7188::BeginDoubt(qint32 timeout) {
    constexpr qint64 leastDoubt = 50, leastTimeouts = 3;
    doubtLasts = std::max(leastTimeouts * timeout, leastDoubt);
    doubt.Start();
}

bool TFBDisp7188::Overdue() const {
    constexpr qint64 mostRests = 20;  // another master may never let the line fall quiet
    if (IsWholeAnswer(current->Received)) return sendTimer.Elapsed() > mostRests * current->Timeout;
    // The long answers of analog modules take longer than many a time-out.
    if (current->Module && current->Received.isEmpty()) return current->Module->TimeoutElapsed();
    return qint64(lineTimer.Elapsed()) >= current->Timeout;
}

// The answer may still come, and would pass as that of the next module, whose own would then pass as another's, without
// end. So the line rests as long again, and for a while an answer counts only when it stays alone. Only the answer to a
// reset names its module; so those that are away for long cost the others no more than the time-out.
void TFBDisp7188::GiveUp() {
    const TExchange exchange = *std::exchange(current, {});
    if (exchange.Module && exchange.Kind == dkReset && !Main8000) {
        lateResets.insert(exchange.Module->UnitNo);
    } else if (ModuleCount() > 1) {
        BeginDoubt(exchange.Timeout);
        if (exchange.Wanted) current = TExchange{exchange.Kind, nullptr, exchange.Timeout, false};
        lineTimer.Start();
    }
    if (!exchange.Module) return;
    exchange.Module->SetTimeout(true);
    Fail(*exchange.Module, exchange.Kind);
    AwaitInputs(*exchange.Module);
}

void TFBDisp7188::Fail(TFBIO& module, TDconKind kind) {
    if (kind == dkReset)
        WatchdogSuspected(module);
    else
        module.SetPollState(plDue);
}

void TFBDisp7188::HandleAnswer(const TExchange& exchange) {
    if (!exchange.Wanted) return;
    if (exchange.Kind == dkDebug) {
        RecvDebugStr = From1251(exchange.Received);
        return;
    }
    TFBIO& module = *exchange.Module;
    if (exchange.Spoilt) return module.SetPollState(exchange.Kind == dkReset ? plReset : plDue);  // asked again
    if (module.Al_TimeOut && module.AL_SlowServ) AskTheSilent();
    module.SetTimeout(false);
    const qsizetype end = exchange.Received.indexOf('\r');
    if (end < 0) {
        module.SetError(true);
        return Fail(module, exchange.Kind);
    }

    const QByteArray line = exchange.Received.first(end);
    const std::optional<QByteArray> answer = UseCheckSum ? WithoutDconChecksum(line) : line;
    module.SetChecksumError(!answer);
    if (!answer) return Fail(module, exchange.Kind);

    const auto address = Main8000 ? std::nullopt : std::optional(module.UnitNo);
    TFBIOBoolOut* outputs = DiscreteOutputs(module);
    const TFBIOBoolInp* contacts = module.Type == ioDI ? static_cast<TFBIOBoolInp*>(&module) : nullptr;
    const quint16 before = contacts ? contacts->Word : quint16(0);
    const bool asked = outputs && (exchange.Kind == dkInput || exchange.Kind == dkAddressedInput);
    const bool fits = DconAnswerFits(*answer, exchange.Kind, address);
    bool good = fits && TakeDconAnswer(*answer, exchange.Kind, module);
    if (!good && asked && !outputs->Held.Tells()) {  // it need not know the question
        outputs->Held.Told(0);
        good = true;
    }
    contactsChanged = contactsChanged || (contacts && contacts->Word != before);
    module.SetError(!good);
    // A module whose watchdog has tripped refuses its outputs with "!".
    if (exchange.Kind == dkOutput && answer->startsWith('!')) {
        module.HeardTimer.Start();
        return WatchdogSuspected(module);
    }
    if (!good) {
        // Unless the module refuses, this is another's answer, and its own is still to come.
        if (!fits && !answer->startsWith('?') && ModuleCount() > 1) BeginDoubt(exchange.Timeout);
        return Fail(module, exchange.Kind);
    }
    if (exchange.Kind == dkReset) {
        if (lateResets.erase(module.UnitNo) > 0) BeginDoubt(exchange.Timeout);  // it is back, and perhaps slow
        return StatusWasReset(module);
    }

    if (module.PollState == plAwaited) module.SetPollState(plIdle);  // outputs may have been found lost
    module.Ok = true;
    module.HeardTimer.Start();
    for (TFBIO* part : PartsOf(module)) part->WatchDogTimer.Start();
    if (outputs) GoOnWith(*outputs, asked);
}

// An order follows its question at once, or the module could lose its power in between. And the first order is followed
// by a question, which shows whether the module tells how its outputs stand.
void TFBDisp7188::GoOnWith(TFBIOBoolOut& outputs, bool asked) {
    if (!asked) outputs.Held.Taken(outputs.SentOrder());
    const bool goesOn = asked ? outputs.ChannelsChanged() : outputs.Held.MayTell();
    if (!goesOn || outputs.PollState != plIdle) return;
    outputs.SetPollState(plDue);
    if (!next || next->Purpose != TTurn::tpDebug) next = TTurn{TTurn::tpData, &outputs};
}
