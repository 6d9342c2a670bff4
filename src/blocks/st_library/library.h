// What programs can call beyond the language itself: drives, timers, texts, numbers, vectors, other blocks. One file a
// subject, one row a name.
#pragma once

#include <span>

#include "engine/param_vector.h"
#include "st/procedures.h"

void RegisterStLibrary();  // once, before any program is compiled

using TStRows = std::vector<TStRow>;
TStRows UnitProcedures();
TStRows TimerProcedures();
TStRows TextProcedures();
TStRows BlockProcedures();
TStRows PortProcedures();
TStRows ReferenceProcedures();
TStRows NumberProcedures();
TStRows FloatVectorProcedures();
TStRows VectorProcedures();
TStRows TemplateProcedures();
TStRows BlendProcedures();

// Stored code may meet other blocks than those that it was compiled against, so whatever a call relies on is tested
// again when it runs.
[[noreturn]] void WrongBlock(const TFB* fb);
template <class T = TFB>
T& BlockArg(TStCall& call, int i) {
    TFB* fb = call.FB(i);
    if (auto* typed = dynamic_cast<T*>(fb)) return *typed;
    WrongBlock(fb);
}
template <class T>
std::span<T> VectorArg(TStCall& call, int i, size_t atLeast = 0) {
    auto& vector = BlockArg<TFBVectorBase>(call, i);
    const auto count = size_t(vector.ChildCount());
    if (vector.ElemType() != StorageOf<T>() || count < atLeast) WrongBlock(&vector);
    return {count ? static_cast<T*>(vector.Element(1)) : nullptr, count};
}

// Elements are copied byte for byte, so a Word and an Int may stand for each other.
inline bool CanCopyElements(TStorage from, TStorage to) {
    return from == to || (from == fdtWord && to == fdtInt) || (from == fdtInt && to == fdtWord);
}

// ── Checks of arguments while a program is compiled
TFB* BlockAt(const TStCheck& check, TFBAddr address);
QString CheckExistingBlock(TStCheck& check, TFBAddr address);  // the first block of the call
QString CheckVector(TStCheck& check, TFBAddr address);         // the first vector; it must have elements
QString CheckFloatVector(TStCheck& check, TFBAddr address);
QString CheckIntVector(TStCheck& check, TFBAddr address);
QString CheckBlockVector(TStCheck& check, TFBAddr address);  // may be empty
QString CheckVectorSameCount(TStCheck& check, TFBAddr address);
QString CheckFloatVectorSameCount(TStCheck& check, TFBAddr address);
QString CheckCopyTarget(TStCheck& check, TFBAddr address);  // takes the elements of the first vector
QString KindName(TStorage kind);                            // "целое"
