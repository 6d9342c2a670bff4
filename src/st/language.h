// How a program text is read before anything is understood: which characters make names, where words, literals and
// brackets end. The language has no tokens: every construct is found by searching the text for its words and signs.
#pragma once

#include <QString>

#include "base/text.h"

// Latin letters, digits, "_", "." and the Cyrillic letters that stand together in the code page, so without "Ё".
bool IsSTNameChar(QChar c);
// A text with one of these is an expression, never a name.
bool IsSTOperatorChar(QChar c);

// Removes needless blanks: one stays where two words would otherwise join. String literals are kept.
QString CompressSTText(QStringView text);

QStringView TrimST(QStringView text);  // blanks and control characters: removed comments leave the latter
inline bool IsSTBlank(QChar c) {
    return c <= u' ';
}

// "word" is lower case. A word counts only where no name character touches it.
bool IsSTWordAt(QStringView text, qsizetype at, QStringView word);
inline bool StartsWithSTWord(QStringView text, QStringView word) {
    return IsSTWordAt(text, 0, word);
}
inline bool IsSTWord(QStringView text, QStringView word) {
    return text.size() == word.size() && IsSTWordAt(text, 0, word);
}
// String literals do not count. "outside" is for ELSE: square brackets do not count either, and the first occurrence
// decides. Where it is part of a longer name the word is missing (-1), since that tells whose ELSE it is.
qsizetype FindSTWord(QStringView text, QStringView word, bool outside = false);

std::optional<qint32> ParseSTInt(QStringView text);   // 12, $1F, 0x1F
std::optional<float> ParseSTFloat(QStringView text);  // -12.5e3

// The first position at which "hit" answers true, among the characters outside string literals and brackets; -1 for
// nowhere. Backwards the search ends before the first character, which is never an operator.
template <class F>
qsizetype FindSTSign(QStringView text, F&& hit, bool back = false) {
    const auto is = [](QChar c, const char16_t* brackets) { return c == brackets[0] || c == brackets[1]; };
    const char16_t *const enter = back ? u")]" : u"([", *const leave = back ? u"([" : u")]";
    int depth = 0;
    bool literal = false;
    for (qsizetype k = 0; k < text.size() - back; ++k) {
        const qsizetype i = back ? text.size() - 1 - k : k;
        if (text[i] == u'\'') literal = !literal;
        if (literal) continue;
        if (is(text[i], leave)) --depth;
        if (depth == 0 && hit(i)) return i;
        if (is(text[i], enter)) ++depth;
    }
    return -1;
}

// The bracket that the last character of "text" closes; -1 without one.
qsizetype OpeningBracket(QStringView text);
