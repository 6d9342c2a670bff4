// Text in memory is QString. Files, frames and compiled programs hold one byte per character in the Windows-1251 code
// page, old controllers in OEM 866; only these functions convert between them. All 256 byte values survive the way
// there and back, since some string fields carry raw protocol frames.
#pragma once

#include <algorithm>

#include <QByteArray>
#include <QStringList>
#include <QStringView>

using namespace Qt::Literals::StringLiterals;

QString From1251(QByteArrayView bytes);
QByteArray To1251(QStringView text);  // a character that the page lacks becomes "?"
bool Fits1251(QChar c);
QString FromOem(QByteArrayView bytes);
QByteArray ToOem(QStringView text);

// Texts are compared without case, Latin and Cyrillic alike, whatever the locale of the process. Projects and lists
// look through many names at a time, so only letters that differ are folded.
inline bool BeginsWith(QStringView text, QStringView start) {
    const auto same = [](QChar a, QChar b) { return a == b || a.toCaseFolded() == b.toCaseFolded(); };
    return text.size() >= start.size() && std::equal(start.begin(), start.end(), text.begin(), same);
}
inline bool SameText(QStringView a, QStringView b) {
    return a.size() == b.size() && BeginsWith(a, b);
}

// a + CR LF + b; without the line end when either is empty.
QString JoinLines(const QString& a, const QString& b);
inline void AddLine(QString& text, const QString& line) {
    text = JoinLines(text, line);
}

QString QuotedStr(QString s);       // 'it''s'
QString MakeIdentifier(QString s);  // every character other than 0-9, A-Z, a-z and "_" becomes "_"
bool IsIdentifierStr(QStringView s);

// Whether stored bytes spell this text; spares the decoding of names that are read only to be compared.
bool Equals1251(QStringView text, QByteArrayView bytes);

QStringList SplitWords(QStringView text, QStringView separators);  // runs of separators count as one
QString StripClassPrefix(const QString& className);                // "TTrend" is kept as "Trend" in settings
