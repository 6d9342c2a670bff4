#include "screenwright/document/edits.h"

#include <algorithm>

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

#include "frames/elements/cells/grid_infos.h"
#include "frames/elements/indicators/pool.h"
#include "frames/elements/library/panel.h"
#include "frames/elements/pictures/meta_image.h"
#include "frames/kernel/binding.h"
#include "frames/kernel/forms.h"
#include "frames/kernel/free_names.h"
#include "frames/kernel/invisible_elem.h"
#include "frames/kernel/layout.h"
#include "frames/kernel/registry.h"
#include "frames/kernel/streaming.h"
#include "screenwright/designer.h"

namespace {

const QString componentMimeType = u"application/x-screenwright-component"_s;

// Windowed elements lie above the painted ones, whatever the file order.
TControl& ControlAt(TControl& parent, QPoint at) {
    for (const bool windowed : {true, false})
        for (auto c = parent.Children().rbegin(); c != parent.Children().rend(); ++c) {
            auto* control = As<TControl>(c->get());
            if (control && control->Class().Is(TWindowElem::Info) == windowed && control->Bounds().contains(at) &&
                IsOnDesk(*control))
                return ControlAt(*control, at - control->Bounds().topLeft());
        }
    return parent;
}

void Reorder(TControl& c, int place) {
    TComponent& parent = *c.Parent();
    parent.Add(parent.Take(c), place);
    if (auto* w = As<TWindowElem>(&c); w && w->WindowParent()) w->WindowParent()->ShowChild(*w);
    c.Invalidate();
    Designer::Modified(c);
}

template <class F>
void ForEachNode(TNode& node, const F& f) {
    f(node);
    for (TNode& kid : node.Kids) ForEachNode(kid, f);
}

// A name that the frame has already is replaced, and the references inside the tree follow.
void GiveFreeNames(TNode& tree, TComponent& root) {
    const TFreeNames inFrame(root);
    TFreeNames names = inFrame;
    ForEachNode(tree, [&](TNode& node) { names.Reserve(node.Name); });

    QHash<QString, QString> renamed;
    ForEachNode(tree, [&](TNode& node) {
        if (!node.Name.isEmpty() && !inFrame.IsTaken(node.Name)) return;
        const QString name = names.Next(node.Class);
        renamed.insert(std::exchange(node.Name, name).toLower(), name);
    });
    ForEachNode(tree, [&](TNode& node) {
        for (TNodeProp& p : node.Props)
            if (const auto* word = p.Value.If<TIdent>(); word && renamed.contains(word->Name.toLower()))
                p.Value = TIdent{renamed.value(word->Name.toLower())};
    });
}

// Siblings without a number come last in file order, so behind them a new element needs none either.
void ComeLastInTabOrder(TWindowElem& element) {
    std::vector<TWindowElem*> row = TabRow(*element.Parent());
    std::erase(row, &element);
    element.TabOrder = row.empty() ? 0 : row.back()->TabOrder < 0 ? -1 : row.back()->TabOrder + 1;
}

// A table may come before its cells. The workstation would find them by the name that was kept, and so does the frame.
void LinkKeptReferences(TComponent& made) {
    made.Root().ForEach([&](TComponent& c) {
        for (const TComponent::TRefused& kept : std::vector(c.Refused)) {
            const auto* word = kept.Read.Value.If<TIdent>();
            if (!word || !made.Find(word->Name)) continue;
            c.Set(kept.Read.Name, kept.Read.Value);
            if (c.Get(kept.Read.Name).IsNull()) c.Refused.push_back(kept);
        }
    });
}

// Elements that are built on a panel lay out their own parts.
bool IsFrameOrPanel(const TComponent& c) {
    return c.Class().Is(TFrame::Info) || &c.Class() == &TPanel::Info;
}

TComponent& ReadOntoDesk(TComponent& clicked, TNode tree, QPoint at) {
    Designer::CommitTyping();
    TComponent* parent = &clicked;
    const TClassInfo* info = FindClass(tree.Class);
    if (info && !info->Is(TControl::Info)) parent = &clicked.Root();
    while (!TakesChildren(*parent)) parent = parent->Parent();

    GiveFreeNames(tree, clicked.Root());
    TComponent& made = ReadInto(*parent, tree, {true, Designer::ReportError});
    LinkKeptReferences(made);
    if (auto* w = As<TWindowElem>(&made)) ComeLastInTabOrder(*w);
    MoveComponent(made, at - DeskBounds(made).topLeft());
    return made;
}

TComponent& Announce(TComponent& made) {
    Designer::SetRoot(made.Frame());
    Designer::Inserted(made);
    Designer::ShowOnFrame(made);
    return made;
}

// The references that were kept for an object of an unknown class go with it.
void DropKeptReferences(TComponent& gone) {
    gone.Root().ForEach([&](TComponent& c) {
        std::erase_if(c.Refused, [&](const TComponent::TRefused& r) {
            const auto* word = r.Read.Value.If<TIdent>();
            return word && gone.Find(word->Name);
        });
    });
}

}  // namespace

// ── Where things stand ──────────────────────────────────────────────────────────────────────────────────────────────

bool IsOnDesk(TComponent& c) {
    return c.IsStored() && As<TWindowElem>(c.Parent()) && (As<TControl>(&c) || As<TInvisibleElem>(&c));
}

bool TakesChildren(const TComponent& c) {
    return IsFrameOrPanel(c) || c.Class().Is(TCustomDataPool2::Info) || c.Class().Is(TMetaImage::Info);
}

QRect DeskBounds(TComponent& c) {
    if (auto* control = As<TControl>(&c)) return control->ClientRect().translated(control->PlaceIn(c.Root()));
    return DesignedBounds(c);
}

TComponent& ComponentAt(TFrame& frame, QPoint at) {
    TComponent* icon = nullptr;
    frame.ForEach([&](TComponent& c) {
        if (As<TInvisibleElem>(&c) && IsOnDesk(c) && DeskBounds(c).contains(at)) icon = &c;
    });
    return icon ? *icon : ControlAt(frame, at);
}

QRect DesignedBounds(TComponent& c) {
    if (auto* icon = As<TInvisibleElem>(&c)) return {icon->Left, icon->Top, DesignIconSize, DesignIconSize};
    auto* control = As<TControl>(&c);
    if (!control) return {};
    const auto designed = [&](QStringView prop, qint32 shown) {
        const TValue v = c.Get(prop);
        return v.IsNull() ? shown : qint32(v.Int());
    };
    return {designed(u"Left", control->Left), designed(u"Top", control->Top), designed(u"Width", control->Width),
            designed(u"Height", control->Height)};
}

void SetDesignedBounds(TComponent& c, const QRect& r) {
    if (auto* icon = As<TInvisibleElem>(&c)) {
        icon->Left = quint16(std::clamp(r.left(), 0, 0xFFFF));
        icon->Top = quint16(std::clamp(r.top(), 0, 0xFFFF));
    } else if (auto* control = As<TControl>(&c)) {
        c.Edit([&] {
            control->Left = r.left(), control->Top = r.top();
            control->Width = r.width(), control->Height = r.height();
        });
    }
    Designer::Modified(c);
}

void MoveComponent(TComponent& c, QPoint by) {
    if (!by.isNull()) SetDesignedBounds(c, DesignedBounds(c).translated(by));
}

// Edges are compared on the frame, so that elements of different panels end up in one line too.
void AlignComponents(const std::vector<TComponent*>& row, TAlignOperation operation) {
    const bool isAcross = operation <= aoRight;
    const auto edge = [&](TComponent* c) { return isAcross ? DeskBounds(*c).left() : DeskBounds(*c).top(); };
    const auto length = [&](TComponent* c) { return isAcross ? DeskBounds(*c).width() : DeskBounds(*c).height(); };
    const int count = int(row.size());
    if (count < (operation == aoSpreadDown ? 3 : 2)) return;

    const auto [least, most] = std::ranges::minmax(row, {}, edge);
    const int low = edge(least), step = (edge(most) - low) / (count - 1);
    const int start = edge(row[0]), size = length(row[0]);
    for (int i = 0; TComponent * c : row) {
        int to = start;
        if (operation == aoCenterAcross || operation == aoCenterDown) to += size / 2 - length(c) / 2;
        if (operation == aoRight || operation == aoBottom) to += size - length(c);
        if (operation == aoSpreadAcross || operation == aoSpreadDown) to = low + step * i++;
        MoveComponent(*c, isAcross ? QPoint(to - edge(c), 0) : QPoint(0, to - edge(c)));
    }
}

void BringToFront(TControl& c) {
    Reorder(c, -1);
}

void SendToBack(TControl& c) {
    Reorder(c, 0);
}

// ── Coming and going ────────────────────────────────────────────────────────────────────────────────────────────────

TComponent& PlaceComponent(TComponent& clicked, const TClassInfo& info, QPoint at) {
    // What is placed over a picture stays on the frame, where the operator's right click finds it.
    TComponent* parent = &clicked;
    while (!IsFrameOrPanel(*parent)) parent = parent->Parent();
    TComponent& made = ReadOntoDesk(*parent, {QString::fromLatin1(info.Name)}, at);
    if (made.Get(u"Caption") == TValue(QString())) made.Set(u"Caption", made.Name);
    return Announce(made);
}

TComponent& PasteComponent(TComponent& clicked, TNode tree, QPoint at) {
    return Announce(ReadOntoDesk(clicked, std::move(tree), at));
}

bool IsPartOfGrid(const TNode& tree) {
    const TClassInfo* info = FindClass(tree.Class);
    return info && info->Is(TGridInfo::Info);
}

void PasteCell(TComponent* onto, TNode tree) {
    auto* old = As<TCustomCellInfo>(onto);
    TCustomGridInfos* infos = old ? old->GridInfos() : nullptr;
    if (!infos || !FindClass(tree.Class)->Is(*infos->DefaultCell.BaseClass))
        throw EError(u"В таблицу вставляется только ячейка, на место выбранной ячейки."_s);
    const int row = old->Row, col = old->Col;
    TComponent& root = infos->Root();
    GiveFreeNames(tree, root);
    std::unique_ptr<TComponent> made = root.Take(ReadInto(root, tree, {true, Designer::ReportError}));
    Designer::Deleting(*old);
    infos->SetCellInfo(row, col, std::move(made));
    Designer::Inserted(*infos);
    Designer::Select(infos->GetCellInfo(row, col));
}

bool CanBeTaken(TComponent& c) {
    return IsOnDesk(c) || As<TFrame>(c.Parent()) || As<TCustomGridInfos>(c.Parent());
}

void DeleteComponent(TComponent& c) {
    Designer::Deleting(c);
    DropKeptReferences(c);
    TComponent& parent = *c.Parent();
    const bool wasAligned = As<TControl>(&c) && As<TControl>(&c)->Align != alNone;
    UnbindAll(c);
    parent.Take(c);
    if (auto* host = As<TControl>(&parent); host && wasAligned) TLayout::Arrange(*host);
    if (TFrame* frame = parent.Frame()) frame->Changed();  // it may have less to scroll over
    Designer::Modified(parent);
}

void CopyToClipboard(const TComponent& c) {
    auto data = std::make_unique<QMimeData>();
    data->setData(componentMimeType, WriteTextForm(StoreFile(c)));
    QGuiApplication::clipboard()->setMimeData(data.release());
}

std::optional<TNode> ClipboardComponent() {
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    if (!data || !data->hasFormat(componentMimeType)) return {};
    return ReadTextForm(data->data(componentMimeType));
}
