// What happens on the line of a DCON bus. The next command is chosen while an answer is awaited, and goes out in the
// cycle in which that answer is complete.
#include <algorithm>
#include <utility>

#include "blocks/modules/dcon_bus.h"
#include "blocks/modules/dcon_models.h"
#include "engine/device.h"

namespace {

QByteArray FromAnswerOn(const QByteArray& bytes) {
    const auto begins = [](char c) { return c == '!' || c == '>' || c == '?'; };
    return bytes.mid(std::find_if(bytes.cbegin(), bytes.cend(), begins) - bytes.cbegin());
}

bool IsWholeAnswer(const QByteArray& received) {
    return received.contains('\r') || received.size() >= MaxDconLine;
}

}  // namespace

void TFBDisp7188::ServeLine() {
    if (current && Receive()) {
        if (!next && current->Kind != dkReset) Prepare();
        HandleAnswer(*std::exchange(current, {}));
    } else if (current && Overdue()) {
        GiveUp();
    } else if (current && !next) {
        Prepare();
    }
    if (!current) Send();
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBDisp7188::Prepare() {
    if (passTimer.Elapsed() > 0) {
        UpdateModules();
        passTimer.Start();
    }
    TFBIO* module = SendDebugStr.isEmpty() ? ChooseNext() : nullptr;
    const auto due = [this](const TTickTimer& timer) { return qint64(timer.Elapsed()) >= HostOKPause; };
    if (!SendDebugStr.isEmpty())
        next = TTurn{TTurn::tpDebug};
    else if (module && module->PollState != plIdle)
        next = TTurn{module->PollState == plReset ? TTurn::tpReset : TTurn::tpData, module};
    else if (due(module ? module->WatchDogTimer : sendTimer))
        next = TTurn{TTurn::tpHostOK, module};
    else if (module && AnswersOnlyOrders(*module) && due(module->HeardTimer))
        next = TTurn{TTurn::tpData, module};  // the same order again: the answer tells that the module still has power
    else
        next = TTurn();
}

void TFBDisp7188::Send() {
    if (!next) Prepare();
    if (!SwitchSpeed()) return;
    // A push turns its machine over. That may just have tripped, so the blocks are served before.
    TFBIOBoolOut* outputs = next->Purpose == TTurn::tpData ? DiscreteOutputs(*next->Module) : nullptr;
    if (outputs && contactsChanged && step.IsKept() && !outputs->LatePushes().empty()) return;
    const TTurn turn = *std::exchange(next, {});
    const std::optional<TDconCommand> command = CommandOf(turn);
    if (!command) return;
    Transmit(command->Text);
    if (command->Kind == dkReset || command->Kind == dkName) step.AskName(AddressOf(*turn.Module).value_or(0));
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
    if (turn.Purpose == TTurn::tpDebug) return TDconCommand{dkDebug, To1251(std::exchange(SendDebugStr, {}))};

    TFBIO& module = *turn.Module;
    const quint8 address = Main8000 ? 0 : module.UnitNo;
    if (turn.Purpose == TTurn::tpReset) return DconResetCommand(address);
    if (!step.IsKept()) return TDconCommand{dkName, DconResetCommand(address).Text};
    // The question costs an exchange, so it is left out right after an answer: no power is lost and back so soon.
    constexpr quint32 justNow = 5;
    TFBIOBoolOut* outputs = DiscreteOutputs(module);
    const bool asks = outputs && outputs->Held.MustAsk(outputs->Order(), module.HeardTimer.Elapsed() <= justNow);
    return asks ? DconOutputsQuestion(module, address) : DataCommandOf(module);
}

std::optional<TDconCommand> TFBDisp7188::DataCommandOf(TFBIO& module) {
    std::optional<TDconCommand> command;
    const auto build = [&] { command = DconDataCommand(module, Main8000 ? 0 : module.UnitNo); };
    if (!Guarded(u"TFBDisp7188.BuildDataCommand", &module, build)) {
        // A module that is set up wrongly fails like one that answers wrongly, and the others get their turns.
        module.SetError(true);
        module.SetPollState(plDue);
        return {};
    }
    module.MarkChannelsSent();
    if (TFBIOBoolOut* outputs = DiscreteOutputs(module)) outputs->Held.Sent(outputs->Order());
    return command;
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
    if (current) step.Lose();
    if (current && current->Module) current->Module->SetPollState(current->Kind == dkReset ? plReset : plDue);
    Transmit(To1251(text));
    current = TExchange{.Kind = dkHostOK, .Module = nullptr, .Timeout = DebugTimeout};
}

void TFBDisp7188::DropCommandsOf(const TFBIO& module) {
    if (next && next->Module == &module) next.reset();
    if (current && current->Module == &module) current->Module = nullptr;
}

// ── Answers ─────────────────────────────────────────────────────────────────────────────────────────────────────────

// True when the answer is complete, or too long to be one, and counts. Out of step only the name of who was asked does;
// what is before it is old. Another master may never let the line fall quiet, so no wait is longer than the last one.
bool TFBDisp7188::Receive() {
    QByteArray& received = current->Received;
    const bool nameOnly = !step.IsKept() && current->Module;
    for (int reads = 0; reads < MaxReadsInCycle; ++reads) {
        const QByteArray bytes = Port->Read(MaxDconLine);
        if (bytes.isEmpty()) break;
        lineTimer.Start();
        if (received.size() >= MaxDconLine || (nameOnly && received.contains('\r'))) continue;
        received = FromAnswerOn(received + bytes);
        for (qsizetype end; nameOnly && (end = received.indexOf('\r')) >= 0 && !IsName(received.first(end));)
            received = FromAnswerOn(received.mid(end + 1));
        if (nameOnly && received.size() >= MaxDconLine && !received.contains('\r')) received.clear();  // noise
    }
    if (!IsWholeAnswer(received)) return false;
    const qint64 timeout = current->Timeout, sinceSent = sendTimer.Elapsed();
    if (!nameOnly) return !current->Module || !step.OthersTalk() || sinceSent >= timeout;
    return step.WasAskedOnce(AddressOf(*current->Module).value_or(0)) || lineTimer.Elapsed() >= 2 * timeout ||
           sinceSent >= 4 * timeout;
}

bool TFBDisp7188::IsName(const QByteArray& line) const {
    TFBIO& module = *current->Module;
    const QByteArray answer = UseCheckSum ? WithoutDconChecksum(line).value_or(QByteArray()) : line;
    return DconAnswerFits(answer, dkName, AddressOf(module)) && TakeDconAnswer(answer, dkName, module);
}

bool TFBDisp7188::Overdue() const {
    constexpr qint64 mostRests = 20;  // another master may never let the line fall quiet
    // The long answers of analog modules take longer than many a time-out.
    const bool silent = !IsWholeAnswer(current->Received) && qint64(lineTimer.Elapsed()) > current->Timeout;
    return silent || sendTimer.Elapsed() > mostRests * current->Timeout;
}

void TFBDisp7188::GiveUp() {
    const TExchange exchange = *std::exchange(current, {});
    if (exchange.Kind != dkReset) LoseStep();  // that answer would name its module
    if (!exchange.Module) return;
    exchange.Module->SetTimeout(true);
    Fail(*exchange.Module, exchange.Kind);
    AwaitContacts(*exchange.Module);
    StopUnheard(*exchange.Module);
}

// A stop waits for no answer. The order names all outputs, so it must leave none on: they may have been lost meanwhile.
void TFBDisp7188::StopUnheard(TFBIO& module) {
    TFBIOBoolOut* outputs = DiscreteOutputs(module);
    if (!outputs || outputs->Order() != 0 || !outputs->Held.Stops(0) || !Device()->CanLocalOutput) return;
    const std::optional<TDconCommand> command = DataCommandOf(module);
    if (!command) return;
    LoseStep();
    Transmit(command->Text);
    current = TExchange{.Kind = command->Kind, .Module = nullptr, .Timeout = module.MaxTimeout};
}

void TFBDisp7188::Fail(TFBIO& module, TDconKind kind) {
    if (kind == dkReset)
        WatchdogSuspected(module);
    else
        module.SetPollState(plDue);
}

void TFBDisp7188::HandleAnswer(const TExchange& exchange) {
    if (exchange.Kind == dkDebug) RecvDebugStr = From1251(exchange.Received);
    if (!exchange.Module) return;
    if (exchange.Kind == dkReset) next.reset();  // the states of modules change, so it is chosen afterwards
    TFBIO& module = *exchange.Module;
    if (module.Al_TimeOut && module.AL_SlowServ) AskTheSilent();
    module.SetTimeout(false);
    if (exchange.Kind == dkName) {
        step.Find();
        return GoOnWith(module);
    }
    const qsizetype end = exchange.Received.indexOf('\r');
    if (end < 0) {
        module.SetError(true);
        return Fail(module, exchange.Kind);
    }

    const QByteArray line = exchange.Received.first(end);
    const std::optional<QByteArray> answer = UseCheckSum ? WithoutDconChecksum(line) : line;
    module.SetChecksumError(!answer);
    if (!answer) return Fail(module, exchange.Kind);

    TFBIOBoolOut* outputs = DiscreteOutputs(module);
    const bool asked = outputs && (exchange.Kind == dkInput || exchange.Kind == dkAddressedInput);
    const bool unknown = asked && answer->startsWith('?');  // it does not know the question, so its orders must do
    const bool alone =
        outputs || FromAnswerOn(exchange.Received.mid(end + 1)).isEmpty();  // but a stop must get through
    const bool good = unknown || (alone && DconAnswerFits(*answer, exchange.Kind, AddressOf(module)) &&
                                  TakeDconAnswer(*answer, exchange.Kind, module));
    module.SetError(!good);
    // A module whose watchdog has tripped refuses its outputs with "!".
    if (exchange.Kind == dkOutput && *answer == "!") {
        module.HeardTimer.Start();
        return WatchdogSuspected(module);
    }
    if (!good) {
        if (!answer->startsWith('?')) {  // unless it refuses, this is another's
            LoseStep();
            step.HearOthers();
        }
        return Fail(module, exchange.Kind);
    }
    step.Find();
    if (exchange.Kind == dkReset) return StatusWasReset(module);

    if (module.PollState == plAwaited) module.SetPollState(plIdle);  // outputs may have been found lost
    module.Ok = true;
    if (module.Type == ioDI && module.ChannelsChanged()) {
        contactsChanged = true;
        module.MarkChannelsSent();
    }
    module.HeardTimer.Start();
    for (TFBIO* part : PartsOf(module)) part->WatchDogTimer.Start();
    if (outputs && !asked) outputs->Held.Taken(outputs->SentOrder());
    // An order follows its question at once, or the module could lose its power in between.
    if (asked && outputs->ChannelsChanged() && outputs->PollState == plIdle) GoOnWith(module);
}

void TFBDisp7188::GoOnWith(TFBIO& module) {
    module.SetPollState(plDue);
    next = TTurn{TTurn::tpData, &module};
}
