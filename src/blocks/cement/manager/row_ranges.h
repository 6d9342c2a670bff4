// Numbered rows, one for each element of an array, and the rows that a type keeps free. In a range, name and caption
// are patterns that take the element's number, from 1.
#pragma once

#include "base/format.h"
#include "blocks/cement/element_field.h"

template <auto Array>
constexpr size_t ElementCount = std::tuple_size_v<typename TMemberOf<decltype(Array)>::Value>;

template <auto Array>
void AddFieldRange(std::vector<TFieldRow>& rows, QStringView name, QStringView caption, TDataType type) {
    ForEachElement<ElementCount<Array>>(
        [&]<size_t I> { rows.push_back(ElementField<Array, I>(Format(name, I + 1), Format(caption, I + 1), type)); });
}

template <auto Array, size_t I>
TRefRow NumberedRef(TRefKind kind, QStringView name, QStringView caption) {
    return ElementRef<Array, I>(kind, Format(name, I + 1), Format(caption, I + 1), acOptional);
}

template <auto Array>
void AddRefRange(std::vector<TRefRow>& rows, TRefKind kind, QStringView name, QStringView caption, TFBKey target = {}) {
    ForEachElement<ElementCount<Array>>(
        [&]<size_t I> { rows.push_back(NumberedRef<Array, I>(kind, name, caption).Target(target)); });
}

// One of several fields that show the same member.
template <auto M>
TFieldRow ViewField(const QString& name, const QString& caption, TDataType type) {
    TFieldRow row = F<M>(name, caption, type);
    row.Member = 0;  // or it would take the place of the view before it
    return row;
}

inline TRefRow SpareRef(const QString& name) {
    return Ref(rkBool, name, name, acOptional);
}
