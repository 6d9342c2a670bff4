// Writes intermediate code from text, "icLoadBool 1; icLoadStrConst ab; icEnd", and bytes as people compare them.
#pragma once

#include "st/generator.h"

// Jumps are written with their distance, as in "icJumpBack 12".
inline QByteArray ICodeOf(const char* text) {
    TByteWriter code;
    for (const QByteArray& line : QByteArray(text).split(';')) {
        const QList<QByteArray> words = line.simplified().split(' ');
        const auto name = std::find_if(ICNames, ICNames + ICOpCount, [&](const char* n) { return words[0] == n; });
        if (name == ICNames + ICOpCount) throw EError(QString::fromUtf8(line));
        code.U8(quint8(name - ICNames));
        const auto word = [&](int i) { return words.value(i); };
        switch (ICOperands[name - ICNames]) {
            case ioNone: break;
            case ioParam:
            case ioCount: code.U8(quint8(word(1).toInt())); break;
            case ioTwo:
                code.U8(quint8(word(1).toInt()));
                code.U8(quint8(word(2).toInt()));
                break;
            case ioJump: code.U16(quint16(word(1).toInt())); break;
            case ioLong: code.I32(word(1).toInt()); break;
            case ioFloat: code.Put<float>(word(1).toFloat()); break;
            case ioString:
                code.U8(quint8(word(1).size()));
                code.Bytes(word(1));
                break;
        }
    }
    return code.Release();
}

inline QByteArray HexBytes(const char* text) {
    return QByteArray::fromHex(text);
}

inline std::vector<int> LinkWords(const QByteArray& links) {
    std::vector<int> words;
    for (TByteReader in(links); !in.AtEnd();) words.push_back(in.Get<qint16>());
    return words;
}
