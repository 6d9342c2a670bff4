// Rows for the members of records that a block keeps in an array: one for each indicator, each line of a history.
#pragma once

#include "engine/fb.h"

// (block.*Array)[I].*M, or without M the element itself.
template <auto Array, size_t I, auto M>
auto& ElementMember(TFB& fb) {
    auto& element = std::get<I>(static_cast<typename TMemberOf<decltype(Array)>::Class&>(fb).*Array);
    if constexpr (std::is_null_pointer_v<decltype(M)>)
        return element;
    else
        return element.*M;
}
template <auto Array, auto M>
using TElementMember = std::remove_reference_t<decltype(ElementMember<Array, 0, M>(std::declval<TFB&>()))>;

template <auto Array, size_t I, auto M = nullptr>
TFieldRow ElementField(const QString& name, const QString& caption, TDataType type) {
    return FieldAt(name, caption, type, StorageOf<TElementMember<Array, M>>(),
                   [](TFB& fb) -> void* { return &ElementMember<Array, I, M>(fb); });
}

template <auto Array, size_t I, auto M = nullptr>
TRefRow ElementRef(TRefKind kind, const QString& name, const QString& caption, TRefAccess access) {
    TRefRow row = Ref(kind, name, caption, access);
    row.Bind = [](TFB& fb, const TTarget& target) {
        using Slot = TElementMember<Array, M>;
        if constexpr (std::is_pointer_v<Slot>)
            ElementMember<Array, I, M>(fb) = target.Value ? nullptr : dynamic_cast<Slot>(target.FB);
        else
            ElementMember<Array, I, M>(fb).Bind(target);
    };
    return row;
}

// Calls fn.operator()<I>() for I from 0 to Count - 1.
template <size_t Count, class Fn>
void ForEachElement(Fn fn) {
    [&]<size_t... I>(std::index_sequence<I...>) {
        (fn.template operator()<I>(), ...);
    }
    (std::make_index_sequence<Count>());
}
