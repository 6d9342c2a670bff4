#include "ports/memory_port.h"

#include "engine/project.h"
#include "ports/port_settings.h"

namespace {

// One program writes, one reads, and no lock is taken: a slot changes hands by its length.
struct TMailbox {
    static constexpr int SlotCount = 5, SlotSize = 1500;
    static constexpr quint16 Empty = 0xFFFF;

    std::atomic<quint16> Lengths[SlotCount];
    char Data[SlotCount][SlotSize];
    // The order of writing. The slots alone cannot tell it to a side that has started anew.
    std::atomic<quint32> Serials[SlotCount];

    bool IsFull(int slot) const { return Lengths[slot].load(std::memory_order_acquire) != Empty; }

    std::optional<int> Oldest(int from) const {
        std::optional<int> oldest;
        for (int i = 0; i < SlotCount; ++i) {
            const int slot = (from + i) % SlotCount;
            if (IsFull(slot) && (!oldest || qint32(Serials[slot] - Serials[*oldest]) < 0)) oldest = slot;
        }
        return oldest;
    }
};
static_assert(offsetof(TMailbox, Data) == 10 && std::atomic<quint16>::is_always_lock_free);

TMailbox& MailboxIn(const TSharedArea& area) {
    return *static_cast<TMailbox*>(area.Memory());
}

}  // namespace

void TTesselPort::Open() {
    if ((InProject() && Project()->IsTrial) || !SettingsChanged()) return;
    StoreAppliedSettings();
    Close();
    readSlot = writeSlot = 0;
    const QString prefix = PortSettings().GetStr(u"MemoryPrefix"), number = QString::number(COMPort);
    try {
        writeArea.emplace(prefix + Format.mid(1, 1) + number, sizeof(TMailbox));
        for (auto& length : MailboxIn(*writeArea).Lengths) length = TMailbox::Empty;
        readArea.emplace(prefix + Format.left(1) + number, sizeof(TMailbox));
        Connected = psConnected;
    } catch (const EInOutError&) {
        Close();
        Connected = psTimeout;
    }
}

void TTesselPort::Close() {
    readArea.reset();
    writeArea.reset();
    Connected = psClosed;
}

int TTesselPort::Write(QByteArrayView bytes) {
    if (!writeArea) return 0;
    TMailbox& box = MailboxIn(*writeArea);
    const auto count = quint16(std::min<qsizetype>(bytes.size(), TMailbox::SlotSize));
    for (int i = 0; i < TMailbox::SlotCount; ++i) {
        const int slot = std::exchange(writeSlot, (writeSlot + 1) % TMailbox::SlotCount);
        if (box.IsFull(slot)) continue;
        std::copy_n(bytes.data(), count, box.Data[slot]);
        box.Serials[slot] = ++writeCount;
        box.Lengths[slot].store(count, std::memory_order_release);
        return count;
    }
    return 0;
}

QByteArray TTesselPort::Read(int max) {
    if (!readArea || max <= 0) return {};
    TMailbox& box = MailboxIn(*readArea);
    // The first look may pass a slot just before it is filled; the second sees all that is older than what was found.
    const std::optional<int> slot = box.Oldest(readSlot) ? box.Oldest(readSlot) : std::nullopt;
    if (!slot) return {};
    const int length = box.Lengths[*slot].load(std::memory_order_acquire);
    const QByteArray bytes(box.Data[*slot], length <= TMailbox::SlotSize ? std::min(length, max) : 0);
    box.Lengths[*slot].store(TMailbox::Empty, std::memory_order_release);
    readSlot = (*slot + 1) % TMailbox::SlotCount;
    return bytes;
}
