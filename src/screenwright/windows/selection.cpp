#include "screenwright/windows/selection.h"

#include <algorithm>

#include <QMouseEvent>
#include <qdrawutil.h>

#include "base/ask.h"
#include "frames/kernel/invisible_elem.h"
#include "screenwright/glyph.h"

namespace {

constexpr int outlineGap = 2, outlineWidth = 3, sizingBand = 7;
constexpr int dragThreshold = 3;  // a hand that clicks is never quite still

// A windowed element that is aligned fills its parent's edge, where an outline around it could not be seen.
bool IsHeldByParent(TComponent& c) {
    const auto* w = As<TWindowElem>(&c);
    return w && w->Align != alNone && w->Align != alCustom;
}

QRect OutlineOf(TComponent& c) {
    const int gap = IsHeldByParent(c) ? 0 : outlineGap;
    return DeskBounds(c).adjusted(-gap, -gap, gap, gap);
}

QRegion OutlineRing(TComponent& c) {
    const QRect r = OutlineOf(c);
    return QRegion(r) - r.adjusted(outlineWidth, outlineWidth, -outlineWidth, -outlineWidth);
}

Qt::Edges SizingEdges(TComponent& c, QPoint at) {
    const QRect r = OutlineOf(c);
    Qt::Edges edges;
    if (!As<TControl>(&c) || c.WantsDesignMouse() || !r.contains(at)) return edges;
    edges.setFlag(Qt::RightEdge, at.x() > r.right() - sizingBand);
    edges.setFlag(Qt::BottomEdge, at.y() > r.bottom() - sizingBand);
    return edges;
}

QRect SizedBy(const QRect& r, QPoint by) {
    const auto grown = [](int size, int more) { return more ? std::max(size + more, 1) : size; };
    return {r.topLeft(), QSize(grown(r.width(), by.x()), grown(r.height(), by.y()))};
}

QPoint NearestPointIn(const QRect& r, QPoint at) {
    return {std::max(r.left(), std::min(at.x(), r.right())), std::max(r.top(), std::min(at.y(), r.bottom()))};
}

template <class F>
void ForEachIcon(TFrame& frame, const F& f) {
    frame.ForEach([&](TComponent& c) {
        if (As<TInvisibleElem>(&c) && IsOnDesk(c)) f(c);
    });
}

}  // namespace

TSelectionSheet::TSelectionSheet(TFrame& frame, QWidget* viewport) : QWidget(viewport), frame(frame) {
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
}

// ── What is selected ────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TComponent*> TSelectionSheet::Outlined() const {
    std::vector<TComponent*> alive;
    for (const TComponentPtr& c : outlined)
        if (c) alive.push_back(c.Get());
    return alive;
}

TComponent* TSelectionSheet::OutlineAt(QPoint at) const {
    for (auto c = outlined.rbegin(); c != outlined.rend(); ++c)
        if (*c && OutlineOf(**c).contains(at)) return c->Get();
    return nullptr;
}

void TSelectionSheet::Click(TComponent& c, bool joins) {
    if (!joins || &c == &frame) return Designer::ShowOnFrame(c);
    isMulti = true;  // what a plain click has selected is the first of the group
    if (!std::ranges::count(Outlined(), &c)) outlined.emplace_back(&c);
    Designer::Select(&c);
    Refresh();
}

void TSelectionSheet::ComponentShown(TComponent& c) {
    if (!IsWithin(&c, frame)) return;
    isMulti = false;
    outlined.clear();
    if (IsOnDesk(c)) outlined.emplace_back(&c);
    Refresh();
}

void TSelectionSheet::ComponentModified(TComponent& c) {
    if (IsWithin(&c, frame)) Refresh();
}

void TSelectionSheet::ComponentDeleted(TComponent& c) {
    std::erase_if(outlined, [&](const TComponentPtr& o) { return IsWithin(o.Get(), c); });
}

// The inspector shows what is outlined, also when the engineer comes back from another frame.
void TSelectionSheet::RootChanged(TFrame* root) {
    if (root == &frame) Designer::Select(Outlined().empty() ? &frame : Outlined().back());
}

// ── Painting ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TSelectionSheet::Refresh() {
    if (!frame.Widget()) return;
    std::vector<TMark> marks;
    for (TComponent* c : Outlined()) marks.push_back({OutlineOf(*c), c, isMulti});
    ForEachIcon(frame, [&](TComponent& c) { marks.push_back({DeskBounds(c), &c, false}); });
    const auto repaintMissing = [&](const std::vector<TMark>& these, const std::vector<TMark>& among) {
        for (const TMark& mark : these)
            if (!std::ranges::count(among, mark)) update(mark.Place.translated(frame.Widget()->pos()));
    };
    repaintMissing(drawn, marks);
    repaintMissing(marks, drawn);
    drawn = std::move(marks);
}

void TSelectionSheet::paintEvent(QPaintEvent*) {
    if (!frame.Widget()) return;
    QPainter p(this);
    p.translate(frame.Widget()->pos());
    ForEachIcon(frame, [&](TComponent& c) {
        const QRect r = DeskBounds(c);
        qDrawShadePanel(&p, r, palette(), false, 1, &palette().button());
        ClassGlyph(c.Class()).paint(&p, {r.topLeft() + QPoint(1, 1), GlyphSize});
    });
    for (TComponent* c : Outlined())
        for (const QRect& side : OutlineRing(*c)) p.fillRect(side, isMulti ? Qt::blue : Qt::red);
}

// ── The mouse ───────────────────────────────────────────────────────────────────────────────────────────────────────

bool TSelectionSheet::event(QEvent* e) {
    const auto type = e->type();
    if (type == QEvent::WindowDeactivate || type == QEvent::WindowBlocked || type == QEvent::Hide) CancelGesture();
    if (type == QEvent::KeyPress) {  // before Qt would walk the focus with Tab
        keyPressEvent(static_cast<QKeyEvent*>(e));
        return true;
    }
    return QWidget::event(e);
}

void TSelectionSheet::mousePressEvent(QMouseEvent* e) {
    if (gesture.Kind != TGesture::gkNone) CancelGesture();
    Guarded([&] { Press(*e); });
}

void TSelectionSheet::Press(const QMouseEvent& e) {
    const bool isLeft = e.button() == Qt::LeftButton, joins = e.modifiers() & Qt::ControlModifier;
    if (!isLeft && e.button() != Qt::RightButton) return;
    Designer::CommitTyping();
    Designer::SetRoot(&frame);
    const QPoint at = OnFrame(e.pos());
    TComponent& hit = ComponentAt(frame, at);
    if (!isLeft && &hit == &frame) return;
    if (const TClassInfo* armed = TakeArmedClass ? TakeArmedClass() : nullptr) {
        try {
            PlaceComponent(hit, *armed, at);
        } catch (const std::exception& error) {
            Ask(akWarning, QString::fromUtf8(error.what()));
        }
        return;
    }

    TComponent* held = joins ? nullptr : OutlineAt(at);
    if (!isLeft) {  // the menu that follows is about the selection, which must outlive the click
        if (held && (held == &hit || held->WantsDesignMouse())) return Designer::Select(held);
        return Click(hit, joins);
    }
    if (held && held->WantsDesignMouse()) {
        Begin(TGesture::gkOwnEditing, *held, at);
        return PassToElement(&TControl::MouseDown, *held, e);
    }
    if (held && (SizingEdges(*held, at) || !IsHeldByParent(*held))) {
        Begin(SizingEdges(*held, at) ? TGesture::gkSize : TGesture::gkMove, *held, at);
        gesture.SelectsOnRelease = DeskBounds(*held).contains(at);
        return;
    }
    Click(hit, joins);
    if (!joins && &hit != &frame && !IsHeldByParent(hit)) Begin(TGesture::gkMove, hit, at);
}

void TSelectionSheet::Begin(TGesture::TKind kind, TComponent& target, QPoint at) {
    const bool isOnPanel = As<TControl>(&target) && target.Parent() != &frame;
    const QRect reach = isOnPanel ? DeskBounds(*target.Parent()) : frame.Widget()->rect();
    gesture = {kind, &target, at, DesignedBounds(target), reach.united({at, at})};
}

void TSelectionSheet::mouseMoveEvent(QMouseEvent* e) {
    if (!gesture.Target) return ShowCursor(OnFrame(e->pos()));
    Guarded([&] {
        if (gesture.Kind == TGesture::gkOwnEditing)
            PassToElement(&TControl::MouseMove, *gesture.Target, *e);
        else
            Drag(OnFrame(e->pos()));
    });
}

void TSelectionSheet::Drag(QPoint at) {
    TComponent& target = *gesture.Target;
    if (!gesture.HasStarted) {
        const QPoint by = at - gesture.From;
        if (std::max(std::abs(by.x()), std::abs(by.y())) < dragThreshold) return;
        gesture.HasStarted = true;
        if (Designer::Selected() != &target) Designer::Select(&target);
    }
    SetDesignedBounds(target, gesture.Kind == TGesture::gkSize
                                  ? SizedBy(gesture.Start, at - gesture.From)
                                  : gesture.Start.translated(NearestPointIn(gesture.Reach, at) - gesture.From));
}

void TSelectionSheet::mouseReleaseEvent(QMouseEvent* e) {
    if (e->button() != Qt::LeftButton) return;
    const TGesture ended = std::exchange(gesture, {});
    if (!ended.Target) return;
    Guarded([&] {
        if (ended.Kind == TGesture::gkOwnEditing)
            PassToElement(&TControl::MouseUp, *ended.Target, *e);
        else if (ended.SelectsOnRelease && !ended.HasStarted)
            Click(ComponentAt(frame, ended.From), false);
    });
}

void TSelectionSheet::CancelGesture() {
    const TGesture ended = std::exchange(gesture, {});
    if (!ended.Target) return;
    Guarded([&] {
        if (ended.HasStarted) SetDesignedBounds(*ended.Target, ended.Start);
        if (auto* control = As<TControl>(ended.Target.Get()); control && ended.Kind == TGesture::gkOwnEditing)
            control->MouseUp({.Button = Qt::LeftButton});
    });
}

void TSelectionSheet::PassToElement(void (TControl::*handler)(const TMouse&), TComponent& target,
                                    const QMouseEvent& e) {
    auto* control = As<TControl>(&target);
    if (!control) return;
    (control->*handler)({OnFrame(e.pos()) - DeskBounds(target).topLeft(), e.button(), e.buttons(), e.modifiers()});
    Designer::Modified(target);
}

void TSelectionSheet::ShowCursor(QPoint at) {
    TComponent* held = OutlineAt(at);
    const Qt::Edges edges = held ? SizingEdges(*held, at) : Qt::Edges();
    setCursor(!edges                    ? Qt::ArrowCursor
              : edges == Qt::RightEdge  ? Qt::SplitHCursor
              : edges == Qt::BottomEdge ? Qt::SplitVCursor
                                        : Qt::SizeFDiagCursor);
}

void TSelectionSheet::contextMenuEvent(QContextMenuEvent* e) {
    if (OnMenu) OnMenu(e->globalPos());
}

// ── Keys and commands ───────────────────────────────────────────────────────────────────────────────────────────────

void TSelectionSheet::keyPressEvent(QKeyEvent* e) {
    if (gesture.Target) {
        if (e->key() == Qt::Key_Escape) CancelGesture();
        return;
    }
    const bool sizes = e->modifiers() & Qt::ShiftModifier;
    Guarded([&] {
        Designer::CommitTyping();
        switch (e->key()) {
            case Qt::Key_Left: return Nudge({-1, 0}, sizes);
            case Qt::Key_Right: return Nudge({1, 0}, sizes);
            case Qt::Key_Up: return Nudge({0, -1}, sizes);
            case Qt::Key_Down: return Nudge({0, 1}, sizes);
            case Qt::Key_Delete:
                // While the inspector shows one of its cells, a grid is still outlined, but is not what is meant.
                if (!isMulti) return Outlined().empty() ? void() : DeleteSelected(false);
                while (!Outlined().empty()) DeleteComponent(*Outlined().back());
                isMulti = false;
                return;
            default: return;
        }
    });
}

// An element on a selected panel moves with the panel, and not once more by itself.
void TSelectionSheet::Nudge(QPoint by, bool sizes) {
    const std::vector<TComponent*> all = Outlined();
    for (TComponent* c : all) {
        if (IsHeldByParent(*c)) continue;
        const auto carries = [&](TComponent* other) {
            return IsWithin(c->Parent(), *other) && !IsHeldByParent(*other);
        };
        if (sizes)
            SetDesignedBounds(*c, SizedBy(DesignedBounds(*c), by));
        else if (std::ranges::none_of(all, carries))
            MoveComponent(*c, by);
    }
}

void TSelectionSheet::DeleteSelected(bool isCut) {
    Designer::CommitTyping();
    TComponent* c = Designer::Selected();
    if (c == &frame) throw EError(u"Удаление формы невозможно"_s);
    if (!c || !IsWithin(c, frame) || !CanBeTaken(*c)) return;
    if (isCut) CopyToClipboard(*c);
    DeleteComponent(*c);
    if (!isMulti) Designer::ShowOnFrame(frame);  // the grid of a cell was outlined
}

void TSelectionSheet::Paste(QPoint onScreen) {
    const std::optional<TNode> tree = ClipboardComponent();
    if (!tree) return;
    TComponent* selected = Designer::Selected();
    if (IsPartOfGrid(*tree)) return PasteCell(selected, *tree);
    TComponent& container = IsWithin(selected, frame) && TakesChildren(*selected) ? *selected : frame;
    const QRect whole = &container == &frame ? frame.Widget()->rect() : DeskBounds(container);
    const QRect inSight = whole & QRect(OnFrame({0, 0}), size());
    const QRect room = inSight.isEmpty() ? whole : inSight;
    const QPoint wanted = OnFrame(mapFromGlobal(onScreen));
    TComponent& made = PasteComponent(container, *tree, NearestPointIn(room, wanted));
    if (room.contains(wanted)) return;
    // At the right or the bottom edge only its corner would be seen.
    const QRect r = DeskBounds(made);
    MoveComponent(made, NearestPointIn(room.adjusted(0, 0, 1 - r.width(), 1 - r.height()), wanted) - r.topLeft());
}

void TSelectionSheet::Align(TAlignOperation operation) {
    Designer::CommitTyping();
    if (isMulti) AlignComponents(Outlined(), operation);
}
