#include "base/color_names.h"

#include "base/format.h"

QString ColorToString(quint32 color) {
    for (const TColorName& known : ColorNames)
        if (known.Number == color) return QString::fromLatin1(known.Name);
    return Format(u"$%.8X", color);
}
