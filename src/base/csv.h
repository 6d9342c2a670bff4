// Lines of separated fields, as spreadsheets read and write them. The dialects differ in the sign between fields and in
// the decimal sign, and nothing in a file says which one it is.
#pragma once

#include <QStringList>

#include "base/pattern.h"

enum TCsvKind : quint8 { ckSystem, ckTab, ckSemicolon, ckComma };

QString CsvKindName(TCsvKind kind);                       // "<;>", for questions
TLocale CsvLocale(TCsvKind kind, const TLocale& system);  // List separates the fields

// Guesses by counting separators. The system's own wins a tie, but with exact only where no other kind has that sign.
TCsvKind CsvDetectSeparator(bool exact, QStringView text, const TLocale& system);

QString ControlCharsToSpaces(QString text);

// The field at pos, which moves behind it and its separator. A field in quotes may hold separators and doubled quotes.
QString CsvNextField(QStringView line, qsizetype& pos, QStringView separators, QChar quote = u'"');
QStringList CsvFields(QStringView line, QChar separator);
QString CsvLine(const QStringList& fields, QChar separator);  // control characters become blanks
