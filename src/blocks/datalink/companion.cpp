#include "blocks/datalink/companion.h"

#include "base/log.h"
#include "blocks/modules/imitation.h"
#include "engine/level.h"
#include "engine/project.h"
#include "ports/memory_port.h"
#include "ports/udp_port.h"

namespace {

constexpr int simulationBasePort = 21500;  // the controller's number is added
constexpr int primingRounds = 5;
// In time-outs of a reader: when the links are first judged, and when a silent peer is given up.
constexpr quint32 firstJudgement = 2, lastJudgement = 30;

// A port of the companion's own. It is given the controller, whose name decides about the automatic address, but it
// stands in no aggregate, so the project neither stores nor serves it.
template <class Port>
TFBOwner<TFBPort> MakeOwnPort(TDevice& device) {
    TFBOwner<TFBPort> port(new Port);
    port->Construct(&device, {}, Port::StaticInfo());
    port->COMPort = quint16(simulationBasePort + device.DevNo());
    return port;
}

TDTag StateTag(const char* name, TDLinkState& state) {
    return {{name, fdtByte}, &state};
}

}  // namespace

TDDev::TDDev(TDevice& device, TControllerPasses passes)
    : device(device), passes(std::move(passes)), allowed(device.CanImit) {
    transport.SendPeriod = 20;
    transport.RetryCount = 15;
    transport.PacketFormat.Real48 = true;
    for (TSide& side : sides) side.Write.Enable = &writersEnabled;
}

void TDDev::Allow(bool on) {
    if (std::exchange(allowed, on) == on) return;
    Reset();
    if (!on) GiveBackDispatchers();
    ShowMessageUnmuted(u"Имитация для контроллера "_s + device.Name() + (on ? u" возобновлена"_s : u" прекращена"_s));
}

void TDDev::MarkFBChanged(const TFB& fb) {
    anyChange = sides[SimLevelOf(fb)].Changed = true;
}

// ── Beginning ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TDDev::Reset() {
    transport.Port = nullptr;
    port.reset();
    started = Linked = sameTagsTold = portFaultTold = false;
    superviseTimer.Reset();
    peerLowRead = peerLowWrite = dlUnknown;
    for (TSide& side : sides) {
        transport.RemoveLink(side.Read);
        transport.RemoveLink(side.Write);
        side.PeerRead = dlNoLink;
        side.Changed = side.DataSeen = side.Read.DataReceived = false;
        side.MayWarn = true;
    }
}

void TDDev::Begin() {
    hasNUSide = FBOnlyOnUpperLevel(&device) || device.SimulateOnSU();
    isSimulating = device.Project()->IsUnderscoreFile();
    anyChange = false;
    TakeDispatchers();
    TakeTags();
    ConfigureLinks();
    if (isSimulating) Prime();
    writersEnabled = false;
    started = true;
    transport.Serve();
}

void TDDev::ConfigureLinks() {
    if (SimulationOverSharedMemory) {
        port = MakeOwnPort<TTesselPort>(device);
        port->Format = isSimulating ? u"RW"_s : u"WR"_s;
    } else {
        port = MakeOwnPort<TUDPPort>(device);
    }
    transport.Port = port.get();
    for (TSide& side : UsedSides()) {
        side.Read.Name = SimLinkName(device.Name(), sdRead, side.Level);
        side.Write.Name = SimLinkName(device.Name(), sdWrite, side.Level);
        side.Write.ProjectName = device.Project()->GetName();
        transport.AddLink(side.Read);
        transport.AddLink(side.Write);
    }
    transport.Restart();
    superviseTimer.Start();
}

void TDDev::TakeTags() {
    try {
        for (TSide& side : UsedSides()) {
            side.Read.SetTags(TagsOf(side, sdRead));
            side.Write.SetTags(TagsOf(side, sdWrite));
        }
    } catch (const ESameSimTags& e) {
        if (!std::exchange(sameTagsTold, true)) ShowEngineMessage(e.Message);
        throw EAbort();
    }
    sameTagsTold = false;
    layout = device.Project()->LayoutChanges;
}

// The plant's values, and behind them the states of this side's links: so each side knows whether the other hears it.
std::vector<TDTag> TDDev::TagsOf(TSide& side, TSimDirection direction) {
    std::vector<TDTag> tags = BuildTagList(device, direction, side.Level);
    const bool reads = direction == sdRead;
    if (side.Level == slUpper) {
        TDLinkState& lowRead = hasNUSide ? sides[slLower].Read.State : noLowerSide;
        TDLinkState& lowWrite = hasNUSide ? sides[slLower].PeerRead : noLowerSide;
        tags.push_back(StateTag("LowRead", reads ? peerLowRead : lowRead));
        tags.push_back(StateTag("LowWrt", reads ? peerLowWrite : lowWrite));
    }
    tags.push_back(StateTag("BackWrt", reads ? side.PeerRead : side.Read.State));
    return tags;
}

// The simulated controller waits for its first inputs, and this one would wait for its outputs: so the model runs a
// little before the two have met.
void TDDev::Prime() {
    for (int round = 0; round < primingRounds && !anyChange; ++round) {
        {
            const TScoped status(device.Status, device.Status);
            for (int i = 0; i < primingRounds; ++i) passes.Aggregates();
        }
        const TScoped output(device.CanLocalOutput, true);
        OutputsAllowed = true;
        passes.PreServe();
        ServeDispatchers(true);
    }
    writersEnabled = true;
    for (int i = 0; i < primingRounds; ++i) transport.Serve();
}

// ── The dispatchers ─────────────────────────────────────────────────────────────────────────────────────────────────

void TDDev::TakeDispatchers() {
    device.ForEachFB([this](TFB& fb) {
        auto* dispatcher = dynamic_cast<TFBDisp*>(&fb);
        if (!dispatcher || fb.Is(kyImitator) || !device.RemoveFromPresServe(fb)) return;
        dispatcher->ClearCounters();
        dispatcher->Ok = false;
        dispatchers.push_back(dispatcher);
    });
}

void TDDev::GiveBackDispatchers() {
    while (!dispatchers.empty()) {
        TFBDisp& dispatcher = *dispatchers.back();
        dispatchers.pop_back();
        device.AddToPresServe(dispatcher);
        if (dispatcher.RunsElsewhere()) continue;
        dispatcher.Ok = false;
        Guarded(u"TFB.Start", &dispatcher, [&] { dispatcher.Start(); });
    }
}

void TDDev::Forget(const TFB& fb) {
    std::erase(dispatchers, &fb);
}

void TDDev::ServeDispatchers(bool outputsAllowed) {
    OutputsAllowed = outputsAllowed;
    for (TFBDisp* dispatcher : dispatchers)
        if (!dispatcher->RunsElsewhere()) ServeIOImitation(*dispatcher);
}

// ── The pass ────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TDDev::Serve() {
    if (!started) Begin();
    if (layout != device.Project()->LayoutChanges) TakeTags();

    for (TSide& side : sides) side.Read.DataReceived = false;
    if (isSimulating || Linked) ServeDispatchers(true);
    for (TSide& side : UsedSides())
        if (side.Changed && transport.MakeDue(side.Write)) side.Changed = false;
    writersEnabled = Linked;
    transport.Serve();

    JudgeLink();
    if (sides[slUpper].Read.DataReceived || sides[slLower].Read.DataReceived) ServeDispatchers(false);
    OutputsAllowed = true;
    Supervise();
    return Linked;
}

// The simulated side needs its first inputs too.
void TDDev::JudgeLink() {
    bool described = true, fed = true;
    for (TSide& side : UsedSides()) {
        if (side.Read.State == dlNoLink) {
            side.PeerRead = dlNoLink;
            if (side.Level == slUpper) peerLowRead = peerLowWrite = dlUnknown;
            if (!superviseTimer.Running()) superviseTimer.Start();
        }
        side.DataSeen = side.DataSeen || side.Read.DataReceived;
        described = described && CarriesValues(side.Read.State);
        fed = fed && side.DataSeen;
    }
    if (!described) sides[slUpper].DataSeen = sides[slLower].DataSeen = false;
    Linked = described && (isSimulating || fed);
}

// ── Telling why there is no link ────────────────────────────────────────────────────────────────────────────────────

void TDDev::Supervise() {
    if (superviseTimer.Elapsed() < firstJudgement * transport.ReaderTimeout()) return;
    bool undecided = false;
    if (port->Connected == psConnected) {
        portFaultTold = false;
        for (TSide& side : UsedSides()) undecided |= SuperviseSide(side);
    } else if (!std::exchange(portFaultTold, true)) {
        ShowEngineMessage(u"Не удалось открыть UDP порт для внешней имитации контроллера "_s + device.Name());
    }
    if (!undecided) superviseTimer.Reset();  // until the link drops again
}

// True while the peer may still come.
bool TDDev::SuperviseSide(TSide& side) {
    const TDLinkState state = side.Read.State;
    if (state == dlOk) side.MayWarn = true;
    if (state == dlOk || !side.MayWarn) return false;
    if (!CarriesValues(state) && superviseTimer.Elapsed() < lastJudgement * transport.ReaderTimeout()) return true;

    side.MayWarn = false;
    const QString level = SimLevelName(side.Level);
    if (CarriesValues(state))
        ShowEngineMessage(
            Format(u"При запуске внешней имитации НЕ НАШЛОСЬ соответствия имён для УСО контроллера %s на %s. Вероятно "
                   u"имитационный и имитируемый проекты НЕ СООТВЕТСТВУЮТ друг другу. Не нашлись тэги: %s",
                   device.Name(), level, side.Read.MissingTags().join(u", "_s)));
    else
        ShowMessageUnmuted(Format(u"У контроллера %s нет связи с ИТОУ или проектом по %s.", device.Name(), level));
    return false;
}
