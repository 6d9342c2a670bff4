#include "frames/kernel/frame.h"

TFrame::TFrame() {
    Width = 640;
    Height = 480;
    ParentColor = ParentFont = ParentShowHint = false;
}

void TFrame::Paint(QPainter& p) {
    if (!BGPicture.IsEmpty()) p.drawPixmap(0, 0, BGPicture.Image);
    if (!IsDesigning()) return;
    constexpr int step = 10;  // of the dots that guide the engineer's eye
    QImage dot(step, step, QImage::Format_ARGB32_Premultiplied);
    dot.fill(Qt::transparent);
    dot.setPixelColor(0, 0, Qt::black);
    p.fillRect(ClientRect(), dot);
}

// Elements anchored to the right or bottom edge adapt to the window; only the others can make it scroll.
QSize TFrame::ContentSize() const {
    QSize needed(HorzScrollBar.Range, VertScrollBar.Range);
    if (AutoScroll) {
        needed = {0, 0};
        for (const auto& child : Children()) {
            const auto* c = As<TControl>(child.get());
            if (!c || !c->Visible) continue;
            const bool across = c->Align == alNone || c->Align == alLeft,
                       down = c->Align == alNone || c->Align == alTop;
            if (across && c->Anchors.Has(akLeft) && !c->Anchors.Has(akRight))
                needed.rwidth() = std::max(needed.width(), c->Left + c->Width + HorzScrollBar.Margin);
            if (down && c->Anchors.Has(akTop) && !c->Anchors.Has(akBottom))
                needed.rheight() = std::max(needed.height(), c->Top + c->Height + VertScrollBar.Margin);
        }
    }
    return {HorzScrollBar.Visible ? std::max(needed.width(), Width) : Width,
            VertScrollBar.Visible ? std::max(needed.height(), Height) : Height};
}

// The window scrolls the frame by moving its widget, so the frame sets only the size.
QRect TFrame::WidgetRect() const {
    return {Widget()->pos(), ContentSize()};
}

const TClassInfo TFrame::Info =
    Published<TFrame>("TForm_ProtoTechKadr", TWindowElem::Info,
                      {
                          Hide("Constraints"),
                          Hide("ParentColor"),
                          Hide("ParentFont"),
                          Hide("ParentShowHint"),
                          Hide("TabOrder"),
                          Hide("TabStop"),
                          P<&TFrame::OuterWidth, &TFrame::SetOuterWidth>("Width").Pixels().Old(),
                          P<&TFrame::OuterHeight, &TFrame::SetOuterHeight>("Height").Pixels().Old(),
                          P<&TFrame::BorderIcons>("BorderIcons"),
                          P<&TFrame::BorderStyle>("BorderStyle"),
                          P<&TFrame::Caption>("Caption"),
                          P<&TFrame::Height>("ClientHeight").Pixels().Always(),
                          P<&TFrame::Width>("ClientWidth").Pixels().Always(),
                          P<&TFrame::FormStyle>("FormStyle"),
                          P<&TFrame::Position>("Position"),
                          P<&TFrame::WindowState>("WindowState"),
                          P<&TFrame::RefreshInterval>("RefreshInterval").Always(),
                          P<&TFrame::AutoScroll>("AutoScroll"),
                          P<&TFrame::HorzScrollBar>("HorzScrollBar"),
                          P<&TFrame::VertScrollBar>("VertScrollBar"),
                          P<&TFrame::BGPicture>("BGPicture"),
                          P<&TFrame::KadrFileName, &TFrame::KeepFileName>("KadrFileName").ReadOnly(),
                          P<&TFrame::AutoClose>("AutoClose"),
                          P<&TFrame::DesignScreenWidth>("DesignScreenWidth").Always().Last(),
                          P<&TFrame::DesignScreenHeight>("DesignScreenHeight").Always().Last(),
                      });

const TClassInfo TFrameScrollBar::Info =
    PublishedObject("TControlScrollBar", {
                                             P<&TFrameScrollBar::Increment>("Increment"),
                                             P<&TFrameScrollBar::Margin>("Margin").Pixels(),
                                             P<&TFrameScrollBar::Position>("Position"),
                                             P<&TFrameScrollBar::Range>("Range").Pixels(),
                                             P<&TFrameScrollBar::Visible>("Visible"),
                                         });
