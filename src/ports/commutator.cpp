#include "ports/commutator.h"

TTypeDesc TPortCommutator::Describe() {
    static const TValueNames ports{{u"Порт1"_s, u"Порт2"_s}, {}};
    using T = TPortCommutator;
    return {{fkPort, 17},
            fbNoFlags,
            {F<&T::IsPort2>(u"IsPort2"_s, u"FALSE - работает Port1, TRUE - работает Port2"_s, dtStatus).Names(ports),
             F<&T::UsePort1>(u"UsePort1"_s, u"Использовать Port1"_s, dtWorkData),
             F<&T::UsePort2>(u"UsePort2"_s, u"Использовать Port2"_s, dtWorkData)},
            {PortRef<&T::Port1>(u"Порт ввода-вывода номер 1"_s, u"Port1"_s),
             PortRef<&T::Port2>(u"Порт ввода-вывода номер 2"_s, u"Port2"_s)}};
}

void TPortCommutator::InitRefs() {
    TFBPort::InitRefs();
    Port1 = UnlessCircular(Port1);
    Port2 = UnlessCircular(Port2);
}

void TPortCommutator::Start() {
    IsPort2 = lastUse1 = lastUse2 = false;
}

// The lower ports close by their own Done.
void TPortCommutator::Done() {
    Port1 = Port2 = nullptr;
    TFBPort::Done();
}

void TPortCommutator::PresServe() {
    Ok = true;
    if (bool(UsePort2) != lastUse2) {
        lastUse2 = UsePort2;
        if (UsePort2) {
            lastUse1 = UsePort1;  // an edge of the same cycle would switch back in the next
            SwitchTo(true);
        }
    } else if (bool(UsePort1) != lastUse1) {
        lastUse1 = UsePort1;
        if (UsePort1) SwitchTo(false);
    }
    MirrorActive();
}

void TPortCommutator::SwitchTo(bool port2) {
    if (port2 == bool(IsPort2)) return;
    Close();
    IsPort2 = port2;
}

void TPortCommutator::Open() {
    if (!Active()) return;
    Active()->Speed = Speed;
    Active()->Open();
    MirrorActive();
}

void TPortCommutator::Close() {
    if (!Active()) return;
    Active()->Close();
    MirrorActive();
}

void TPortCommutator::Advance() {
    if (Active()) Active()->Advance();
    MirrorActive();
}
