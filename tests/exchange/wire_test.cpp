#include <gtest/gtest.h>
#include <sys/socket.h>

#include "base/crc32.h"
#include "exchange/discovery.h"
#include "exchange/link.h"
#include "exchange/package.h"
#include "support/hex.h"

namespace {

const TDateTime noon = JoinDateTime({2008, 3, 15, 12});

void Feed(TNetFrameReader& reader, QByteArrayView bytes) {
    while (!bytes.isEmpty()) {
        const auto room = reader.Room();
        const qsizetype n = std::min<qsizetype>(bytes.size(), qsizetype(room.size()));
        std::copy_n(bytes.begin(), n, room.begin());
        reader.Received(size_t(n));
        bytes = bytes.sliced(n);
    }
}

}  // namespace

TEST(Frame, HeadersAndPieces) {
    const struct {
        qint32 Command;
        TDateTime Time;
        QByteArray Payload;
        const char* Header;
    } cases[] = {
        {cmProject, 0, Hex("02"), "01000000 01000000 0000000000000000 54698926"},
        {cmChanges, noon, Hex("01000000 00000000 0100 0B 0E000000 00000000504CE340 01000000"),
         "04000000 1B000000 00000000504CE340 662BFD0B"},
        {cmWrite, noon, Hex("0000000000000000"), "07000000 08000000 00000000504CE340 98A0B359"},
        {cmPing, noon, {}, "03000000 00000000 00000000504CE340 E19A8E8B"},
        {cmSlice, noon, QByteArray(300'000, 'x'), nullptr},
    };
    QByteArray stream;
    for (const auto& c : cases) {
        const auto header = FrameHeader(c.Command, c.Payload.size(), c.Time);
        const QByteArray head(header.data(), header.size());
        if (c.Header) {
            EXPECT_EQ(head.toHex(), Hex(c.Header).toHex());
        }
        stream += head + c.Payload;
    }
    for (qsizetype step : {1, 7, 4096, 1 << 20}) {
        TNetFrameReader reader;
        TNetFrame frame;
        size_t next = 0;
        for (qsizetype at = 0; at < stream.size(); at += step) {
            Feed(reader, QByteArrayView(stream).sliced(at, std::min(step, stream.size() - at)));
            while (reader.Next(frame)) {
                ASSERT_LT(next, std::size(cases));
                EXPECT_EQ(frame.Command, cases[next].Command);
                EXPECT_EQ(frame.Time, cases[next].Time);
                EXPECT_EQ(frame.Payload, cases[next].Payload);
                ++next;
            }
        }
        EXPECT_EQ(next, std::size(cases)) << "in steps of " << step;
    }
}

TEST(Frame, DamageEndsTheLink) {
    const std::pair<const char*, const char16_t*> cases[] = {
        {"03000000 00000000 00000000504CE340 E19A8E8A", u"Неверный формат команды."},
        {"0C000000 00000000 0000000000000000 6267 66B4", u"Неверный код команды (12)."},
        {"04000000 FFFFFFFF 0000000000000000", u"Неверный размер команды (-1)."},
        {"04000000 01000010 0000000000000000", u"Неверный размер команды (268435457)."},
    };
    for (const auto& [bytes, message] : cases) {
        QByteArray header = Hex(bytes);
        if (header.size() == 16) {
            const quint32 crc = CalcCRC32(header);
            header.append(reinterpret_cast<const char*>(&crc), 4);
        }
        TNetFrameReader reader;
        Feed(reader, header);
        TNetFrame frame;
        try {
            reader.Next(frame);
            ADD_FAILURE() << bytes;
        } catch (const ENetFrame& e) {
            EXPECT_EQ(e.Message, QString::fromUtf16(message));
        }
    }
}

// A wrong length would swallow all that the peer says later, so its bytes do not prolong the wait.
TEST(Frame, OneThatDoesNotEndIsNoSignOfLife) {
    int ends[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends), 0);
    const TSocket peer(ends[0]);
    TNetLink link(TSocket(ends[1]), u"peer"_s);
    link.SilenceLimit = TNetLink::FrameLimit * 2;
    const TMoment given = link.SilenceEnds();
    const auto header = FrameHeader(cmChanges, 100, noon);
    ASSERT_EQ(send(peer.Fd(), header.data(), header.size(), 0), FrameHeaderSize);
    link.Work([](const TNetFrame&) { ADD_FAILURE(); });
    EXPECT_EQ(link.SilenceEnds(), given);
}

TEST(Package, ToTheByteAndBack) {
    TFieldsDataBuff package;
    EXPECT_EQ(package.Pack(), Hex("0000000000000000"));
    package.AddField({0, 0, 4}, TFieldValue::Of(u"MAIN"_s), noon);
    package.AddField({0, 0, 5}, TFieldValue::Of(u"РЕЗ"_s), noon);
    package.AddField({5, 2, 40}, TFieldValue::Of(fdtFloat, 12.5), noon);
    const QByteArray bytes = package.Pack().toByteArray();
    EXPECT_EQ(
        bytes.toHex(),
        Hex("03000000 0B000000 0000 00 04000000 00000000504CE340 00000000 0000 00 05000000 00000000504CE340 01000000"
            "0500 02 28000000 00000000504CE340 00004841 4D41494E0D0A D0C5C70D0A")
            .toHex());

    // Packing is no end: more may follow, and a line end in a value does not shift the strings behind it.
    package.AddField({1, 1, 7}, TFieldValue::Of(u"два\r\nслова"_s), noon);
    package.AddField({1, 2, 8}, TFieldValue::Of(QString()), noon);
    package.AddField({1, 3, 9}, TFieldValue::Of(fdtInt, -2), noon);
    package.AddRaw(5, 3, 0x01020304);
    TFieldsDataBuff read;
    read.Unpack(package.Pack());
    ASSERT_EQ(read.Count(), 7);
    EXPECT_EQ(read.Value(1, fdtStr).Text, u"РЕЗ"_s);
    EXPECT_EQ(read.Value(2, fdtFloat).Number(), 12.5);
    EXPECT_EQ(read.Value(3, fdtStr).Text, u"два  слова"_s);
    EXPECT_EQ(read.Value(4, fdtStr).Text, QString());
    EXPECT_EQ(read.Value(5, fdtInt).Number(), -2);
    EXPECT_EQ(read.Item(6).Addr, (TTagAddr{5, 3, -1}));
    EXPECT_EQ(read.Item(6).Value, 0x01020304u);
    EXPECT_THROW(read.Value(6, fdtStr), ERangeError);

    // Many items may name one long line, and no field takes more than MaxLongStr.
    package.Clear();
    package.AddField({}, TFieldValue::Of(QString(1 << 20, u'x')), noon);
    read.Unpack(package.Pack());
    EXPECT_EQ(read.Line(0).size(), MaxLongStr + 1);

    // Foreign line ends, and texts without any item.
    const QByteArray item = bytes.mid(8, 19);
    read.Unpack(Hex("01000000 08000000") + item + QByteArray("a\rb\n\0c\r\n", 8));
    EXPECT_EQ(read.LineCount(), 3);
    EXPECT_EQ(read.Line(2), u"c"_s);
    read.Unpack(Hex("00000000 02000000 610A"));
    EXPECT_EQ(read.Count() + read.LineCount(), 0);

    for (const char* lie :
         {"", "01000000", "FFFFFFFF 00000000", "FFFFFF7F 00000000", "01000000 01000000", "01000000 FFFFFFFF"})
        EXPECT_THROW(read.Unpack(Hex(lie) + (QByteArray(lie).size() > 9 ? item : QByteArray())), EError) << lie;
    EXPECT_EQ(read.Count(), 0);
}

TEST(Search, ToTheByteAndBack) {
    const TMasterRecord asks{19020, u"OPER1"_s, 1, 0, u"Demo"_s}, answers{19020, u"SRV"_s, 0, 0, u"Demo"_s};
    const QByteArray request = PackSearch(asks);
    EXPECT_EQ(request, Hex("01 01 37000000 4C4A0000 05 4F50455231") + QByteArray(10, '\0') + Hex("01 00 04 44656D6F") +
                           QByteArray(28, '\0'));
    EXPECT_EQ(PackSearch(answers), Hex("01 00 37000000 4C4A0000 03 535256") + QByteArray(12, '\0') +
                                       Hex("00 00 04 44656D6F") + QByteArray(28, '\0'));
    EXPECT_EQ(UnpackSearch(request)->Host, u"OPER1"_s);
    EXPECT_FALSE(UnpackSearch(request.first(60)));
    EXPECT_FALSE(UnpackSearch(QByteArray(request).replace(10, 1, "\x10")));
}

// A machine without a network finds the server on itself; the answers of other plants are passed over.
TEST(Search, TheRightAnswerAmongOthers) {
    const int port = 30000 + getpid() % 20000;
    TSearchAnswer server(port, u"Demo"_s, u"SRV"_s);
    TWaker waker;
    TCmdClient client(port, u"DEMO"_s, u"OPER1"_s);
    const auto network = client.SendTo;
    client.SendTo = [&](const TSocket& socket, TNetAddress to, QByteArrayView bytes) {
        if (to.Ip != LoopbackIp) return ENETUNREACH;
        const int sent = network(socket, to, bytes);
        server.Work();
        return sent;
    };
    EXPECT_TRUE(client.FindMaster(TMsec(1000), waker));
    EXPECT_EQ(client.Master.Host, u"SRV"_s);
    EXPECT_EQ(client.MasterIp, LoopbackIp);
    EXPECT_TRUE(client.Local());
    client.Master.Host = client.Own.Host;  // Debian calls every machine "debian"
    client.MasterIp = 0xC0000201;
    EXPECT_FALSE(client.Local());

    TCmdClient stranger(port, u"Other"_s, u"OPER1"_s);
    stranger.SendTo = client.SendTo;
    EXPECT_FALSE(stranger.FindMaster(TMsec(50), waker));
    EXPECT_EQ(stranger.Master.BasePort, -1);

    // A flood of requests does not hold the server.
    const TSocket flood = OpenUdp({});
    for (int i = 0; i < 100; ++i) network(flood, {LoopbackIp, quint16(port + 1)}, PackSearch(client.Own));
    server.Work();
    pollfd more{server.Fd(), POLLIN, 0};
    EXPECT_EQ(poll(&more, 1, 0), 1);
}
