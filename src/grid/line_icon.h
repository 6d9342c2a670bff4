// Small pictures for buttons and menus, drawn by a few strokes on a field of 16 by 16, sharp at every size and in the
// colour of the desk's texts.
//
//   LineIcon("M3,3 13,13 M13,3 3,13")      a cross
//
// M begins a stroke through the points that follow, Z closes it, F closes and fills it, O x,y r is a circle.
#pragma once

#include <QIcon>

QIcon LineIcon(QLatin1StringView strokes);
