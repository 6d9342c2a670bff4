#include "frames/kernel/layout.h"

#include <algorithm>

namespace {

// One direction of an anchored child: it keeps its distance to the near edge, to the far one, to both by stretching, or
// to neither and then stays in the same proportion.
void Anchor(int& at, int& size, bool near, bool far, int was, int now) {
    if (far)
        (near ? size : at) += now - was;
    else if (!near && was > 0)
        at = int(qint64(2 * at + size) * now / was - size) / 2;
    size = std::max(size, 0);
}

}  // namespace

void TLayout::Place(TControl& c, const QRect& wanted) {
    const QRect r(wanted.topLeft(), c.Constraints.Limit(wanted.size()));
    if (r == c.Bounds()) return;
    c.Invalidate();
    const bool sized = r.size() != QSize(c.Width, c.Height);
    c.Left = r.left(), c.Top = r.top(), c.Width = r.width(), c.Height = r.height();
    if (sized) {
        Arrange(c);
        c.Resized();
    }
    c.Changed();
}

void TLayout::Keep(TControl& c) {
    c.anchored = c.Bounds();
    if (const TControl* p = As<TControl>(c.Parent())) c.anchoredIn = p->ClientRect().size();
}

void TLayout::KeepAll(TComponent& parent) {
    parent.ForEach([](TComponent& c) {
        if (TControl* control = As<TControl>(&c)) Keep(*control);
    });
}

void TLayout::Arrange(TControl& parent) {
    std::vector<TControl*> children;
    for (const auto& c : parent.Children())
        if (TControl* control = As<TControl>(c.get())) children.push_back(control);

    QRect room = parent.LayoutRect();
    auto align = [&](TAlign how, auto position, auto take) {
        std::vector<TControl*> row;
        for (TControl* c : children)
            if (c->Align == how && (c->Visible || c->IsDesigning())) row.push_back(c);
        std::stable_sort(row.begin(), row.end(), [&](TControl* a, TControl* b) { return position(a) < position(b); });
        for (TControl* c : row) Place(*c, take(c));
    };
    align(
        alTop, [](TControl* c) { return c->Top; },
        [&](TControl* c) {
            const QRect r(room.left(), room.top(), room.width(), c->Height);
            room.setTop(r.bottom() + 1);
            return r;
        });
    align(
        alBottom, [](TControl* c) { return -(c->Top + c->Height); },
        [&](TControl* c) {
            const QRect r(room.left(), room.bottom() + 1 - c->Height, room.width(), c->Height);
            room.setBottom(r.top() - 1);
            return r;
        });
    align(
        alLeft, [](TControl* c) { return c->Left; },
        [&](TControl* c) {
            const QRect r(room.left(), room.top(), c->Width, room.height());
            room.setLeft(r.right() + 1);
            return r;
        });
    align(
        alRight, [](TControl* c) { return -(c->Left + c->Width); },
        [&](TControl* c) {
            const QRect r(room.right() + 1 - c->Width, room.top(), c->Width, room.height());
            room.setRight(r.left() - 1);
            return r;
        });
    align(
        alClient, [](TControl*) { return 0; }, [&](TControl*) { return room; });

    const QSize size = parent.ClientRect().size();
    for (TControl* c : children) {
        if (c->Align != alNone || c->Anchors == TSetOf{akLeft, akTop} || c->anchoredIn.isEmpty()) continue;
        QRect r = c->anchored;
        int left = r.left(), top = r.top(), width = r.width(), height = r.height();
        Anchor(left, width, c->Anchors.Has(akLeft), c->Anchors.Has(akRight), c->anchoredIn.width(), size.width());
        Anchor(top, height, c->Anchors.Has(akTop), c->Anchors.Has(akBottom), c->anchoredIn.height(), size.height());
        Place(*c, {left, top, width, height});
    }
}
