#include "exchange/field_value.h"

#include <bit>
#include <cmath>

#include "base/arithmetic.h"
#include "base/bytes.h"
#include "base/format.h"
#include "base/pattern.h"

TFieldValue TFieldValue::Of(TStorage kind, double number) {
    switch (kind) {
        case fdtBool: return {kind, number != 0};
        case fdtByte: return {kind, Round<quint8>(number)};
        case fdtWord: return {kind, Round<quint16>(number)};
        case fdtInt: return {kind, quint16(Round<qint16>(number))};
        case fdtLong: return {kind, quint32(Round<qint32>(number))};
        case fdtFloat: return {kind, std::bit_cast<quint32>(float(number))};
        default: throw EAssert(u"Недопустимый тип данных"_s);
    }
}

double TFieldValue::Number() const {
    switch (Kind) {
        case fdtInt: return qint16(Raw);
        case fdtLong: return qint32(Raw);
        case fdtFloat: return std::bit_cast<float>(Raw);
        default: return Raw;
    }
}

QString TFieldValue::ToText() const {
    switch (Kind) {
        case fdtBool: return Raw ? u"True"_s : u"False"_s;
        case fdtFloat: return FormatGeneral(Number());
        case fdtStr: return Text;
        default: return QString::number(qint64(Number()));
    }
}

QString TFieldValue::WhyUnwritable() const {
    if (Kind == fdtFloat && !std::isfinite(Number())) return u"значение не является числом"_s;
    if (Text.size() > MaxLongStr) return Format(u"строка длиннее %d символов", MaxLongStr);
    return {};
}

TFieldValue TFieldValue::Read(TStorage kind, const void* field) {
    if (kind == fdtStr) return Of(*static_cast<const QString*>(field));
    return {kind, ReadRaw(kind, field)};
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
    return {kind, ReadRaw(kind, r.Take(StorageSize[kind]).data())};
}

QByteArray TFieldValue::ToBytes() const {
    TByteWriter w;
    if (Kind == fdtStr)
        w.ShortStr(Text);
    else
        w.Bytes({reinterpret_cast<const char*>(&Raw), StorageSize[Kind]});
    return w.Release();
}
