#include "frames/elements/equipment/pump_valve.h"

void DrawPumpValve(QPainter& p, const QRect& r, Qt::Orientation way, TPumpSignal isOpen, TColor open, TColor closed) {
    const QRectF box(r);
    const QPointF neck = box.center();
    const bool isKnown = isOpen.has_value();
    p.setPen(isKnown ? clBlack : clBtnShadow);  // a grey valve may lie on a grey chamber
    p.setBrush(isKnown ? QBrush((*isOpen ? open : closed).Q()) : QBrush());
    if (way == Qt::Horizontal)
        p.drawPolygon(QPolygonF({box.topLeft(), box.bottomRight(), box.topRight(), box.bottomLeft()}));
    else
        p.drawPolygon(QPolygonF({box.topLeft(), box.bottomRight(), box.bottomLeft(), box.topRight()}));
    if (isOpen != false) return;
    p.fillRect(way == Qt::Horizontal ? QRectF(neck.x() - 1, box.top(), 2, box.height() + 1)
                                     : QRectF(box.left(), neck.y() - 1, box.width() + 1, 2),
               Qt::black);
}
