// Where the repository and its built programs stand.
#pragma once

#include <QString>

QString SourcePath(const QString& name);   // "demo/demo.plant"
QString ProgramPath(const QString& name);  // "plant"
