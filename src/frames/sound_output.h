// The way to the loudspeakers: the system's sound service, PulseAudio or the one of PipeWire that speaks its language.
//
// Not Qt's way: Qt asks the service from the window thread, which then stands still while the service hangs, and once
// it has not found the service it never looks again.
#pragma once

#include <functional>
#include <stop_token>

#include <QString>

enum TSoundResult : quint8 {
    srHeard,      // to its end, or until it was stopped
    srBadFile,    // there is no wave file of that name, or none that can be played
    srNoService,  // or the service broke off
};

using TSoundOutput = std::function<TSoundResult(const QString& fileName, bool repeat, const std::stop_token& stop)>;

// Waits until the sound has ended, and for the service as long as that hangs: for a thread of its own. One sound at a
// time; while the one before still hangs this is srNoService.
TSoundResult PlayWaveFile(const QString& fileName, bool repeat, const std::stop_token& stop);
