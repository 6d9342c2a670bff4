#include "engine/field_value.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "base/arithmetic.h"
#include "base/bytes.h"
#include "base/format.h"
#include "base/pattern.h"
#include "engine/fb.h"

const QString UnknownValue = u"<????\?>"_s;

TFieldValue TFieldValue::Of(TStorage kind, double number) {
    if (kind == fdtBool) return {kind, number != 0};
    if (kind == fdtFloat) return {kind, std::bit_cast<quint32>(float(number))};
    Assert(kind >= fdtByte && kind <= fdtLong, u"Недопустимый тип данных"_s);
    const double whole = std::nearbyint(number);
    if (!Limits(kind).Hold(whole)) ThrowOutOfRange();
    return {kind, quint32(qint64(whole)) & RawMask(kind)};
}

double TFieldValue::Number() const {
    return NumberValue(&Raw, Kind);
}

qint64 TFieldValue::Whole() const {
    return IntegerValue(&Raw, Kind);
}

QString TFieldValue::ToText() const {
    switch (Kind) {
        case fdtBool: return Raw ? u"True"_s : u"False"_s;
        case fdtFloat: return FormatGeneral(Number());
        case fdtStr: return Text;
        default: return QString::number(Whole());
    }
}

QString TFieldValue::WhyUnwritable() const {
    if (Kind == fdtFloat && !std::isfinite(Number())) return u"значение не является числом"_s;
    if (Text.size() > MaxLongStr) return Format(u"строка длиннее %d символов", MaxLongStr);
    return {};
}

TFieldValue TFieldValue::Read(TStorage kind, const void* field) {
    if (kind == fdtStr) return Of(*static_cast<const QString*>(field));
    if (kind != fdtFB) return {kind, ReadRaw(kind, field)};
    const TFB* fb = *static_cast<TFB* const*>(field);
    return {kind, fb ? fb->GlobalId() : 0u};
}

void TFieldValue::Write(void* field) const {
    if (Kind == fdtStr)
        *static_cast<QString*>(field) = Text;
    else
        WriteRaw(Kind, field, Raw);
}

TFieldValue TFieldValue::FromBytes(TStorage kind, QByteArrayView bytes) {
    TByteReader r(bytes);
    if (kind == fdtStr) return Of(r.ShortStr());
    TFieldValue value{kind};
    std::memcpy(&value.Raw, r.Take(StorageSize[kind]).data(), size_t(StorageSize[kind]));
    return value;
}

QByteArray TFieldValue::ToBytes() const {
    TByteWriter w;
    if (Kind == fdtStr)
        w.ShortStr(Text);
    else
        w.Bytes({reinterpret_cast<const char*>(&Raw), StorageSize[Kind]});
    return w.Release();
}

// ── The memory of a field ───────────────────────────────────────────────────────────────────────────────────────────

qint64 IntegerValue(const void* field, TStorage kind) {
    if (!field) return 0;
    const quint32 raw = ReadRaw(kind, field);
    switch (kind) {
        case fdtInt: return qint16(raw);
        case fdtLong: return qint32(raw);
        case fdtFloat: return qint64(std::bit_cast<float>(raw));
        default: return raw;
    }
}

double NumberValue(const void* field, TStorage kind) {
    return kind == fdtFloat && field ? double(std::bit_cast<float>(ReadRaw(kind, field)))
                                     : double(IntegerValue(field, kind));
}

void CopyFieldValue(const void* source, void* target, TStorage kind) {
    if (kind == fdtStr)
        *static_cast<QString*>(target) = *static_cast<const QString*>(source);
    else
        WriteRaw(kind, target, ReadRaw(kind, source));
}

qint32 ClampToStorageKind(qint32 value, TStorage kind) {
    Assert(kind >= fdtByte && kind <= fdtLong, u"Не целый тип значения"_s);
    const auto [min, max] = TFieldValue::Limits(kind);
    return std::clamp(value, qint32(min), qint32(max));
}

QString ValueToText(const TFieldValue& value) {
    switch (value.Kind) {
        case fdtUnknown: return u"<None>"_s;
        case fdtBool: return value.Raw ? u"TRUE"_s : u"FALSE"_s;
        case fdtFloat: return QString::number(value.Number(), 'f', 3);
        case fdtStr: return QuotedStr(value.Text);
        default: break;
    }
    Assert(value.Kind >= fdtByte && value.Kind <= fdtLong, Format(u"Нет текста у значения типа %d", int(value.Kind)));
    return value.ToText();
}
