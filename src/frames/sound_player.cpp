#include "frames/sound_player.h"

#include <algorithm>

#include <QAudioDevice>
#include <QFile>
#include <QMediaDevices>
#include <QSoundEffect>
#include <QUrl>
#include <QWaveDecoder>

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"

using namespace std::chrono_literals;

namespace {

TSoundPlayer* player;

std::chrono::milliseconds WaveLength(const QString& fileName) {
    QFile file(fileName);
    QWaveDecoder wave(&file);
    const bool read = file.open(QIODevice::ReadOnly) && wave.open(QIODevice::ReadOnly);
    return std::chrono::milliseconds(read ? std::max(0, wave.duration()) : 0);
}

}  // namespace

TSoundPlayer* SoundPlayer() {
    return player;
}

TSoundPlayer::TSoundPlayer() {
    Assert(!player);
    player = this;
    playTimer.setInterval(250ms);
    length.setSingleShot(true);
    connect(&playTimer, &QTimer::timeout, this, &TSoundPlayer::PlayTimerHandler);
    connect(&length, &QTimer::timeout, this, [this] { StopPlaying(true); });
}

TSoundPlayer::~TSoundPlayer() {
    player = nullptr;
}

void TSoundPlayer::AddMessage(const TMessPtr& message) {
    if (!StopIfSame(*message) && message->Level >= Playing()->Level) StopPlaying(false);
    queues.at(message->Level).push_back(message);
    playTimer.start();
}

void TSoundPlayer::RemoveMessage(const TMessPtr& message) {
    if (message && message == Playing())
        StopPlaying(true);
    else
        Drop(message);
}

bool TSoundPlayer::StopIfSame(const TMessInfo& message) {
    const TMessPtr now = Playing();
    if (now && (now->FBNumber != message.FBNumber || now->FieldIndex != message.FieldIndex)) return false;
    StopPlaying(true);
    return true;
}

void TSoundPlayer::Drop(const TMessPtr& message) {
    if (!message) return;
    auto& queue = queues.at(message->Level);
    const auto it = std::find_if(queue.rbegin(), queue.rend(), [&](const auto& m) { return m.lock() == message; });
    if (it != queue.rend()) queue.erase(std::next(it).base());
}

void TSoundPlayer::StopPlaying(bool remove) {
    if (!effect) return;
    length.stop();
    effect->disconnect(this);
    effect->stop();
    std::exchange(effect, nullptr)->deleteLater();  // this may run inside one of its signals
    const TMessPtr message = Playing();
    playing.reset();
    if (remove) Drop(message);
}

// Messages that no longer need a sound are skipped at once, so that they do not delay the next one.
TSoundPlayer::TMessPtr TSoundPlayer::NextMessage() {
    for (auto queue = queues.rbegin(); queue != queues.rend(); ++queue)
        for (; !queue->empty(); queue->pop_back())
            if (const TMessPtr m = queue->back().lock(); m && m->Active() && !m->Acknowledged) return m;
    return nullptr;
}

void TSoundPlayer::PlayTimerHandler() {
    // A sound keeps to the device that was there when it began, so it begins anew on speakers that have come since.
    if (effect && Playing() && device != QMediaDevices::defaultAudioOutput()) StopPlaying(false);
    if (effect && Playing()) return;
    StopPlaying(true);
    if (const TMessPtr next = NextMessage())
        Play(next);
    else
        playTimer.stop();
}

void TSoundPlayer::Play(const TMessPtr& message) {
    const QString fileName = ResolvePath(message->SoundFile);
    const auto fail = [=, this] {
        LogMessageFmt(llWarning, u"Не удалось воспроизвести звуковой файл %s.", fileName);
        StopPlaying(true);
    };
    playing = message;
    device = QMediaDevices::defaultAudioOutput();
    effect = new QSoundEffect(device, this);
    const std::chrono::milliseconds duration = WaveLength(fileName);
    if (duration == 0ms) return fail();
    connect(effect, &QSoundEffect::statusChanged, this, [=, this] {
        if (effect->status() == QSoundEffect::Error) fail();
    });
    // One that repeats ends by itself only when the system's sound service has gone, and is tried again until it is
    // back.
    connect(effect, &QSoundEffect::playingChanged, this, [this, repeats = message->Loop] {
        if (!effect->isPlaying()) StopPlaying(!repeats);
    });
    // Without an audio device a sound never reports its end, and would hold back all others.
    if (!message->Loop) length.start(duration + (device.isNull() ? 0s : 5s));
    effect->setLoopCount(message->Loop ? QSoundEffect::Infinite : 1);
    effect->setSource(QUrl::fromLocalFile(fileName));
    if (effect) effect->play();
}
