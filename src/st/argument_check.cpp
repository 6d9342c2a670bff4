// Whether what a program passes by reference suits the procedure: checked once, when the program is compiled.
#include "base/format.h"
#include "engine/device.h"
#include "engine/naming.h"
#include "engine/param_vector.h"
#include "engine/registry.h"
#include "st/language_messages.h"
#include "st/procedures.h"

namespace {

QString LowerName(const char16_t* name) {
    return QString::fromUtf16(name).toLower();
}

QString FBRefusal(const TDevice& dev, const TStParam& param, TFBAddr a) {
    if (a.Agr == 0 && a.Index == 0) return StMsg::ArgNotSet.toString();
    TFB* fb = dev.FBByAddr(a);
    if (!fb) return StMsg::ArgNoFB.toString();
    const bool any = param.FBKind == 0 && param.FBType == 0;
    if (a.Field) {
        const TTarget field = fb->Field(a.Field);
        const auto* vector = dynamic_cast<const TFBVectorBase*>(fb);
        if (vector && vector->ElemType() == fdtFB && !field.Info) {
            if (any) return {};
            return (vector->ChildCount() ? StMsg::ArgOutsideVector : StMsg::ArgEmptyVector).toString();
        }
        if (field.Storage != fdtFB || !field.Value) return StMsg::ArgField.toString();
        fb = *static_cast<TFB* const*>(field.Value);
        if (!fb && !any) return StMsg::ArgEmptyField.toString();
    }
    if (any || FBMatchesKindType(*fb, param.FBKind, param.FBType)) return {};
    return Format(StMsg::ArgOtherFB, param.Text, FBTypeText(fb->Key()));
}

QString FieldRefusal(const TDevice& dev, const TStParam& param, TFBAddr a) {
    const TFieldInfo* info = dev.FieldInfoByRef(a);
    if (!info) return StMsg::ArgNoField.toString();
    if (RefKindAdmits(param.Kind, info->Storage)) return {};
    return Format(StMsg::ArgOtherField, param.Name, LowerName(RefKindNames[param.Kind]),
                  LowerName(StorageNames[info->Storage]));
}

}  // namespace

QString ValidateStParam(TStCheck& check, const TStParam& param, TFBAddr address) {
    Assert(check.Device);
    const QString refusal =
        param.Kind == rkFB ? FBRefusal(*check.Device, param, address) : FieldRefusal(*check.Device, param, address);
    return refusal.isEmpty() ? CheckStParam(check, param, address) : refusal;
}

QString CheckStParam(TStCheck& check, const TStParam& param, TFBAddr address) {
    if (!param.Check) return {};
    try {
        return param.Check(check, address);
    } catch (const std::exception&) {
        return StMsg::ArgCheckFailed.toString();
    }
}

QString CheckStFB(TStCheck& check, TFBAddr address, const QString& typeText, quint16 kind, quint16 type) {
    if (address.Field) return Format(StMsg::ArgNotField, typeText);
    if (!address) return Format(StMsg::ArgNotSetAs, typeText);
    Assert(check.Device);
    const TFB* fb = check.Device->FBByAddr(address);
    if (!fb) return Format(StMsg::ArgNowhere, typeText);
    return FBMatchesKindType(*fb, kind, type) ? QString()
                                              : Format(StMsg::ArgOtherType, typeText, FBTypeText(fb->Key()));
}
