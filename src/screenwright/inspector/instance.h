// The object whose properties stand in the inspector: a component, an object nested in one, or an item of one of its
// collections. It is a way to that object and no pointer, so it outlives a deleted component or a replaced item; and
// whatever it changes goes through TComponent::Set.
#pragma once

#include "frames/kernel/component.h"

class TInstance {
public:
    explicit TInstance(TComponent& c) : component(&c), info(&c.Class()) {}
    TInstance Nested(const TProp& object) const;
    TInstance Item(const TProp& collection, int index) const;

    TComponent* Component() const { return component.Get(); }  // that holds it; null when it is gone
    const TClassInfo& Class() const { return *info; }
    bool IsComponent() const { return !item && prefix.isEmpty(); }
    bool Exists() const;
    int ItemIndex() const;  // in its collection; -1 when it is no item
    QString Path(QStringView name) const { return prefix + name.toString(); }

    TValue Get(QStringView name) const;
    // Throws when the value is refused. The value that is there already sets nothing: that would drop a block's stored
    // number, or end ParentColor.
    void Set(QStringView name, const TValue& v) const;

    // A collection as it must be given back to Set: its names keep the numbers of their blocks.
    TItems ItemsToEdit(QStringView name) const;

    // A nested object, for what it knows beside its properties; without a name, the one that this is. In an item it is
    // a copy that holds until the next call.
    template <class T>
    const T& Object(QStringView name) const {
        return static_cast<const T&>(FindObject(name));
    }

private:
    struct TItemOf;
    const TObj& FindObject(QStringView name) const;
    TObj& CopyOfItem(QStringView path) const;

    TComponentPtr component;
    const TClassInfo* info;
    std::shared_ptr<TItemOf> item;
    QString prefix;  // "Font.", counted from the component or the item
};
