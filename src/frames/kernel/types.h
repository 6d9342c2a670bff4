// How a member's C++ type becomes a property type and a value of the tree, and the rows of the property table made from
// members: P<&T::Width>("Width").
//
// A type of one's own joins by a specialisation of TTypeOf, or without any code: an enumeration declared with
// FRAME_ENUM(TShowType, stFilling, stEmptiness), a text type derived from QString, a number whose values have names
// (TNamedNumber), a nested object with a table, a vector of objects with a table.
#pragma once

#include <functional>
#include <initializer_list>
#include <limits>
#include <span>

#include "base/format.h"
#include "base/text.h"
#include "frames/kernel/properties.h"

#define FRAME_ENUM_NAMES(Type, ...)      \
    inline const char* EnumNames(Type) { \
        return #__VA_ARGS__;             \
    }
#define FRAME_ENUM(Type, ...)           \
    enum Type : quint8 { __VA_ARGS__ }; \
    FRAME_ENUM_NAMES(Type, __VA_ARGS__)

template <class E>
concept CNamedEnum = std::is_enum_v<E> && requires(E e) {
    { EnumNames(e) } -> std::same_as<const char*>;
};

// A set over an enumeration: [akLeft, akTop].
template <CNamedEnum E>
struct TSetOf {
    quint32 Bits = 0;

    constexpr TSetOf() = default;
    constexpr TSetOf(std::initializer_list<E> elements) {
        for (E e : elements) Bits |= 1u << e;
    }
    constexpr bool Has(E e) const { return Bits >> e & 1; }
    constexpr bool operator==(const TSetOf&) const = default;
};

// A number that files may give by name: colours, cursors, character sets.
struct TNumberName {
    const char* Name;
    qint32 Number;
};
struct TNamedNumber {
    qint32 Number = 0;
    bool operator==(const TNamedNumber&) const = default;
};

QStringList SplitNames(const char* list);
int IndexOfName(const QStringList& names, const QString& name);  // throws EValue
qint64 CheckRange(const TValue& v, qint64 min, qint64 max);      // throws EValue
TValue NamedNumberValue(qint32 number, std::span<const TNumberName> names);
qint32 TakeNamedNumber(const TValue& v, std::span<const TNumberName> names);

// Chosen by TWhen and not by "requires": g++ 12 would make a type record for every source file, and editors know a type
// by the address of its one record.
template <class T, class = void>
struct TTypeOf;
template <bool Condition>
using TWhen = std::enable_if_t<Condition>;

template <>
struct TTypeOf<bool> {
    static const TType& Type() {
        static const TType type{tkEnum, "Boolean", 0, 1, {u"False"_s, u"True"_s}};
        return type;
    }
    static TValue Put(bool v) { return v; }
    static void Take(bool& to, const TValue& v) { to = v.Bool(); }
};

template <class T>
struct TTypeOf<T, TWhen<std::integral<T>>> {
    using TLimits = std::numeric_limits<T>;
    static const TType& Type() {
        static const TType type{tkInt, "Integer", qint64(TLimits::min()), qint64(TLimits::max())};
        return type;
    }
    static TValue Put(T v) { return v; }
    static void Take(T& to, const TValue& v) { to = T(CheckRange(v, Type().Min, Type().Max)); }
};

template <class T>
struct TTypeOf<T, TWhen<std::floating_point<T>>> {
    static const TType& Type() {
        static const TType type{tkFloat, sizeof(T) == 4 ? "Single" : "Double"};
        return type;
    }
    static TValue Put(T v) { return v; }
    static void Take(T& to, const TValue& v) { to = T(v.Real()); }
};

// A 32-bit number that its file marks as one: "10s".
struct TSingle {
    float Number = 0;
    operator float() const { return Number; }
};
template <>
struct TTypeOf<TSingle> {
    static const TType& Type() { return TTypeOf<float>::Type(); }
    static TValue Put(TSingle v) { return TReal{v.Number, 's'}; }
    static void Take(TSingle& to, const TValue& v) { to.Number = float(v.Real()); }
};

template <class T>
struct TTypeOf<T, TWhen<std::derived_from<T, QString>>> {
    static const TType& Type() {
        static const TType type{tkText, "Text"};
        return type;
    }
    static TValue Put(const QString& v) { return v; }
    static void Take(QString& to, const TValue& v) { to = v.Text(); }
};

template <class T>
struct TTypeOf<T, TWhen<CNamedEnum<T>>> {
    static const TType& Type() {
        static const TType type = [] {
            const QStringList names = SplitNames(EnumNames(T()));
            return TType{tkEnum, "Enumeration", 0, names.size() - 1, names};
        }();
        return type;
    }
    static TValue Put(T v) { return TIdent{Type().Names.value(int(v))}; }
    static void Take(T& to, const TValue& v) { to = T(IndexOfName(Type().Names, v.Ident())); }
};

template <class E>
struct TTypeOf<TSetOf<E>> {
    static const TType& Type() {
        static const TType type{tkSet, "Set", 0, 0, TTypeOf<E>::Type().Names};
        return type;
    }
    static TValue Put(TSetOf<E> v) {
        TIdentSet set;
        for (int i = 0; i < Type().Names.size(); ++i)
            if (v.Bits >> i & 1) set.Names << Type().Names[i];
        return set;
    }
    static void Take(TSetOf<E>& to, const TValue& v) {
        const auto* set = v.If<TIdentSet>();
        if (!set) throw EValue(Format(u"%s вместо набора значений", v.Show()));
        TSetOf<E> bits;
        for (const QString& name : set->Names) bits.Bits |= 1u << IndexOfName(Type().Names, name);
        to = bits;
    }
};

template <class T>
struct TTypeOf<T, TWhen<std::derived_from<T, TNamedNumber>>> {
    static const TType& Type() {
        static const TType type = [] {
            TType t{tkInt, T::TypeName, std::numeric_limits<qint32>::min(), std::numeric_limits<qint32>::max()};
            for (const TNumberName& n : T::Names) t.Names << QString::fromLatin1(n.Name);
            return t;
        }();
        return type;
    }
    static TValue Put(T v) { return NamedNumberValue(v.Number, T::Names); }
    static void Take(T& to, const TValue& v) { to.Number = TakeNamedNumber(v, T::Names); }
};

template <>
struct TTypeOf<QStringList> {
    static const TType& Type() {
        static const TType type{tkTexts, "Strings", 0, 0, {}, nullptr, "Strings"};
        return type;
    }
    static TValue Put(const QStringList& v) {
        TValueList list;
        for (const QString& s : v) list.Values.push_back(s);
        return list;
    }
    static void Take(QStringList& to, const TValue& v) { to = v.Texts(); }
};

template <>
struct TTypeOf<QByteArray> {
    static const TType& Type() {
        static const TType type{tkBytes, "Bytes"};
        return type;
    }
    static TValue Put(const QByteArray& v) { return v; }
    static void Take(QByteArray& to, const TValue& v) { to = v.Bytes(); }
};

template <>
struct TTypeOf<TValue> {
    static const TType& Type() {
        static const TType type;
        return type;
    }
    static TValue Put(const TValue& v) { return v; }
    static void Take(TValue& to, const TValue& v) { to = v; }
};

template <class T>
struct TTypeOf<T, TWhen<std::derived_from<T, TObj>>> {
    static const TType& Type() {
        static const TType type{tkObject, T::Info.Name, 0, 0, {}, &T::Info};
        return type;
    }
};

template <class T>
struct TTypeOf<std::vector<T>, TWhen<std::derived_from<T, TObj>>> {
    static const TType& Type() {
        static const TType type{tkItems, T::Info.Name, 0, 0, {}, &T::Info, nullptr, &Items, &NewItem};
        return type;
    }
    static std::shared_ptr<TObj> NewItem() { return std::make_shared<T>(); }
    static std::vector<TObj*> Items(void* member) {
        std::vector<TObj*> items;
        for (T& item : *static_cast<std::vector<T>*>(member)) items.push_back(&item);
        return items;
    }
    static TValue Put(const std::vector<T>& v) {
        static const T fresh;
        TItems items;
        for (const T& item : v) {
            TNodeProps& props = items.Items.emplace_back().Props;
            StoreProps(item, fresh, T::Info, props);
            props.insert(props.end(), item.Carried.begin(), item.Carried.end());
        }
        return items;
    }
    static void Take(std::vector<T>& to, const TValue& v) {
        const auto* items = v.If<TItems>();
        if (!items) throw EValue(Format(u"%s вместо набора элементов", v.Show()));
        std::vector<T> read(items->Items.size());
        for (size_t i = 0; i < read.size(); ++i)
            for (const TNodeProp& p : items->Items[i].Props) try {
                    if (SetValue(read[i], T::Info, p.Name, p.Value)) continue;
                    read[i].Carried.push_back(p);
                    if (DamageSink) TellDamage(Format(u"[%d]: нет свойства %s", i, p.Name));
                } catch (const EError& e) {
                    TellDamage(Format(u"%s [%d]: %s", p.Name, i, e.Message));
                }
        to = std::move(read);
    }
};

namespace Rows {

template <class M>
struct TMember;
template <class C, class V>
struct TMember<V C::*> {
    using TOwner = C;
    using TResult = V;
};
template <class C, class R>
struct TMember<R (C::*)() const> {
    using TOwner = C;
    using TResult = std::remove_cvref_t<R>;
};
template <class C, class... A>
struct TMember<void (C::*)(A...)> {
    using TOwner = C;
};
template <>
struct TMember<std::nullptr_t> {
    using TOwner = void*;
};

template <auto Member>
using TOwner = typename TMember<decltype(Member)>::TOwner;

}  // namespace Rows

template <auto Member, auto Setter = nullptr>
TProp P(const char* name) {
    using C = Rows::TOwner<Member>;
    using V = typename Rows::TMember<decltype(Member)>::TResult;
    constexpr bool hasSetter = !std::same_as<decltype(Setter), std::nullptr_t>;
    TProp p{name, &TTypeOf<V>::Type};
    if constexpr (std::derived_from<V, TObj>) {
        p.Inner = [](TObj& o) -> TObj& { return static_cast<C&>(o).*Member; };
        if constexpr (hasSetter) p.InnerSet = [](TObj& o) { (static_cast<Rows::TOwner<Setter>&>(o).*Setter)(); };
    } else {
        if constexpr (std::is_member_object_pointer_v<decltype(Member)>)
            p.Member = [](TObj& o) -> void* { return &(static_cast<C&>(o).*Member); };
        p.Get = [](const TObj& o) { return TTypeOf<V>::Put(std::invoke(Member, static_cast<const C&>(o))); };
        p.Set = [](TObj& o, const TValue& value) {
            if constexpr (std::is_invocable_v<decltype(Setter), Rows::TOwner<Setter>&>) {
                TTypeOf<V>::Take(static_cast<C&>(o).*Member, value);
                (static_cast<Rows::TOwner<Setter>&>(o).*Setter)();
            } else if constexpr (hasSetter) {
                V v{};
                TTypeOf<V>::Take(v, value);
                (static_cast<Rows::TOwner<Setter>&>(o).*Setter)(v);
            } else {
                TTypeOf<V>::Take(static_cast<C&>(o).*Member, value);
            }
        };
    }
    return p;
}

template <auto Condition>
TProp TProp::When() const {
    TProp p = *this;
    p.Wanted = [](const TObj& o) {
        return bool(std::invoke(Condition, static_cast<const Rows::TOwner<Condition>&>(o)));
    };
    return p;
}

template <class T>
TProp TProp::As() const {
    TProp p = *this;
    p.Type = &TTypeOf<T>::Type;
    return p;
}

template <class T>
TClassInfo Published(const char* name, const TClassInfo& base, std::initializer_list<TProp> props) {
    if constexpr (std::is_default_constructible_v<T>)
        return {name, &base, []() -> TComponent* { return new T; }, props};
    else
        return {name, &base, nullptr, props};
}
// The table of a nested object or of an item.
inline TClassInfo PublishedObject(const char* name, std::initializer_list<TProp> props) {
    return {name, nullptr, nullptr, props};
}
