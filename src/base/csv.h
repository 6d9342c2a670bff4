// Lines of separated fields, as spreadsheets read and write them. The dialects differ in the sign between fields and in
// the decimal sign, and nothing in a file says which one it is.
#pragma once

#include <QStringList>

#include "base/pattern.h"

enum TCsvKind : quint8 { ckSystem, ckTab, ckSemicolon, ckComma };

QString CsvKindName(TCsvKind kind);                       // "<;>", for questions
TLocale CsvLocale(TCsvKind kind, const TLocale& system);  // List separates the fields

// Guesses the dialect by counting separators. The system's dialect wins a tie; with exact, only when no other dialect
// has the same separator.
TCsvKind CsvDetectSeparator(bool exact, QStringView text, const TLocale& system);

QString ControlCharsToSpaces(QString text);

QStringList CsvFields(QStringView line, QChar separator);     // one in quotes may hold separators and doubled quotes
QString CsvLine(const QStringList& fields, QChar separator);  // control characters become blanks
