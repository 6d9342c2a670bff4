#include "frames/kernel/streaming.h"

#include <algorithm>

#include "base/log.h"
#include "base/scoped.h"
#include "frames/kernel/binding.h"
#include "frames/kernel/layout.h"
#include "frames/kernel/registry.h"
#include "frames/kernel/unknown_elem.h"
#include "frames/kernel/window_elem.h"

namespace {

TNameForm storedNameForm = sfPresent;

// Properties of the old component library that have no counterpart here. They are kept and written back without a word.
bool IsWithoutEffect(QStringView name) {
    static const QStringView names[] = {
        u"BiDiMode",          u"ParentBiDiMode",   u"DragCursor",
        u"DragKind",          u"DragMode",         u"DockSite",
        u"UseDockManager",    u"HelpContext",      u"HelpKeyword",
        u"HelpType",          u"HelpFile",         u"PixelsPerInch",
        u"TextHeight",        u"OldCreateOrder",   u"Ctl3D",
        u"ParentCtl3D",       u"DoubleBuffered",   u"ParentBackground",
        u"FullRepaint",       u"Locked",           u"KeyPreview",
        u"ImeMode",           u"ImeName",          u"Scaled",
        u"PrintScale",        u"DefaultMonitor",   u"ScreenSnap",
        u"SnapBuffer",        u"TransparentColor", u"TransparentColorValue",
        u"AlphaBlend",        u"AlphaBlendValue",  u"AutoHotkeys",
        u"AutoLineReduction", u"SubMenuImages",    u"AllocBy",
        u"BlendColor",        u"BkColor",          u"DrawingStyle",
        u"ImageType",         u"Masked",           u"ShareImages",
        u"ItemHeight",
    };
    // An event names its handler; handlers were code, which no frame here has.
    if (name.size() > 2 && name.startsWith(u"On") && name[2].isUpper()) return true;
    for (QStringView group : {u"Constraints.", u"Explicit", u"HorzScrollBar.", u"VertScrollBar."})
        if (name.startsWith(group)) return true;
    return std::any_of(std::begin(names), std::end(names), [&](QStringView n) { return SameText(n, name); });
}

TNodeProps::iterator FindNodeProp(TNodeProps& props, const QString& name) {
    return std::ranges::find_if(props, [&](const TNodeProp& p) { return SameText(p.Name, name); });
}

TValue PresentlyStored(const TComponent& c, const QString& name) {
    const TScoped form(storedNameForm, sfGiven);
    TNodeProps props = c.StoredProps();
    const auto stored = FindNodeProp(props, name);
    return stored == props.end() ? TValue() : stored->Value;
}

void PutRefusedBack(const TComponent& c, TNodeProps& props) {
    for (const TComponent::TRefused& refused : c.Refused) {
        if (PresentlyStored(c, refused.Read.Name) != refused.Instead) continue;
        if (const auto stored = FindNodeProp(props, refused.Read.Name); stored != props.end())
            *stored = refused.Read;
        else
            props.push_back(refused.Read);
    }
}

class TTreeReader {
public:
    explicit TTreeReader(const TReading& how) : how(how) {}

    void Children(TComponent& parent, const TNode& tree) {
        for (const TNode& kid : tree.Kids) Make(parent, kid);
    }

    TComponent* Make(TComponent& parent, const TNode& node) {
        const TClassInfo* info = FindClass(node.Class);
        if (!info || !info->CanMake()) {
            const QString problem = Format(u"Класс %s (%s) не найден", node.Class, node.Name);
            if (!how.Problem) throw EUnknownClass(problem);
            how.Problem(problem);
            return IsKeeping() ? &TUnknownElem::StandIn(parent, node) : nullptr;
        }
        TComponent& made = parent.Add(info->New());
        made.Name = node.Name;
        Begin(made, node);
        Children(made, node);
        return &made;
    }

    void Begin(TComponent& c, const TNode& node) {
        c.SetReading(true);
        if (how.IsDesigning) c.SetDesigning(true);
        read.push_back({&c, &node});
    }

    // A setter or Loaded may free components that were read: those are passed over.
    void Finish(TComponent& top) {
        for (const auto& [c, node] : read)
            for (const TNodeProp& p : node->Props)
                if (c) Set(*c, p);
        for (const auto& [c, node] : read)
            if (c) c->SetReading(false);
        if (TControl* control = As<TControl>(&top)) control->FollowParent();
        TLayout::KeepAll(top);
        for (const auto& [c, node] : read)
            if (c) Guarded(*c, {}, [&c = c] { c->Loaded(); });
        for (const auto& [c, node] : read)
            if (c)
                for (TComponent::TRefused& r : c->Refused) r.Instead = PresentlyStored(*c, r.Read.Name);
    }

private:
    bool IsKeeping() const { return how.IsDesigning && how.Problem; }

    void Set(TComponent& c, const TNodeProp& p) {
        if (SameText(p.Name, u"ShadowData")) return;  // the way to the plant that old frames took
        const TComponentPtr alive(&c);
        bool isDamaged = false, isTaken = false;
        Guarded(c, p.Name, [&] {
            const TScoped damage(DamageSink, [&](const QString& what) {
                isDamaged = true;
                Tell(c, p.Name, what);
            });
            const bool isKnown = c.Set(p.Name, p.Value);
            isTaken = true;
            if (isKnown) return;
            c.Carried.push_back(p);
            if (!IsWithoutEffect(p.Name))
                Tell(Format(u"%s (%s): нет свойства %s", c.Name, QString::fromLatin1(c.Class().Name), p.Name));
        });
        if (alive && IsKeeping() && (!isTaken || isDamaged || LeadsNowhere(c, p))) c.Refused.push_back({p, {}});
    }

    // A reference to an object of an unknown class is no news: that object has been told.
    bool LeadsNowhere(TComponent& c, const TNodeProp& p) {
        const auto* word = p.Value.If<TIdent>();
        if (!word || SameText(word->Name, u"nil")) return false;
        const TPlace place = FindPlace(c, c.Class(), p.Name);
        if (!place.Prop || place.Prop->Type().Kind != tkRef || !c.Get(p.Name).IsNull()) return false;
        if (!As<TUnknownElem>(c.Root().Find(word->Name)))
            Tell(c, p.Name, Format(u"на кадре нет подходящего компонента %s", word->Name));
        return true;
    }

    template <class F>
    void Guarded(TComponent& c, const QString& prop, F&& f) {
        const TComponentPtr alive(&c);
        try {
            f();
        } catch (const std::exception& e) {
            if (alive) Tell(c, prop, QString::fromUtf8(e.what()));
        }
    }

    void Tell(const TComponent& c, const QString& prop, const QString& what) {
        const QString name = prop.isEmpty() ? c.Name : c.Name + u'.' + prop;
        Tell(Format(u"%s (%s): %s", name, QString::fromLatin1(c.Class().Name), what));
    }

    void Tell(const QString& problem) {
        if (how.Problem)
            how.Problem(problem);
        else
            LogMessage(problem, llWarning);
    }

    const TReading& how;
    std::vector<std::pair<TComponentPtr, const TNode*>> read;  // in file order, parents first
};

}  // namespace

void ReadTree(TComponent& root, const TNode& tree, const TReading& how) {
    TTreeReader reader(how);
    root.Name = tree.Name;
    reader.Begin(root, tree);
    reader.Children(root, tree);
    reader.Finish(root);
}

TComponent& ReadInto(TComponent& parent, const TNode& tree, const TReading& how) {
    TTreeReader reader(how);
    TComponent* made = reader.Make(parent, tree);
    if (!made) throw EUnknownClass(Format(u"Класс %s не найден", tree.Class));
    reader.Finish(*made);
    if (parent.IsReading()) return *made;
    if (auto* control = As<TControl>(made)) {
        if (auto* host = As<TControl>(&parent); host && control->Align != alNone) TLayout::Arrange(*host);
        if (auto* w = As<TWindowElem>(made); w && w->WindowParent()) w->WindowParent()->ShowChild(*w);
        control->Invalidate();
    }
    if (parent.IsFollowing()) BindAll(*made);
    return *made;
}

TNode StoreTree(const TComponent& root) {
    TNode node;
    node.Class = QString::fromLatin1(root.Class().Name);
    node.Name = root.Name;
    node.Props = root.StoredProps();
    PutRefusedBack(root, node.Props);
    node.Props.insert(node.Props.end(), root.Carried.begin(), root.Carried.end());
    if (root.Class().Is(TUnknownElem::Info)) node = static_cast<const TUnknownElem&>(root).Stored();
    for (const auto& child : root.Children())
        if (child->IsStored()) node.Kids.push_back(StoreTree(*child));
    return node;
}

TNode StoreFile(const TComponent& root) {
    const TScoped form(storedNameForm, sfNumbered);
    return StoreTree(root);
}

TNode StoreGiven(const TComponent& root) {
    const TScoped form(storedNameForm, sfGiven);
    return StoreTree(root);
}

TNameForm StoredNameForm() {
    return storedNameForm;
}
