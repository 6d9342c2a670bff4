#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <QTemporaryDir>

#include "archive/arc_data.h"
#include "archive/hour_writer.h"
#include "base/text.h"
#include "support/hex.h"

namespace {

const TDateTime noon = JoinDateTime({2008, 3, 15, 12});
const QByteArray emptyController =
    Hex("08445851 01 A9171500 0100 FF010000 0700 0000 0000 0000 1000 0000 0100 00 0400 44657631 0000 00000000 0000"
        "AB171500 0100 FF010000 00 00 00 0000");
const QByteArray notLinked = Hex("01000000 00000000 0100 0B 0E000000 00000000504CE340 01000000");

QByteArray InitSection() {
    return TInitSection{emptyController, notLinked}.Write();
}

QByteArray ReadFile(const QString& name) {
    QFile file(name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

}  // namespace

TEST(HourFile, IsWrittenToTheByteAndReadBack) {
    QTemporaryDir root;
    THourWriter writer(root.path(), InitSection);
    writer.OpenHour(noon);
    const TDateTime minute = noon + 60.0 / 86400;
    writer.Add(minute, 1, 11, 0, Hex("00"));
    writer.Save(minute);

    const QString name = root.path() + u"/Archive/2008/03-Mar/2008-03-15.12.HAR"_s;
    EXPECT_EQ(ReadFile(name).toHex(), (Hex("0000000000000000 96889BB8 00000000504CE340 065BB005504CE340 63000000") +
                                       QByteArray(272, '\0') + Hex("00 D4070B01 3B000000 1B000000") + emptyController +
                                       notLinked + Hex("FFFF 065BB005504CE340 0100 0B 00 0100 00"))
                                          .toHex());

    // The next hour has its own file, and a second writer goes on with the one that is there.
    writer.Add(noon + 1.5 / 24, 1, 11, 0, Hex("01"));
    writer.Save(noon + 1.5 / 24);
    EXPECT_TRUE(QFile::exists(root.path() + u"/Archive/2008/03-Mar/2008-03-15.13.HAR"_s));
    THourWriter restarted(root.path(), [] { return QByteArray(); });
    restarted.Add(minute, 2, 3, 1, QByteArray("longer"));
    restarted.Save(minute);

    const auto file = THourFile::Load(name);
    ASSERT_TRUE(file);
    const TInitSection init = TInitSection::Read(file->InitSection());
    EXPECT_EQ(init.Project, emptyController);
    EXPECT_EQ(init.Slice, notLinked);
    TArcReadData data;
    TArcRecords records(file->Records());
    for (TArcRecord r; records.Next(r);) data.AddEvent(r.Time, r.GlobalId, r.FieldIndex, r.EventType, r.Value);
    ASSERT_EQ(data.Events.size(), 2u);
    EXPECT_EQ(data.Value(data.Events[0]), Hex("00"));
    EXPECT_EQ(data.Value(data.Events[1]), QByteArray("longer"));
    EXPECT_EQ(data.Events[1].Time, minute);
}

TEST(HourFile, AFullDiskAndAClockPutBackLoseNothing) {
    QTemporaryDir root;
    QFile obstacle(root.filePath(u"Archive"_s));
    ASSERT_TRUE(obstacle.open(QIODevice::WriteOnly));
    THourWriter writer(root.path(), InitSection);
    const auto at = [](int minute) { return noon + minute / 1440.0; };
    for (const int minute : {59, 61, 2, 3, 62}) {
        writer.Add(at(minute), 1, 11, 0, Hex("01"));
        EXPECT_THROW(writer.Save(at(minute)), EInOutError);
    }
    obstacle.remove();
    writer.Save(at(63));
    // The hour ends while it is being written.
    writer.BeginSave(at(64));
    for (const int minute : {65, 121}) writer.Add(at(minute), 1, 11, 0, Hex("01"));
    while (!writer.SaveEnded()) std::this_thread::yield();
    writer.Save(at(122));

    std::vector<TDateTime> times;
    for (const int minute : {0, 60}) {
        const auto file = THourFile::Load(HourFileName(root.path(), at(minute)));
        ASSERT_TRUE(file);
        EXPECT_EQ(file->Header.LastTime, at(minute == 0 ? 59 : 65));
        TArcRecords records(file->Records());
        for (TArcRecord r; records.Next(r);) times.push_back(r.Time);
    }
    EXPECT_EQ(times, (std::vector{at(59), at(2), at(3), at(61), at(62), at(65)}));
}

// A pipe in place of the next hour's file holds its reader as a dead disk would.
TEST(HourFile, ADiskThatHangsAtTheTurnOfTheHourIsNotWaitedFor) {
    QTemporaryDir root;
    THourWriter writer(root.path(), InitSection);
    writer.Save(noon);
    const TDateTime next = noon + 1.5 / 24;
    const QString name = HourFileName(root.path(), next), aside = name + u".133000"_s;
    ASSERT_EQ(mkfifo(QFile::encodeName(name).constData(), 0600), 0);
    writer.Add(next, 1, 11, 0, Hex("01"));  // ends
    for (const int second : {0, 10}) writer.Save(next + second / 86400.0);
    EXPECT_TRUE(THourFile::Load(name));
    EXPECT_TRUE(QFile::exists(aside)) << "what the disk had of this hour is lost";
    const int disk = open(QFile::encodeName(aside).constData(), O_RDWR);  // lets the reader go
    EXPECT_GE(disk, 0);
    close(disk);
}

TEST(HourFile, DamageIsNoticed) {
    QTemporaryDir root;
    THourWriter writer(root.path(), InitSection);
    writer.Add(noon, 1, 11, 0, "12345678");
    writer.Save(noon);
    const QString name = GetArcPath(root.path(), false, noon) + GetArcName(noon);
    const QByteArray good = ReadFile(name);
    const auto load = [&](const QByteArray& bytes) {
        QFile file(name);
        return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush() &&
               THourFile::Load(name).has_value();
    };
    EXPECT_TRUE(load(good));
    EXPECT_FALSE(load(good.first(303)));
    EXPECT_FALSE(load(good.first(good.size() - 1)));
    EXPECT_FALSE(load(QByteArray(good).replace(28, 4, Hex("FFFFFF7F"))));
    EXPECT_FALSE(load(QByteArray(good).replace(28, 4, Hex("FFFFFFFF"))));

    for (const char* section :
         {"00 D4070B02 01000000 00000000 00", "00 D4070B01 00000000 00000000", "00 D4070B01 02000000 00000000 00"})
        EXPECT_THROW(TInitSection::Read(Hex(section)), EError) << section;
    const QByteArray cutSlice = Hex("00 D4070B01 01000000 09000000 77 00");
    EXPECT_EQ(TInitSection::Read(cutSlice).Project, Hex("77"));
    const QByteArray bytes = Hex("0100 0B 00 0200 00");
    TArcRecords cut(bytes);
    TArcRecord r;
    EXPECT_THROW(cut.Next(r), EInOutError);
}

TEST(HourFile, WalkingTheArchiveNeverStandsStill) {
    TDateTime t = JoinDateTime({2008, 1, 1});
    for (int hours = 0; hours < 366 * 24; ++hours) {
        const TCivilTime before = SplitDateTime(t);
        t = HourEnd(t);
        ASSERT_EQ(SplitDateTime(t).Hour, (before.Hour + 1) % 24) << hours;
    }
    EXPECT_EQ(SplitDateTime(t).Year, 2009);
}
