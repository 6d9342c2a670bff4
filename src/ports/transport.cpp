#include "ports/transport.h"

#include "base/format.h"
#include "engine/naming.h"

namespace {

// Positions wrap at 64 KB, so those under way must stay well within half of that.
constexpr int mostUnacked = 0x5000;

int PositionsAhead(quint16 position, quint16 of) {
    return qint16(position - of);
}

void CountUp(quint16& counter) {
    if (counter < 0xFFFF) ++counter;
}

}  // namespace

TTypeDesc TSavePort::Describe() {
    using T = TSavePort;
    return {
        {fkPort, 7},
        fbNoFlags,
        {F<&T::PktLen>(u"PktLen"_s, u"Длина пакета"_s, dtTuning),
         F<&T::BufSize>(u"BufSize"_s, u"Размер буферов для приема и передачи"_s, dtEditor),
         F<&T::UseFill>(u"UseFill"_s, u"Сколько сканов ждать заполнения пакета"_s, dtTuning),
         F<&T::IdleTime>(u"IdleTime"_s, u"Максимальное время между посылками"_s, dtTuning),
         F<&T::TimeOut>(u"TimeOut"_s, u"Время разрыва по таймауту (0 - без таймаута)"_s, dtTuning),
         F<&T::CheckCRC32>(u"CheckCRC32"_s, u"Проверять достоверность данных"_s, dtEditor),
         F<&T::CheckSeq>(u"CheckSeq"_s, u"Проверять пропадание пакетов"_s, dtEditor),
         F<&T::UseLen>(u"UseLen"_s, u"Используется поточный порт, нужно пересылать длину данных"_s, dtEditor),
         F<&T::NTimeOuts>(u"NTimeOuts"_s, u"Количество разрывов связи по таймауту"_s, dtAlarm),
         F<&T::NOverFlows>(u"NOverFlows"_s, u"Количество разрывов связи по переполнению буфера передачи"_s, dtAlarm),
         F<&T::NNoReadRecv>(u"NNoReadRecv"_s, u"Количество переполнений буфера приёма"_s, dtAlarm),
         F<&T::NCheckSum>(u"NCheckSum"_s, u"Количество ошибок контрольной суммы при приеме"_s, dtAlarm),
         F<&T::NSendSeqErr>(u"NSendSeqErr"_s, u"Количество перепосылок при передаче"_s, dtAlarm),
         F<&T::NRecvSeqErr>(u"NRecvSeqErr"_s, u"Количество запросов перепосылок при приеме"_s, dtAlarm)}};
}

TSavePort::TSettingValues TSavePort::SettingValues() const {
    return {PktLen, BufSize, UseFill, IdleTime, TimeOut, CheckCRC32, CheckSeq, UseLen};
}

bool TSavePort::SettingsChanged() const {
    return TRefPort::SettingsChanged() || SettingValues() != appliedValues;
}

void TSavePort::StoreAppliedSettings() {
    TRefPort::StoreAppliedSettings();
    appliedValues = SettingValues();
}

QString TSavePort::CheckConfig() {
    constexpr int longestPacket = 4000;
    const int header = TTransportLayout{CheckCRC32, CheckSeq, UseLen}.HeaderSize();
    QString text;
    const auto rule = [&](bool broken, QStringView pattern, int value) {
        if (broken) AddLine(text, ::Format(pattern, DescribeFB(this), value));
    };
    rule(TimeOut != 0 && !CheckSeq, u"В %s нужно установить TimeOut в 0 (сейчас %d) или установить CheckSeq в TRUE",
         TimeOut);
    rule(header * 2 >= PktLen, u"В %s нужно установить PktLen больше %d", header * 2);
    rule(PktLen > longestPacket, u"В %s нужно установить PktLen меньше %d", longestPacket + 1);
    rule(PktLen * 3 >= BufSize, u"В %s нужно установить BufSize больше %d", PktLen * 3);
    rule(PktLen * 5 >= BufSize, u"В %s нужно установить BufSize  больше %d", PktLen * 5);
    rule(IdleTime > 1 && TimeOut != 0 && IdleTime * 4 >= TimeOut,
         u"В %s нужно установить Timeout больше, чем четыре IdleTime (%d) или 0", IdleTime * 4);
    if (IdleTime <= 1) AddLine(text, ::Format(u"В %s нужно установить IdleTime больше 1", DescribeFB(this)));
    return text;
}

// ── Opening

void TSavePort::Start() {
    txRing.SetSize(BufSize);
    rxRing.SetSize(BufSize);
    assembly.clear();
    sendPos = recvPos = 0;
    scanCount = unacked = unknownAcks = capacity = 0;
    window = BufSize / 2;
    forceSend = restarting = true;
    resendRequest = restartAck = false;
    layout = {CheckCRC32, CheckSeq, UseLen};
    Assert(PktLen * 2 < window && PktLen > layout.HeaderSize(), CheckConfig());
    capacity = PktLen - layout.HeaderSize();
    if (!Ok) NTimeOuts = NOverFlows = NNoReadRecv = NCheckSum = NSendSeqErr = NRecvSeqErr = 0;
    for (TTickTimer* timer : {&sendTimer, &rxActivityTimer, &dataTimer}) timer->Start();
    Ok = true;
}

void TSavePort::Open() {
    TRefPort::Open();
    if (Connected == psConnected) Connected = psConnecting;
}

// Bytes that are written before the handshake has ended would be lost or doubled.
void TSavePort::MirrorLower() {
    Connected = Lower->Connected;
    if (Connected == psConnected && layout.Seq && restarting) Connected = psConnecting;
}

void TSavePort::PresServe() {
    if (!Ready()) return;
    // The peer cannot be heard before the line is up, so that time is not its silence.
    if (Lower->Connected != psConnected) return rxActivityTimer.Start();
    for (int i = 0; i < MaxReadsInCycle && ReceivePacket(); ++i) {
    }
    if (TimeOut != 0 && rxActivityTimer.Elapsed() >= TimeOut) {
        CountUp(NTimeOuts);
        return Close();
    }
    scanCount = std::min(scanCount + 1, 0xFFFF);
    const int pending = std::min(txRing.Count(), mostUnacked) - unacked;
    if (forceSend || sendTimer.Elapsed() >= IdleTime || (scanCount >= UseFill && pending > 0)) SendFromRing(pending);
}

// ── Sending

int TSavePort::SendPacket(QByteArrayView payload) {
    const int header = layout.HeaderSize();
    if (header == 0) return payload.isEmpty() ? 0 : Lower->Write(payload);
    const auto flags =
        quint8((resendRequest ? tpResend : 0) | (restarting ? tpRestarting : 0) | (restartAck ? tpRestartAck : 0));
    int sent = std::max(Lower->Write(BuildTransportPacket(layout, {sendPos, recvPos, flags, payload})) - header, 0);
    const bool useless = sent < payload.size() && (layout.Crc || layout.Len);
    if (useless || (layout.Seq && restarting)) sent = 0;
    if (layout.Seq) unacked += sent;
    sendPos = quint16(sendPos + sent);
    forceSend = resendRequest = false;
    sendTimer.Start();
    scanCount = 0;
    return sent;
}

int TSavePort::SendFromRing(int count) {
    count = std::min({count, capacity, mostUnacked - unacked});
    if (const char* inPlace = txRing.PeekPtr(unacked, count)) return SendPacket({inPlace, count});
    return SendPacket(txRing.ReadAt(unacked, count));
}

// Full packets leave at once; the rest waits for more unless something is urgent.
void TSavePort::SendQueued() {
    const int queued = txRing.Count();
    while (unacked + capacity < std::min(window, mostUnacked) && unacked + capacity <= queued)
        if (SendFromRing(capacity) < capacity) return;
    if (forceSend || (UseFill == 0 && queued < window)) SendFromRing(queued - unacked);
}

int TSavePort::Write(QByteArrayView bytes) {
    if (!Ready()) return 0;
    if (bytes.size() > txRing.Room()) {
        CountUp(NOverFlows);
        bytes.truncate(txRing.Room());
    }
    if (bytes.isEmpty()) return 0;
    if (layout.Seq) {
        txRing.Write(bytes);
        SendQueued();
        return int(bytes.size());
    }
    int total = 0;
    for (bool whole = true; whole && total < bytes.size();) {
        const int count = std::min(capacity, int(bytes.size()) - total), sent = SendPacket(bytes.sliced(total, count));
        total += sent;
        whole = sent == count;
    }
    return total;
}

// ── Receiving

QByteArray TSavePort::Read(int max) {
    if (!Ready()) return {};
    ReceivePacket();
    return rxRing.Read(max);
}

bool TSavePort::ReceivePacket() {
    if (rxRing.Room() < capacity) {
        CountUp(NNoReadRecv);
        return false;
    }
    const int header = layout.HeaderSize(), longest = capacity + header;
    const QByteArray piece = Lower->Read(std::max(longest - int(assembly.size()), 0));
    if (piece.isEmpty()) return false;
    rxActivityTimer.Start();

    const QByteArray bytes = std::exchange(assembly, {}) + piece;
    QByteArrayView rest(bytes);
    TTransportPacket packet;
    TTransportParse parsed = tpWhole;
    while (!rest.isEmpty() && (parsed = TakeTransportPacket(layout, rest, packet)) == tpWhole) {
        if (layout.Seq) {
            TakeRestartFlags(packet.Flags);
            TakeAcknowledgement(packet);
            TakeInSequence(packet);
        } else {
            Deliver(packet.Payload);
        }
    }

    // A few bare headers in place of the payload are keep-alives: the length was wrong, or the payload is lost.
    constexpr int fewHeaders = 5;
    const bool lost = parsed == tpPayloadMissing &&
                      ((piece.size() % header == 0 && piece.size() / header <= fewHeaders) || rest.size() >= longest);
    if (parsed == tpDamaged) CountUp(NCheckSum);
    if (parsed == tpDamaged || lost) {
        AskForResend();
        if (layout.Len) Lower->DiscardInput();
    } else if (dataTimer.Elapsed() >= IdleTime * 5u) {
        AskForResend();
        // Only the first piece after the silence is dropped, or a packet in several pieces would never be whole.
        if (!rest.isEmpty()) dataTimer.Start();
    } else {
        assembly = rest.toByteArray();
    }
    return true;
}

void TSavePort::TakeRestartFlags(quint8 flags) {
    if (!(flags & tpRestarting)) {
        restartAck = false;
        if (flags & tpRestartAck) restarting = false;
        return;
    }
    // A peer that has missed our answer says it again. Nothing has been exchanged yet, so what is queued stays.
    if (restartAck && recvPos == 0) {
        GoBack();
        forceSend = true;
    } else if (!restarting) {
        Start();
    }
    restarting = false;
    restartAck = true;
    Connected = psConnected;
}

void TSavePort::TakeAcknowledgement(const TTransportPacket& packet) {
    const int ahead = PositionsAhead(packet.SeqAck, quint16(sendPos - unacked));
    // A few such packets may have been overtaken by others. But a peer that goes on so has begun anew after an old
    // packet of our start, and waits for bytes that are gone.
    constexpr int mostOvertaken = 50;
    unknownAcks = ahead < 0 ? unknownAcks + 1 : 0;
    if (unknownAcks > mostOvertaken) return Start();
    const int taken = std::clamp(ahead, 0, unacked);
    txRing.Skip(taken);
    unacked -= taken;
    if (!(packet.Flags & tpResend)) return;
    if (!forceSend) CountUp(NSendSeqErr);
    forceSend = true;
    GoBack();
}

void TSavePort::GoBack() {
    sendPos = quint16(sendPos - std::exchange(unacked, 0));
}

void TSavePort::TakeInSequence(const TTransportPacket& packet) {
    const int ahead = PositionsAhead(packet.SeqSend, recvPos);
    if (ahead == 0) {
        resendRequest = false;
        return Deliver(packet.Payload);
    }
    CountUp(NRecvSeqErr);
    if (ahead > 0) AskForResend();
}

void TSavePort::Deliver(QByteArrayView payload) {
    dataTimer.Start();
    // While we restart, a payload belongs to the stream that the peer had with our former self.
    if (payload.isEmpty() || (layout.Seq && restarting)) return;
    recvPos = quint16(recvPos + rxRing.Write(payload));
    Connected = psConnected;
}
