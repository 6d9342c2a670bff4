#include "base/bytes.h"

#include <cmath>

#include "base/format.h"
#include "base/text.h"

void TByteReader::ThrowEnd(qsizetype wanted) const {
    throw EInOutError(
        Format(u"Неожиданный конец данных: позиция %d, нужно %d байт, всего %d."_s, pos, wanted, data.size()));
}

QByteArrayView TByteReader::LongBytes() {
    const int n = U16();
    Assert(n <= MaxLongStr, Format(u"Превышен максимальный размер строки (%d) при чтении. Len=%d"_s, MaxLongStr, n));
    return Take(n);
}
QString TByteReader::LongStr() {
    return From1251(LongBytes());
}
QString TByteReader::ShortStr() {
    return From1251(ShortBytes());
}

void TByteReader::SkipLongStr() {
    const int n = U16();
    Assert(n <= MaxLongStr, Format(u"Превышен максимальный размер строки (%d) при пропуске. Len=%d"_s, MaxLongStr, n));
    Skip(n);
}

void TByteWriter::LongStr(QStringView s) {
    Assert(s.size() <= MaxLongStr,
           Format(u"Превышен максимальный размер строки (%d) при записи. Len=%d"_s, MaxLongStr, s.size()));
    U16(quint16(s.size()));
    Bytes(To1251(s));
}

void TByteWriter::ShortStr(QStringView s) {
    s = s.left(255);
    U8(quint8(s.size()));
    Bytes(To1251(s));
}

// The 48-bit real of controllers without a coprocessor: exponent + 129 in the first byte, then 39 bits of mantissa
// without the leading one, the sign in the last bit.
float TByteReader::Real48() {
    quint64 raw = 0;
    std::memcpy(&raw, Take(6).data(), 6);
    const int exponent = int(raw & 0xFF);
    if (exponent == 0) return 0;
    const double mantissa = 1 + double((raw >> 8) & 0x7FFFFFFFFF) / double(1ull << 39);
    const double v = std::ldexp(mantissa, exponent - 129);
    return float(raw >> 47 ? -v : v);
}

void TByteWriter::Real48(float v) {
    quint64 raw = 0;
    if (v != 0) {
        Assert(std::isfinite(v), u"Число не представимо в 48-битном формате"_s);
        int exponent = 0;
        const double mantissa = std::frexp(std::fabs(double(v)), &exponent) * 2 - 1;
        const int biased = exponent + 128;
        const quint64 sign = quint64(std::signbit(v)) << 47;
        if (biased > 255)  // floats reach twice as far: the largest number stands for those beyond it
            raw = ((1ull << 47) - 1) | sign;
        else if (biased > 0)
            raw = quint64(biased) | quint64(mantissa * double(1ull << 39)) << 8 | sign;
    }
    data.append(reinterpret_cast<const char*>(&raw), 6);
}
