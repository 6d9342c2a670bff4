#include "frames/elements/equipment/twin_pump.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "frames/elements/equipment/optional_link.h"
#include "frames/pictures/art/marks.h"

TTwinPump::TTwinPump() {
    Width = Distance + TankLength + 2 * ValveLength + 1;
    Height = TankHeight + ValveHeight + 1;
}

// The engineer chooses colours also without a plant, so he sees a pump at rest.
TPumpSignal TTwinPump::Shown(TPumpSignal signal) const {
    return IsDesigning() ? signal.value_or(false) : signal;
}

void TTwinPump::Paint(QPainter& p) {
    DrawChamber(p, Chambers[0], ValveLength);
    DrawChamber(p, Chambers[1], Distance + ValveLength);
    DrawValves(p);
    constexpr int pipeWidth = 4;
    const int y = Round<int>(TankHeight - ValveHeight / 2.0);
    const TPumpSignal pressure = Shown(HasPressure);
    const QColor color = !pressure ? clBtnShadow : *pressure ? PipeColorOn : PipeColorOff;
    p.setPen(QPen(color, pipeWidth, Qt::SolidLine, Qt::FlatCap));
    p.drawLine(TankLength + 2 * ValveLength, y, Distance, y);
}

// Between its two sensors a chamber counts as half full.
void TTwinPump::DrawChamber(QPainter& p, const TChamber& chamber, int left) const {
    const auto level = [this](double share) { return Round<int>(ValveHeight / 2.0 + TankHeight * share); };
    const auto band = [&](double from, double to, const QBrush& fill) {
        p.setPen(Qt::black);
        p.setBrush(fill);
        p.drawRect(left, level(from), TankLength - 1, level(to) - level(from) - 1);
    };
    const TPumpSignal isFull = Shown(chamber.IsFull), isEmpty = Shown(chamber.IsEmpty);
    if (isFull == true) {
        band(0, 1, FullCellColor.Q());
    } else if (isEmpty == true) {
        band(0, 1, EmptyCellColor.Q());
    } else if (isFull.has_value() && isEmpty.has_value()) {
        band(0, 1, EmptyCellColor.Q());
        band(0.5, 1, FullCellColor.Q());
    } else {
        band(0, 1, Qt::NoBrush);
        DrawSilhouette(p, {}, {left, level(0), TankLength, TankHeight});
    }
    if (Shown(IsOk) != false) return;
    band(0, 0.1, AlarmColor.Q());
    p.save();
    p.setRenderHint(QPainter::Antialiasing);
    Art::AlarmMark(p, {left + TankLength / 2.0, double(level(0.3))}, std::min(TankLength, TankHeight) / 8.0);
    p.restore();
}

void TTwinPump::DrawValves(QPainter& p) const {
    const auto valve = [&](int x, int y, TPumpSignal isOpen, TColor open, TColor closed) {
        DrawPumpValve(p, {x, y, ValveLength, ValveHeight}, Qt::Horizontal, Shown(isOpen), open, closed);
    };
    const auto cement = [&](int x, int y, TPumpSignal isOpen) { valve(x, y, isOpen, ValveColorOn, ValveColorOff); };
    const auto air = [&](int x, TPumpSignal isOpen) {
        valve(x, ValveHeight, isOpen, AirValveColorOn, AirValveColorOff);
    };
    const auto& [first, second] = Chambers;
    const double middle = (ValveLength + TankLength) / 2.0;
    const int middle1 = Round<int>(middle), middle2 = Round<int>(Distance + middle), foot = TankHeight - ValveHeight;
    cement(middle1, 0, first.Inlet);
    cement(middle2, 0, second.Inlet);
    cement(middle1, TankHeight, first.Outlet);
    cement(ValveLength + TankLength, foot, first.Outlet);
    cement(middle2, TankHeight, second.Outlet);
    cement(Distance, foot, second.Outlet);
    air(0, first.Air);
    air(Distance + ValveLength + TankLength, second.Air);
}

std::vector<TLink> TDataPKN::Links() {
    const auto link = [this](QStringView field, TPumpSignal& to) { return OptionalLink(FbName.Field(field), to); };
    auto& [first, second] = Chambers;
    return {link(u"PKNOk", IsOk),          link(u"PSL12", HasPressure),   link(u"HV101", first.Inlet),
            link(u"HV111", second.Inlet),  link(u"HV102", first.Outlet),  link(u"HV112", second.Outlet),
            link(u"HV103", first.Air),     link(u"HV113", second.Air),    link(u"LSH10", first.IsFull),
            link(u"LSH11", second.IsFull), link(u"PSL10", first.IsEmpty), link(u"PSL11", second.IsEmpty)};
}

const TClassInfo TDataPKN::Info = Published<TDataPKN>("TDataPKN", TShape::Info,
                                                      {
                                                          P<&TDataPKN::FbName>("FbName"),
                                                          P<&TDataPKN::DetailFramePath>("DetailFramePath"),
                                                          P<&TDataPKN::ForceShowDetail>("ForceShowDetail").Always(),
                                                          P<&TDataPKN::TankHeight>("TankHeight").Always(),
                                                          P<&TDataPKN::TankLength>("TankLength").Always(),
                                                          P<&TDataPKN::Distance>("Distance").Always(),
                                                          P<&TDataPKN::ValveHeight>("ValveHeight").Always(),
                                                          P<&TDataPKN::ValveLength>("ValveLength").Always(),
                                                          P<&TDataPKN::ValveColorOff>("ValveColorOff").Always(),
                                                          P<&TDataPKN::ValveColorOn>("ValveColorOn").Always(),
                                                          P<&TDataPKN::AirValveColorOff>("AirValveColorOff").Always(),
                                                          P<&TDataPKN::AirValveColorOn>("AirValveColorOn").Always(),
                                                          P<&TDataPKN::FullCellColor>("FullCellColor").Always(),
                                                          P<&TDataPKN::EmptyCellColor>("EmptyCellColor").Always(),
                                                          P<&TDataPKN::PipeColorOff>("PipeColorOff").Always(),
                                                          P<&TDataPKN::PipeColorOn>("PipeColorOn").Always(),
                                                          P<&TDataPKN::AlarmColor>("AlarmColor").Always(),
                                                      });
