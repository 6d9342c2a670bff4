// plant serve: runs a plant for workstations until it is interrupted.
#pragma once

#include <QStringList>

int Serve(const QStringList& args);
