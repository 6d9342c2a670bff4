#include "frames/sound_output.h"

#include <algorithm>
#include <mutex>
#include <pulse/simple.h>

#include <QAudioFormat>
#include <QCoreApplication>
#include <QFile>
#include <QWaveDecoder>

using namespace std::chrono_literals;

namespace {

constexpr pa_usec_t step = 50'000;  // µs: a sound that is stopped falls silent within a few of these

struct TWave {
    pa_sample_spec Spec{};
    QByteArray Samples;
};

TWave ReadWave(const QString& fileName) {
    QFile file(fileName);
    QWaveDecoder decoder(&file);
    if (!file.open(QFile::ReadOnly) || !decoder.open(QFile::ReadOnly)) return {};
    const QAudioFormat format = decoder.audioFormat();
    TWave wave;
    wave.Spec.rate = quint32(format.sampleRate());
    wave.Spec.channels = quint8(format.channelCount());
    switch (format.sampleFormat()) {
        case QAudioFormat::UInt8: wave.Spec.format = PA_SAMPLE_U8; break;
        case QAudioFormat::Int16: wave.Spec.format = PA_SAMPLE_S16NE; break;
        case QAudioFormat::Int32: wave.Spec.format = PA_SAMPLE_S32NE; break;
        case QAudioFormat::Float: wave.Spec.format = PA_SAMPLE_FLOAT32NE; break;
        default: return {};
    }
    if (!pa_sample_spec_valid(&wave.Spec)) return {};
    wave.Samples = decoder.read(std::min(decoder.size(), file.size()));
    wave.Samples.chop(wave.Samples.size() % qsizetype(pa_frame_size(&wave.Spec)));
    return wave;
}

}  // namespace

TSoundResult PlayWaveFile(const QString& fileName, bool repeat, const std::stop_token& stop) {
    static std::timed_mutex& speakers = *new std::timed_mutex;  // a sound that hangs may outlast main
    const TWave wave = ReadWave(fileName);
    if (wave.Samples.isEmpty()) return srBadFile;
    const std::unique_lock alone(speakers, 1s);
    if (!alone) return srNoService;

    pa_buffer_attr buffer;
    buffer.maxlength = buffer.prebuf = buffer.minreq = buffer.fragsize = quint32(-1);  // as the service likes it
    buffer.tlength = quint32(pa_usec_to_bytes(4 * step, &wave.Spec));
    const std::unique_ptr<pa_simple, decltype(&pa_simple_free)> stream(
        pa_simple_new(nullptr, QCoreApplication::applicationName().toUtf8(), PA_STREAM_PLAYBACK, nullptr,
                      fileName.toUtf8(), &wave.Spec, nullptr, &buffer, nullptr),
        &pa_simple_free);
    if (!stream) return srNoService;

    const qsizetype portion = std::max(pa_usec_to_bytes(step, &wave.Spec), pa_frame_size(&wave.Spec));
    do {
        for (qsizetype at = 0; at < wave.Samples.size(); at += portion) {
            if (stop.stop_requested()) {
                pa_simple_flush(stream.get(), nullptr);
                return srHeard;
            }
            const qsizetype length = std::min(portion, wave.Samples.size() - at);
            if (pa_simple_write(stream.get(), wave.Samples.data() + at, size_t(length), nullptr) < 0)
                return srNoService;
        }
    } while (repeat);
    return pa_simple_drain(stream.get(), nullptr) < 0 ? srNoService : srHeard;
}
