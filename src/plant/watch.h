// plant watch: a workstation without windows. Prints the values that change; a line "K1.Mill.M1.Command = 3" writes
// one.
#pragma once

#include <QStringList>

int Watch(const QStringList& args);
