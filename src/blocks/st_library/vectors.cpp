// Vectors of any kind: copying, searching, their size.
#include <cstring>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/text.h"
#include "blocks/st_library/library.h"
#include "blocks/vectors/reference_vector.h"
#include "engine/device.h"

namespace {

QString CheckElementType(TStCheck& check, TFBAddr address) {
    const auto* vector = dynamic_cast<const TFBVectorBase*>(check.First);
    if (!vector) return {};
    const TFieldInfo* info = check.Device->FieldInfoByRef(address);
    if (!info) return Format(u"Параметром процедуры %s должен быть существующее поле", check.Row.Name);
    if (info->Storage == vector->ElemType()) return {};
    return Format(u"параметром должен быть <%s>, а не <%s>", KindName(vector->ElemType()), KindName(info->Storage));
}

void Copy(TStCall& call) {
    auto &from = BlockArg<TFBVectorBase>(call, 1), &to = BlockArg<TFBVectorBase>(call, 2);
    if (from.ChildCount() == 0 || !to.CanSetField(1)) return;
    if (!CanCopyElements(from.ElemType(), to.ElemType()) || from.ChildCount() > to.ChildCount()) WrongBlock(&to);
    for (int n = 1; n <= from.ChildCount(); ++n) to.SetFieldValue(n, TFieldValue::Read(to.ElemType(), from.Element(n)));
}

void IndexOf(TStCall& call) {
    auto& vector = BlockArg<TFBVectorBase>(call, 1);
    const TTarget wanted = call.Cell(2);
    const TStorage kind = vector.ElemType();
    if (!wanted.Value || wanted.Storage != kind) WrongBlock(wanted.FB);
    const size_t size = kind == fdtFB ? sizeof(TFB*) : size_t(StorageSize[kind]);
    const auto equal = [&](const void* element) {
        if (kind != fdtStr) return std::memcmp(element, wanted.Value, size) == 0;
        return SameText(*static_cast<const QString*>(element), *static_cast<QString*>(wanted.Value));
    };
    int n = 1;
    while (n <= vector.ChildCount() && !equal(vector.Element(n))) ++n;
    call.SetInt(3, n <= vector.ChildCount() ? n : -1);
}

}  // namespace

TStRows VectorProcedures() {
    const QString transfer = u"QXSTRVct"_s, any = u"QXSTVect"_s;
    const TStParam from{rkFB, u"FromVector"_s, u"Вектор-источник"_s, pmRef, fkParamVector, 0, CheckVector},
        vector{rkFB, u"Vector"_s, u"Вектор"_s, pmRef, fkParamVector};
    return {
        TStRow(24, u"VCopy"_s, transfer, u"Копирование вектора"_s, rkNone,
               {from, {rkFB, u"ToVector"_s, u"Вектор-приемник"_s, pmRef, fkParamVector, 0, CheckCopyTarget}}, Copy),
        TStRow(25, u"VFlush"_s, transfer, u"Flush вектора-коммутатора"_s, rkNone,
               {{rkFB, u"RefVector"_s, u"Вектор-коммутатор"_s, pmRef, fkParamVector, 3}},
               [](TStCall& call) { BlockArg<TFBRefVector>(call, 1).WriteAllToRefs(); }),
        TStRow(26, u"VIndexOf"_s, any, u"Поиск элемента в векторе"_s, rkNone,
               {from,
                {rkAny, u"WhatSearch"_s, u"Что ищем"_s, pmRef, 0, 0, CheckElementType},
                {rkInt, u"ResIndex"_s, u"Индекс найденного или -1"_s}},
               IndexOf),
        TStRow(27, u"VLen"_s, any, u"Количество элементов вектора"_s, rkInt, {vector},
               [](TStCall& call) { call.Ret(BlockArg(call, 1).ChildCount()); }),
        TStRow(28, u"VSetLen"_s, any, u"Установка количества элементов в векторе"_s, rkNone,
               {vector, {rkInt, u"Len"_s, u"Новая длина"_s, pmValue}},
               [](TStCall& call) { BlockArg(call, 1).SetChildCount(Narrow<quint16>(call.Int(2))); }),
    };
}
