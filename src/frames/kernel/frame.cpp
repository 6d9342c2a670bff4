#include "frames/kernel/frame.h"

TFrame::TFrame() {
    Width = 640;
    Height = 480;
    ParentColor = ParentFont = ParentShowHint = false;
}

void TFrame::Paint(QPainter& p) {
    if (!BGPicture.IsEmpty()) p.drawPixmap(0, 0, BGPicture.Image);
}

// Elements that follow the far edges take whatever room there is; the others need theirs.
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

// Where its widget lies is the business of the window that shows a part of it.
QRect TFrame::WidgetRect() const {
    return {Widget()->pos(), ContentSize()};
}

using T = TFrame;

const TClassInfo T::Info = Published<T>("TForm_ProtoTechKadr", TWindowElem::Info,
                                        {
                                            Hide("ParentColor"),
                                            Hide("ParentFont"),
                                            Hide("ParentShowHint"),
                                            Hide("TabOrder"),
                                            Hide("TabStop"),
                                            P<&T::OuterWidth, &T::SetOuterWidth>("Width").Pixels().Old(),
                                            P<&T::OuterHeight, &T::SetOuterHeight>("Height").Pixels().Old(),
                                            P<&T::BorderIcons>("BorderIcons"),
                                            P<&T::BorderStyle>("BorderStyle"),
                                            P<&T::Caption>("Caption"),
                                            P<&T::Height>("ClientHeight").Pixels().Always(),
                                            P<&T::Width>("ClientWidth").Pixels().Always(),
                                            P<&T::FormStyle>("FormStyle"),
                                            P<&T::Position>("Position"),
                                            P<&T::WindowState>("WindowState"),
                                            P<&T::RefreshInterval>("RefreshInterval").Always(),
                                            P<&T::AutoScroll>("AutoScroll"),
                                            P<&T::HorzScrollBar>("HorzScrollBar"),
                                            P<&T::VertScrollBar>("VertScrollBar"),
                                            P<&T::BGPicture>("BGPicture"),
                                            P<&T::AutoClose>("AutoClose"),
                                            P<&T::DesignScreenWidth>("DesignScreenWidth").Always().Last(),
                                            P<&T::DesignScreenHeight>("DesignScreenHeight").Always().Last(),
                                        });

using TBar = TFrameScrollBar;

const TClassInfo TBar::Info = PublishedObject("TControlScrollBar", {
                                                                       P<&TBar::Increment>("Increment"),
                                                                       P<&TBar::Margin>("Margin").Pixels(),
                                                                       P<&TBar::Position>("Position"),
                                                                       P<&TBar::Range>("Range").Pixels(),
                                                                       P<&TBar::Visible>("Visible"),
                                                                   });
