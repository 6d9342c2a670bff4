#include "base/recent.h"

#include <QDir>

#include "base/format.h"
#include "base/text.h"

void AddRecent(QStringList& texts, const QString& text) {
    constexpr int most = 10;
    const auto same = std::find_if(texts.begin(), texts.end(), [&](const QString& s) { return SameText(s, text); });
    if (same != texts.end())
        std::rotate(texts.begin(), same, same + 1);
    else
        texts.prepend(text);
    while (texts.size() > most) texts.removeLast();
}

void TOrvMRUManager::Add(QString text, int userData) {
    if (ForFileNames) text = QDir::current().absoluteFilePath(text);
    for (qsizetype i = texts.size() - 1; i >= 0; --i)
        if (SameText(texts[i], text)) {
            if (!ForFileNames) text = texts[i];
            texts.removeAt(i), data.removeAt(i);
        }
    texts.prepend(text);
    data.prepend(userData);
    texts = texts.mid(0, Capacity);
    data = data.mid(0, Capacity);
}

void TOrvMRUManager::Load(const TSettings& from) {
    texts.clear();
    data.clear();
    for (int i = Capacity - 1; i >= 0; --i)
        if (const QString text = from.GetStr(Format(u"Item_%d", i)); !text.isEmpty())
            Add(text, from.GetInt(Format(u"User_%d", i)));
}

void TOrvMRUManager::Save(TSettings& to) const {
    for (int i = 0; i < Capacity; ++i) {
        const QString text = texts.value(i);
        to.SetStr(Format(u"Item_%d", i),
                  ForFileNames && !text.isEmpty() ? QDir::current().relativeFilePath(text) : text);
        to.SetInt(Format(u"User_%d", i), data.value(i));
    }
}
