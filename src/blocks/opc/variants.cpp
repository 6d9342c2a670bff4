#include "blocks/opc/variants.h"

#include <bit>
#include <cmath>

#include "engine/fb.h"

namespace {

// The kind of field that can take values of this type; none for fdtUnknown.
TStorage ClassOfVarType(TVarType type) {
    switch (type) {
        case varBool: return fdtBool;
        case varI1:
        case varUI1: return fdtByte;
        case varUI2: return fdtWord;
        case varI2: return fdtInt;
        case varI4:
        case varUI4:
        case varI8:
        case varUI8:
        case varInt:
        case varUInt: return fdtLong;
        case varR4:
        case varR8:
        case varCurrency: return fdtFloat;
        case varText:
        case varAnsiText:
        case varWideText: return fdtStr;
        default: return fdtUnknown;
    }
}

template <class T>
int WholeOrZero(double number) {
    const double whole = std::nearbyint(number);
    return whole >= std::numeric_limits<T>::min() && whole <= std::numeric_limits<T>::max() ? int(whole) : 0;
}

TVarType VarTypeByText(const QString& text) {
    static const std::pair<QStringView, TVarType> names[] = {
        {u"string", varText}, {u"integer", varI4}, {u"bool", varBool}, {u"float", varR4}, {u"double", varR8}};
    for (const auto& [name, type] : names)
        if (name.compare(text, Qt::CaseInsensitive) == 0) return type;
    return varNull;
}

}  // namespace

QString VarTypeName(TVarType type) {
    static const QStringList names =
        u"VT_EMPTY VT_NULL VT_I2 VT_I4 VT_R4 VT_R8 VT_CY VT_DATE VT_BSTR VT_DISPATCH VT_ERROR VT_BOOL VT_VARIANT "
        "VT_UNKNOWN VT_DECIMAL ??? VT_I1 VT_UI1 VT_UI2 VT_UI4 VT_I8 VT_UI8 VT_INT VT_UINT VT_VOID VT_HRESULT VT_PTR "
        "VT_SAFEARRAY VT_CARRAY VT_USERDEFINED VT_LPSTR VT_LPWSTR"_s.split(u' ');
    return names.value(type, QString::number(type));
}

TVarType VarTypeOf(TStorage storage) {
    constexpr TVarType types[StorageCount] = {varNull, varBool, varUI1, varUI2, varI2, varI4, varR4, varText, varNull};
    return types[storage];
}

bool VarTypesCompatible(TVarType a, TVarType b) {
    return (a == varEmpty) == (b == varEmpty) && ClassOfVarType(a) == ClassOfVarType(b);
}

bool IsRequestableType(TVarType type) {
    return type == varEmpty || (type >= varI2 && type <= varText) || type == varBool || type == varUI1 ||
           type == varUI2;
}

QVariant ConvertVariant(const TOPCVariant& value, TVarType requested) {
    const double number = value.Value.toDouble();
    switch (requested) {
        case varText: return value.Value.toString();
        case varBool: return number != 0 || value.Value.toString().compare(u"True", Qt::CaseInsensitive) == 0;
        case varUI1: return WholeOrZero<quint8>(number);
        case varUI2: return WholeOrZero<quint16>(number);
        case varI2: return WholeOrZero<qint16>(number);
        case varI4: return WholeOrZero<qint32>(number);
        case varR4: return std::abs(number) <= std::numeric_limits<float>::max() ? float(number) : NAN;
        case varR8:
        case varDate: return number;
        default: return {};
    }
}

QVariant FieldToVariant(const void* field, TStorage storage) {
    switch (storage) {
        case fdtStr: return *static_cast<const QString*>(field);
        case fdtFloat: return *static_cast<const float*>(field);
        case fdtBool: return IntegerValue(field, storage) != 0;
        default: return int(IntegerValue(field, storage));
    }
}

bool SameVariant(const QVariant& a, const QVariant& b) {
    if (a.typeId() != QMetaType::Float) return a == b;
    return std::bit_cast<quint32>(a.toFloat()) == std::bit_cast<quint32>(b.toFloat());
}

bool VariantToField(const QVariant& value, void* field, TStorage storage) {
    if (storage == fdtStr) {
        const QString text = value.toString();
        if (text.size() > MaxLongStr) return false;
        *static_cast<QString*>(field) = text;
    } else if (storage == fdtFloat) {
        const float number = value.toFloat();
        if (!std::isfinite(number)) return false;
        *static_cast<float*>(field) = number;
    } else {
        const qint32 whole = value.toInt();
        CopyFieldValue(&whole, field, storage);
    }
    return true;
}

TItemProperties GetItemProperties(IOPCItemProperties& server, const QString& itemId) {
    TItemProperties properties;
    try {
        if (server.QueryAvailableProperties(itemId, properties) == hrOk && !properties.empty() &&
            server.GetItemProperties(itemId, properties) == hrOk)
            return properties;
    } catch (const std::exception&) {
        // The tag is then taken with the type of its field, and the server refuses it later if it must.
    }
    return {};
}

TVarType CanonicalTypeOf(const TItemProperties& properties) {
    constexpr quint32 canonicalTypeProperty = 1, valueProperty = 2;
    constexpr TVarType wholeTypes[] = {varI2, varI4, varI1, varUI1, varUI2, varUI4};
    std::optional<QString> text;
    TVarType type = varNull;
    for (const TItemProperty& property : properties) {
        if (property.Error != hrOk) continue;
        if (property.Id == valueProperty) {
            type = property.ValueType;
            break;
        }
        if (property.Id != canonicalTypeProperty) continue;
        if (std::ranges::count(wholeTypes, property.Value.Type)) {
            type = TVarType(property.Value.Value.toUInt());
            break;
        }
        Assert(!text, u"OPC-сервер дважды назвал тип тэга"_s);
        text = property.Value.Value.toString();
    }
    return type == varNull && text ? VarTypeByText(*text) : type;
}
