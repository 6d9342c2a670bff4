#include "frames/kernel/control.h"

#include "frames/kernel/binding.h"
#include "frames/kernel/frame.h"
#include "frames/kernel/invisible_elem.h"
#include "frames/kernel/layout.h"

void TControl::Draw(QPainter& p) {
    try {
        IsBlank() ? PaintBlank(p) : Paint(p);
    } catch (const std::exception& e) {
        LogElementFault(u"Ошибка отображения элемента", this, e);
    }
}

void TControl::PaintBlank(QPainter& p) {
    p.setPen(QPen(clBtnShadow.Q(), 1, Qt::DotLine));
    p.setBrush(Qt::NoBrush);
    p.drawRect(ClientRect().adjusted(0, 0, -1, -1));
    p.drawText(ClientRect(), Qt::AlignCenter, NoValueText);
}

// Rows set Left, Width or Align as plain members; what follows from them is worked out here, once for all classes.
void TControl::ApplyEdit(const std::function<void()>& change) {
    const QRect before = Bounds();
    const QFont font = Font.Q();
    const TAlign align = Align;
    change();

    const QRect after = Bounds();
    Left = before.left(), Top = before.top(), Width = before.width(), Height = before.height();
    SetBounds(after);
    TLayout::Arrange(*this);
    LookChanged(Font.Q() != font);
    if (auto* parent = As<TControl>(Parent()); parent && (Align != alNone || align != alNone))
        TLayout::Arrange(*parent);
    if (TFrame* f = Frame(); f && f->Widget() && f->Widget()->size() != f->ContentSize()) f->Changed();
}

void TControl::LookChanged(bool isFont) {
    if (isFont) FontChanged();
    for (const auto& c : Children()) {
        TControl* child = As<TControl>(c.get());
        if (!child) continue;
        child->LookChanged(isFont && child->ParentFont);
        if (child->Class().Is(TWindowElem::Info)) child->Changed();  // its widget has a copy of font and colour
    }
}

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

QSize TSizeConstraints::Limit(QSize size) const {
    const auto limit = [](int length, int least, int most) {
        if (most > 0) length = std::min(length, most);
        return least > 0 ? std::max(length, least) : length;
    };
    return {limit(size.width(), MinWidth, MaxWidth), limit(size.height(), MinHeight, MaxHeight)};
}

void TControl::ConstraintsSet() {
    const QSize size = Constraints.Limit({Width, Height});
    Width = size.width(), Height = size.height();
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

void DrawSilhouette(QPainter& p, QPixmap picture, const QRect& r) {
    if (!picture.isNull()) {
        QPainter shape(&picture);
        shape.setCompositionMode(QPainter::CompositionMode_SourceIn);
        shape.fillRect(picture.rect(), QColor(0x9A, 0x9A, 0x9A));
    }
    p.drawPixmap(r.topLeft(), picture);
    QFont font = p.font();
    font.setBold(true);
    font.setPixelSize(std::clamp(std::min(r.width(), r.height()) * 2 / 5, 9, 24));
    p.setFont(font);
    p.setPen(Qt::black);
    p.drawText(r, Qt::AlignCenter, u"?"_s);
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
                            P<&TControl::Constraints, &TControl::ConstraintsSet>("Constraints"),
                            P<&TControl::Enabled>("Enabled"),
                            P<&TControl::Font, &TControl::FontSet>("Font").When<&TControl::OwnFont>(),
                            P<&TControl::ParentColor, &TControl::FollowParent>("ParentColor"),
                            P<&TControl::ParentFont, &TControl::FollowParent>("ParentFont"),
                            P<&TControl::ParentShowHint, &TControl::FollowParent>("ParentShowHint"),
                            P<&TControl::PopupMenu>("PopupMenu").As<TRef<TPopupMenu>>(),
                            P<&TControl::ShowHint, &TControl::ShowHintSet>("ShowHint").When<&TControl::OwnShowHint>(),
                            P<&TControl::Visible>("Visible"),
                        });

const TClassInfo TSizeConstraints::Info =
    PublishedObject("TSizeConstraints", {
                                            P<&TSizeConstraints::MaxHeight>("MaxHeight").Pixels(),
                                            P<&TSizeConstraints::MaxWidth>("MaxWidth").Pixels(),
                                            P<&TSizeConstraints::MinHeight>("MinHeight").Pixels(),
                                            P<&TSizeConstraints::MinWidth>("MinWidth").Pixels(),
                                        });

const TClassInfo TGraphicElem::Info = Published<TGraphicElem>("TGraphicElem", TControl::Info, {});
