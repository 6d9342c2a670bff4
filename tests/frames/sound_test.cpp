// Nobody hears these: a sound lasts as long as its message repeats it, and the test says how it ends.
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTemporaryDir>

#include "base/bytes.h"
#include "base/disk_file.h"
#include "base/log.h"
#include "frames/elements/indicators/sound_gen.h"
#include "frames/sound_player.h"
#include "stage.h"

namespace {

QByteArray Silence(int milliseconds) {
    const quint32 size = quint32(milliseconds) * 8;  // 8000 frames of one byte a second
    TByteWriter w;
    w.Bytes("RIFF");
    w.U32(36 + size);
    w.Bytes("WAVEfmt ");
    w.U32(16);
    w.U16(1), w.U16(1), w.U32(8000), w.U32(8000), w.U16(1), w.U16(8);
    w.Bytes("data");
    w.U32(size);
    w.Bytes(QByteArray(size, char(0x80)));
    return w.Data();
}

class Sound : public testing::Test {
protected:
    std::shared_ptr<TMessInfo> Message(int level, int source, bool loop = true) {
        auto m = std::make_shared<TMessInfo>();
        m->Level = quint8(level);
        m->FBNumber = quint16(source);
        m->SoundFile = QString::number(source);
        m->Loop = loop;
        player.AddMessage(m);
        return m;
    }
    int Playing() {  // the source
        player.PlayTimerHandler();
        return player.Playing() ? player.Playing()->FBNumber : 0;
    }
    bool Comes(const std::function<bool()>& state) {
        const QDeadlineTimer limit(10'000);
        while (!state() && !limit.hasExpired()) QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        return state();
    }

    struct TSpeakers {  // what a sound still asks when its test is over
        std::atomic<TSoundResult> Result = srHeard;
        std::atomic<int> Begun = 0;
    };
    const std::shared_ptr<TSpeakers> speakers = std::make_shared<TSpeakers>();
    TSoundPlayer player{[s = speakers](const QString& file, bool repeat, const std::stop_token& stop) {
        ++s->Begun;
        while (repeat && s->Result == srHeard && !stop.stop_requested()) std::this_thread::yield();
        return file.endsWith(u'3') ? srBadFile : s->Result.load();
    }};
};

}  // namespace

TEST_F(Sound, TheMostUrgentAndAmongEqualsTheNewestPlays) {
    const auto error = Message(5, 1);
    EXPECT_EQ(Playing(), 1);
    const auto info = Message(3, 2);
    EXPECT_EQ(Playing(), 1) << "the lesser one waits";
    auto newer = Message(5, 3);
    EXPECT_EQ(Playing(), 3);
    const auto fatal = Message(6, 4), ended = Message(6, 5);
    ended->EndTime = 1;
    EXPECT_EQ(Playing(), 4) << "what is over needs no sound";
    player.RemoveMessage(fatal);
    EXPECT_EQ(Playing(), 3) << "the interrupted one goes on";
    newer.reset();
    EXPECT_EQ(Playing(), 1) << "its list is gone";
    const auto again = Message(4, 1);  // the same source takes its own sound back
    EXPECT_EQ(Playing(), 1);
    EXPECT_EQ(player.Playing(), again);
    again->Acknowledged = true;
    player.RemoveMessage(again);
    EXPECT_EQ(Playing(), 2);
}

TEST_F(Sound, ASingleSoundEndsAndAMissingFileBlocksNobody) {
    TLogScope quiet([](const QString&, quint8) {});
    const auto once = Message(4, 1, false), other = Message(3, 2), missing = Message(6, 3, false);
    EXPECT_EQ(Playing(), 3);
    EXPECT_TRUE(Comes([&] { return player.Playing() == other && speakers->Begun == 3; }));
}

// The service may start after the workstation, and may be started anew at any time.
TEST_F(Sound, AnAlarmThatTheSoundServiceDidNotTakeIsTriedAgainUntilItIsHeard) {
    QStringList told;
    TLogScope log([&](const QString& line, quint8) { told += line; });
    const auto once = Message(5, 1, false), repeated = Message(4, 2);
    speakers->Result = srNoService;
    EXPECT_TRUE(Comes([&] { return speakers->Begun == 3; }));
    EXPECT_EQ(told.size(), 1);
    speakers->Result = srHeard;
    EXPECT_TRUE(Comes([&] { return player.Playing() == repeated; })) << "the first one was heard";
    speakers->Result = srNoService;
    EXPECT_TRUE(Comes([&] { return !player.Playing(); }));
    speakers->Result = srHeard;
    EXPECT_TRUE(Comes([&] { return player.Playing() == repeated; }));
}

TEST(SoundOutput, TellsAFileThatIsNoWaveFromAServiceThatIsAway) {
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"tone.wav"_s);
    WriteWholeFile(file, Silence(100));
    qputenv("PULSE_SERVER", "unix:/nowhere");
    EXPECT_EQ(PlayWaveFile(file, true, {}), srNoService);
    WriteWholeFile(file, Silence(0));
    EXPECT_EQ(PlayWaveFile(file, true, {}), srBadFile);
    WriteWholeFile(file, "RIFF");
    EXPECT_EQ(PlayWaveFile(file, true, {}), srBadFile);
    EXPECT_EQ(PlayWaveFile(folder.filePath(u"none.wav"_s), true, {}), srBadFile);
}

TEST_F(Sound, AMelodyPlaysWhileItsFieldIsSet) {
    TFakePlant plant;
    plant.Set(u"K1.Mill.Horn.XT"_s, 0, fdtBool);
    auto frame = ReadFrame(
        "object TForm_TechKadr object Horn: TSoundGen PlayIFTrue = True "
        "DataLink.FieldName = 'K1.Mill.Horn.XT' end end");
    const auto plays = [&] {
        RefreshAll(*frame);
        player.PlayTimerHandler();
        return player.Playing() != nullptr;
    };
    EXPECT_FALSE(plays());
    plant.Set(u"K1.Mill.Horn.XT"_s, 1, fdtBool);
    EXPECT_TRUE(plays());
    plant.Set(u"K1.Mill.Horn.XT"_s, 0, fdtBool);
    EXPECT_FALSE(plays());
    plant.Set(u"K1.Mill.Horn.XT"_s, 1, fdtBool);
    EXPECT_TRUE(plays());
    UnbindAll(*frame);
    EXPECT_FALSE(plays()) << "nobody knows the field any more";
}
