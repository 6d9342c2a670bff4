// The small pictures of buttons, menus and lists. Each is an SVG file below src/widgets/icons, drawn on a field of 16
// by 16 and sharp at every size. What a file paints in "currentColor" gets the colour of the desk's texts.
//
//   NamedIcon("undo")              icons/undo.svg
//   NamedIcon("system/motor")      icons/system/motor.svg
#pragma once

#include <QIcon>

QIcon NamedIcon(QAnyStringView name);  // an empty icon when there is no such file
