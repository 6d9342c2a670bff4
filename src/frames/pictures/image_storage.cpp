#include "frames/pictures/image_storage.h"

#include <QFile>

#include "base/folders.h"

TImgStorage ImageStorage;

TImgStorage::TPicture TImgStorage::GetImage(const QString& name) {
    if (name.trimmed().isEmpty()) return {};
    std::weak_ptr<const TMetaFileEx>& known = loaded[name.toLower()];
    if (TPicture picture = known.lock()) return picture;
    QFile file(ResolvePath(u"Lib\\"_s + name));
    if (file.fileName().isEmpty() || !file.open(QFile::ReadOnly)) return {};
    try {
        const auto picture = std::make_shared<const TMetaFileEx>(TMetaFileEx::FromFile(file.readAll()));
        known = picture;
        return picture;
    } catch (const EError&) {
        return {};
    }
}
