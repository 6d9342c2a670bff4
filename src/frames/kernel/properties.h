// The published properties of a class stand in one table beside it. Frame files, the object inspector, copy and paste,
// cloning and change tracking read that table; no class has code of its own for them.
//
//     const TClassInfo TDataBarGraph::Info = Published<TDataBarGraph>("TDataBarGraph", TBarGraph::Info, {
//         P<&T::DetailFramePath>("DetailFramePath"),              // a member
//         P<&T::ValueFormat, &T::SetValueFormat>("ValueFormat"),  // a member with rules: the setter may throw
//         P<&T::StoredPoints, &T::ReadPoints>("Points").Last(),   // a value made from others, stored behind the rest
//         Hide("Color"),                                          // a row of an ancestor that this class has not
//     });
//
// A default is what a freshly made component has: only what differs from it is stored. Nested objects (fonts, options,
// bindings) are members whose class has a table too; their values stand under dotted names.
#pragma once

#include <functional>
#include <memory>

#include "frames/kernel/value.h"

class TClassInfo;
class TComponent;

// Whatever has published properties.
struct TObj {
    TNodeProps Carried = {};  // of a component or an item: properties that it has not, written back as they were read
};

enum TTypeKind : quint8 { tkInt, tkFloat, tkText, tkEnum, tkSet, tkObject, tkRef, tkTexts, tkBytes, tkItems, tkOther };

// What the inspector must know of a type. Editors are chosen by the record's address: a frame path and a caption are
// both texts, yet two types.
struct TType {
    TTypeKind Kind = tkOther;
    const char* Name = "";
    qint64 Min = 0, Max = 0;
    QStringList Names = {};             // of an enumeration, a set, or of numbers that have names
    const TClassInfo* Class = nullptr;  // of a nested object, of items, of the component referred to
    const char* Part = nullptr;         // the value is stored one level below: "Items.Strings", "Picture.Data"
    std::vector<TObj*> (*Items)(void* member) = nullptr;  // those that a member of this type holds
    std::shared_ptr<TObj> (*NewItem)() = nullptr;
};

enum TStore : quint8 {
    psChanged,  // when it differs from a fresh component
    psAlways,
    psNever,  // in the inspector, not in files
    psOld,    // older files hold it: read, never written nor shown
};

struct TProp {
    const char* Name = nullptr;
    const TType& (*Type)() = nullptr;
    TValue (*Get)(const TObj&) = nullptr;
    void (*Set)(TObj&, const TValue&) = nullptr;
    void* (*Member)(TObj&) = nullptr;       // of the C++ type that the record stands for; null behind a getter
    TObj& (*Inner)(TObj&) = nullptr;        // a nested object, edited in place; then Get and Set are null
    void (*InnerSet)(TObj&) = nullptr;      // told after something inside it was set
    bool (*Wanted)(const TObj&) = nullptr;  // null: stored by Store alone
    TStore Store = psChanged;
    bool IsLast = false;
    bool IsPixels = false;
    bool IsReadOnly = false;

    TProp Always() const { return With(psAlways); }
    TProp Never() const { return With(psNever); }
    TProp Old() const { return With(psOld); }
    TProp ReadOnly() const {  // the inspector shows it and takes no other value
        TProp p = With(psNever);
        p.IsReadOnly = true;
        return p;
    }
    TProp Last() const {  // in the file behind the published ones, as byte blocks are, and not in the inspector
        TProp p = *this;
        p.IsLast = true;
        return p;
    }
    // A length on the screen. They are added up and pictures made of them: no screen comes near 100,000, a number
    // beyond is damage.
    TProp Pixels() const {
        TProp p = *this;
        p.IsPixels = true;
        return p;
    }
    template <auto Condition>
    TProp When() const;  // stored only while this member or question of the object says so
    template <class T>
    TProp As() const;  // what the inspector takes it for, when getter and setter speak another type

private:
    TProp With(TStore store) const {
        TProp p = *this;
        p.Store = store;
        return p;
    }
};

inline TProp Hide(const char* name) {
    return {name};
}

class TClassInfo {
public:
    using TMake = TComponent* (*)();

    TClassInfo(const char* name, const TClassInfo* base, TMake make, std::initializer_list<TProp> props)
        : Name(name), Base(base), Own(props), make(make) {}
    TClassInfo(const TClassInfo&) = delete;

    const char* const Name;
    const TClassInfo* const Base;
    const std::vector<TProp> Own;

    const std::vector<const TProp*>& Props() const;  // with the ancestors' rows, theirs first
    const TProp* Find(QStringView name) const;
    bool Is(const TClassInfo& ancestor) const;

    bool CanMake() const { return make != nullptr; }
    std::unique_ptr<TComponent> New() const;
    const TComponent& Fresh() const;  // one that nobody changes: the defaults

private:
    struct TCache;
    const TCache& Cache() const;

    const TMake make;
    mutable std::shared_ptr<const TCache> cache;
    mutable std::shared_ptr<TComponent> fresh;
};

// One property by its dotted name. SetValue throws EValue, or what the property's own rules throw, and gives false for
// a name that the object does not have.
struct TPlace {
    const TProp* Prop = nullptr;
    TObj* Object = nullptr;  // the innermost object, which holds the property
};
TPlace FindPlace(TObj& object, const TClassInfo& info, QStringView path);
bool SetValue(TObj& object, const TClassInfo& info, QStringView path, const TValue& v);

// Reports one damaged part of a value whose other parts can be used. While a frame is read this is reported with the
// element's name; whoever sets the value otherwise gets it as an EValue.
void TellDamage(const QString& problem);
extern std::function<void(const QString&)> DamageSink;

// One property of an object as it is now.
struct TPropState {
    QString Name;  // as files have it: "Font.Height", "Items.Strings"
    TValue Value;
    bool IsStored = false;
    const TProp* Prop = nullptr;
    const TObj* Object = nullptr;  // the innermost object, which holds the property
    bool operator==(const TPropState&) const = default;
};
std::vector<TPropState> PropStates(const TObj& object, const TObj& fresh, const TClassInfo& info);  // in table order

// The stored properties of an object in the order of its table; fresh is the same object with its defaults.
void StoreProps(const TObj& object, const TObj& fresh, const TClassInfo& info, TNodeProps& to);
