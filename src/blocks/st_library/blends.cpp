// Blends of slurry for programs that keep their own components: any blocks that have the floats of a blend record.
#include <algorithm>
#include <cstring>

#include "base/format.h"
#include "blocks/cement/basins/tech_card.h"
#include "blocks/cement/manager/blend_calc.h"
#include "blocks/st_library/library.h"
#include "blocks/vectors/reference_vector.h"

namespace {

bool blendDebugLogging = false;

// The record is packed, so its floats are reached by their bytes.
struct TComponentField {
    QStringView Name;
    size_t Offset;
};
constexpr size_t OxideOffset(TOxide oxide) {
    return offsetof(TBlendRecord, Oxides) + oxide * sizeof(float);
}
constexpr TComponentField componentFields[] = {
    {u"Volume", offsetof(TBlendRecord, Volume)},
    {u"MinVolume", offsetof(TBlendRecord, MinVolume)},
    {u"AvailableVolume", offsetof(TBlendRecord, AvailableVolume)},
    {u"Density", offsetof(TBlendRecord, Density)},
    {u"Humidity", offsetof(TBlendRecord, Humidity)},
    {u"WetMass", offsetof(TBlendRecord, WetMass)},
    {u"DryMass", offsetof(TBlendRecord, DryMass)},
    {u"Ca", OxideOffset(oxCa)},
    {u"Si", OxideOffset(oxSi)},
    {u"Al", OxideOffset(oxAl)},
    {u"Mg", OxideOffset(oxMg)},
    {u"K", OxideOffset(oxK)},
    {u"S", OxideOffset(oxS)},
    {u"Fe", OxideOffset(oxFe)},
    {u"Kh", offsetof(TBlendRecord, Kh)},
    {u"P", offsetof(TBlendRecord, P)},
    {u"N", offsetof(TBlendRecord, N)},
    {u"MinCriterion", offsetof(TBlendRecord, MinCriterion)},
    {u"MinX", offsetof(TBlendRecord, MinX)},
    {u"MaxX", offsetof(TBlendRecord, MaxX)},
};

// Nil where the reference is empty or names a field.
TFB* BlendComponent(const TFB& vector, int n) {
    const TTarget target = vector.RefTarget(n);
    return target.Info || target.Value ? nullptr : target.FB;
}

// ── While a program is compiled ─────────────────────────────────────────────────────────────────────────────────────

QString CheckBlendComponent(const TFB& fb) {
    if (fb.FieldCount() < std::ssize(componentFields))
        return Format(u"Количество полей блока %s (%d)меньше необходимого(%d)", fb.Name(), fb.FieldCount(),
                      std::size(componentFields));
    QString findings;
    for (const TComponentField& field : componentFields) {
        const TFieldInfo* info = fb.FieldInfoByName(field.Name);
        if (!info)
            AddLine(findings, Format(u"ФБ %s не содержит поля с именем %s", fb.Name(), field.Name));
        else if (info->Storage != fdtFloat)
            AddLine(findings,
                    Format(u"Поле %s блока %s должно иметь тип %s", field.Name, fb.Name(), StorageNames[fdtFloat]));
    }
    return findings;
}

QString CheckCompVector(TStCheck& check, TFBAddr address) {
    QString refusal = CheckVector(check, address);
    if (refusal.isEmpty()) refusal = CheckBlockVector(check, address);
    for (int n = 1; refusal.isEmpty() && n <= check.Count; ++n) {
        const TFB* component = BlendComponent(*check.First, n);
        refusal = component ? CheckBlendComponent(*component)
                            : Format(u"cсылка %d вектора ФБ %s не назначена.", n, check.First->Name());
    }
    return refusal;
}

// ── While it runs ───────────────────────────────────────────────────────────────────────────────────────────────────

enum TCopyWay { intoRecord, intoComponent };

// False at the first float that the block lacks.
bool CopyComponent(TFB& fb, TBlendRecord& record, TCopyWay way) {
    for (const TComponentField& field : componentFields) {
        const TFieldInfo* info = fb.FieldInfoByName(field.Name);
        void* own = info && info->Storage == fdtFloat ? fb.FieldAddr(info->Number) : nullptr;
        if (!own) return false;
        void* packed = reinterpret_cast<std::byte*>(&record) + field.Offset;
        std::memcpy(way == intoRecord ? packed : own, way == intoRecord ? own : packed, sizeof(float));
    }
    return true;
}

// The blend goes into the last component that has a status. When that one is used, its own record replaces the blend.
int BlendExec(TCalcParam param, const TFB& components, std::span<const qint16> statuses) {
    if (!BlendCalc().IsAvailable()) return blendNoLibrary;
    const int count = std::min(int(statuses.size()), components.RefCount());
    for (int n = 1; n <= count; ++n) {
        TSiloInfo argument{BlendComponent(components, n), {.UseMode = TUseMode(statuses[size_t(n - 1)] & 0xFF)}};
        if (!argument.Silo || argument.Data.UseMode > umReceiver) return blendBadComponent;
        if (argument.Data.UseMode == umNotUsed) continue;
        if (!CopyComponent(*argument.Silo, argument.Data, intoRecord)) return blendBadComponent;
        param.Args.push_back(argument);
    }
    if (param.Args.size() > TBlendCalc::MaxArgs) return blendException;
    if (const int code = BlendCalc().Calc(param, blendDebugLogging); code != mixDone) return code;

    TFB* target = BlendComponent(components, count);
    if (!target || !CopyComponent(*target, param.Result, intoComponent)) return blendBadComponent;
    for (TSiloInfo& argument : param.Args) CopyComponent(*argument.Silo, argument.Data, intoComponent);
    return mixDone;
}

template <TCalcType Type>
void RunBlend(TStCall& call) {
    TCalcParam param{Type};
    if (call.FB(3)) param.TechCard = BlockArg<TBCTechCard>(call, 3).Record();
    call.Ret(BlendExec(param, BlockArg<TFBRefVector>(call, 1), VectorArg<qint16>(call, 2)));
}

// Ascending for a positive count. Equal keys keep their order, and a key that is no number stays where it is.
bool SortVectors(TFBVectorBase* keys, TFBVectorBase* others, int signedCount) {
    const int count = std::abs(signedCount);
    if (!keys || !others || keys->ElemType() != fdtFloat || others->ElemType() == fdtStr) return false;
    if (count == 0 || count > keys->ChildCount() || count > others->ChildCount()) return false;
    const auto bytes = [others](int n) { return static_cast<std::byte*>(others->Element(n)); };
    for (int pass = 0; pass < count; ++pass)
        for (int n = 1; n < count; ++n) {
            float &first = keys->At<float>(n), &second = keys->At<float>(n + 1);
            if (!(signedCount > 0 ? first > second : first < second)) continue;
            std::swap(first, second);
            if (others != keys) std::swap_ranges(bytes(n), bytes(n + 1), bytes(n + 1));
        }
    return true;
}

void RunSortVectors(TStCall& call) {
    const auto vector = [&](int i) { return dynamic_cast<TFBVectorBase*>(call.FB(i)); };
    call.Ret(SortVectors(vector(1), vector(2), qint16(call.Int(3))));
}

}  // namespace

TStRows BlendProcedures() {
    const QString module = u"STBlendCalculate"_s;
    const std::vector<TStParam> blend{
        {rkFB, u"CompVector"_s, u"Массив векторов компонентов"_s, pmRef, fkParamVector, 3, CheckCompVector},
        {rkFB, u"CompIndexes"_s, u"Вектор статусов используемых векторов компонентов"_s, pmRef, fkParamVector, 0,
         CheckIntVector},
        {rkFB, u"TechCard"_s, u"Технологическая карта"_s, pmRef, kyTechCard.Kind, kyTechCard.Type}};
    return {
        TStRow(71, u"MixBlend"_s, module, u"Расчет смеси"_s, rkInt, blend, RunBlend<calcMix>),
        TStRow(72, u"OptBlend"_s, module, u"Оптимальный расчет смеси"_s, rkInt, blend, RunBlend<calcPortion>),
        TStRow(73, u"OptFlow"_s, module, u"Оптимальный расчет смеси(Поток)"_s, rkInt, blend, RunBlend<calcFlow>),
        TStRow(74, u"OptFur"_s, module, u"Расчет шихтовки"_s, rkInt, blend, RunBlend<calcBatching>),
        TStRow(75, u"SetUseDebugLogging"_s, module, u"Установить режим отладки рассчетов смеси"_s, rkNone,
               {{rkBool, u"Value"_s, u"режим отладки рассчетов смеси"_s, pmValue}},
               [](TStCall& call) { blendDebugLogging = call.Bool(1); }),
        TStRow(76, u"SortVectors"_s, module, u"Сортировать вектора"_s, rkBool,
               {{rkFB, u"FloatVector"_s, u"Вектор Float величин"_s, pmRef, fkParamVector, 0, CheckFloatVector},
                {rkFB, u"SomeVector"_s, u"Вектор величин произвольного типа"_s, pmRef, fkParamVector},
                {rkInt, u"NElements"_s, u"Количество элементов"_s, pmValue}},
               RunSortVectors),
    };
}
