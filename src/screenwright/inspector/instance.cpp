#include "screenwright/inspector/instance.h"

#include <algorithm>

#include "frames/kernel/streaming.h"
#include "screenwright/designer.h"

// An item is changed by setting its whole collection, so that the owner's rules for it are kept.
struct TInstance::TItemOf {
    TInstance Owner;
    const TType& Type;
    QString Collection;
    size_t Index;
    std::shared_ptr<TObj> Copy = {};
};

namespace {

TItems ItemsIn(const TValue& v) {
    return v.If<TItems>() ? *v.If<TItems>() : TItems();
}

bool BelongsTo(const TNodeProp& stored, QStringView path) {
    return SameText(stored.Name, path) || stored.Name.startsWith(path.toString() + u'.', Qt::CaseInsensitive);
}

}  // namespace

TInstance TInstance::Nested(const TProp& object) const {
    TInstance nested = *this;
    nested.info = object.Type().Class;
    nested.prefix += QString::fromLatin1(object.Name) + u'.';
    return nested;
}

TInstance TInstance::Item(const TProp& collection, int index) const {
    TInstance one = *this;
    one.info = collection.Type().Class;
    one.prefix.clear();
    one.item = std::make_shared<TItemOf>(
        TItemOf{*this, collection.Type(), QString::fromLatin1(collection.Name), size_t(index)});
    return one;
}

int TInstance::ItemIndex() const {
    return item ? int(item->Index) : -1;
}

bool TInstance::Exists() const {
    return component && (!item || item->Index < ItemsIn(item->Owner.Get(item->Collection)).Items.size());
}

// Pictures take long to unpack, so only the one that is asked for is read into it.
TObj& TInstance::CopyOfItem(QStringView path) const {
    item->Copy = item->Type.NewItem();
    const TItems all = ItemsIn(item->Owner.Get(item->Collection));
    if (item->Index < all.Items.size())
        for (const TNodeProp& p : all.Items[item->Index].Props)
            if (BelongsTo(p, path) || !p.Value.If<QByteArray>())
                SetValue(*item->Copy, *item->Type.Class, p.Name, p.Value);
    return *item->Copy;
}

TValue TInstance::Get(QStringView name) const {
    if (!component) return {};
    if (!item) return component->Get(Path(name));
    const TPlace place = FindPlace(CopyOfItem(Path(name)), *item->Type.Class, Path(name));
    return place.Prop && place.Prop->Get ? place.Prop->Get(*place.Object) : TValue();
}

const TObj& TInstance::FindObject(QStringView name) const {
    if (!component) throw EAbort();
    const QString path = name.isEmpty() ? prefix.chopped(1) : Path(name);
    const TPlace place =
        item ? FindPlace(CopyOfItem(path), *item->Type.Class, path) : FindPlace(*component, component->Class(), path);
    Assert(place.Prop && place.Prop->Inner);
    return place.Prop->Inner(*place.Object);
}

TItems TInstance::ItemsToEdit(QStringView name) const {
    if (!Exists()) return {};
    const auto isIt = [&](const TNodeProp& p) { return SameText(p.Name, Path(name)); };
    if (!item && std::ranges::any_of(component->Refused, isIt, &TComponent::TRefused::Read)) return ItemsIn(Get(name));
    const TNodeProps stored =
        item ? item->Owner.ItemsToEdit(item->Collection).Items.at(item->Index).Props : StoreFile(*component).Props;
    const auto found = std::ranges::find_if(stored, isIt);
    return ItemsIn(found == stored.end() ? Get(name) : found->Value);
}

void TInstance::Set(QStringView name, const TValue& v) const {
    if (!Exists() || v == Get(name)) return;
    if (!item) {
        const bool isKnown = component->Set(Path(name), v);
        Assert(isKnown, Path(name));
        if (component) Designer::Modified(*component);
        return;
    }
    TItems all = item->Owner.ItemsToEdit(item->Collection);
    TNodeProps& props = all.Items.at(item->Index).Props;
    std::erase_if(props, [&](const TNodeProp& p) { return BelongsTo(p, Path(name)); });
    props.push_back({Path(name), v});
    item->Owner.Set(item->Collection, all);
}
