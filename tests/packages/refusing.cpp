// A package that brings an element and a procedure and then refuses to start, by what is no exception of ours.
#include "frames/kernel/element.h"
#include "frames/kernel/registry.h"
#include "st/procedures.h"

namespace {

struct TRefusedLamp : TGraphicElem {
    static const TClassInfo Info;
};
const TClassInfo TRefusedLamp::Info = Published<TRefusedLamp>("TRefusedLamp", TGraphicElem::Info, {});

}  // namespace

extern "C" void InitPackage() {
    RegisterClass({TRefusedLamp::Info, u"Примеры", u"Лампа"});
    RegisterSt({{.Slot = 91, .Name = u"Refused"_s, .Run = [](TStCall&) {}}});
    throw 1;
}
