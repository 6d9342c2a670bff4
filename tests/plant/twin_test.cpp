// The settings link between a controller and its twin, with the test as the line between them; and their names.
#include <gtest/gtest.h>

#include "blocks/architecture/platform.h"
#include "blocks/architecture/settings_link.h"
#include "ports/line_plant.h"
#include "ports/null_modem.h"

namespace {

struct TTwin : TLinePlant {
    explicit TTwin(const QString& role, const QString& more = {})
        : TLinePlant(
              uR"(
    First : PFBData
      @field Level Long Уставка
    Line : PCrossPort
    Link : PFBSettingsLink
      >Port = A.Line
    Last : PFBData
      @field Level Long Уставка
    Role : PASCV
      @program
        )"_s + role +
              more) {}

    qint32& Level(const QString& block) {
        TFB& fb = Block<TFB>(block);
        return *static_cast<qint32*>(fb.FieldAddr(fb.FieldNumberByName(u"Level")));
    }
    void Receive(const QByteArray& bytes, int ticks = 10) {
        if (!bytes.isEmpty()) Far.Incoming.push_back(bytes);
        Step(ticks);
    }

    TFarEnd& Far = Block<TCrossPort>(u"Line"_s).FarEnd.emplace();
    TFBSettingsLink& Link = Block<TFBSettingsLink>(u"Link"_s);
};

const QString masterRole = u"IsMaster := TRUE; CanLocalOutput := DevInited;"_s;

QByteArray SentByMaster(qint32 level, qint32 compatibility = 0) {
    TTwin master(masterRole);
    master.Project.Dev(1)->QxcCrc32 = compatibility;
    master.Level(u"First"_s) = master.Level(u"Last"_s) = level;
    EXPECT_TRUE(master.Until([&] { return master.Link.Sended; }, 100));
    return master.Far.Sent.at(0);
}

}  // namespace

TEST(SettingsLink, TheTwinLoadsWholeBlocksOnly) {
    const QByteArray one = SentByMaster(1), two = SentByMaster(2), foreign = SentByMaster(3, 77);
    TTwin twin(u"IsMaster := FALSE; DevInited := TRUE;"_s);
    const auto levels = [&] { return std::pair(twin.Level(u"First"_s), twin.Level(u"Last"_s)); };
    twin.Receive("noise");
    for (const char c : one.chopped(1)) twin.Receive(QByteArray(1, c));
    EXPECT_EQ(levels(), std::pair(0, 0));
    twin.Receive(one.right(1));
    EXPECT_EQ(levels(), std::pair(1, 1));

    // The end of a block is lost: first the line falls silent, then the next block follows at once.
    twin.Receive(two.chopped(2));
    twin.Receive({}, 250);
    twin.Receive(two.left(2));
    EXPECT_EQ(levels(), std::pair(1, 1));
    twin.Receive(two.mid(2));
    EXPECT_EQ(levels(), std::pair(2, 2));
    twin.Receive(two.chopped(6) + one.left(7));
    EXPECT_EQ(levels(), std::pair(2, 2));
    twin.Receive(one.mid(7));
    EXPECT_EQ(levels(), std::pair(1, 1));

    twin.Receive(foreign + foreign);
    EXPECT_EQ(levels(), std::pair(1, 1));
    EXPECT_EQ(twin.Messages.size(), 1);
    EXPECT_TRUE(twin.Far.Sent.empty());
}

TEST(SettingsLink, AMasterTakesNoSettingsAndSendsOnlyWhatFits) {
    const QByteArray block = SentByMaster(1);
    {
        TTwin waiting(u"IsMaster := TRUE;"_s);
        for (int cycles = 0; cycles < 4; ++cycles) waiting.Receive(block, 600);
        EXPECT_EQ(waiting.Link.Mode, TFBSettingsLink::WaitingForIO);
        EXPECT_TRUE(waiting.Far.Sent.empty() && waiting.Level(u"Last"_s) == 0);
    }
    {
        TTwin master(masterRole);
        master.Far.Takes = 5;
        ASSERT_TRUE(master.Until([&] { return master.Link.Sended; }, 100));
        EXPECT_TRUE(master.Link.Mode == TFBSettingsLink::NoLink && master.Link.Port->Connected == psClosed);
    }
    QString ballast;
    for (int i = 0; i < 300; ++i) ballast += Format(u"\n    Ballast%d : PFBData\n      @field X Long Уставка", i);
    TTwin large(masterRole, ballast);
    for (int cycles = 0; cycles < 20; ++cycles) large.Step(200);
    EXPECT_TRUE(large.Far.Sent.empty());
    EXPECT_EQ(large.Messages.size(), 1);
}

TEST(AddressParity, TheEvenTwinSwapsTheNamesOfTheAreas) {
    TLinePlant plant(
        uR"(
    Ours : PFBDataLinkWrite
    Theirs : PFBDataLinkRead
    Parity : PIPodd upper
      >MyDataLink = A.Ours
      >PartnerDataLink = A.Theirs)"_s);
    auto& parity = plant.Block<TIPodd>(u"Parity"_s);
    parity.Odd = false;
    parity.Start();
    EXPECT_EQ(parity.MyDataLink->LinkName, u"Even");
    EXPECT_EQ(parity.PartnerDataLink->LinkName, u"Odd");
}
