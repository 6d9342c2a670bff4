// Nobody hears these: the files are silent, and most test machines have no audio device.
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QSoundEffect>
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
    Sound() { WriteWholeFile(file, Silence(100)); }

    std::shared_ptr<TMessInfo> Message(int level, int source, bool loop = true) {
        auto m = std::make_shared<TMessInfo>();
        m->Level = quint8(level);
        m->FBNumber = quint16(source);
        m->SoundFile = file;
        m->Loop = loop;
        player.AddMessage(m);
        return m;
    }
    int Playing() {  // the source
        player.PlayTimerHandler();
        return player.Playing() ? player.Playing()->FBNumber : 0;
    }

    QTemporaryDir folder;
    const QString file = folder.filePath(u"tone.wav"_s);
    TSoundPlayer player;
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
    const auto once = Message(4, 1, false), other = Message(3, 2);
    const auto missing = Message(6, 3);
    missing->SoundFile = folder.filePath(u"none.wav"_s);
    EXPECT_EQ(Playing(), 0);
    EXPECT_EQ(Playing(), 1);
    QElapsedTimer clock;
    clock.start();
    while (player.Playing() != other && clock.elapsed() < 10'000)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_EQ(player.Playing(), other);
}

// As it happens when the system's sound service is started anew.
TEST_F(Sound, ARepeatedSoundThatBreaksOffBeginsAgain) {
    const auto alarm = Message(6, 1);
    ASSERT_EQ(Playing(), 1);
    player.findChild<QSoundEffect*>()->stop();
    EXPECT_EQ(player.Playing(), nullptr);
    EXPECT_EQ(Playing(), 1);
}

TEST_F(Sound, AMelodyPlaysWhileItsFieldIsSet) {
    TFakePlant plant;
    plant.Set(u"K1.Mill.Horn.XT"_s, 0, fdtBool);
    auto frame = ReadFrame(
        "object TForm_TechKadr object Horn: TSoundGen PlayIFTrue = True "
        "DataLink.FieldName = 'K1.Mill.Horn.XT' end end");
    Elem<TSoundGen>(*frame, u"Horn").FileName = file;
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
