#include <gtest/gtest.h>

#include "ports/controller_link.h"
#include "ports/link_records.h"
#include "ports/modbus_port.h"
#include "ports/modbus_request.h"
#include "ports/transfer.h"
#include "support/hex.h"

TEST(RingBuffer, KeepsOneByteFreeAndWraps) {
    TRingBuffer ring;
    for (const int size : {0, 1}) {
        ring.SetSize(size);
        EXPECT_EQ(ring.Write("a"), 0);
        EXPECT_EQ(ring.Read(1), "");
    }
    ring.SetSize(4);
    EXPECT_EQ(ring.Write("abcde"), 3);
    EXPECT_EQ(ring.Read(2), "ab");
    EXPECT_EQ(ring.Write("xyz"), 2);
    EXPECT_EQ(ring.PeekPtr(0, 3), nullptr);
    EXPECT_EQ(QByteArray(ring.PeekPtr(0, 2), 2), "cx");
    EXPECT_EQ(ring.ReadAt(1, 9), "xy");
    EXPECT_EQ(ring.Read(9), "cxy");
}

TEST(Transport, CarriesEveryByteOverABadLineAndPastTheWrap) {
    for (quint32 seed = 1; seed <= 8; ++seed) {
        const TTransferResult result = RunTransfer({150'000, seed, seed % 2 ? 0 : 10, seed > 4});
        EXPECT_TRUE(result.Intact) << seed;
        EXPECT_GT(result.Resends, 0) << seed;
    }
}

TEST(Transport, FollowsThePeerThroughItsStarts) {
    TLinePlant plant(
        uR"(
    Line : PCrossPort
    Chan : PSavePort
      >Port = A.Line
      .CheckCRC32 = False)"_s);
    TFarEnd& peer = plant.Block<TCrossPort>(u"Line"_s).FarEnd.emplace();
    auto& channel = plant.Block<TSavePort>(u"Chan"_s);
    plant.Step();
    EXPECT_FALSE(channel.EnsureConnected());
    for (const bool repeated : {false, true}) {
        peer.Incoming.push_back(Hex("00 00 00 00 02"));
        peer.Sent.clear();
        plant.Step();
        if (!repeated) channel.Write("AB");
        plant.Step();
        EXPECT_EQ(peer.Sent.back(), Hex("00 00 00 00 04 41 42"));
    }

    // It has got both bytes, and then asks for them again and again: it has begun anew without our knowing.
    peer.Incoming.push_back(Hex("00 00 02 00 00"));
    plant.Step();
    for (int i = 0; i < 50; ++i) {
        peer.Incoming.push_back(Hex("00 00 00 00 01"));
        plant.Step();
        EXPECT_EQ(peer.Sent.back(), Hex("02 00 00 00 00"));
    }
    peer.Incoming.push_back(Hex("00 00 00 00 01"));
    plant.Step();
    EXPECT_EQ(peer.Sent.back(), Hex("00 00 00 00 02"));

    EXPECT_EQ(channel.Write(QByteArray(8000, 'x')), 7335);
    EXPECT_EQ(channel.NOverFlows, 1);
    EXPECT_TRUE(channel.CheckConfig().endsWith(u") нужно установить Timeout больше, чем четыре IdleTime (300) или 0"));
    EXPECT_FALSE(channel.CheckConfig().contains(u'\n'));
}

TEST(ControllerLink, SendsEachBlockOnceAndNoneWhoseAddressWouldNameAnother) {
    QString members = u"\n    Line : PCrossPort upper\n    Link : PFBWLink\n      >Port = A.Line"_s;
    for (int n = 3; n <= 1026; ++n) members += Format(u"\n    E%d : PFBEcho", n);
    TLinePlant plant(members, true);
    TFarEnd& peer = plant.Block<TCrossPort>(u"Line"_s).FarEnd.emplace();
    for (int i = 0; i < 20; ++i) plant.Step(11);

    QByteArray stream;
    for (const QByteArray& piece : peer.Sent) {
        EXPECT_LE(piece.size(), 1450);
        stream += piece;
    }
    std::map<int, int> seen;
    for (TByteReader in(stream); !in.AtEnd() && !seen.contains(lcFirstPassDone);) {
        const int length = in.U16();
        ++seen[in.U16()];
        in.Skip(length - 4);
    }
    for (int member = 2; member <= MaxLinkMember; ++member) EXPECT_EQ(seen[1 << LinkMemberBits | member], 1) << member;
    EXPECT_EQ(seen[1 << LinkMemberBits | 1], 0);
    ASSERT_EQ(plant.Messages.size(), 1);
    EXPECT_TRUE(plant.Messages[0].contains(u"E1024"));
}

// Each protocol gets sound packets with bytes changed, cut off or added, and must still work afterwards.
TEST(Protocols, OutliveMutatedPackets) {
    TLinePlant plant(
        uR"(
    L1 : PCrossPort upper
    Link : PFBWLink
      >Port = A.L1
    Data : PFBData
      @field Runs Bool Статус
      @field Level Float Статус
      @field Text Str Статус
    Motor : PMotor
    L2 : PCrossPort upper
    Datagrams : PSavePort upper
      >Port = A.L2
    L3 : PCrossPort upper
    Stream : PSavePort upper
      >Port = A.L3
      .CheckCRC32 = False
      .UseLen = True
    L4 : PCrossPort upper
    Frames : PModBusPort upper
      >Port = A.L4
    E2 : PFBEcho upper
      >Port = A.Datagrams
    E3 : PFBEcho upper
      >Port = A.Stream
    E4 : PFBEcho upper
      >Port = A.Frames
    L5 : PCrossPort upper
    Got : PFBUniVector upper
      @elements Byte 10
    Bus : PNolBus upper
      >Port = A.L5
      >Got = A.Got)"_s,
        true);
    const QByteArray keepAlive = Hex("08 00 FD 00 00 00 00 00"), frame = Hex("01 83 02 C0 F1");
    const std::vector<std::vector<QByteArray>> samples = {
        {keepAlive, Hex("10 00 03 04 01 80 81 00 00 00 00 00 02 00 41 42"), Hex("0C 00 04 04 03 01 02 03 04 05 06 07")},
        {Hex("CE 69 D3 D7 00 00 00 00 02"), Hex("79 7E 23 13 00 00 00 00 00 41 42")},
        {Hex("00 00 00 00 00 00 02"), Hex("02 00 00 00 00 00 04 41 42"), Hex("00 00 02 00 02 00 01")},
        {frame},
        {frame}};
    std::vector<TFarEnd*> peers;
    for (int n = 1; n <= int(samples.size()); ++n)
        peers.push_back(&plant.Block<TCrossPort>(Format(u"L%d", n)).FarEnd.emplace());
    auto& bus = plant.Block<TNolBus>(u"Bus"_s);
    const auto command = [&](qint32 code) {
        bus.Command = code;
        bus.ExecCommand(1);
    };
    bus.Flags &= ~fbLowerOnly;
    command(TNolBus::bcConnect);

    QRandomGenerator random(14);
    for (int round = 0; round < 5000; ++round) {
        command(TNolBus::bcSend);
        for (size_t i = 0; i < peers.size(); ++i) {
            QByteArray bytes = samples[i][random.bounded(quint32(samples[i].size()))];
            for (int n = random.bounded(3); n > 0; --n)
                bytes[random.bounded(int(bytes.size()))] = char(random.generate());
            if (random.bounded(8) == 0) bytes.truncate(random.bounded(int(bytes.size())));
            if (random.bounded(8) == 0) bytes.append(random.bounded(3000), char(random.generate()));
            peers[i]->Incoming = {bytes};
            peers[i]->Sent.clear();
        }
        plant.Step(random.bounded(4));
    }
    for (const QString& text : plant.Messages) EXPECT_TRUE(text.contains(u"WLink")) << text.toStdString();

    for (TFarEnd* peer : peers) peer->Incoming.clear();
    for (int i = 0; i < 5; ++i) plant.Step(i == 0 ? 600 : 2);
    command(TNolBus::bcSend);
    peers[0]->Incoming = {keepAlive};
    peers[4]->Incoming = {frame};
    plant.Step();
    EXPECT_TRUE(plant.Block<TFBWLink>(u"Link"_s).IsConnected);
    EXPECT_EQ(bus.Message, TNolBus::bmReceived);
}
