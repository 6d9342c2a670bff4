// The group manager talks over one port to a concentrator of up to eight doser lines. Their drivers leave command words
// in its fields and read their feeders from its table.
#pragma once

#include <array>

#include "blocks/dosers/concentrator_frames.h"
#include "ports/port.h"

class TLLDriver final : public TFBType<TLLDriver, TFB> {
public:
    std::array<qint32, MaxDoserBlocks> Commands{};  // each is sent once and cleared
    quint8 AENumber = 0, FeederNumber = 0, fStatus = 0;
    qint32 fMass = 0;
    float fCompPercent = 0, fLoadPercent = 0;
    quint8 Sim = 0;
    quint16 WatchDogTime = 500;
    QString FeedersStr = u"10000000"_s;
    quint8 BitMask = 1, Alarms = 0;
    TFBPort* Port = nullptr;

    static TTypeDesc Describe();
    void Serve() override;

    struct TReport {
        TFeederState State;
        TTickTimer Age;  // does not run before the first report
    };
    const TReport& GetState(int block, int feeder) const;  // both from 1
    bool IsConnected() const;
    bool IsCutOff() const;                        // it has no port, or that could not be opened
    bool IsOverdue(int block, int feeder) const;  // the concentrator has long told nothing of it

private:
    bool IsSimulated() const { return SimPrj() && Sim != 0; }
    void CountFeeders();
    bool KeepAlive();
    bool Send(const QByteArray& frame);
    void SendCommands();
    void Receive();
    void Take(const TStateFrame& frame);

    std::array<std::array<TReport, MaxFeeders>, MaxDoserBlocks> table{};
    QByteArray counts;    // of the feeders of each block
    QByteArray received;  // the beginning of a state frame
    TTickTimer heartbeat, sinceStart;
    bool resend = false, portFailed = false, outOfStep = false;
};
