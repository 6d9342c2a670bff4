#include "frames/sound_player.h"

#include <algorithm>

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"

using namespace std::chrono_literals;

namespace {
TSoundPlayer* player;
}

TSoundPlayer* SoundPlayer() {
    return player;
}

TSoundPlayer::TSoundPlayer(TSoundOutput output) : output(std::move(output)) {
    Assert(!player);
    player = this;
    playTimer.setInterval(250ms);
    connect(&playTimer, &QTimer::timeout, this, &TSoundPlayer::PlayTimerHandler);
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
    sound.Abandon();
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
    if (Playing() || !pause.hasExpired()) return;
    StopPlaying(true);  // what plays may have lost its message
    if (const TMessPtr next = NextMessage())
        Play(next);
    else
        playTimer.stop();
}

void TSoundPlayer::Play(const TMessPtr& message) {
    playing = message;
    const QString fileName = ResolvePath(message->SoundFile);
    const auto play = [=, output = output, repeat = message->Loop](const std::stop_token& stop) {
        return output(fileName, repeat, stop);
    };
    sound.Start(play, [=, this](std::future<TSoundResult> result) { Ended(result.get(), fileName); });
}

void TSoundPlayer::Ended(TSoundResult result, const QString& fileName) {
    const bool wasMute = std::exchange(isMute, result == srNoService);
    if (result == srBadFile || (isMute && !wasMute))
        LogMessageFmt(llWarning, u"Не удалось воспроизвести звуковой файл %s.", fileName);
    if (isMute) pause.setRemainingTime(1s);
    StopPlaying(!isMute);
}
