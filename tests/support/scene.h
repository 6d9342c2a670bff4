// Small fixtures that most tests of the plant want: hexadecimal bytes and collected messages.
#pragma once

#include <QStringList>

#include "base/log.h"

inline QByteArray Hex(const char* digits) {
    return QByteArray::fromHex(digits);
}

class TCollectedMessages {
public:
    QStringList Texts;

private:
    TMessageScope scope{[this](const QString& text) { Texts << text; }};
};
