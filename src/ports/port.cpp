#include "ports/port.h"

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
    }
    return Connected == psConnected;
}

bool TFBPort::SettingsChanged() const {
    return COMPort != appliedCOMPort || Speed != appliedSpeed || Format != appliedFormat || Connected != psConnected;
}

void TFBPort::StoreAppliedSettings() {
    appliedCOMPort = COMPort;
    appliedSpeed = Speed;
    appliedFormat = Format;
}
