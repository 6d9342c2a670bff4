// Reading, comparing and copying a value by its storage kind.
#include "base/format.h"
#include "engine/fb.h"

namespace {

template <class T>
T At(const void* p) {
    T v;
    std::memcpy(&v, p, sizeof v);
    return v;
}

}  // namespace

qint64 IntegerValue(const void* p, TStorage storage) {
    if (!p) return 0;
    switch (storage) {
        case fdtBool:
        case fdtByte: return At<quint8>(p);
        case fdtWord: return At<quint16>(p);
        case fdtInt: return At<qint16>(p);
        case fdtLong: return At<qint32>(p);
        case fdtFloat: return qint64(At<float>(p));
        default: return 0;
    }
}

double NumberValue(const void* p, TStorage storage) {
    return storage == fdtFloat && p ? double(At<float>(p)) : double(IntegerValue(p, storage));
}

QString ValueToText(const void* p, TStorage storage) {
    switch (storage) {
        case fdtUnknown: return u"<None>"_s;
        case fdtBool: return At<quint8>(p) ? u"TRUE"_s : u"FALSE"_s;
        case fdtByte:
        case fdtWord:
        case fdtInt:
        case fdtLong: return QString::number(IntegerValue(p, storage));
        case fdtFloat: return QString::number(double(At<float>(p)), 'f', 3);
        case fdtStr: return QuotedStr(*static_cast<const QString*>(p));
        default: throw EAssert(Format(u"Нет текста у значения типа %d", int(storage)));
    }
}

bool FieldValuesEqual(const void* a, const void* b, TStorage storage) {
    switch (storage) {
        case fdtBool:
        case fdtByte:
        case fdtWord:
        case fdtInt:
        case fdtLong: return std::memcmp(a, b, size_t(StorageSize[storage])) == 0;
        case fdtFloat: return !(At<float>(a) < At<float>(b) || At<float>(a) > At<float>(b));
        case fdtStr: return *static_cast<const QString*>(a) == *static_cast<const QString*>(b);
        case fdtFB: return a == b;
        default: throw EAssert(u"Сравнение значений неизвестного типа"_s);
    }
}

void CopyFieldValue(const void* source, void* target, TStorage storage) {
    switch (storage) {
        case fdtUnknown:
        case fdtFB: return;
        case fdtStr: *static_cast<QString*>(target) = *static_cast<const QString*>(source); return;
        default: std::memcpy(target, source, size_t(StorageSize[storage])); return;
    }
}

qint32 ClampToStorageKind(qint32 value, TStorage storage) {
    switch (storage) {
        case fdtByte: return std::clamp(value, 0, 255);
        case fdtWord: return std::clamp(value, 0, 65535);
        case fdtInt: return std::clamp(value, -32768, 32767);
        case fdtLong: return value;
        default: throw EAssert(u"Не целый тип значения"_s);
    }
}
