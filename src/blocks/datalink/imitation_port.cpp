#include "blocks/datalink/imitation_port.h"

#include "engine/device.h"

namespace {

constexpr int frameHeadSize = 2, maxFrameData = 253, maxPendingStream = 10 * maxFrameData;
// Beyond this a frame of the stream is left unacknowledged, so that the peer waits until somebody reads.
constexpr int maxUnreadStream = 1 << 16;

const TValueNames imitationModes{{u"Быстрыми сообщениями"_s, u"Надёжными сообщениями"_s, u"Поточный"_s}, {}};

}  // namespace

TTypeDesc TImitPort::Describe() {
    return {{fkPort, 20},
            fbNoFlags,
            {F<&TImitPort::Mode>(u"Mode"_s, u"Режим передачи"_s, dtTuning).Names(imitationModes),
             F<&TImitPort::Send>(u"Send"_s, u"Передаваемые данные"_s, dtComputed),
             F<&TImitPort::Recv>(u"Recv"_s, u"Принимаемые данные"_s, dtWorkData),
             F<&TImitPort::PortType>(u"PortType"_s, {}, dtAutoProject)}};
}

void TImitPort::Serve() {
    if (Connected == psConnected) Process();
}

void TImitPort::Open() {
    if (!SettingsChanged()) return;
    StoreAppliedSettings();
    Close();
    Ok = true;
    Connected = psConnected;
}

void TImitPort::Close() {
    sendSeq = lastRecvSeq = 0;
    Send = Recv = QString();
    pending = sending = received = QByteArray();
    awaitAck = dataAvail = morePending = false;
    Connected = psClosed;
}

int TImitPort::Write(QByteArrayView bytes) {
    Assert(Mode <= imStream, u"Неверный режим передачи"_s);
    if (Mode == imStream) {
        if (pending.size() > maxPendingStream) bytes = {};
        pending += bytes.toByteArray();
    } else if (Mode == imReliable && morePending) {
        bytes = {};
    } else {
        bytes.truncate(std::min<qsizetype>(bytes.size(), maxFrameData));
        pending = bytes.toByteArray();
    }
    morePending = true;
    if (Mode == imFast || !awaitAck) SendNext();
    return int(bytes.size());
}

// A message that waits is given before the next one may replace it.
QByteArray TImitPort::Read(int max) {
    const bool processFirst = Mode == imStream || !dataAvail;
    if (processFirst) Process();
    const QByteArray bytes = received.left(max);
    received.remove(0, Mode == imStream ? bytes.size() : received.size());
    if (!processFirst) Process();
    return bytes;
}

void TImitPort::Process() {
    const QByteArray frame = To1251(std::exchange(Recv, {}));
    if (frame.size() < frameHeadSize) return;
    const auto number = quint8(frame[0]), acknowledged = quint8(frame[1]);
    const bool isNew = number != 0 && number != lastRecvSeq && received.size() < maxUnreadStream;
    if (isNew) {
        lastRecvSeq = number;
        if (Mode != imStream) received.clear();
        received += frame.sliced(frameHeadSize);
        dataAvail = Mode != imStream || !received.isEmpty();
    }
    if (awaitAck && acknowledged != 0 && acknowledged == sendSeq)
        SendNext();
    else if (isNew)
        PublishFrame();
}

void TImitPort::SendNext() {
    awaitAck = morePending;
    sending.clear();
    if (awaitAck) {
        sending = pending.left(maxFrameData);
        pending.remove(0, maxFrameData);
        morePending = !pending.isEmpty();
        sendSeq = quint8(sendSeq % 255 + 1);  // 0 says that there has been no frame yet
    }
    PublishFrame();
}

void TImitPort::PublishFrame() {
    Send = From1251(QByteArray().append(char(sendSeq)).append(char(lastRecvSeq)).append(sending));
    if (Device() && Device()->Companion) Device()->Companion->MarkFBChanged(*this);
}
