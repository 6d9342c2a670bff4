// plant history: lets a plant run through the hours until now, as fast as it can, for trends and reports to look at.
#pragma once

#include <QStringList>

int History(const QStringList& args);
