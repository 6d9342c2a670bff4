#include <gtest/gtest.h>

#include <QRandomGenerator>

#include "blocks/datalink/imitation_port.h"
#include "blocks/datalink/link_blocks.h"
#include "engine/image.h"
#include "ports/line_plant.h"
#include "ports/null_modem.h"
#include "support/hex.h"

namespace {

// Two configurators whose packets pass through the test's hands.
struct DataLink : testing::Test {
    void Build(const QString& links, int packetSize = 1467) {
        QString text;
        for (const QString& end : {u"W"_s, u"R"_s})
            text += Format(
                u"\n    %0:sLine : PCrossPort\n    %0:s : PFBDataConf\n      >Port = A.%0:sLine"
                u"\n      .PktTimeOut = 10\n      .PktSize = %1:d",
                end, packetSize);
        plant.emplace(text + links);
        writerEnd = &plant->Block<TCrossPort>(u"WLine"_s).FarEnd.emplace();
        readerEnd = &plant->Block<TCrossPort>(u"RLine"_s).FarEnd.emplace();
    }

    // The fields are written "Name Kind", with commas between.
    static QString Link(const QString& name, bool writes, const QString& fields) {
        QString text = Format(u"\n    %s : PFBDataLink%s\n      @link Mill\n      >DataConf = A.%s", name,
                              writes ? u"Write"_s : u"Read"_s, writes ? u"W"_s : u"R"_s);
        for (const QString& field : fields.split(u", "_s)) text += u"\n      @field "_s + field;
        return text;
    }

    void Run(int periods, const std::function<void(QByteArray&)>& onTheWay = {}) {
        for (int i = 0; i < periods; ++i) {
            plant->Step(10);
            for (QByteArray& packet : std::exchange(writerEnd->Sent, {})) {
                EXPECT_LE(packet.size(), plant->Block<TFBDataConf>(u"W"_s).PktSize);
                if (onTheWay) onTheWay(packet);
                readerEnd->Incoming.push_back(packet);
            }
            for (const QByteArray& packet : std::exchange(readerEnd->Sent, {})) writerEnd->Incoming.push_back(packet);
        }
    }

    template <class T>
    T& Value(const char16_t* block, int field) {
        return *static_cast<T*>(plant->Block<TFB>(QString::fromUtf16(block)).FieldAddr(field));
    }
    TDLinkRead& Reader() { return plant->Block<TFBDataLinkRead>(u"In"_s).Link; }

    std::optional<TLinePlant> plant;
    TFarEnd *writerEnd = nullptr, *readerEnd = nullptr;
};

const QString twoPages = u"Pressure Float, Moisture Float, Fineness Float, Capacity Float"_s;
constexpr int twoEntries = 70;  // a packet size

}  // namespace

TEST_F(DataLink, ALostPageIsAskedForAndARenamedTagLosesItsSlot) {
    Build(Link(u"Out"_s, true, twoPages) + Link(u"In"_s, false, u"Capacity Float, Pressure Float"_s), twoEntries);
    Value<float>(u"Out", 1) = 1;
    Value<float>(u"Out", 4) = 4;
    Run(10, [](QByteArray& packet) {
        if (packet.contains("Capacity")) packet.chop(1);
    });
    EXPECT_EQ(Reader().State, dlConfiguring);
    EXPECT_EQ(Value<float>(u"In", 2), 0);
    Run(10);
    EXPECT_EQ(Reader().State, dlOk);
    EXPECT_EQ(Value<float>(u"In", 1), 4);

    auto& writer = plant->Block<TFBDataLinkWrite>(u"Out"_s);
    writer.DefineField(4, u"Velocity"_s, {}, dtStatus, fdtFloat);
    writer.InitRefs();
    Value<float>(u"Out", 1) = 2;
    Value<float>(u"Out", 4) = 99;
    Run(10);
    EXPECT_EQ(Reader().State, dlTagsMissing);
    EXPECT_EQ(Reader().TagState(0), u"Неверное имя"_s);
    EXPECT_EQ(Value<float>(u"In", 1), 4);
    EXPECT_EQ(Value<float>(u"In", 2), 2);
}

TEST_F(DataLink, StringsGoInTurnsAndOnlyOneThatNeverFitsIsCut) {
    Build(Link(u"Out"_s, true, u"A Str, B Str"_s) + Link(u"More"_s, true, u"C Str, D Str"_s) +
              Link(u"In"_s, false, u"A Str, B Str, C Str, D Str"_s),
          100);
    const QString texts[] = {QString(50, u'а'), QString(20, u'б'), QString(50, u'в'), QString(200, u'г')};
    for (int i = 0; i < 4; ++i) Value<QString>(i < 2 ? u"Out" : u"More", i % 2 + 1) = texts[i];
    Run(12,
        [&](QByteArray&) { EXPECT_TRUE(Value<QString>(u"In", 3).isEmpty() || Value<QString>(u"In", 3) == texts[2]); });
    for (int i = 0; i < 4; ++i) EXPECT_EQ(Value<QString>(u"In", i + 1), texts[i].left(100 - 15 - 8 - 1));
}

TEST_F(DataLink, AFloatThatIsNoNumberLeavesTheFieldAndStopsNoOther) {
    Build(Link(u"Out"_s, true, u"X Float, N Word"_s) + Link(u"In"_s, false, u"X Float, N Word"_s));
    for (const bool real48 : {false, true}) {
        plant->Block<TFBDataConf>(u"W"_s).UseReal48 = real48;
        Value<float>(u"Out", 1) = -0.1f - real48;
        Run(6);
        Value<float>(u"Out", 1) = NAN;
        Value<quint16>(u"Out", 2) = 7 + real48;
        Run(3);
        EXPECT_EQ(Value<float>(u"In", 1), -0.1f - real48);
        EXPECT_EQ(Value<quint16>(u"In", 2), 7 + real48);
    }
}

TEST_F(DataLink, AShortPacketWritesNothingAndADeadPortIsNoLink) {
    Build(Link(u"Out"_s, true, u"M Word, N Word"_s) + Link(u"In"_s, false, u"M Word, N Word"_s));
    Run(6);
    readerEnd->Incoming = {BuildDPacket({DLinkId(u"Mill"), 0, dkData}, Hex("01 00 02"))};
    Run(1);
    EXPECT_EQ(Value<quint16>(u"In", 1), 0);
    EXPECT_EQ(Reader().State, dlRequesting);
    Run(6);
    EXPECT_EQ(Reader().State, dlOk);

    auto& line = plant->Block<TCrossPort>(u"RLine"_s);
    line.FarEnd.reset();
    line.Close();
    for (int i = 0; i < 6; ++i) plant->Step(10);
    EXPECT_EQ(Reader().State, dlNoLink);
}

TEST_F(DataLink, AWriterThatReturnsWithAnotherTagIsAskedWhenItsDescriptionWasLost) {
    for (const auto& [kind, texts] : {std::pair(fdtWord, u""_s), {fdtLong, u", Note Str"_s}}) {
        SCOPED_TRACE(texts);
        Build(Link(u"Out"_s, true, u"Speed Word"_s + texts) + Link(u"In"_s, false, u"Speed Word"_s));
        Value<quint16>(u"Out", 1) = 7;
        Run(6);
        auto& writer = plant->Block<TFBDataLinkWrite>(u"Out"_s);
        writer.SetNFields(writer.FieldCount() + 1);
        writer.InsertField(1);
        writer.DefineField(1, u"Load"_s, {}, dtSetPoint, kind);
        writer.InitRefs();
        Value<quint16>(u"Out", 1) = 1000;
        Value<quint16>(u"Out", 2) = 7;
        if (!texts.isEmpty()) Value<QString>(u"Out", 3) = u"клинкер"_s;
        int descriptions = 0;
        Run(12, [&](QByteArray& packet) {
            EXPECT_EQ(Value<quint16>(u"In", 1), 7);
            if (ParseDPacket(packet)->Kind == dkDescription && ++descriptions == 1) packet.chop(1);
        });
        EXPECT_GE(descriptions, 2);
        EXPECT_EQ(Reader().State, dlOk);
    }
}

// The checksum is put right afterwards, or no changed packet would get past it.
TEST_F(DataLink, OutlivesMutatedPackets) {
    const QString fields = twoPages + u", Note Str, Runs Bool, Count Long"_s;
    Build(Link(u"Out"_s, true, fields) + Link(u"In"_s, false, fields), twoEntries);
    Value<QString>(u"Out", 5) = u"клинкер"_s;
    QRandomGenerator random(14);
    Run(20'000, [&](QByteArray& packet) {
        if (random.bounded(3) != 0) return;
        TDPacketHeader header = *ParseDPacket(packet);
        QByteArray body = packet.sliced(DLinkHeaderSize);
        for (int n = random.bounded(4); n > 0 && !body.isEmpty(); --n)
            body[random.bounded(int(body.size()))] = char(random.bounded(2) ? random.generate() : random.bounded(20u));
        if (random.bounded(8) == 0) body.truncate(random.bounded(int(body.size()) + 1));
        if (random.bounded(8) == 0) body.append(random.bounded(100), char(random.generate()));
        if (random.bounded(8) == 0 && header.LinkId) header.Kind = TDPacketKind(random.bounded(1, 4));
        packet = BuildDPacket(header, body);
    });
    // A description that lied and was believed holds until the writer gives the next.
    plant->Block<TFB>(u"Out"_s).InitRefs();
    Value<qint32>(u"Out", 7) = 123456;
    Run(20);
    EXPECT_EQ(Reader().State, dlOk);
    EXPECT_EQ(Value<qint32>(u"In", 7), 123456);
    EXPECT_EQ(Value<QString>(u"In", 5), u"клинкер"_s);
    EXPECT_EQ(plant->Messages, QStringList());
}

TEST_F(DataLink, StateFieldsFollowTheReadersAndTheCheckNamesWhatCannotWork) {
    Build(Link(u"Out"_s, true, twoPages) + Link(u"In"_s, false, u"LongTagName Float"_s) +
          Link(u"Other"_s, false, u"X Float"_s));
    auto& conf = plant->Block<TFBDataConf>(u"R"_s);
    auto& reader = plant->Block<TFB>(u"In"_s);
    TByteWriter stored;
    conf.BeforeSaveFields(stored, 0);
    SaveExtraBlock(stored, reader, 0);
    EXPECT_EQ(stored.Data(), Hex("FF 02 00 02 00 0E 00 04") + "Mill\x08LongTagN");

    const TFBAddr own = std::exchange(reader.Refs[0], {});
    plant->Project.InitAllRefs();
    EXPECT_EQ(conf.FieldCount(), 5);
    EXPECT_EQ(conf.FieldName(5), u"K1_A_Other"_s);
    reader.Refs[0] = own;
    plant->Project.InitAllRefs();
    EXPECT_EQ(conf.FieldName(5), u"K1_A_In"_s);
    EXPECT_EQ(conf.FieldName(6), u"K1_A_Other"_s);
    EXPECT_EQ(conf.CheckConfig().count(u"НЕЛЬЗЯ подключать читателя"_s), 2);

    auto& sender = plant->Block<TFBDataConf>(u"W"_s);
    sender.PktSize = 31;
    EXPECT_EQ(sender.CheckConfig(), QString());
    sender.PktSize = 30;
    EXPECT_TRUE(sender.CheckConfig().endsWith(u"области Mill (31) превышает размер пакета (поле PktSize=30)"));
}

TEST_F(DataLink, ALinkWithoutANameOfItsOwnHasThatOfTheProject) {
    Build(u"\n    In : PFBDataLinkRead\n      >DataConf = A.R"_s);
    EXPECT_EQ(Reader().Name, u"test"_s);
}

TEST(ImitationPort, CarriesAStreamBothWaysPastTheLastFrameNumber) {
    TLinePlant plant(u"\n    P : PImitPort\n    Q : PImitPort"_s);
    auto &p = plant.Block<TImitPort>(u"P"_s), &q = plant.Block<TImitPort>(u"Q"_s);
    ASSERT_TRUE(p.EnsureConnected() && q.EnsureConnected());
    QByteArray written, echoed, waiting;
    QRandomGenerator random(14);
    for (int i = 0; i < 3000; ++i) {
        const QByteArray piece(i < 2000 ? random.bounded(1, 600) : 0, char(i));
        if (!piece.isEmpty()) written += piece.left(p.Write(piece));
        waiting += q.Read(1000);
        if (!waiting.isEmpty()) waiting.remove(0, q.Write(waiting));
        echoed += p.Read(200);
        if (random.bounded(4) != 0) q.Recv = p.Send;
        if (random.bounded(4) != 0) p.Recv = q.Send;
        plant.Step();
    }
    EXPECT_GT(written.size(), 256 * 253);
    EXPECT_TRUE(echoed == written) << echoed.size() << " of " << written.size();

    p.Close();
    p.Mode = TImitPort::imReliable;
    EXPECT_EQ(p.Write(QByteArray(300, 'a')), 253);
    EXPECT_EQ(p.Write("waits"), 5);
    EXPECT_EQ(p.Write("refused"), 0);
    p.Recv = From1251(Hex("00 01"));
    p.Read(1);
    EXPECT_EQ(To1251(p.Send), Hex("02 00") + "waits");
}
