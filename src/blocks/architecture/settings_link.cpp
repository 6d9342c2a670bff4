#include "blocks/architecture/settings_link.h"

#include "base/log.h"
#include "engine/image.h"
#include "engine/project.h"

namespace {

constexpr int largestSettings = 1023;  // the buffer of a twin on the lower level

const TValueNames settingsLinkModes{{u"Нет связи"_s, u"Приём"_s, u"Передача"_s, u"Ждём инициализации IO"_s}, {}};

}  // namespace

TTypeDesc TFBSettingsLink::Describe() {
    using T = TFBSettingsLink;
    return {{fkService, 25},
            fbNoFlags,
            {F<&T::Interval>(u"Interval"_s, u"Интервал передачи"_s, dtTuning),
             F<&T::Sended>(u"Sended"_s, u"На скане посланы данные"_s, dtComputed),
             F<&T::Mode>(u"Mode"_s, u"Режим работы"_s, dtComputed).Names(settingsLinkModes)},
            {PortRef<&T::Port>()}};
}

void TFBSettingsLink::Serve() {
    if (!Ok) intervalTimer.Start();
    Ok = true;
    Sended = false;
    if (!Port || Port->Connected != psConnected) {
        Mode = NoLink;
        received.clear();
    }
    if (!Port || !Port->EnsureConnected()) return;

    const TMode before = Mode;
    Mode = !Device()->IsMaster ? Receiving : Device()->CanLocalOutput ? Sending : WaitingForIO;
    if (Mode == Sending && before != Sending) intervalTimer.Start();
    if (qint64(intervalTimer.Elapsed()) > Interval) {
        intervalTimer.Start();
        if (Mode == Sending) Guarded(u"TFBSettingsLink.Send", this, [this] { Send(); });
    }
    if (Mode == Receiving) return Receive();
    received.clear();
    Port->DiscardInput();
}

QByteArray TFBSettingsLink::OwnSettings() const {
    TByteWriter block;
    Device()->SaveSettings(block, Project()->SettingsStamp);
    return block.Release();
}

void TFBSettingsLink::Send() {
    const QByteArray block = OwnSettings();
    if (block.size() > largestSettings)
        throw EError(Format(u"Настройки контроллера занимают %d байт, а передать можно не больше %d", block.size(),
                            largestSettings));
    Sended = true;
    if (Port->Write(block) == block.size()) return;
    Port->Close();
    Mode = NoLink;
}

void TFBSettingsLink::Receive() {
    for (int reads = 0; reads < MaxReadsInCycle; ++reads) {
        const QByteArray piece = Port->Read(largestSettings);
        if (piece.isEmpty()) {
            // The next block is due after a whole interval, and must not be taken for the rest of this one.
            if (reads == 0 && qint64(silence.Elapsed()) >= Interval / 2) received.clear();
            return;
        }
        silence.Start();
        received += piece;
        LoadWholeBlocks();
    }
}

// A block tells no length: it is as long as this controller's own. Loading writes while it reads, so it waits for all.
void TFBSettingsLink::LoadWholeBlocks() {
    const QByteArray own = OwnSettings();
    const QByteArray opening = own.first(sizeof SettingsMagic + 1);  // with the byte that announces the stamp
    for (;;) {
        const qsizetype start = received.indexOf(opening);
        received = start >= 0 ? received.sliced(start) : received.right(opening.size() - 1);
        if (received.size() < own.size()) return;
        // Another opening inside means that this block was cut short.
        const qsizetype next = received.indexOf(opening, 1);
        if (next < 0 || next >= own.size()) {
            std::optional<TMutedMessages> toldAlready;
            if (refused) toldAlready.emplace();
            TByteReader block(received);
            refused = !Device()->LoadSettings(block);
        }
        received.remove(0, next < 0 ? own.size() : next);
    }
}
