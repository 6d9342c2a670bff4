// plant history: lets a plant run through the hours until now, as fast as it can, for trends and reports to look at.
// A diary stands in for the operators. Its lines are written every day at their time:
//
//     10:00  K1.Line.Orders.Run = False   # the mill is inspected
//
// The history begins with the line whose time came last.
#pragma once

#include <QStringList>

int History(const QStringList& args);
