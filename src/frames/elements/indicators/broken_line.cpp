#include "frames/elements/indicators/broken_line.h"

#include <QPainterPath>

#include "base/bytes.h"
#include "base/log.h"

namespace {

constexpr int nodeReach = 5;  // from a point to the edge of its mark
constexpr int nodeStep = 10;  // from a point to the one that is added

}  // namespace

void TBrokenLine::PaintLine(QPainter& p, TColor line, TColor fill, Qt::PenStyle style) const {
    if (!Points.empty()) {
        // Dots along a damaged line, a billion pixels long, would take minutes.
        const auto isInside = [this](QPoint at) { return ClientRect().contains(at); };
        if (!std::ranges::all_of(Points, isInside)) style = Qt::SolidLine;
        QPainterPath path(Points[0]);
        for (size_t i = 1; i < Points.size(); ++i) path.lineTo(Points[i]);
        if (LockedIn) path.closeSubpath();
        p.save();
        p.setRenderHint(QPainter::Antialiasing);
        if (LineWidth % 2) p.translate(0.5, 0.5);  // straight runs fill whole pixels
        p.setPen(QPen(line.Q(), std::max(LineWidth, 1), style, Qt::RoundCap, Qt::RoundJoin));
        p.setBrush(Filled ? QBrush(fill.Q()) : QBrush());
        p.drawPath(path);
        p.restore();
    }
    if (isEditing) PaintNodes(p);
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

void TBrokenLine::PaintNodes(QPainter& p) const {
    p.setBrush(Qt::NoBrush);
    for (size_t i = 0; i < Points.size(); ++i) {
        if (!ClientRect().contains(Points[i])) continue;
        const QPoint corner(nodeReach, nodeReach), other(nodeReach, -nodeReach), at = Points[i];
        p.setPen(i == current ? Qt::red : Qt::black);
        p.drawRect(QRect(at - corner, QSize(2 * nodeReach, 2 * nodeReach)));
        p.drawLine(at - corner, at + corner);
        p.drawLine(at - other, at + other);
    }
}

TMenuRows TBrokenLine::DesignRows() {
    return {{u"Добавить узел"_s, [this] { AddNode(); }, isEditing && Points.size() < MaxPoints},
            {u"Удалить узел"_s, [this] { DeleteNode(); }, Points.size() > 1},
            {.Caption = u"Редактировать узлы"_s, .Action = [this] { SetEditing(!isEditing); }, .Checked = isEditing}};
}

void TBrokenLine::SetEditing(bool on) {
    isEditing = on;
    Invalidate();
}

void TBrokenLine::AddNode() {
    const QPoint from = Points.empty() ? QPoint() : Points[current];
    const auto beside = [](int at, int room) { return at > room - 2 * nodeStep ? at - nodeStep : at + nodeStep; };
    Edit([&] { Points.emplace_back(beside(from.x(), Width), beside(from.y(), Height)); });
    current = Points.size() - 1;
}

void TBrokenLine::DeleteNode() {
    Edit([&] { Points.erase(Points.begin() + qsizetype(std::exchange(current, 0))); });
}

void TBrokenLine::MoveNode(QPoint to) {
    Edit([&] { Points[current] = to; });
}

void TBrokenLine::MouseDown(const TMouse& m) {
    if (!isEditing || m.Button != Qt::LeftButton) return;
    const QRect reach = QRect(m.At, m.At).adjusted(-nodeReach, -nodeReach, nodeReach, nodeReach);
    const auto node = std::ranges::find_if(Points, [&](QPoint at) { return reach.contains(at); });
    if (node == Points.end()) return SetEditing(false);
    current = size_t(node - Points.begin());
    draggedFrom = *node;
    grip = m.At - *node;
    Invalidate();
}

// A node beyond the element's edge could be neither seen nor fetched back.
void TBrokenLine::MouseMove(const TMouse& m) {
    if (!draggedFrom) return;
    const auto within = [](int at, int room) { return std::max(0, std::min(at, room - 1)); };
    MoveNode({within(m.At.x() - grip.x(), Width), within(m.At.y() - grip.y(), Height)});
}

void TBrokenLine::MouseUp(const TMouse& m) {
    if (const auto from = std::exchange(draggedFrom, {}); from && m.IsCutShort()) MoveNode(*from);
}

QByteArray TBrokenLine::StoredPoints() const {
    TByteWriter w;
    w.I32(LineColor.Number);
    w.I32(LineWidth);
    w.I32(qint32(Points.size()));
    for (const QPoint& at : Points) w.I32(at.x()), w.I32(at.y());
    return w.Release();
}

void TBrokenLine::ReadPoints(const QByteArray& block) {
    TByteReader r(block);
    const qint32 color = r.I32(), width = r.I32(), count = r.I32();
    if (count < 0 || count > r.Left() / 8) throw EValue(Format(u"%d точек в блоке из %d байт", count, r.Size()));
    if (count > MaxPoints) throw EValue(Format(u"%d точек, а линия вмещает %d", count, MaxPoints));
    LineColor = color, LineWidth = width;
    Points.resize(size_t(count));
    if (current >= Points.size()) current = 0;
    for (QPoint& at : Points) at.rx() = r.I32(), at.ry() = r.I32();
}

QStringList TDataBrokenLine::LostBindings() {
    const TStorage kind = KindOfTag(Path());
    if (kind == fdtUnknown || kind == fdtBool) return {};
    return {Format(u"Поле %s не является дискретным", Path())};
}

std::vector<TLink> TDataBrokenLine::Links() {
    for (const QString& problem : LostBindings()) LogOnce(problem, Format(u"%s: %s", Name, problem), llError);
    return {{Path(), [this](const TFieldValue& v) { LineColor = quint8(v.Raw) ? OnColor : OffColor; }}};
}

// A line follows a block or a field: setting one name clears the other.
void TDataBrokenLine::SetFbName(const TFbName& name) {
    if (name.Name == FbName.Name) return;
    FbName.Read(name.Name);
    FieldName.Clear();
    BindToField = false;
}
void TDataBrokenLine::SetFieldName(const TFieldName& name) {
    if (name.Name == FieldName.Name) return;
    FieldName.Read(name.Name);
    FbName.Clear();
    BindToField = true;
}

const TClassInfo TBrokenLine::Info =
    Published<TBrokenLine>("TBrokenLine", TShape::Info,
                           {
                               P<&TBrokenLine::LineWidth>("LineWidth").Pixels(),
                               P<&TBrokenLine::LockedIn, &TBrokenLine::LockedInSet>("LockedIn"),
                               P<&TBrokenLine::Filled, &TBrokenLine::SetFilled>("Filled"),
                               P<&TBrokenLine::FillColor>("FillColor"),
                               P<&TBrokenLine::StoredPoints, &TBrokenLine::ReadPoints>("Points").Always().Last(),
                           });

const TClassInfo TDataBrokenLine::Info =
    Published<TDataBrokenLine>("TDataBrokenLine", TBrokenLine::Info,
                               {
                                   P<&TDataBrokenLine::LineColor>("LineColor"),
                                   P<&TDataBrokenLine::FbName, &TDataBrokenLine::SetFbName>("FbName"),
                                   P<&TDataBrokenLine::FieldName, &TDataBrokenLine::SetFieldName>("FieldName"),
                                   P<&TDataBrokenLine::OnColor>("OnColor"),
                                   P<&TDataBrokenLine::OffColor>("OffColor"),
                                   P<&TDataBrokenLine::DetailFramePath>("DetailFramePath"),
                                   P<&TDataBrokenLine::BindToField>("BindToField"),
                                   P<&TDataBrokenLine::ForceShowDetail>("ForceShowDetail"),
                               });
