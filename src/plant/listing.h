// What the bench tool prints of types and projects.
#pragma once

#include <QTextStream>

#include "engine/project.h"

// A row a line, parted by tabs, for comparison with other tables.
void PrintTypes(QTextStream& out);
void PrintProcedures(QTextStream& out);  // what programs can call
void PrintProject(QTextStream& out, TProject& project, bool fields);
void PrintProfile(QTextStream& out, TProject& project);  // where the time of the cycles has gone, the slowest first
