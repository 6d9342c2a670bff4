// Polls the modules on one serial bus, a command at a time: the most urgent module comes next, and a broadcast keeps
// the watchdogs of the quiet ones from tripping. One address may stand behind several modules of the project, its
// inputs and its outputs for instance; a status reset and a watchdog concern them all.
//
// An output goes out when its module has its turn. One that has something on is asked first what it has lost, unless it
// has just answered. After a missing answer the blocks are served once before, and a push that turns its starter over
// waits for the contacts. A stop that leaves nothing on also goes to a module that does not answer.
#pragma once

#include "blocks/modules/dcon_protocol.h"
#include "blocks/modules/dispatcher.h"
#include "blocks/modules/line_step.h"
#include "engine/line_work.h"
#include "ports/port.h"

class TFBIOBoolOut;

class TFBDisp7188 final : public TFBType<TFBDisp7188, TFBDisp>, public TLineWorker {
public:
    qint16 AveReady = 0, AveWait = 0;  // the wait in milliseconds
    TBool UseCheckSum;
    qint32 HostOKPause = 200;
    TBool Main8000;  // a rack in the place of a bus: every address is 00, and the port's speed selects the slot
    TBool IsAnotherMaster;
    QString SendDebugStr, RecvDebugStr;
    quint16 DebugTimeout = 20;
    qint32 DebugParam = 0;
    TFBPort* Port = nullptr;
    TIn<TBool> Cond;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override;
    void PresServe() override;
    void WorkOnLine() override;
    void ExecCommand(int n) override;
    void CommandToNU(int n) override;
    QString CheckConfig() override;

    void AddModule(TFBIO& module) override;
    void RemoveModule(TFBIO& module) override;
    void ModuleStarted(TFBIO& module) override;
    void ModuleStateChanged(TFBIO& module, TPollState state) override;
    quint16 DispSubtype() const override { return Port ? Port->COMPort : 0; }
    TModuleChoices UnitTypeList(const TFBIO* module) const override;
    TModuleChoices Prop1Values(const TFBIO& module) const override;
    TModuleChoices Prop2Values(const TFBIO& module) const override;
    int MaxChannels(const TFBIO& module) const override;
    bool Feature1() const override { return true; }
    bool Feature2(const TFBIO*) const override { return true; }
    bool Feature4() const override { return true; }

private:
    // The command that goes out next. Its text is made only then, so that outputs never leave with an old value.
    struct TTurn {
        enum TPurpose : quint8 { tpNothing, tpHostOK, tpReset, tpData, tpDebug };
        TPurpose Purpose = tpNothing;
        TFBIO* Module = nullptr;  // of a broadcast: the one at whose speed it goes out
        QByteArray DebugText = {};
    };
    // The command on the line. One that nobody wants any more still holds the line until its answer or its time-out: a
    // data answer names no address and would pass as the next module's.
    struct TExchange {
        TDconKind Kind;
        TFBIO* Module;
        qint32 Timeout;
        bool Wanted = true;
        QByteArray Received = {};
    };

    // ── The modules (dcon_bus.cpp)
    void BeginPolling();
    void Enlist(TFBIO& module);
    void LendSpeed(TFBIO& module) const;
    void ForgetArrivals();
    void UpdateModules();
    void FollowFirstReading();
    void UpdateModule(TFBIO& module);
    void WatchdogSuspected(const TFBIO& module);
    void StatusWasReset(const TFBIO& module);
    void AskTheSilent();
    void AskOneOfTheSilent();
    void AwaitContacts(const TFBIO& module);
    bool ContactsRead(qint64 within) const;
    bool MustWait(TFBIO& module) const;
    void ReleaseOutputs();
    void NoteWait(const TFBIO& module);
    TFBIO* ChooseNext();

    // ── The line (dcon_exchange.cpp)
    void ServeLine();
    void Prepare();
    void Send();
    bool SwitchSpeed();
    std::optional<TDconCommand> CommandOf(const TTurn& turn);
    std::optional<TDconCommand> DataCommandOf(TFBIO& module);
    void Transmit(const QByteArray& text);
    void SendDebugNow(const QString& text);
    void LoseStep() {
        if (ModuleCount() > 1) step.Lose();
    }
    bool Receive();
    bool IsName(const QByteArray& line) const;
    bool Overdue() const;
    void GiveUp();
    void StopUnheard(TFBIO& module);
    void HandleAnswer(const TExchange& exchange);
    void GoOnWith(TFBIO& module);
    void Fail(TFBIO& module, TDconKind kind);
    void DropCommandsOf(const TFBIO& module);
    qint32 SpeedOf(const TFBIO& module) const;
    std::optional<quint8> AddressOf(const TFBIO& module) const {
        return Main8000 ? std::nullopt : std::optional(module.UnitNo);
    }

    std::optional<TTurn> next;  // none: still to be chosen
    std::optional<TExchange> current;
    TLineStep step;
    TTickTimer lineTimer;  // since anything was sent or heard
    TTickTimer sendTimer, passTimer, initTimer, silentTimer;
    qint64 initBudget = 0, waitSum = 0, readySum = 0;
    size_t scanPos = 0;
    int readyCount = 0;
    bool polling = false, outputsOwed = false;
    bool contactsChanged = false;  // and no block has seen that yet
    bool arrivalsSeen = false;     // a cycle has been served since the last ones were forgotten
};
