#include "base/text.h"

#include <array>

namespace {

// The upper half of each page. 0x98 has no character in 1251; it keeps its own number so that no byte is lost.
constexpr char16_t page1251[129] =
    u"\u0402\u0403\u201A\u0453\u201E\u2026\u2020\u2021\u20AC\u2030\u0409\u2039\u040A\u040C\u040B\u040F"
    u"\u0452\u2018\u2019\u201C\u201D\u2022\u2013\u2014\x98\u2122\u0459\u203A\u045A\u045C\u045B\u045F"
    u"\u00A0\u040E\u045E\u0408\u00A4\u0490\u00A6\u00A7\u0401\u00A9\u0404\u00AB\u00AC\u00AD\u00AE\u0407"
    u"\u00B0\u00B1\u0406\u0456\u0491\u00B5\u00B6\u00B7\u0451\u2116\u0454\u00BB\u0458\u0405\u0455\u0457"
    u"АБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯабвгдежзийклмнопрстуфхцчшщъыьэюя";
constexpr char16_t page866[129] =
    u"АБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯабвгдежзийклмноп"
    u"\u2591\u2592\u2593\u2502\u2524\u2561\u2562\u2556\u2555\u2563\u2551\u2557\u255D\u255C\u255B\u2510"
    u"\u2514\u2534\u252C\u251C\u2500\u253C\u255E\u255F\u255A\u2554\u2569\u2566\u2560\u2550\u256C\u2567"
    u"\u2568\u2564\u2565\u2559\u2558\u2552\u2553\u256B\u256A\u2518\u250C\u2588\u2584\u258C\u2590\u2580"
    u"рстуфхцчшщъыьэюя\u0401\u0451\u0404\u0454\u0407\u0457\u040E\u045E\u00B0\u2219\u00B7\u221A\u2116\u00A4\u25A0\u00A0";

class TCodePage {
public:
    explicit TCodePage(const char16_t* upper) : upper(upper) {
        for (int i = 0; i < 128; ++i) back[upper[i]] = char(128 + i);
    }
    QString Decode(QByteArrayView bytes) const {
        QString s(bytes.size(), Qt::Uninitialized);
        QChar* out = s.data();
        for (char b : bytes) *out++ = b >= 0 ? QChar(b) : QChar(upper[quint8(b) - 128]);
        return s;
    }
    char Encode(char16_t c) const { return c < 128 ? char(c) : back[c] ? back[c] : '?'; }
    bool Has(char16_t c) const { return c < 128 || back[c]; }
    QByteArray Encode(QStringView text) const {
        QByteArray bytes(text.size(), Qt::Uninitialized);
        char* out = bytes.data();
        for (QChar c : text) *out++ = Encode(c.unicode());
        return bytes;
    }

private:
    const char16_t* upper;
    std::array<char, 0x10000> back{};  // 0 where the page lacks the character
};

const TCodePage& Ansi() {
    static const TCodePage page(page1251);
    return page;
}
const TCodePage& Oem() {
    static const TCodePage page(page866);
    return page;
}

bool IsIdentifierChar(QChar c) {
    const char16_t u = c.unicode();
    return (u >= '0' && u <= '9') || (u >= 'A' && u <= 'Z') || (u >= 'a' && u <= 'z') || u == '_';
}

}  // namespace

QString From1251(QByteArrayView bytes) {
    return Ansi().Decode(bytes);
}
QByteArray To1251(QStringView text) {
    return Ansi().Encode(text);
}
bool Fits1251(QChar c) {
    return Ansi().Has(c.unicode());
}
QString FromOem(QByteArrayView bytes) {
    return Oem().Decode(bytes);
}
QByteArray ToOem(QStringView text) {
    return Oem().Encode(text);
}

QString JoinLines(const QString& a, const QString& b) {
    if (a.isEmpty()) return b;
    return b.isEmpty() ? a : a + u"\r\n"_s + b;
}

QString QuotedStr(QString s) {
    return u'\'' + s.replace(u'\'', u"''"_s) + u'\'';
}

QString MakeIdentifier(QString s) {
    for (QChar& c : s)
        if (!IsIdentifierChar(c)) c = u'_';
    return s;
}

bool IsIdentifierStr(QStringView s) {
    return !s.isEmpty() && std::all_of(s.begin(), s.end(), IsIdentifierChar);
}

bool Equals1251(QStringView text, QByteArrayView bytes) {
    if (text.size() != bytes.size()) return false;
    for (qsizetype i = 0; i < text.size(); ++i)
        if (text[i].unicode() != (bytes[i] >= 0 ? char16_t(bytes[i]) : page1251[quint8(bytes[i]) - 128])) return false;
    return true;
}

QStringList SplitWords(QStringView text, QStringView separators) {
    QStringList words;
    bool inWord = false;
    for (const QChar c : text) {
        const bool part = !separators.contains(c);
        if (part && !inWord) words += QString();
        if (part) words.back() += c;
        inWord = part;
    }
    return words;
}

QString StripClassPrefix(const QString& name) {
    return name.size() > 1 && name.startsWith(u'T', Qt::CaseInsensitive) ? name.mid(1) : name;
}
