// Rows that come in numbers: one for each element of an array, and the references that a type keeps free.
#pragma once

#include <array>
#include <utility>

#include "base/format.h"
#include "engine/fb.h"

template <auto M>
using TArrayElement = typename TMemberOf<decltype(M)>::Value::value_type;
template <auto M>
using TArrayIndexes = std::make_index_sequence<std::tuple_size_v<typename TMemberOf<decltype(M)>::Value>>;

template <auto M, size_t I>
TArrayElement<M>& ArrayElement(TFB& fb) {
    return (static_cast<typename TMemberOf<decltype(M)>::Class&>(fb).*M)[I];
}

// The name and the caption are patterns that take the element's number, from 1.
template <auto M>
void AddFieldRange(std::vector<TFieldRow>& rows, QStringView name, QStringView caption, TDataType type) {
    const auto addresses = []<size_t... I>(std::index_sequence<I...>) {
        return std::array<void* (*)(TFB&), sizeof...(I)>{[](TFB& fb) -> void* { return &ArrayElement<M, I>(fb); }...};
    }(TArrayIndexes<M>());
    for (int n = 1; const auto at : addresses) {
        rows.push_back(FieldAt(Format(name, n), Format(caption, n), type, StorageOf<TArrayElement<M>>(), at));
        ++n;
    }
}

template <auto M, size_t I>
void BindArrayElement(TFB& fb, const TTarget& target) {
    if constexpr (std::is_pointer_v<TArrayElement<M>>)
        ArrayElement<M, I>(fb) = target.Info || target.Value ? nullptr : dynamic_cast<TArrayElement<M>>(target.FB);
    else
        ArrayElement<M, I>(fb).Bind(target);
}

// The optional reference of element i, from 0; the patterns as above.
template <auto M>
TRefRow ElementRef(size_t i, TRefKind kind, QStringView name, QStringView caption) {
    const auto binders = []<size_t... I>(std::index_sequence<I...>) {
        return std::array{&BindArrayElement<M, I>...};
    }(TArrayIndexes<M>());
    TRefRow row = Ref(kind, Format(name, i + 1), Format(caption, i + 1), acOptional);
    row.Bind = binders.at(i);
    return row;
}

inline TRefRow SpareRef(const QString& name) {
    return Ref(rkBool, name, name, acOptional);
}
