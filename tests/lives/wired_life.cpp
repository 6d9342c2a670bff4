#include "lives/wired_life.h"

#include "engine/data_container.h"

namespace {

struct TModel {
    const char16_t *Outputs, *Inputs;
    int Digits;
    bool OneAddress;
};
const TModel models[] = {{u"7044", u"7044", 2, true}, {u"7060", u"7060", 1, true}, {u"7043", u"7041", 4, false}};

}  // namespace

TWiredLife::TWiredLife(const TFate& fate, bool inCabinet, bool hasInputs)
    : TLife(fate),
      inCabinet(inCabinet),
      hasInputs(hasInputs),
      hearsLate(!inCabinet && Some(u"HearsLate"_s, 0, 7) == 7) {
    Plant = u"controller K1"_s;
    if (inCabinet) {
        const TModel& model = models[hasInputs ? Some(u"Model"_s, 0, 2) : 2];
        if (!model.OneAddress) inputAddress = 4;
        outputs = u"IO.Out"_s;
        inputs = u"IO.In"_s;
        const auto module = [](const QString& name, QStringView kind, QStringView type, int address) {
            return u"\n    %1 : PFBIO%2\n      >Disp = IO.Bus\n      @model %3\n      .UnitNo = %4"_s.arg(name)
                .arg(kind)
                .arg(type)
                .arg(address);
        };
        QStringList modules{module(u"Out"_s, u"BoolOut", model.Outputs, outputAddress)};
        Cabinet.Modules.push_back({outputAddress, model.Digits});
        if (hasInputs)
            modules.insert(Some(u"InputsLast"_s, 0, 1), module(u"In"_s, u"BoolInp", model.Inputs, inputAddress));
        if (hasInputs && !model.OneAddress) Cabinet.Modules.push_back({inputAddress});
        const int most = IsCompared() ? 10 : 4;
        for (int others = Some(u"Others"_s, 0, most); others > 0; --others) {  // they keep the bus busy
            modules << module(u"A%1"_s.arg(others), u"FltInp", u"7013", 10 + others);
            Cabinet.Modules.push_back({.Address = 10 + others, .Value = 1000 + others});
        }
        Plant += u"\n  aggregate IO : PIOAgr\n    Line : PCrossPort\n    Bus : PFBDisp7188\n      >Port = IO.Line"_s +
                 modules.join(QString());

        for (const auto& [name, weight, until] : Cabinet.Faults()) Fails(name, weight, until);
        Cabinet.Pace = quint32(Aside(u"Pace"_s, 0, 3));
        if (Some(u"Watchdog"_s, 0, 2) == 2) Cabinet.WatchdogTime = 2500;
    }
    Plant += u"\n  aggregate A\n    W : PFBData"_s;
    for (const char* wire : {"DO1", "DO2", "DI1", "DI2", "DI3", "DI4", "Stop", "Fault"})
        Plant += u"\n      @field %1 Bool"_s.arg(QLatin1String(wire));
    Plant += u"\n      @field Code Word\n      @field Local Bool\n      @field Ready Bool"_s;
}

TBool& TWiredLife::Wire(int n) const {
    return *static_cast<TBool*>(wires->FieldAddr(n));
}

void TWiredLife::Code(quint16 code) {
    if (ServerRuns() && Now() >= heardAt) *static_cast<quint16*>(wires->FieldAddr(wrCode)) = code;
}

void TWiredLife::Served() {
    wires = &Block<TFBData>(u"A.W"_s);
    if (hearsLate) heardAt = Now() + quint32(Any(0, 500));  // the machine's signals come from elsewhere
    if (inCabinet) (line = &Block<TCrossPort>(u"IO.Line"_s))->FarEnd.emplace();
}

void TWiredLife::Work() {
    if (inCabinet) Cabinet.Work(ServerRuns() ? &*line->FarEnd : nullptr);
    if (!Wired()) disturbed = Now();
    Machine();
}

bool TWiredLife::Voltage(int output) const {
    if (Now() < workedThere) return false;
    if (inCabinet) return Cabinet.At(outputAddress).Outputs >> (output - 1) & 1;
    return ServerRuns() && Wire(wrOut1 + output - 1);
}

void TWiredLife::Signal(int input, bool on) {
    if (!hasInputs) return;
    if (inCabinet) {
        quint16& inputs = Cabinet.At(inputAddress).Inputs;
        inputs = quint16((inputs & ~(1 << (input - 1))) | on << (input - 1));
    } else if (ServerRuns()) {
        Wire(wrIn1 + input - 1) = on && Now() >= heardAt;
    }
}
