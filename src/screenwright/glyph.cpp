#include "screenwright/glyph.h"

#include "frames/kernel/types.h"
#include "widgets/icon.h"

QIcon ClassGlyph(const TClassInfo& info) {
    for (const TClassInfo* c = &info; c; c = c->Base)
        if (const QIcon glyph = NamedIcon(u"glyphs/"_s + QLatin1StringView(c->Name)); !glyph.isNull()) return glyph;
    return {};
}
