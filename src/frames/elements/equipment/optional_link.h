// A value that an element can do without. While the block has no tag for it, or the plant has not told it, there is
// none, and none is shown: a zero or a closed valve in its place would be a lie.
#pragma once

#include <optional>

#include "frames/kernel/binding.h"

template <class T>
TLink OptionalLink(const QString& path, std::optional<T>& to) {
    TLink link(path, [&to](const TFieldValue& v) {
        to.reset();
        if (!LacksValue(v)) to = NumberAs<T>(v.Number());
    });
    link.Restore = [&to] { to.reset(); };
    return link.OrNone();
}
