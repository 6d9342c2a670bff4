#include "ports/port.h"

#include "base/scoped.h"

const TValueNames PortStates{{u"Не соединено"_s, u"Соединяется"_s, u"Соединено"_s, u"Таймаут"_s}, {}};

TTypeDesc TFBPort::Describe() {
    return {{fkPort, 0},
            fbNoFlags,
            {F<&TFBPort::Connected>(u"Connected"_s, u"Степень инициализации порта"_s, dtStatus).Names(PortStates),
             F<&TFBPort::COMPort>(u"COMPort"_s, u"Номер COM-порта"_s, dtEditor),
             F<&TFBPort::Speed>(u"Speed"_s, u"Скорость COM-порта"_s, dtEditor),
             F<&TFBPort::Format>(u"Format"_s, u"Формат данных COM-порта"_s, dtEditor),
             F<&TFBPort::Imited>(u"Imited"_s, u"Порт нужно имитировать в ИТОУ"_s, dtEditor)}};
}

void TFBPort::Done() {
    Close();
    TFB::Done();
}

bool TFBPort::EnsureConnected() {
    if (Connected != psConnecting && Connected != psConnected) {
        Close();
        Open();
    } else if (Connected == psConnecting) {
        Advance();
    }
    return Connected == psConnected;
}

void TFBPort::DiscardInput() {
    constexpr int piece = 4096;
    for (int i = 0; i < MaxReadsInCycle && Connected == psConnected; ++i)
        if (Read(piece).isEmpty()) return;
}

bool TFBPort::SettingsChanged() const {
    return COMPort != appliedCOMPort || Speed != appliedSpeed || Format != appliedFormat || Connected != psConnected;
}

void TFBPort::StoreAppliedSettings() {
    appliedCOMPort = COMPort;
    appliedSpeed = Speed;
    appliedFormat = Format;
}

bool TFBPort::OnlySpeedChanged() {
    const TScoped same(appliedSpeed, Speed);
    return !SettingsChanged();
}

TFBPort* TFBPort::UnlessCircular(TFBPort* lower) const {
    if (!lower) return nullptr;
    std::vector<const TFBPort*> below{lower};
    for (size_t i = 0; i < below.size(); ++i) {
        if (below[i] == this) return nullptr;
        if (!below[i]->RunsOverOtherPorts()) continue;
        for (int n = 1; n <= below[i]->RefCount(); ++n) {
            const auto* next = dynamic_cast<const TFBPort*>(below[i]->RefTarget(n).FB);
            if (next && std::ranges::find(below, next) == below.end()) below.push_back(next);
        }
    }
    return lower;
}

TTypeDesc TRefPort::Describe() {
    return {{fkPort, 0}, fbNoFlags, {}, {PortRef<&TRefPort::Lower>()}};
}

void TRefPort::InitRefs() {
    TFBPort::InitRefs();
    Lower = UnlessCircular(Lower);
}

// The lower port closes by its own Done. It may be gone already, or be in use while this is a working copy.
void TRefPort::Done() {
    Lower = nullptr;
    TFBPort::Done();
}

void TRefPort::Serve() {
    if (Lower) MirrorLower();
}

void TRefPort::Open() {
    if (!Lower) {
        Connected = psTimeout;
        return;
    }
    if (SettingsChanged()) {
        StoreAppliedSettings();
        Close();
        Start();
        Lower->Open();
    }
    MirrorLower();
}

void TRefPort::Close() {
    if (Lower) Lower->Close();
    Connected = Lower ? Lower->Connected : quint8(psClosed);
}

void TRefPort::Advance() {
    if (!Lower) return Close();
    Lower->Advance();
    MirrorLower();
}
