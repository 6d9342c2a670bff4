#include "base/recent.h"

#include "base/text.h"

void AddRecent(QStringList& texts, const QString& text, int most) {
    const auto same = std::find_if(texts.begin(), texts.end(), [&](const QString& s) { return SameText(s, text); });
    if (same != texts.end())
        std::rotate(texts.begin(), same, same + 1);
    else
        texts.prepend(text);
    while (texts.size() > most) texts.removeLast();
}
