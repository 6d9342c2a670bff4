// What the bench tool prints of types and projects.
#pragma once

#include <QTextStream>

#include "plant/plant_text.h"

// A row a line, parted by tabs, for comparison with other tables.
void PrintTypes(QTextStream& out);
void PrintProcedures(QTextStream& out);  // what programs can call
void PrintProject(QTextStream& out, TProject& project, bool fields);
QString FieldInText(const TFB& fb, int n);
QString RefInText(const TFB& fb, int n);  // what it names, with its trust mode
// Tells what the project check finds, a line each, and in plant text where the block stands. It stops nothing.
void WarnOfMistakes(TProject& project, const QString& fileName, const TBlockLines& places);
void PrintProfile(QTextStream& out, TProject& project);  // where the time of the cycles has gone, the slowest first
