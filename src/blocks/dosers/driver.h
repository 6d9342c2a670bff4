// The driver of a doser line: up to three feeders that one instrument runs to a common set point. It goes round its
// steps, one request at a time: the feeders' states, then whatever is due. A request is answered by the instrument on
// its own port (in a thread), by the table of a group manager, or by a simulated doser.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>

#include "blocks/dosers/feeder.h"
#include "blocks/dosers/group_manager.h"
#include "blocks/dosers/instrument_thread.h"
#include "engine/machine.h"

class TDriver final : public TFBType<TDriver, TFBObj>, public TMachine {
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
    bool KnowsItsState() const override { return order != orNone || peer.Simulated; }
    TBool* Directive() override { return &ADir; }
    void ToldUnheard(bool on) override {
        if (!on) TakeCommand(false);
    }
    std::array<TFeeder*, MaxFeeders> Feeders() const { return {Feeders1, Feeders2, Feeders3}; }  // nil: not connected
    TFeeder* Feeder(int k) const { return Feeders().at(size_t(k - 1)); }

private:
    enum TStep : quint8 {
        spState1 = 1,
        spState2,
        spState3,
        spResetFault,
        spSetPoint,
        spShare1,
        spShare2,
        spShare3,
        spResetMass,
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

    enum TOrder : quint8 {
        orNone,  // nobody has ordered anything yet
        orDue,   // it must go out, whatever the line seems to do
        orTold,  // a line that does otherwise has fallen off, or is stopped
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
    void TakeShares();
    bool SharesAddUp() const;

    // driver_orders.cpp: what becomes of an order to start or to stop
    void TakeCommand(bool on);
    void TakeOrders();
    void Order(bool on);
    bool IsDue(bool on) const { return order == orDue && wanted == on; }
    void Tell(bool on);
    bool IsLate(bool runs) const;
    void CompareWithOrder(bool runs);
    void TakeOver(bool runs);
    void TakeBack();
    void DoubtState();
    void RenewSettings();
    bool IsSetUp() const;
    std::optional<TDoserRequest> DueSwitch() const;
    void Switched(bool on, const TDoserResult& result);

    // driver_steps.cpp: the round
    void RunStep();
    void PollNext();
    std::optional<TDoserRequest> DueRequest();
    std::optional<TDoserRequest> DueState(int k);
    std::optional<TDoserRequest> DueFaultReset();
    std::optional<TDoserRequest> DueSetPoint();
    std::optional<TDoserRequest> DueShare(int k);
    void Post(const TDoserRequest& due);
    std::optional<TDoserResult> Result();
    void Finish(const TDoserResult& result);
    void Failed();
    void TakeState(TFeeder& feeder, const TFeederState& state);
    void SetMass(TFeeder& feeder, float mass);
    void EndPoll();
    bool AnyFeeder(TFeederStatusBit status) const;
    bool AnyShareIsDue() const { return std::ranges::count(shareDue, true) > 0; }
    bool AnyShareIsKnown() const { return shares != decltype(shares)(); }
    double LoadSP(double setPoint) const { return EU != 0 ? setPoint * 1000 : setPoint; }
    double MassUnit() const { return EU == 1 ? 1000 : 1; }

    // driver_peers.cpp: the group manager and the simulated doser
    qint32* CommandField() const;
    void PassToManager(qint32 word);
    void HandOverWords();
    bool CannotTellManager() const;
    quint32 AgeOfState(bool runs) const;
    void WatchReports();
    TDoserResult AskManager() const;
    TDoserResult AskSimulatedDoser();
    TFeederState SimulatedState(const TFeeder& feeder, quint32 ticks) const;

    TPeer peer;
    std::unique_ptr<AEThread> worker;  // made by the first request on a port
    TStep step = spState1;
    std::optional<TDoserRequest> request;  // the step waits for it
    TTickTimer requestTimer, pollTimer, entryTimer;

    TOrder order = orNone;
    bool wanted = false;        // to run, by the last order
    bool told = false;          // to run, as the line has last heard
    TTickTimer sinceTold;       // until it has been seen to follow
    TTickTimer sinceTakenBack;  // since ADir was last taken back, or written again all the same
    bool inDoubt = true;        // no poll was whole since the last failure or silence
    bool hears = false;         // all has been heard that the interlock goes by

    bool otherCounters = true;  // it counts masses that this block has not followed, so the hour's base moves along
    double baseMoves = 0;       // since the last whole poll, where a counter fell
    bool pollIsWhole = false;   // every feeder has answered so far
    bool alarmsCleared = false, massResetReq = false;
    float lastSP = NAN, postedSP = 0;                     // NaN: the set point is due
    std::array<std::optional<float>, MaxFeeders> shares;  // as they stood at the last order
    std::array<bool, MaxFeeders> shareDue{};
    bool sharesOrdered = false;
    bool setPointRefused = false, sharesRefused = false;  // they do not fit the protocol

    std::deque<qint32> words;  // for the manager, whose field holds one at a time

    std::array<TTickTimer, MaxFeeders> sinceSimulated;  // since each simulated feeder was last read
};
