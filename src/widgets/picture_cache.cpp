#include "widgets/picture_cache.h"

#include <QCache>

QPixmap CachedPicture(const QString& key, const std::function<QPixmap()>& make) {
    constexpr qsizetype mostPixels = 2'000'000;
    static QCache<QString, QPixmap> pictures(mostPixels);
    if (const QPixmap* known = pictures.object(key)) return *known;
    const QPixmap made = make();
    pictures.insert(key, new QPixmap(made), 1 + qsizetype(made.width()) * made.height());
    return made;
}
