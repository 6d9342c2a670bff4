#include "frames/elements/indicators/bar_graph.h"

#include <cmath>

#include "frames/kernel/text_line.h"

int TBarGraph::Scale(double x, int length) const {
    const double range = Max - Min, part = range == 0 ? 0 : (x - Min) / range * length;
    return part >= length ? length : part > 0 ? int(std::lrint(part)) : 0;
}

void TBarGraph::Paint(QPainter& p) {
    const bool isUp = Orientation == bgVertical, isFilling = ShowType == stFilling;
    const int a = Scale(Value, isUp ? Height : Width);
    const QRect bar = isUp ? (isFilling ? QRect(0, Height - a, Width, a) : QRect(0, a, Width, Height - a))
                           : (isFilling ? QRect(0, 0, a, Height) : QRect(0, 0, Width - a, Height));
    p.fillRect(ClientRect(), BackGroundColor);
    p.fillRect(bar, Value >= AlarmValue ? AlarmColor : NormalColor);
    if (ShowScalar) {
        p.setPen(ScalarFont.Color);
        const QRect corner = QRect(Width - 60, 0, 60, 20) & ClientRect();
        DrawTextLine(p, ScalarFont, corner, QRect(Width - 58, 2, 58, 18), KeepsDigits, ValueFormat(Value));
    }
    p.setPen(FrameColor);
    p.setBrush(Qt::NoBrush);
    p.drawRect(0, 0, Width - 1, Height - 1);
}

// Hatched, since a plain empty bar would read as an empty bin.
void TBarGraph::PaintBlank(QPainter& p) {
    p.fillRect(ClientRect(), BackGroundColor);
    p.setPen(FrameColor);
    p.setBrush(QBrush(clBtnShadow.Q(), Qt::BDiagPattern));
    p.drawRect(0, 0, Width - 1, Height - 1);
}

void TBarGraph::SetValueFormat(const TFloatFormat& format) {
    format.Check(Value, u"'%s' - неверный формат");
    ValueFormat = format;
}

std::vector<TLink> TDataBarGraph::Links() {
    if (!FbName.IsEmpty() && FieldName.FieldName.IsEmpty())
        return {TLink(FbName.Field(u"XT"), &Value).Needed(),
                {FbName.Field(u"XBmin"), &Min},
                {FbName.Field(u"XBmax"), &Max}};
    return {{FieldName.FieldName.Name, &Value}};
}

TMenuRows TDataBarGraph::MenuRows() {
    return {DetailRow(FbName.Name, ForceShowDetail)};
}

// The engineer binds to a block or to a field; the later choice holds.
void TDataBarGraph::SetFbName(const TFbName& name) {
    if (IsDesigning() && !IsReading() && !FbName.IsEmpty()) FieldName.FieldName.Clear();
    FbName = name;
}
void TDataBarGraph::FieldNameSet() {
    if (IsDesigning() && !IsReading()) FbName.Clear();
}

const TClassInfo TBarGraph::Info =
    Published<TBarGraph>("TBarGraph", TShape::Info,
                         {
                             P<&TBarGraph::Orientation>("Orientation"),
                             P<&TBarGraph::ShowType>("ShowType"),
                             P<&TBarGraph::Max>("Max"),
                             P<&TBarGraph::Min>("Min"),
                             P<&TBarGraph::Value>("Value"),
                             P<&TBarGraph::AlarmValue>("AlarmValue"),
                             P<&TBarGraph::AlarmColor>("AlarmColor"),
                             P<&TBarGraph::NormalColor>("NormalColor"),
                             P<&TBarGraph::BackGroundColor>("BackGroundColor"),
                             P<&TBarGraph::FrameColor>("FrameColor"),
                             P<&TBarGraph::ValueFormat, &TBarGraph::SetValueFormat>("ValueFormat"),
                             P<&TBarGraph::ShowScalar>("ShowScalar"),
                             P<&TBarGraph::ScalarFont>("ScalarFont"),
                         });

const TClassInfo TDataBarGraph::Info =
    Published<TDataBarGraph>("TDataBarGraph", TBarGraph::Info,
                             {
                                 P<&TDataBarGraph::FbName, &TDataBarGraph::SetFbName>("FbName"),
                                 P<&TDataBarGraph::FieldName, &TDataBarGraph::FieldNameSet>("FieldName"),
                                 P<&TDataBarGraph::DetailFramePath>("DetailFramePath"),
                                 P<&TDataBarGraph::ForceShowDetail>("ForceShowDetail"),
                             });
