#include "frames/elements/equipment/chamber_pump.h"

#include <algorithm>

#include <QPainterPath>

#include "base/arithmetic.h"
#include "frames/elements/equipment/optional_link.h"
#include "frames/kernel/text_line.h"

TChamberPumpPlate::TChamberPumpPlate() {
    Width = 70, Height = 150;
    ParentFont = false;
    Font.Height = -19;
    Font.Style = {fsBold};
}

QRect TChamberPumpPlate::Vessel() const {
    constexpr double share = 0.8;
    const int width = Round<int>(Width * share), height = Round<int>(Height * share);
    return {Round<int>((Width - width) / 2.0), Round<int>((Height - height) / 2.0), width, height};
}

int TChamberPumpPlate::CapHeight() const {
    return std::max(20, Round<int>(Vessel().height() * 0.12));
}

void TChamberPumpPlate::Paint(QPainter& p) {
    const bool isUnknown = !IsFull && !IsDesigning();
    DrawVessel(p, isUnknown ? clSilver : IsFull == true ? FullColor : NormalColor);
    if (isUnknown) DrawQuestion(p);
    DrawValves(p);
    if (ShowQty) DrawQuantity(p);
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

void TChamberPumpPlate::PaintBlank(QPainter& p) {
    DrawVessel(p, clSilver);
    DrawQuestion(p);
    DrawValves(p);
}

void TChamberPumpPlate::DrawQuestion(QPainter& p) const {
    QRect lower = Vessel();
    lower.setTop(lower.center().y());  // above it stands the quantity
    p.save();
    DrawSilhouette(p, {}, lower);
    p.restore();
}

// A light and a dark edge lift it from a frame of its own colour. A full one is dotted: the two colours may be alike.
void TChamberPumpPlate::DrawVessel(QPainter& p, const QColor& color) const {
    const QRect r = Vessel();
    QPainterPath shape;
    shape.addRoundedRect(r, r.width() / 2.0, CapHeight());
    p.save();
    p.setRenderHint(QPainter::Antialiasing);
    p.fillPath(shape.translated(-1, -1), clWindow.Q());
    p.fillPath(shape.translated(2, 2), clBtnShadow.Q());
    p.fillPath(shape, color);
    if (IsFull == true) p.fillPath(shape, QBrush(clBtnShadow.Q(), Qt::Dense6Pattern));
    p.restore();
}

void TChamberPumpPlate::DrawValves(QPainter& p) const {
    const auto valve = [&](const QRect& place, Qt::Orientation way, TPumpSignal isOpen) {
        DrawPumpValve(p, place, way, IsDesigning() ? isOpen.value_or(false) : isOpen, OnColor, OffColor);
    };
    const QRect r = Vessel();
    const int size = std::max(15, Round<int>(Width * 0.1));
    const int x = r.left() + r.width() / 2 - size / 2, y = r.top() + std::max(10, Round<int>(r.height() * 0.2));
    const int right = r.left() + r.width(), bottom = r.top() + r.height();
    valve({x, 0, size, r.top()}, Qt::Vertical, CementIn);
    valve({x, bottom, size, Height - bottom - 1}, Qt::Vertical, CementOut);
    valve({right, y, Width - right - 1, size}, Qt::Horizontal, AirIn);
    valve({0, y, r.left(), size}, Qt::Horizontal, AirOut);
}

void TChamberPumpPlate::DrawQuantity(QPainter& p) const {
    const QString text = Quantity ? FormatFloat(u"######0.00", *Quantity, ScreenLocale) : NoValueText;
    QRect r = Vessel();
    r.setTop(r.top() + CapHeight() + p.fontMetrics().height() + 2);
    p.setPen(Font.Color);
    DrawTextLine(p, Font, ClientRect(), r, Qt::AlignHCenter | KeepsDigits, text);
}

std::vector<TLink> TDataPKN1::Links() {
    return {TLink(FbName.Field(u"Command")),
            OptionalLink(FbName.Field(u"LSH"), IsFull),
            OptionalLink(FbName.Field(u"CementQTY"), Quantity),
            OptionalLink(FbName.Field(u"CementInValve"), CementIn),
            OptionalLink(FbName.Field(u"CementOutValve"), CementOut),
            OptionalLink(FbName.Field(u"AirInValve"), AirIn),
            OptionalLink(FbName.Field(u"AirOutValve"), AirOut)};
}

TMenuRows TDataPKN1::MenuRows() {
    enum { pcStart = 1, pcStop };
    const auto row = [this](const QString& caption, int command) -> TMenuRow {
        const TPlantOrder order = TPlantOrder(*this).Set(FbName.Field(u"Command"), command);
        return {.Caption = caption, .Action = [order] { TPlantOrder(order).Send(); }, .Enabled = !FbName.IsEmpty()};
    };
    return {row(u"Запуск ПКН"_s, pcStart), row(u"Останов ПКН"_s, pcStop)};
}

const TClassInfo TChamberPumpPlate::Info =
    Published<TChamberPumpPlate>("TPKN1", TGraphicElem::Info,
                                 {
                                     Hide("Color"),
                                     Hide("ParentColor"),
                                     P<&TChamberPumpPlate::OnColor>("OnColor"),
                                     P<&TChamberPumpPlate::OffColor>("OffColor"),
                                     P<&TChamberPumpPlate::FullColor>("FullColor"),
                                     P<&TChamberPumpPlate::NormalColor>("NormalColor"),
                                 });

const TClassInfo TDataPKN1::Info = Published<TDataPKN1>("TDataPKN1", TChamberPumpPlate::Info,
                                                        {
                                                            P<&TDataPKN1::FbName>("FbName"),
                                                            P<&TDataPKN1::ShowQty>("ShowQty"),
                                                        });
