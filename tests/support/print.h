// Lets failed checks show texts as texts. Every test file is compiled with it.
#pragma once

#include <ostream>

#include <QString>

inline std::ostream& operator<<(std::ostream& out, QStringView s) {
    return out << s.toUtf8().constData();
}
inline void PrintTo(const QString& s, std::ostream* out) {
    *out << '"' << s << '"';
}
inline void PrintTo(QStringView s, std::ostream* out) {
    *out << '"' << s << '"';
}
inline void PrintTo(const QByteArray& bytes, std::ostream* out) {
    *out << '"' << std::hex;
    for (const char c : bytes)
        if (c >= ' ' && c != 0x7F)
            *out << c;
        else
            *out << "\\x" << (int(c) & 0xFF) << ' ';
    *out << '"' << std::dec;
}
