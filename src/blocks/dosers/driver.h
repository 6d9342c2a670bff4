// The driver of a doser line: up to three feeders that one instrument runs to a common set point. It goes round its
// steps, one request at a time: the feeders' states, then whatever is due. A request is answered by the instrument on
// its own port (in a thread), by the table of a group manager, or by a simulated doser.
//
// What has failed stays due. The instrument has one command for start and stop, so that goes out only on a state that
// was read after the last one and after the last failure or silence.
#pragma once

#include <array>
#include <deque>

#include "blocks/dosers/feeder.h"
#include "blocks/dosers/group_manager.h"
#include "blocks/dosers/instrument_thread.h"

class TDriver final : public TFBType<TDriver, TFBObj> {
public:
    quint16 Sim = 0;
    quint8 Nfdrs = 0;
    float FB = 0, FBIntegr = 0, SP = 0;
    qint32 Tgr = 0;
    TBool ADir, FQR, FSP;
    quint16 TMdl = 0;
    TBool AL_SLEEP, AL_IOFAIL, AL_IL, AL_STOP, AL_ESC, S1, S2, L0, FRM;
    float HourMass = 0;
    quint8 EU = 0;
    float UseTime = 0, AEDISCR = 0;
    TBool ManualMode;
    float Mass_old = 0;
    TBool SaveToFlash;

    TIn<TBool> IL0;
    TIn<float> AISP;
    TFeeder *Feeders1 = nullptr, *Feeders2 = nullptr, *Feeders3 = nullptr;
    TFBPort* Port = nullptr;
    TLLDriver* LLManager = nullptr;

    TInstrumentLimits Limits;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override { Reinitialise(); }
    void Done() override;
    void Serve() override;
    void ExecCommand(int n) override;  // TDoserCommand
    void ResetTEPField(int n) override;
    QString CheckConfig() override;
    QString CommandList(TCommandListKind kind) const override;
    QString ValueName(int n, const TFieldValue& value) const override;

    bool IsSimulated() const { return SimPrj() && Sim != 0; }
    std::array<TFeeder*, MaxFeeders> Feeders() const { return {Feeders1, Feeders2, Feeders3}; }  // nil: not connected
    TFeeder* Feeder(int k) const { return Feeders().at(size_t(k - 1)); }

private:
    enum TStep : quint8 {
        spState1 = 1,
        spState2,
        spState3,
        spResetFault,
        spSetPoint,
        spStart,
        spStop,
        spShare1,
        spShare2,
        spShare3,
        spResetMass,
        spSync,
    };
    // Whom the driver talks to. What it has learnt holds only as long as this stays the same.
    struct TPeer {
        bool Simulated = false;
        TFBPort* Port = nullptr;
        TLLDriver* Manager = nullptr;
        int Block = 0;
        std::array<TFeeder*, MaxFeeders> Feeders{};
        bool operator==(const TPeer&) const = default;
    };

    // driver.cpp: commands and the cycle
    void FollowPeer();
    void Reinitialise();
    void DropRequest();
    void BeginServing();
    void OfferCommands();
    bool PortIsReady();
    void WatchInterlock();
    void WatchEntries();
    void ShareBetweenTwo(const TFeeder& edited);
    void EndEntries();
    void OrderShares(bool ordered);
    void TakeOrderedShares();

    // driver_steps.cpp: the round
    void RunStep();
    std::optional<TDoserRequest> DueRequest();
    std::optional<TDoserRequest> DueState(int k);
    std::optional<TDoserRequest> DueFaultReset();
    std::optional<TDoserRequest> DueSetPoint();
    std::optional<TDoserRequest> DueShare(int k);
    void Post(const TDoserRequest& due);
    std::optional<TDoserResult> Result();
    void Finish(const TDoserResult& result);
    void Failed();
    void DoubtState();
    void TakeState(TFeeder& feeder, const TFeederState& state);
    void EndPoll();
    void MassesWereReset();
    bool AnyFeeder(TFeederStatusBit status) const;
    double LoadSP(double setPoint) const { return EU != 0 ? setPoint * 1000 : setPoint; }
    double MassUnit() const { return EU == 1 ? 1000 : 1; }

    // driver_peers.cpp: the group manager and the simulated doser
    qint32* CommandField() const;
    void PassToManager(qint32 word);
    void HandOverWords();
    void StopBehindManager();
    bool ReportsAreOverdue() const;
    TDoserResult AskManager() const;
    TDoserResult AskSimulatedDoser();
    TFeederState SimulatedState(const TFeeder& feeder, quint32 ticks) const;

    TPeer peer;
    std::unique_ptr<AEThread> worker;  // made by the first request on a port
    TStep step = spSync;
    std::optional<TDoserRequest> request;  // the step waits for it
    TTickTimer requestTimer, pollTimer, entryTimer;

    bool firstRead = true;      // the next whole poll gives ADir
    bool otherCounters = true;  // it counts masses that this block has not followed, so the hour's base moves along
    bool pollIsWhole = false;   // every feeder has answered so far
    bool stateKnown = false;    // a start or a stop may go out
    bool hasFailed = false;     // since the last whole poll
    bool alarmsCleared = false, massResetReq = false;
    float lastSP = 0, postedSP = 0;
    bool sharesOrdered = false;
    std::array<std::optional<float>, MaxFeeders> dueShares;  // as they stood at the order
    bool setPointRefused = false, sharesRefused = false;     // they do not fit the protocol

    std::deque<qint32> words;  // for the manager, whose field holds one at a time
    TTickTimer sinceStop;      // since the manager has sent the last stop

    std::array<TTickTimer, MaxFeeders> sinceSimulated;  // since each simulated feeder was last read
};
