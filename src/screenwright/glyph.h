// The picture of a class on its palette button and on its icon: glyphs/<class>.svg, 24 by 24. A plug-in brings its own
// as the resource ":/icons/glyphs/<class>.svg".
#pragma once

#include <QIcon>

class TClassInfo;

constexpr QSize GlyphSize(24, 24);
QIcon ClassGlyph(const TClassInfo& info);  // its own, else that of the nearest ancestor, else a general one
