// Reading and writing the little-endian byte formats of files and frames. Whatever comes from outside passes through
// TByteReader: it checks every length against what is there and throws instead of reading on.
#pragma once

#include <bit>
#include <concepts>
#include <cstring>

#include <QByteArray>
#include <QString>

#include "base/errors.h"

static_assert(std::endian::native == std::endian::little, "the formats are read in place");

template <class T>
concept CPlainNumber = std::integral<T> || std::floating_point<T>;

class TByteReader {
public:
    explicit TByteReader(QByteArrayView bytes) : data(bytes) {}

    template <CPlainNumber T>
    T Get() {
        T v;
        std::memcpy(&v, Take(sizeof v).data(), sizeof v);
        return v;
    }
    quint8 U8() { return Get<quint8>(); }
    quint16 U16() { return Get<quint16>(); }
    quint32 U32() { return Get<quint32>(); }
    qint32 I32() { return Get<qint32>(); }

    QByteArrayView Take(qsizetype n) {
        if (n < 0 || n > data.size() - pos) [[unlikely]]
            ThrowEnd(n);
        pos += n;
        return data.sliced(pos - n, n);
    }
    void Skip(qsizetype n) { Take(n); }
    bool SkipIf(QByteArrayView next) {  // false: other bytes come next
        if (next.size() > Left() || std::memcmp(data.data() + pos, next.data(), size_t(next.size())) != 0) return false;
        pos += next.size();
        return true;
    }
    QByteArrayView Rest() { return Take(Left()); }

    QString LongStr();           // u16 length and its 1251 bytes, at most 16384
    QString ShortStr();          // u8 length and its 1251 bytes
    QByteArrayView LongBytes();  // the same two, undecoded
    QByteArrayView ShortBytes() { return Take(U8()); }
    void SkipLongStr();
    float Real48();

    qsizetype Pos() const { return pos; }
    qsizetype Left() const { return data.size() - pos; }
    qsizetype Size() const { return data.size(); }
    bool AtEnd() const { return pos == data.size(); }
    void Seek(qsizetype to) {
        if (to < 0 || to > data.size()) [[unlikely]]
            ThrowEnd(to);
        pos = to;
    }

private:
    [[noreturn]] void ThrowEnd(qsizetype wanted) const;

    QByteArrayView data;
    qsizetype pos = 0;
};

class TByteWriter {
public:
    template <CPlainNumber T>
    void Put(std::type_identity_t<T> v) {
        data.append(reinterpret_cast<const char*>(&v), sizeof v);
    }
    void U8(quint8 v) { Put<quint8>(v); }
    void U16(quint16 v) { Put<quint16>(v); }
    void U32(quint32 v) { Put<quint32>(v); }
    void I32(qint32 v) { Put<qint32>(v); }
    void Bytes(QByteArrayView bytes) { data.append(bytes); }
    void LongStr(QStringView s);
    void ShortStr(QStringView s);  // cut to its first 255 bytes
    void Real48(float v);

    // Overwrites what was written before: counts and lengths that are known only at the end.
    template <CPlainNumber T>
    void PutAt(qsizetype at, std::type_identity_t<T> v) {
        Assert(at >= 0 && at + qsizetype(sizeof v) <= data.size());
        std::memcpy(data.data() + at, &v, sizeof v);
    }

    // Takes back everything written from "size" on.
    void Cut(qsizetype size) {
        Assert(size >= 0 && size <= data.size());
        data.truncate(size);
    }

    qsizetype Pos() const { return data.size(); }
    const QByteArray& Data() const { return data; }
    QByteArray Release() { return std::move(data); }
    void Reserve(qsizetype n) { data.reserve(n); }

private:
    QByteArray data;
};

constexpr int MaxLongStr = 16384;
