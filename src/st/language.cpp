#include "st/language.h"

bool IsSTNameChar(QChar c) {
    const char16_t u = c.unicode();
    return (u >= '0' && u <= '9') || (u >= 'A' && u <= 'Z') || (u >= 'a' && u <= 'z') || u == '_' || u == '.' ||
           (u >= u'А' && u <= u'я');
}

bool IsSTOperatorChar(QChar c) {
    return QStringView(u"#%&()*+-/:;<=>?^|").contains(c);
}

QString CompressSTText(QStringView text) {
    QString out;
    out.reserve(text.size());
    bool literal = false, blank = false;
    for (const QChar c : text) {
        if (!literal && IsSTBlank(c)) {
            blank = true;
            continue;
        }
        if (blank && IsSTNameChar(c) && !out.isEmpty() && IsSTNameChar(out.back())) out += u' ';
        blank = false;
        if (c == u'\'') literal = !literal;
        out += c;
    }
    return out;
}

QStringView TrimST(QStringView text) {
    while (!text.isEmpty() && IsSTBlank(text.front())) text = text.sliced(1);
    while (!text.isEmpty() && IsSTBlank(text.back())) text.chop(1);
    return text;
}

namespace {

bool HasLetters(QStringView text, qsizetype at, QStringView word) {
    if (at + word.size() > text.size()) return false;
    for (qsizetype i = 0; i < word.size(); ++i)
        if ((text[at + i].unicode() | 0x20) != word[i].unicode()) return false;
    return true;
}

}  // namespace

bool IsSTWordAt(QStringView text, qsizetype at, QStringView word) {
    const qsizetype end = at + word.size();
    return HasLetters(text, at, word) && (at == 0 || !IsSTNameChar(text[at - 1])) &&
           (end == text.size() || !IsSTNameChar(text[end]));
}

qsizetype FindSTWord(QStringView text, QStringView word, bool outside) {
    int depth = 0;
    bool literal = false;
    for (qsizetype i = 0; i + word.size() <= text.size(); ++i) {
        const QChar c = text[i];
        if (c == u'\'') literal = !literal;
        if (outside && !literal) depth += c == u'[' ? 1 : c == u']' ? -1 : 0;
        if (literal || depth != 0) continue;
        if (IsSTWordAt(text, i, word)) return i;
        if (outside && HasLetters(text, i, word)) return -1;
    }
    return -1;
}

std::optional<qint32> ParseSTInt(QStringView text) {
    int base = 10;
    if (text.startsWith(u'$')) {
        base = 16;
        text = text.sliced(1);
    } else if (text.startsWith(u"0x") || text.startsWith(u"0X")) {
        base = 16;
        text = text.sliced(2);
    }
    // The parser of the library would also take signs and blanks.
    if (!std::all_of(text.begin(), text.end(), IsSTNameChar)) return {};
    bool ok = false;
    const qint64 v = text.toLongLong(&ok, base);
    if (!ok || v > (base == 16 ? qint64(UINT32_MAX) : qint64(INT32_MAX))) return {};
    return qint32(v);
}

std::optional<float> ParseSTFloat(QStringView text) {
    qsizetype i = 0;
    const auto digits = [&] {
        const qsizetype start = i;
        while (i < text.size() && text[i] >= u'0' && text[i] <= u'9') ++i;
        return i > start;
    };
    const auto sign = [&] { i += i < text.size() && (text[i] == u'-' || text[i] == u'+'); };
    sign();
    if (!digits()) return {};
    if (i < text.size() && text[i] == u'.') ++i, digits();
    if (i < text.size() && (text[i].unicode() | 0x20) == u'e') {
        ++i;
        sign();
        if (!digits()) return {};
    }
    if (i < text.size()) return {};
    bool ok = false;
    const float v = text.toFloat(&ok);
    return ok ? std::optional(v) : std::nullopt;
}

qsizetype OpeningBracket(QStringView text) {
    int depth = 0;
    bool literal = false;
    for (qsizetype i = text.size(); i-- > 0;) {
        const QChar c = text[i];
        if (c == u'\'') literal = !literal;
        if (literal) continue;
        if (c == u')' || c == u']') ++depth;
        if ((c == u'(' || c == u'[') && --depth == 0) return i;
    }
    return -1;
}
