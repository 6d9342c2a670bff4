#include "ports/ip_port.h"

#include "engine/project.h"

THostLookup::THostLookup(const QString& host) {
    if (host.isEmpty())
        Ip = INADDR_ANY;
    else if (const auto dotted = TNetAddress::Parse(host, 0))
        Ip = dotted->Ip;
    else
        answer = ResolveHostLater(host);
}

bool THostLookup::Finished() {
    if (answer.valid() && answer.wait_for(TMsec(0)) == std::future_status::ready) Ip = answer.get();
    return !answer.valid();
}

TTypeDesc TTCPPort::Describe() {
    return {{fkPort, 4},
            fbNoFlags,
            {F<&TTCPPort::IPAddr>(u"IPAddr"_s, u"IP адрес партнера (через пробел можно свой адрес)"_s, dtEditor),
             F<&TTCPPort::ConPause>(u"ConPause"_s, u"Задержка между Connect"_s, dtTuning)}};
}

bool TTCPPort::SettingsChanged() const {
    if (!TFBPort::SettingsChanged() && IPAddr == appliedIPAddr && ConPause == appliedConPause) return false;
    return !connectTimer.Running() || connectTimer.Elapsed() >= ConPause;
}

void TTCPPort::StoreAppliedSettings() {
    TFBPort::StoreAppliedSettings();
    appliedIPAddr = IPAddr;
    appliedConPause = ConPause;
    connectTimer.Start();
}

// A second server of a plant would work the machines against the first.
void TTCPPort::Open() {
    if (InProject() && Project()->IsTrial) return;
    if (Connected == psConnecting) return Advance();
    if (!SettingsChanged()) return;
    Close();
    StoreAppliedSettings();
    const QString pair = AddressPair().trimmed();
    lookups = {THostLookup(pair.section(u' ', 0, 0)), THostLookup(pair.section(u' ', 1).trimmed())};
    Connected = psConnecting;
    Advance();
}

void TTCPPort::Close() {
    lookups.reset();
    Connected = psClosed;
}

void TTCPPort::Fail() {
    Close();
    Connected = psTimeout;
}

void TTCPPort::Advance() {
    try {
        if (!lookups) return Continue();
        if (!lookups->Partner.Finished() || !lookups->Own.Finished()) return;
        const std::optional<quint32> partner = lookups->Partner.Ip, own = lookups->Own.Ip;
        lookups.reset();
        if (!partner || !own) return Fail();
        Begin(*partner, *own);
    } catch (const ESocket&) {
        Fail();
    }
}
