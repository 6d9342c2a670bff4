#include "frames/elements/library/panel.h"

namespace {

void Bevel(QPainter& p, QRect& r, TBevelCut cut, int width) {
    if (cut == bvNone) return;
    const QColor light = clBtnHighlight, shadow = clBtnShadow;
    for (int i = 0; i < width && r.isValid(); ++i, r.adjust(1, 1, -1, -1)) {
        if (cut == bvSpace) continue;
        p.setPen(cut == bvRaised ? light : shadow);
        p.drawLine(r.bottomLeft(), r.topLeft());
        p.drawLine(r.topLeft(), r.topRight());
        p.setPen(cut == bvRaised ? shadow : light);
        p.drawLine(r.topRight(), r.bottomRight());
        p.drawLine(r.bottomRight(), r.bottomLeft());
    }
}

}  // namespace

TPanel::TPanel() {
    Width = 185, Height = 41;
    ParentColor = false;
}

int TPanel::EdgeWidth() const {
    return BorderWidth + (BorderStyle == bsSingle ? 2 : 0) + (BevelInner != bvNone ? BevelWidth : 0) +
           (BevelOuter != bvNone ? BevelWidth : 0);
}

QRect TPanel::LayoutRect() const {
    const int edge = EdgeWidth();
    return ClientRect().adjusted(edge, edge, -edge, -edge);
}

void TPanel::Paint(QPainter& p) {
    static constexpr int across[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};
    QRect r = ClientRect();
    if (BorderStyle == bsSingle) Bevel(p, r, bvLowered, 2);
    Bevel(p, r, BevelOuter, BevelWidth);
    r.adjust(BorderWidth, BorderWidth, -BorderWidth, -BorderWidth);
    Bevel(p, r, BevelInner, BevelWidth);
    p.setPen(Enabled ? Font.Color.Q() : clGrayText.Q());
    p.setFont(Font.Q());
    p.drawText(r, across[Alignment] | Qt::AlignVCenter | Qt::TextShowMnemonic, Caption);
}

const TClassInfo TPanel::Info = Published<TPanel>("TPanel", TWindowElem::Info,
                                                  {
                                                      P<&TPanel::Alignment>("Alignment"),
                                                      P<&TPanel::BevelInner>("BevelInner"),
                                                      P<&TPanel::BevelOuter>("BevelOuter"),
                                                      P<&TPanel::BevelWidth>("BevelWidth").Pixels(),
                                                      P<&TPanel::BorderWidth>("BorderWidth").Pixels(),
                                                      P<&TPanel::BorderStyle>("BorderStyle"),
                                                      P<&TPanel::Caption>("Caption"),
                                                  });
