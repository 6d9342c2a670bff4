#include "frames/elements/library/shape.h"

namespace {

QPainter::CompositionMode Mode(TPenMode mode) {
    switch (mode) {
        case pmBlack: return QPainter::RasterOp_ClearDestination;
        case pmWhite: return QPainter::RasterOp_SetDestination;
        case pmNop: return QPainter::CompositionMode_Destination;
        case pmNot: return QPainter::RasterOp_NotDestination;
        case pmCopy: return QPainter::CompositionMode_SourceOver;
        case pmNotCopy: return QPainter::RasterOp_NotSource;
        case pmMergePenNot: return QPainter::RasterOp_SourceOrNotDestination;
        case pmMaskPenNot: return QPainter::RasterOp_SourceAndNotDestination;
        case pmMergeNotPen: return QPainter::RasterOp_NotSourceOrDestination;
        case pmMaskNotPen: return QPainter::RasterOp_NotSourceAndDestination;
        case pmMerge: return QPainter::RasterOp_SourceOrDestination;
        case pmNotMerge: return QPainter::RasterOp_NotSourceAndNotDestination;
        case pmMask: return QPainter::RasterOp_SourceAndDestination;
        case pmNotMask: return QPainter::RasterOp_NotSourceOrNotDestination;
        case pmXor: return QPainter::RasterOp_SourceXorDestination;
        case pmNotXor: return QPainter::RasterOp_NotSourceXorDestination;
    }
    return QPainter::CompositionMode_SourceOver;
}

}  // namespace

QPen TFramePen::Q() const {
    static constexpr Qt::PenStyle styles[] = {Qt::SolidLine,      Qt::DashLine, Qt::DotLine,  Qt::DashDotLine,
                                              Qt::DashDotDotLine, Qt::NoPen,    Qt::SolidLine};
    return QPen(Color.Q(), std::max(Width, 1), styles[Style], Qt::FlatCap, Qt::MiterJoin);
}

QBrush TFrameBrush::Q() const {
    static constexpr Qt::BrushStyle styles[] = {Qt::SolidPattern, Qt::NoBrush,         Qt::HorPattern,
                                                Qt::VerPattern,   Qt::FDiagPattern,    Qt::BDiagPattern,
                                                Qt::CrossPattern, Qt::DiagCrossPattern};
    return QBrush(Color.Q(), styles[Style]);
}

void TShape::Paint(QPainter& p) {
    // A pen wider than half the figure covers no more of it, and a huge dotted one takes half a minute to draw.
    const int side = std::min(Width, Height);
    const int line = Pen.Style == psClear ? 0 : std::clamp(Pen.Width, 1, std::max((side + 1) / 2, 1));
    QPen pen = Pen.Q();
    pen.setWidth(std::max(line, 1));
    QRectF r(line / 2.0, line / 2.0, Width - line, Height - line);
    if (Shape == stSquare || Shape == stRoundSquare || Shape == stCircle)
        r = QRectF((Width - side + line) / 2.0, (Height - side + line) / 2.0, side - line, side - line);
    p.setCompositionMode(Mode(Pen.Mode));
    p.setPen(pen);
    p.setBrush(Brush.Q());
    p.setRenderHint(QPainter::Antialiasing, Shape != stRectangle && Shape != stSquare);
    if (Shape == stRectangle || Shape == stSquare)
        p.drawRect(r);
    else if (Shape == stEllipse || Shape == stCircle)
        p.drawEllipse(r);
    else
        p.drawRoundedRect(r, side / 8.0, side / 8.0);
}

const TClassInfo TFramePen::Info = PublishedObject("TPen", {
                                                               P<&TFramePen::Color>("Color"),
                                                               P<&TFramePen::Mode>("Mode"),
                                                               P<&TFramePen::Style>("Style"),
                                                               P<&TFramePen::Width>("Width").Pixels(),
                                                           });

const TClassInfo TFrameBrush::Info = PublishedObject("TBrush", {
                                                                   P<&TFrameBrush::Color>("Color"),
                                                                   P<&TFrameBrush::Style>("Style"),
                                                               });

const TClassInfo TShape::Info = Published<TShape>("TShape", TGraphicElem::Info,
                                                  {
                                                      P<&TShape::Brush>("Brush"),
                                                      P<&TShape::Pen>("Pen"),
                                                      P<&TShape::Shape>("Shape"),
                                                  });
