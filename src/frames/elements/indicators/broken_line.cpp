#include "frames/elements/indicators/broken_line.h"

#include <QPainterPath>
#include <QTimer>

#include "base/ask.h"
#include "base/bytes.h"
#include "base/log.h"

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
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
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
    for (QPoint& at : Points) at.rx() = r.I32(), at.ry() = r.I32();
}

std::vector<TLink> TDataBrokenLine::Links() {
    const QString path = BindToField ? FieldName.Name : FbName.Field(u"XT");
    const TStorage kind = ReadTag(path).Kind;
    const QString problem = Format(u"Поле %s не является дискретным", path);
    if (kind != fdtUnknown && kind != fdtBool && !WasLogged(problem)) {
        LogOnce(problem, problem, llError);
        QTimer::singleShot(0, [problem] { Ask(akError, problem); });  // the other elements don't wait for the answer
    }
    return {{path, [this](const TFieldValue& v) { LineColor = quint8(v.Raw) ? OnColor : OffColor; }}};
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
