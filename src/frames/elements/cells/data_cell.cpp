#include "frames/elements/cells/data_cell.h"

#include <cmath>

namespace {

constexpr int longestCellText = 255;

// A frame may name a field of another kind than its cell has. Of a whole number the low bits are taken.
TFieldValue ValueAs(TStorage kind, const TFieldValue& v) {
    if (kind == fdtStr) return TFieldValue::Of(v.ToText().left(longestCellText));
    if (kind == v.Kind) return v;
    const std::optional<double> number = v.Kind == fdtStr ? ParseFloat(v.Text, ScreenLocale) : v.Number();
    if (!number) return {};
    if (kind == fdtBool) return {kind, *number != 0};
    const double most = kind == fdtFloat ? TFieldValue::Limits(kind).Max : UINT32_MAX;
    if (!(std::abs(*number) <= most)) return {};
    if (kind == fdtFloat) return TFieldValue::Of(kind, *number);
    return {kind, quint32(std::llrint(*number)) & RawMask(kind)};
}

}  // namespace

void TBaseVOLQCellInfo::SetDataType(TStorage type) {
    if (type == dataType) return;
    if (!IsReading()) Field.FieldName.Clear();
    dataType = type;
    Field.Kinds = quint16(1 << type);
}

std::vector<TLink> TBaseVOLQCellInfo::Links() {
    return {{Field.FieldName.Name, [this](const TFieldValue& v) { value = ValueAs(dataType, v); }}};
}

void TBaseVOLQCellInfo::ForgetValues() {
    TBound::ForgetValues();
    value = {};
}

void TBaseVOLQCellInfo::CheckDesign(QStringList& problems) {
    if (!Field.FieldName.IsEmpty() && IsUnbound()) problems << Format(u"%s - неверная привязка.", Field.FieldName.Name);
}

TSelectorCellInfo::TSelectorCellInfo() : TBaseVOLQCellInfo(fdtLong) {
    Field.CheckFieldName = IsWritableTag;
}

bool TSelectorCellInfo::CanSelect() {
    TPlantOrder(*this).Set(Field.FieldName.Name, SelectionNumber).Send();
    return true;
}

const TClassInfo TCustomVOLQCellInfo::Info =
    Published<TCustomVOLQCellInfo>("TCustomVOLQCellInfo", TCustomCellInfo::Info, {});
const TClassInfo TBaseVOLQCellInfo::Info =
    Published<TBaseVOLQCellInfo>("TBaseVOLQCellInfo", TCustomVOLQCellInfo::Info, {});

const TClassInfo TSelectorCellInfo::Info =
    Published<TSelectorCellInfo>("TSelectorCellInfo", TBaseVOLQCellInfo::Info,
                                 {
                                     P<&TSelectorCellInfo::Field>("Field"),
                                     P<&TSelectorCellInfo::BackGroundColor>("BackGroundColor"),
                                     P<&TSelectorCellInfo::SelectionNumber>("SelectionNumber"),
                                 });
