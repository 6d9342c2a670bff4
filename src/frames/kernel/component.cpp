#include "frames/kernel/component.h"

#include <algorithm>

#include "frames/kernel/frame.h"

TComponent::~TComponent() {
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

TComponent& TComponent::Add(std::unique_ptr<TComponent> child, int at) {
    child->parent = this;
    child->designing = designing;
    const auto place = at < 0 || at > int(children.size()) ? children.end() : children.begin() + at;
    return **children.insert(place, std::move(child));
}

std::unique_ptr<TComponent> TComponent::Take(TComponent& child) {
    const auto it = std::find_if(children.begin(), children.end(), [&](const auto& c) { return c.get() == &child; });
    Assert(it != children.end());
    std::unique_ptr<TComponent> taken = std::move(*it);
    children.erase(it);
    taken->parent = nullptr;
    return taken;
}

bool TComponent::Set(QStringView path, const TValue& v) {
    if (!SetValue(*this, Class(), path, v)) return false;
    if (!reading) Changed();
    return true;
}

TValue TComponent::Get(QStringView path) {
    const TPlace place = FindPlace(*this, Class(), path);
    return place.Prop && place.Prop->Get ? place.Prop->Get(*place.Object) : TValue();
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
