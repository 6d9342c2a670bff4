#include "base/format.h"
#include "blocks/check/mirrors.h"
#include "blocks/modules/module.h"
#include "engine/naming.h"
#include "engine/registry.h"
#include "forms/fields/ref_picker.h"

TRefFilter::TRefFilter(const TRefInfo& info)
    : Kind(info.TargetKind),
      Type(info.TargetType),
      info(info),
      writtenOnly(IsWritingRef(info.Access)),
      channelsOnly(info.Kind >= rkBoolIn && info.Kind <= rkFloatOut) {
    constexpr TTypeGroup modules[] = {grBoolInputs, grBoolOutputs, grCodeInputs, grCodeOutputs};
    if (channelsOnly) Kind = fkTypeGroup, Type = modules[info.Kind - rkBoolIn];
}

QString TRefFilter::Caption() const {
    QString text = info.Kind == rkFB ? FBTypeText({quint16(Kind), quint16(Type)})
                                     : QString::fromUtf16(RefKindPluralNames[info.Kind]);
    if (!info.Caption.isEmpty()) text = Format(u"%s (%s)", info.Caption, text);
    return writtenOnly ? text + u" <RW>"_s : text;
}

void TRefFilter::Widen() {
    channelsOnly = false;
    if (Kind != 0 || Type != 0)
        Kind = Type = 0;
    else
        writtenOnly = false;
}

bool TRefFilter::OwnCheckPasses(const TFB& fb) const {
    QString refusal;
    return !info.Check || info.Check(fb, refusal);
}

bool TRefFilter::FBChoosable(const TFB& fb) const {
    return FBMatchesKindType(fb, Kind, Type) && (TakesFields() || OwnCheckPasses(fb));
}

bool TRefFilter::ShowsFieldsOf(const TFB& fb) const {
    return TakesFields() && FBChoosable(fb) && (!channelsOnly || IsMirror(fb)) && OwnCheckPasses(fb);
}

bool TRefFilter::FieldChoosable(const TFB& fb, int n) const {
    if (!RefKindAdmits(info.Kind, fb.FieldStorageKind(n))) return false;
    const TDataType type = fb.FieldDataType(n);
    if (writtenOnly && !HasProperty(type, dpSetByUpperLevel) && !HasProperty(type, dpSetByOthers)) return false;
    if (!channelsOnly) return true;
    const TFBAddr behind = fb.RefAt(RefBehind(fb, n));
    const TFB* module = behind.Field ? fb.Device()->FBByAddr(behind) : nullptr;
    return module && module->Kind == fkModule && FBChoosable(*module) &&
           int(behind.Field) >= TFBIO::ChanNoToFieldNo(module->ChildCount());
}

bool TRefFilter::HasChoosableFields(const TFB& fb) const {
    if (!Channels(fb).empty()) return true;
    if (ShowsFieldsOf(fb))
        for (int n = 1; n <= fb.FieldCount(); ++n)
            if (FieldChoosable(fb, n)) return true;
    return false;
}

std::vector<int> TRefFilter::Channels(const TFB& fb) const {
    std::vector<int> numbers;
    if (fb.Kind == fkModule && TakesFields() && FBChoosable(fb))
        for (int n = TFBIO::ChanNoToFieldNo(1); n >= TFBIO::ChanNoToFieldNo(fb.ChildCount()); --n)
            if (RefKindAdmits(info.Kind, fb.FieldStorageKind(n)) && !fb.FieldName(n).isEmpty()) numbers.push_back(n);
    return numbers;
}

std::vector<int> TRefFilter::Fields(const TFB& fb) const {
    std::vector<int> numbers;
    if (ShowsFieldsOf(fb))
        for (int n = 1; n <= fb.FieldCount(); ++n)
            if (FieldChoosable(fb, n)) numbers.push_back(n);
    return numbers;
}

bool TRefFilter::HasValueNames(const TFB& fb, int n) const {
    if (info.Kind != rkCalc && info.Kind != rkFBCalc) return false;
    const TStorage kind = fb.FieldStorageKind(n);
    const auto named = [&](quint32 value) { return !fb.ValueIdentHooked(n, {kind, value}).isEmpty(); };
    return (kind == fdtBool || kind == fdtByte || kind == fdtLong) && (named(0) || named(1));
}
