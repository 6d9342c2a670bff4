// The voice of the program: of all messages that want to be heard it plays the most urgent one, among equals the
// newest. A more urgent one interrupts it and the interrupted one sounds again afterwards.
//
// Messages belong to whoever shows them. One that has ended or was acknowledged is not started, and one that is gone
// falls silent by itself.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include <QAudioDevice>
#include <QTimer>

#include "exchange/messages.h"

class QSoundEffect;

class TSoundPlayer final : public QObject {
public:
    using TMessPtr = std::shared_ptr<const TMessInfo>;

    TSoundPlayer();  // the program's own; see SoundPlayer
    ~TSoundPlayer() override;

    void AddMessage(const TMessPtr& message);
    void RemoveMessage(const TMessPtr& message);
    bool StopIfSame(const TMessInfo& message);  // the sound of the same source; True when nothing plays now
    TMessPtr Playing() const { return playing.lock(); }
    void PlayTimerHandler();

private:
    void Play(const TMessPtr& message);
    void StopPlaying(bool remove);
    TMessPtr NextMessage();
    void Drop(const TMessPtr& message);

    std::array<std::vector<std::weak_ptr<const TMessInfo>>, 8> queues;  // by level, the newest last
    std::weak_ptr<const TMessInfo> playing;
    QSoundEffect* effect = nullptr;  // while one plays
    QAudioDevice device;             // on which it plays; null when there is none
    QTimer playTimer;                // runs while anything waits or plays
    QTimer length;                   // of a single sound
};

TSoundPlayer* SoundPlayer();  // null until a program has one
