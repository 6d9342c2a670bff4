// Random bytes from one transport channel to another over a bad line.
#pragma once

#include "ports/error_port.h"
#include "ports/line_plant.h"
#include "ports/null_modem.h"
#include "ports/transport.h"

struct TTransfer {
    int Bytes = 0;
    quint32 Seed = 1;
    int DamagedOneIn = 0;
    bool Stream = false;  // the line joins packets and splits them anew
};

struct TTransferResult {
    bool Intact;
    quint32 Ticks;
    int Resends;
};

// One packet in twenty is lost in each direction.
inline TTransferResult RunTransfer(const TTransfer& transfer) {
    const QString end =
        uR"(
    Line# : PCrossPort
    Bad# : PErrPort
      >Port = A.Line#
      .SendLostPkt = 20
      .RecvLostPkt = 0
      .SendErrByte = %d
    Chan# : PSavePort
      >Port = A.Bad#
      .TimeOut = 0
      .UseLen = %d)"_s;
    const QString text = Format(end, transfer.DamagedOneIn, int(transfer.Stream));
    TLinePlant plant(QString(text).replace(u'#', u'1') + QString(text).replace(u'#', u'2'));
    TFarEnd &near = plant.Block<TCrossPort>(u"Line1"_s).FarEnd.emplace(),
            &far = plant.Block<TCrossPort>(u"Line2"_s).FarEnd.emplace();
    plant.Block<TErrPort>(u"Bad1"_s).Random.seed(transfer.Seed);
    plant.Block<TErrPort>(u"Bad2"_s).Random.seed(~transfer.Seed);
    auto &sender = plant.Block<TSavePort>(u"Chan1"_s), &receiver = plant.Block<TSavePort>(u"Chan2"_s);

    QRandomGenerator random(transfer.Seed);
    const auto carry = [&](TFarEnd& from, TFarEnd& to) {
        for (const QByteArray& packet : std::exchange(from.Sent, {})) {
            const int cut = transfer.Stream ? random.bounded(int(packet.size())) : 0;
            if (cut > 0 && !to.Incoming.empty())
                to.Incoming.back() += packet.first(cut);
            else if (cut > 0)
                to.Incoming.push_back(packet.first(cut));
            to.Incoming.push_back(packet.sliced(cut));
        }
    };
    QByteArray data(transfer.Bytes, 0), arrived;
    for (char& byte : data) byte = char(random.generate());
    for (qsizetype written = 0; arrived.size() < data.size() && TSteppedClock::Tick < quint32(transfer.Bytes);) {
        plant.Step(5);
        if (sender.EnsureConnected()) written += sender.Write(data.mid(written, 1 + random.bounded(4000)));
        if (receiver.EnsureConnected()) arrived += receiver.Read(0xFFFF);
        carry(near, far);
        carry(far, near);
    }
    return {arrived == data && plant.Messages.isEmpty(), TSteppedClock::Tick, sender.NSendSeqErr};
}
