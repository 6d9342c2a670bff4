#include "frames/kernel/component.h"

#include <algorithm>

#include <QScopeGuard>

#include "base/format.h"
#include "frames/kernel/binding.h"
#include "frames/kernel/forms.h"
#include "frames/kernel/frame.h"
#include "frames/kernel/names.h"
#include "frames/kernel/plant_overlay.h"
#include "frames/kernel/tree_walk.h"

TComponentPtr::TComponentPtr(TComponent* c) {
    if (c && !c->self) c->self = std::make_shared<TComponent*>(c);
    if (c) self = c->self;
}

TComponent::TComponent() = default;

TComponent::~TComponent() {
    if (self) *self = nullptr;
    TTreeWalk::Forget(*this);
    info = &Info;  // the rest of it is gone: a child that asks for its frame finds none
    children.clear();
    for (TRefBase* ref : std::exchange(referrers, {})) {
        ref->target = nullptr;
        ref->owner.Changed();
    }
}

TComponent& TComponent::Root() {
    TComponent* c = this;
    while (c->parent) c = c->parent;
    return *c;
}

TFrame* TComponent::Frame() {
    return As<TFrame>(&Root());
}

TComponent* TComponent::Find(QStringView name) {
    if (name.isEmpty()) return nullptr;
    if (SameText(Name, name)) return this;
    for (const auto& c : children)
        if (TComponent* found = c->Find(name)) return found;
    return nullptr;
}

void TComponent::Rename(const QString& name) {
    if (!IsFormIdentifier(name))
        throw EValue(Format(u"Имя «%s» недопустимо: нужны латинские буквы, цифры и «_», и первой не цифра", name));
    if (const TComponent* other = Root().Find(name); other && other != this)
        throw EValue(Format(u"Имя %s уже занято", name));
    Name = name;
}

TComponent& TComponent::Add(std::unique_ptr<TComponent> child, int at) {
    child->parent = this;
    child->ForEach([this](TComponent& c) { c.designing = designing; });
    const auto place = at < 0 || at > int(children.size()) ? children.end() : children.begin() + at;
    return **children.insert(place, std::move(child));
}

std::unique_ptr<TComponent> TComponent::Take(TComponent& child) {
    const auto it = std::find_if(children.begin(), children.end(), [&](const auto& c) { return c.get() == &child; });
    Assert(it != children.end());
    if (auto* w = As<TWindowElem>(&child)) w->Close();
    if (auto* control = As<TControl>(&child)) control->Invalidate();
    std::unique_ptr<TComponent> taken = std::move(*it);
    children.erase(it);
    taken->parent = nullptr;
    ChildTaken(*taken);
    return taken;
}

void TComponent::SortChildren(const std::function<int(TComponent&)>& rank) {
    std::ranges::stable_sort(children, {}, [&](const auto& c) { return rank(*c); });
}

// They are freed when the list is whole again: whoever refers to one of them is told, and may walk the tree.
void TComponent::FreeChildren(const std::function<bool(TComponent&)>& isUnwanted) {
    std::vector<std::unique_ptr<TComponent>> unwanted;
    for (auto& c : children)
        if (isUnwanted(*c)) unwanted.push_back(std::move(c));
    std::erase(children, nullptr);
    for (const auto& c : unwanted) c->parent = nullptr;
}

bool TComponent::Set(QStringView path, const TValue& v) {
    if (reading) return SetValue(*this, Class(), path, v);
    bool isKnown = false;
    Edit([&] { isKnown = SetValue(*this, Class(), path, v); });
    const TPlace set = FindPlace(*this, Class(), path);
    std::erase_if(Refused, [&](const TRefused& r) {
        const TPlace refused = FindPlace(*this, Class(), r.Read.Name);
        return refused.Prop == set.Prop && refused.Object == set.Object;
    });
    return isKnown;
}

TValue TComponent::Get(QStringView path) {
    const TPlace place = FindPlace(*this, Class(), path);
    if (!place.Prop || !place.Prop->Get) return {};
    if (overlay)
        if (const TValue* designed = overlay->DesignedValue(place)) return *designed;
    return place.Prop->Get(*place.Object);
}

// The change is made on a component that knows nothing of the plant, so no live value gets into what a setter works
// out.
void TComponent::Edit(const std::function<void()>& change) {
    if (busy) {  // its own doing, in the middle of a bind or of another change
        ApplyEdit(change);
        return Changed();
    }
    const auto resume = qScopeGuard([this] {  // also after a value that was refused
        busy = false;
        Changed();
        if (following) BindOne(*this);
    });
    busy = true;
    const auto forget = [this] {
        ForgetValues();
        Changed();
    };
    if (overlay)
        overlay->Lift(forget);
    else if (following)
        forget();
    ApplyEdit(change);
}

TNodeProps TComponent::StoredProps() const {
    TNodeProps props;
    if (!overlay) {
        StoreProps(*this, Class().Fresh(), Class(), props);
        return props;
    }
    for (TPropState& s : overlay->Designed())
        if (s.IsStored) props.push_back({std::move(s.Name), std::move(s.Value)});
    return props;
}

void TComponent::BindAnew() {
    following = true;
    if (!IsConnected()) return Unbind();
    const TComponentPtr alive(this);
    const bool wasBusy = std::exchange(busy, true);
    const auto done = qScopeGuard([&] {
        if (alive) busy = wasBusy;
    });
    ResolveNames(*this);
    const auto bind = [this] {
        ForgetValues();
        Bind();
    };
    if (!designing) return bind();
    if (!overlay)
        overlay = std::make_unique<TPlantOverlay>(*this);
    else if (!wasBusy)
        overlay->Lift([this] { ForgetValues(); });  // or an element whose block is gone would keep its last value
    overlay->Cover(bind);
    // In another plant the number is a block's that this element cannot show, and a save would make its name final.
    if (IsUnbound()) ForEachName(*this, Class(), [](TStoredName& name) { name.KeepGiven(); });
}

void TComponent::LeavePlant() {
    following = false;
    Unbind();
}

void TComponent::TellReferrers() {
    for (TRefBase* ref : std::vector(referrers)) ref->owner.Changed();
}

void TRefBase::Link(TComponent* to) {
    if (target == to) return;
    if (target) std::erase(target->referrers, this);
    target = to;
    if (to) to->referrers.push_back(this);
}

TValue TRefBase::Stored() const {
    if (!target) return {};
    return TIdent{target->Name};
}

// A name that the frame does not hold leaves the reference empty: old frames name data sources that are gone.
void TRefBase::Read(const TValue& v, const TClassInfo& wanted) {
    const QString& path = v.Ident();
    TComponent* found = SameText(path, u"nil") ? nullptr : owner.Root().Find(path.sliced(path.lastIndexOf(u'.') + 1));
    Link(found && found->Class().Is(wanted) ? found : nullptr);
}

const TClassInfo TComponent::Info{"TComponent", nullptr, nullptr, {P<&TComponent::Tag>("Tag")}};
