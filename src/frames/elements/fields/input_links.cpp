#include "frames/elements/fields/input_links.h"

QString WrongBindingText(const TFieldIdentity& link) {
    return Format(u"Неверная привязка поля %s - %s", QString::fromLatin1(link.LinkName), link.FieldName.Name);
}

QString TCustomDataInputObj::Path() const {
    const QString path = XTLink.FittingPath();
    return KindOfTag(path) == fdtUnknown || IsWritableTag(path) ? path : QString();
}

std::vector<TLink> TCustomDataInputObj::Links(std::function<void(const TFieldValue&)> take) const {
    owner.SetEnabled(true);
    return {TLink(Path(), std::move(take)).Needed(), EnabledWhile(owner, EnabledLink.FittingPath())};
}

void TCustomDataInputObj::CheckBindings(QStringList& problems) const {
    if (!XTLink.FieldName.IsEmpty() && !IsWritableTag(Path())) problems << WrongBindingText(XTLink);
    if (EnabledLink.IsBroken()) problems << WrongBindingText(EnabledLink);
}

// A file names the field before its kind.
void TCustomDataInputObj::SetDataType(TStorage kind) {
    if (kind == DataType) return;
    DataType = kind;
    XTLink.Kinds = quint16(1 << kind);
    if (!owner.IsReading()) XTLink.FieldName.Clear();
}

void TFieldDataObj::SetFltFormat(const TFloatFormat& format) {
    format.Check(1567.34, u"'%s' - неверный формат");
    FltFormat = format;
}

const TClassInfo TCustomDataInputObj::Info =
    PublishedObject("TCustomDataInputObj", {
                                               P<&TCustomDataInputObj::XTLink>("XTLink"),
                                               P<&TCustomDataInputObj::EnabledLink>("EnabledLink"),
                                           });
const TClassInfo TButtonDataObj::Info{"TButtonDataObj", &TCustomDataInputObj::Info, nullptr, {}};
const TClassInfo TFieldDataObj::Info{"TFieldDataObj",
                                     &TCustomDataInputObj::Info,
                                     nullptr,
                                     {
                                         P<&TFieldDataObj::DataType, &TFieldDataObj::SetDataType>("DataType").Always(),
                                         P<&TFieldDataObj::FltFormat, &TFieldDataObj::SetFltFormat>("FltFormat"),
                                     }};
const TClassInfo TDataComboObj::Info{"TDataComboObj",
                                     &TCustomDataInputObj::Info,
                                     nullptr,
                                     {P<&TDataComboObj::DataType, &TDataComboObj::SetIndexType>("IndexType").Always()}};
