// The companion of a controller under external simulation. It takes the real dispatchers out of the cycle, and trades
// the raw values of their modules and the frames of imitation ports with the other project over DataLink. Both projects
// run the same companion; the one that simulates speaks first.
#pragma once

#include "blocks/datalink/exchange.h"
#include "blocks/datalink/simulation_tags.h"
#include "engine/external_simulation.h"
#include "ports/port.h"

class TFBDisp;

class TDDev final : public TServedCompanion {
public:
    TDDev(TDevice& device, TControllerPasses passes);

    void Allow(bool on) override;
    bool Serve() override;
    void Forget(const TFB& fb) override;
    bool ChangedFlagFor(const TFB& fb) const override { return sides[SimLevelOf(fb)].Read.DataReceived; }
    void MarkFBChanged(const TFB& fb) override;

private:
    // The blocks of each level have a pair of links.
    struct TSide {
        TSimLevel Level;
        TDLinkRead Read = {};
        TDLinkWrite Write = {};
        TDLinkState PeerRead = dlNoLink;  // how the peer reads what we write
        bool Changed = false;             // new outputs shall go out at once
        bool DataSeen = false;            // since the link came up
        bool MayWarn = true;
    };
    std::span<TSide> UsedSides() { return std::span(sides).first(hasNUSide ? 2 : 1); }

    void Reset();
    void Begin();
    void ConfigureLinks();
    void TakeTags();
    std::vector<TDTag> TagsOf(TSide& side, TSimDirection direction);
    void Prime();
    void TakeDispatchers();
    void GiveBackDispatchers();
    void ServeDispatchers(bool outputsAllowed);
    void JudgeLink();
    void Supervise();
    bool SuperviseSide(TSide& side);

    TDevice& device;
    const TControllerPasses passes;
    TFBOwner<TFBPort> port;  // outside the project
    TDConf transport;
    std::array<TSide, 2> sides{{{slUpper}, {slLower}}};
    std::vector<TFBDisp*> dispatchers;
    TBool writersEnabled;
    TDLinkState peerLowRead = dlUnknown, peerLowWrite = dlUnknown;
    TDLinkState noLowerSide = dlNoLink;  // what is sent for the states of a level that is not simulated
    TTickTimer superviseTimer;
    quint32 layout = 0;  // of the project when the tags were taken
    bool allowed, started = false, hasNUSide = false, isSimulating = false, anyChange = false;
    bool sameTagsTold = false, portFaultTold = false;
};
