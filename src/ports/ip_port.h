// What TCP and UDP ports share: the addresses, the pause between attempts, and an opening in steps that never waits.
#pragma once

#include "base/socket.h"
#include "ports/port.h"

// The address behind a text. Only a host name is asked in the background, by a thread that touches no block.
class THostLookup {
public:
    explicit THostLookup(const QString& host = {});  // empty: any address
    bool Finished();
    std::optional<quint32> Ip;  // none: the name is not known

private:
    std::future<std::optional<quint32>> answer;
};

class TTCPPort : public TFBType<TTCPPort, TFBPort> {
public:
    QString IPAddr = u"192.168.255.1"_s;
    quint16 ConPause = 1000;

    TTCPPort() { COMPort = 21090; }
    static TTypeDesc Describe();
    void PresServe() override { Advance(); }
    void Open() override;
    void Close() override;
    void Advance() override;

protected:
    bool SettingsChanged() const override;
    void StoreAppliedSettings() override;
    virtual QString AddressPair() { return IPAddr; }  // "partner own"
    // The first step once both addresses are known, and the steps after it. An ESocket fails the port.
    virtual void Begin(quint32 partnerIp, quint32 ownIp) = 0;
    virtual void Continue() {}
    void Fail();
    void MayOpenAtOnce() { connectTimer.Reset(); }

private:
    struct TLookups {
        THostLookup Partner, Own;
    };
    std::optional<TLookups> lookups;
    TTickTimer connectTimer;
    QString appliedIPAddr;
    quint16 appliedConPause = 0;
};
