#include "frames/kernel/control.h"

#include "frames/kernel/layout.h"
#include "frames/kernel/window_elem.h"

void TControl::SetBounds(const QRect& r) {
    TLayout::Place(*this, r);
    TLayout::Keep(*this);
}

void TControl::SetColor(TColor color) {
    if (color == Color && !ParentColor) return;
    Color = color;
    ColorSet();
    Invalidate();
}

void TControl::SetVisible(bool on) {
    if (on == Visible) return;
    Visible = on;
    Changed();
}

void TControl::SetEnabled(bool on) {
    if (on == Enabled) return;
    Enabled = on;
    Changed();
}

TWindowElem* TControl::WindowParent() const {
    TComponent* p = Parent();
    while (p && !p->Class().Is(TWindowElem::Info)) p = p->Parent();
    return static_cast<TWindowElem*>(p);
}

QPoint TControl::PlaceIn(const TComponent& ancestor) const {
    QPoint at;
    for (const TComponent* c = this; c && c != &ancestor; c = c->Parent())
        if (c->Class().Is(Info)) at += static_cast<const TControl*>(c)->Bounds().topLeft();
    return at;
}

void TControl::Invalidate() const {
    if (TWindowElem* w = WindowParent()) w->Repaint({PlaceIn(*w), QSize(Width, Height)});
}

void TControl::FontSet() {
    ParentFont = false;
    FollowParent();
}

void TControl::ColorSet() {
    ParentColor = false;
    FollowParent();
}

void TControl::ShowHintSet() {
    ParentShowHint = false;
    FollowParent();
}

void TControl::FollowParent() {
    if (IsReading()) return;  // once, when the whole tree is there
    if (const TControl* p = As<TControl>(Parent())) {
        if (ParentFont) Font = p->Font;
        if (ParentColor) Color = p->Color;
        if (ParentShowHint) ShowHint = p->ShowHint;
    }
    for (const auto& c : Children())
        if (TControl* control = As<TControl>(c.get())) control->FollowParent();
}

void DrawDesignFrame(QPainter& p, const QRect& r) {
    p.save();
    p.setPen(QPen(Qt::black, 1, Qt::DashLine));
    p.setBrush(Qt::NoBrush);
    p.drawRect(r.adjusted(0, 0, -1, -1));
    p.restore();
}

const TClassInfo TControl::Info =
    Published<TControl>("TControl", TComponent::Info,
                        {
                            P<&TControl::Left>("Left").Pixels().Always(),
                            P<&TControl::Top>("Top").Pixels().Always(),
                            P<&TControl::Width>("Width").Pixels().Always(),
                            P<&TControl::Height>("Height").Pixels().Always(),
                            P<&TControl::Cursor>("Cursor"),
                            P<&TControl::Hint>("Hint"),
                            P<&TControl::Align>("Align"),
                            P<&TControl::Anchors>("Anchors"),
                            P<&TControl::Color, &TControl::ColorSet>("Color").When<&TControl::OwnColor>(),
                            P<&TControl::Enabled>("Enabled"),
                            P<&TControl::Font, &TControl::FontSet>("Font").When<&TControl::OwnFont>(),
                            P<&TControl::ParentColor, &TControl::FollowParent>("ParentColor"),
                            P<&TControl::ParentFont, &TControl::FollowParent>("ParentFont"),
                            P<&TControl::ParentShowHint, &TControl::FollowParent>("ParentShowHint"),
                            P<&TControl::PopupMenu>("PopupMenu"),
                            P<&TControl::ShowHint, &TControl::ShowHintSet>("ShowHint").When<&TControl::OwnShowHint>(),
                            P<&TControl::Visible>("Visible"),
                        });

const TClassInfo TGraphicElem::Info = Published<TGraphicElem>("TGraphicElem", TControl::Info, {});
