#include "ports/error_port.h"

TTypeDesc TErrPort::Describe() {
    return {{fkPort, 8},
            fbNoFlags,
            {F<&TErrPort::SendLostPkt>(u"SendLostPkt"_s, u"1/вероятность потери посылаемого пакета"_s, dtTuning),
             F<&TErrPort::RecvLostPkt>(u"RecvLostPkt"_s, u"1/вероятность потери принимаемого пакета"_s, dtTuning),
             F<&TErrPort::SendErrByte>(u"SendErrByte"_s, u"1/вероятность искажения одного байта в посылаемом пакете"_s,
                                       dtTuning),
             F<&TErrPort::RecvErrByte>(u"RecvErrByte"_s, u"1/вероятность искажения одного байта в принимаемом пакете"_s,
                                       dtTuning)}};
}

bool TErrPort::SettingsChanged() const {
    return TRefPort::SettingsChanged() || Rates() != appliedRates;
}

void TErrPort::StoreAppliedSettings() {
    TRefPort::StoreAppliedSettings();
    appliedRates = Rates();
}

QByteArray TErrPort::Damaged(QByteArray bytes, int oneIn) {
    if (!bytes.isEmpty() && OneIn(oneIn)) {
        char& byte = bytes[Random.bounded(int(bytes.size()))];
        byte = char(byte + 1);
    }
    return bytes;
}

int TErrPort::Write(QByteArrayView bytes) {
    if (!Lower || OneIn(SendLostPkt)) return int(bytes.size());
    return Lower->Write(Damaged(bytes.toByteArray(), SendErrByte));
}

QByteArray TErrPort::Read(int max) {
    if (!Lower) return {};
    QByteArray bytes = Lower->Read(max);
    return OneIn(RecvLostPkt) ? QByteArray() : Damaged(std::move(bytes), RecvErrByte);
}
