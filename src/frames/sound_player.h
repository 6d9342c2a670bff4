// The voice of the program: of all messages that want to be heard it plays the most urgent one, among equals the
// newest. A more urgent one interrupts it and the interrupted one sounds again afterwards. While the system's sound
// service is away nothing counts as heard, and the player tries again.
//
// Messages belong to whoever shows them. One that has ended or was acknowledged is not started, and one that is gone
// falls silent by itself.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include <QDeadlineTimer>
#include <QTimer>

#include "archive/background_work.h"
#include "exchange/messages.h"
#include "frames/sound_output.h"

class TSoundPlayer final : public QObject {
public:
    using TMessPtr = std::shared_ptr<const TMessInfo>;

    explicit TSoundPlayer(TSoundOutput output = PlayWaveFile);  // the program's own; see SoundPlayer
    ~TSoundPlayer();

    void AddMessage(const TMessPtr& message);
    void RemoveMessage(const TMessPtr& message);
    bool StopIfSame(const TMessInfo& message);  // the sound of the same source; True when nothing plays now
    TMessPtr Playing() const { return playing.lock(); }
    void PlayTimerHandler();

private:
    void Play(const TMessPtr& message);
    void Ended(TSoundResult result, const QString& fileName);
    void StopPlaying(bool remove);
    TMessPtr NextMessage();
    void Drop(const TMessPtr& message);

    const TSoundOutput output;
    std::array<std::vector<std::weak_ptr<const TMessInfo>>, 8> queues;  // by level, the newest last
    std::weak_ptr<const TMessInfo> playing;
    TBackgroundWork sound;  // the thread that plays
    QDeadlineTimer pause;   // before a service that was away is asked again
    bool isMute = false;    // it was away at the last sound
    QTimer playTimer;       // runs while anything waits or plays
};

TSoundPlayer* SoundPlayer();  // null until a program has one
