#include "engine/image.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QFile>
#include <QTemporaryDir>

#include "base/crc32.h"
#include "base/datetime.h"
#include "base/disk_file.h"
#include "base/scoped.h"
#include "blocks/calc/data_procedure.h"
#include "blocks/cement/portion_queue.h"
#include "blocks/register.h"
#include "engine/project.h"
#include "engine/registry.h"
#include "support/scene.h"

namespace {

// Controller D1, aggregate A that runs while the constant True is, member Q: a portion queue with two portions, one
// marked.
const QByteArray image =
    Hex("0844585101a91715000300"
        "ff010000070000000000010010000000010000020044310000000000000000"
        "0100000006000100000001000000010000000200000000000100410000000000000000"
        "000100000e001c0000000000010000000300000100510000000000000000"
        "ab1715000200"
        "0100000001ff0000020400436f6e6404005472756501020900436c656172436f6e64"
        "01000201010000000004000000"
        "0001000001000000000600566563746f720000020208004e53616d706c65730202"
        "0307004e5072656347420201030101000000010400000104000000");

struct Image : testing::Test {
    static void SetUpTestSuite() { RegisterBlocks(); }
    TCollectedMessages messages;
    TProject project;
};

void ExpectQueue(const TProject& project) {
    auto* queue = dynamic_cast<TFBPortion*>(project.FindFBByPath(u"D1.A.Q"));
    ASSERT_TRUE(queue);
    EXPECT_EQ(queue->NSamples, 2);
    EXPECT_EQ(queue->NPrecGB, 1);
    EXPECT_EQ(queue->GlobalId(), 3);
    EXPECT_TRUE(queue->Aggregate()->ExecFlag);
    EXPECT_EQ(project.Dev(1)->RefToText(queue->Aggregate()->RefAt(1)), u"True"_s);
}

}  // namespace

TEST_F(Image, LoadsAndWritesEqualValues) {
    ASSERT_EQ(image.size(), 220);
    ASSERT_EQ(CalcCRC32(image), 0xCB9FF9F9);
    project.Load(image);
    ExpectQueue(project);
    TProject again;
    again.Load(project.Save());
    ExpectQueue(again);
    EXPECT_TRUE(messages.Texts.isEmpty()) << messages.Texts.join(u'\n').toStdString();
}

TEST_F(Image, CutAnywhereIsRefusedAndLeavesNothing) {
    for (qsizetype n = 0; n < image.size(); ++n) {
        messages.Texts.clear();
        EXPECT_THROW(project.Load(image.first(n)), EAbort) << n;
        EXPECT_EQ(messages.Texts.size(), 1) << n << messages.Texts.join(u'\n').toStdString();
        EXPECT_EQ(project.CountFBs(), 0) << n;
        EXPECT_FALSE(project.FBByGlobalId(3)) << n;
    }
}

TEST_F(Image, RunningNodeGoesOnWithoutABlockThatCannotBeRead) {
    project.NodeRole = nrRunner;
    QByteArray damaged = image;
    damaged[87] = 1;  // the queue has a child
    project.Load(damaged);
    EXPECT_EQ(messages.Texts.size(), 1);
    EXPECT_EQ(project.CountFBs(), 2);
    EXPECT_TRUE(project.FindFBByPath(u"D1.A"));
}

TEST_F(Image, AControllersRecordMayLackItsNumber) {
    project.Load(QByteArray(image).replace(Hex("ff010000"), Hex("ff000000")));
    ExpectQueue(project);
    EXPECT_EQ(project.Save().count(Hex("ff010000")), 2);
    EXPECT_THROW(project.Load(QByteArray(image).replace(Hex("ff010000"), Hex("ff020000"))), EAbort);
}

TEST_F(Image, EveryDamagedByteIsSurvived) {
    for (qsizetype at = 4; at < image.size(); ++at)
        for (const int value : {0, 1, 0x7F, 0xFF}) {
            QByteArray damaged = image;
            damaged[at] = char(value);
            try {
                project.Load(damaged);
            } catch (const EAbort&) {
                EXPECT_EQ(project.CountFBs(), 0);
            }
        }
}

TEST_F(Image, AnArgumentOfAnUnknownKindIsNone) {
    const TFBPtr fb = MakeSampleFB(*FindFBType(kyDataProcedure));
    auto& procedure = dynamic_cast<TFBDataProc&>(*fb);
    procedure.Define(u"field"_s, u"Sum Float"_s);
    procedure.Define(u"argument"_s, u"Sum Результат"_s);
    TByteWriter file;
    procedure.SaveExtra(file, 0);
    QByteArray bytes = file.Data();
    ASSERT_EQ(bytes.at(2), akResult);
    bytes[2] = ArgKindCount + 2;
    TByteReader damaged(bytes);
    procedure.LoadExtra(damaged, 0);
    EXPECT_EQ(procedure.ArgKind(1), akNone);
}

TEST(FieldState, NoFileOpensToOperatorsWhatTheTypeKeepsForTheDesigner) {
    for (const auto& [own, read] : {std::pair(smEditor, smEditor), {smTuning, smOper}}) {
        TFieldState state;
        state.Level = own;
        TByteReader file(QByteArrayView("\1\1\0\0", 4));
        ReadFieldState(file, state, sfStateLevels);
        EXPECT_EQ(state.Level, read);
    }
}

// What operators set survives a restart of the node that serves the plant, for three minutes.
struct Settings : Image {
    Settings() {
        project.Load(image);
        project.FileName = dir.filePath(u"Plant.QXP"_s);
        project.NodeRole = nrServer;
    }
    QString File() const { return dir.filePath(u"Plant_Settings.qxs"_s); }
    QByteArray Saved() {
        project.SaveSettings();
        return ReadDiskFile(File());
    }
    // The time stamp as it stands in the head and in each controller's block.
    void Restamp(quint32 stamp) {
        QByteArray bytes = Saved();
        std::memcpy(bytes.data() + 5, &stamp, 4);
        WriteDiskFile(File(), bytes);
    }
    TFBPortion& Queue(const TProject& p) { return dynamic_cast<TFBPortion&>(*p.FindFBByPath(u"D1.A.Q")); }
    // A refused file is kept, and the log names it.
    void ExpectPutAside(QByteArrayView bytes) {
        EXPECT_FALSE(QFile::exists(File()));
        const QString name = log.value(0).section(u"прежний файл: "_s, 1);
        EXPECT_TRUE(name.startsWith(File() + u'.')) << log.join(u'\n').toStdString();
        EXPECT_TRUE(QFile::exists(name) && ReadWholeFile(name) == bytes);
        QFile::remove(name);
        log.clear();
    }
    QTemporaryDir dir;
    QStringList log;
    TLogScope logging{[this](const QString& line, quint8) { log << line; }};
};

TEST_F(Settings, FileIsTheSameToTheByte) {
    project.StartTime = JoinDateTime({2025, 6, 1, 8, 0, 0, 0});
    QByteArray bytes = Saved();
    const quint32 stamp = UtcSecondsStamp(1748779200);  // 2025-06-01 12:00 UTC
    std::memcpy(bytes.data() + 5, &stamp, 4);
    std::memcpy(bytes.data() + 63, &stamp, 4);
    EXPECT_EQ(bytes.size(), 77);
    EXPECT_EQ(CalcCRC32(bytes), 0x05DD2811);
}

TEST_F(Settings, ReadWhileFreshRefusedAndPutAsideWhenNot) {
    struct TCase {
        int Age;
        bool Read;
    };
    for (const TCase c : {TCase{100, true}, {200, false}, {-5, false}, {24 * 3600 + 100, false}}) {
        Queue(project).NSamples = 7;
        Restamp(UtcSecondsStamp(QDateTime::currentSecsSinceEpoch() - c.Age));
        const QByteArray written = ReadWholeFile(File());
        Queue(project).NSamples = 0;
        messages.Texts.clear();
        project.LoadSettings();
        EXPECT_EQ(Queue(project).NSamples, c.Read ? 7 : 0) << c.Age;
        EXPECT_EQ(project.LastServed > 0, c.Age >= 0) << "a clock that was put back tells no time, and ends no shift";
        if (!c.Read) ExpectPutAside(written);
        EXPECT_EQ(messages.Texts.size(), c.Read ? 0 : 1) << c.Age;
    }
}

TEST_F(Settings, OfAnotherLayoutAreRefused) {
    QByteArray bytes = Saved();
    bytes[50] = char(bytes[50] ^ 1);
    WriteDiskFile(File(), bytes);
    project.LoadSettings();
    ExpectPutAside(bytes);
    EXPECT_TRUE(messages.Texts.value(0).startsWith(u"Поля ФБ несоответствуют"));
}

TEST_F(Settings, DamagedFilesLeaveNoValueBehindAndTheBackupStandsIn) {
    Queue(project).NSamples = 7;
    const QByteArray whole = Saved();
    Queue(project).NSamples = 1;
    for (qsizetype size = 0; size < whole.size(); ++size) {
        WriteWholeFile(File(), whole.first(size));
        project.LoadSettings();
        ASSERT_EQ(Queue(project).NSamples, 1) << size;
        ExpectPutAside(whole.first(size));
    }
    WriteDiskFile(File(), whole);
    WriteDiskFile(File(), whole.first(70));
    project.LoadSettings();
    EXPECT_EQ(Queue(project).NSamples, 7);
    EXPECT_EQ(ReadWholeFile(File()), whole);
    EXPECT_TRUE(log.value(0).contains(u"поврежденный файл: "_s + File())) << log.join(u'\n').toStdString();
}

TEST_F(Settings, OfAnotherProjectOfTheLowerLevelAreRefused) {
    const QByteArray bytes = Saved();
    project.Dev(1)->QxcCrc32 = 5;
    project.LoadSettings();
    ExpectPutAside(bytes);
    EXPECT_TRUE(messages.Texts.value(0).startsWith(u"Настройки контроллеров D1 изменились"));
}
