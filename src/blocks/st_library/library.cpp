#include "blocks/st_library/library.h"

#include "base/format.h"
#include "engine/device.h"
#include "engine/naming.h"

// The order of the rows is that of the help list.
void RegisterStLibrary() {
    for (auto* part :
         {UnitProcedures, TimerProcedures, TextProcedures, BlockProcedures, PortProcedures, FloatVectorProcedures,
          VectorProcedures, NumberProcedures, TemplateProcedures, ReferenceProcedures, BlendProcedures})
        RegisterSt(part());
}

void WrongBlock(const TFB* fb) {
    throw EStFault(u"ST-процедуре не подходит "_s + DescribeFB(fb));
}

TFB* BlockAt(const TStCheck& check, TFBAddr address) {
    Assert(check.Device);
    return BlockBehind(check.Device->Resolve(address));
}

QString CheckExistingBlock(TStCheck& check, TFBAddr address) {
    check.First = BlockAt(check, address);
    return check.First ? QString() : u"параметром должен быть существующий ФБ"_s;
}

QString KindName(TStorage kind) {
    return QString::fromUtf16(StorageNames[kind]).toLower();
}

// ── Vectors ─────────────────────────────────────────────────────────────────────────────────────────────────────────

namespace {

const TFBVectorBase& VectorAt(const TStCheck& check, TFBAddr address) {
    const auto* vector = dynamic_cast<const TFBVectorBase*>(BlockAt(check, address));
    Assert(vector);
    return *vector;
}

QString OtherElements(const QString& wanted, const TFBVectorBase& vector) {
    return Format(u"параметром должен быть ФБ вектор %s (а не \"%s\") элементов", wanted, KindName(vector.ElemType()));
}

QString CheckElements(TStorage kind, const TStCheck& check, TFBAddr address) {
    const TFBVectorBase& vector = VectorAt(check, address);
    return vector.ElemType() == kind ? QString() : OtherElements(KindName(kind).toUpper(), vector);
}

}  // namespace

QString CheckVector(TStCheck& check, TFBAddr address) {
    const TFBVectorBase& vector = VectorAt(check, address);
    check.First = BlockAt(check, address);
    check.Count = vector.ChildCount();
    return check.Count ? QString() : u"параметром должен быть ФБ вектор с НЕНУЛЕВЫМ числом элементов"_s;
}

QString CheckFloatVector(TStCheck& check, TFBAddr address) {
    const QString refusal = CheckVector(check, address);
    return refusal.isEmpty() ? CheckElements(fdtFloat, check, address) : refusal;
}
QString CheckIntVector(TStCheck& check, TFBAddr address) {
    const QString refusal = CheckVector(check, address);
    return refusal.isEmpty() ? CheckElements(fdtInt, check, address) : refusal;
}
QString CheckBlockVector(TStCheck& check, TFBAddr address) {
    return CheckElements(fdtFB, check, address);
}

QString CheckVectorSameCount(TStCheck& check, TFBAddr address) {
    const int count = VectorAt(check, address).ChildCount();
    if (count == check.Count) return {};
    return Format(u"параметром должен быть ФБ вектор из %d, а не из %d элементов", check.Count, count);
}

QString CheckFloatVectorSameCount(TStCheck& check, TFBAddr address) {
    const QString refusal = CheckVectorSameCount(check, address);
    const TFBVectorBase& vector = VectorAt(check, address);
    if (!refusal.isEmpty() || vector.ElemType() == fdtFloat) return refusal;
    return OtherElements(u"ВЕЩЕСТВЕННЫХ"_s, vector);
}

QString CheckCopyTarget(TStCheck& check, TFBAddr address) {
    const QString refusal = CheckVectorSameCount(check, address);
    if (!refusal.isEmpty()) return refusal;
    const TStorage source = dynamic_cast<const TFBVectorBase&>(*check.First).ElemType();
    return CanCopyElements(source, VectorAt(check, address).ElemType()) ? QString()
                                                                        : CheckElements(source, check, address);
}
