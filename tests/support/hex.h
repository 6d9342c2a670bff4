// Byte formats are tested with examples in hexadecimal, spaced as people read them.
#pragma once

#include <QByteArray>

inline QByteArray Hex(const char* text) {
    return QByteArray::fromHex(text);
}
