// Numbers as an operator types them into an edit.
#pragma once

#include <QString>

QChar AsDecimalSign(QChar typed);  // both "." and "," are the screen's decimal sign

// These two throw EConvertError for a text that is no such number.
double TypedReal(const QString& text);
qint64 TypedWhole(const QString& text);
