#include "frames/window/frame_files.h"

#include <algorithm>

#include <QDir>

#include "base/folders.h"
#include "base/text.h"

namespace {

QStringList searchPath;

}  // namespace

QString FindFrameFile(const QString& name) {
    if (name.trimmed().isEmpty()) return {};
    const bool hasFolder = name.contains(u'\\') || name.contains(u'/');
    QStringList places;
    if (hasFolder) places << ResolvePath(name, QDir::currentPath());
    places << ResolvePath(name) << ResolvePath(name, QDir::currentPath());
    for (const QString& folder : searchPath) places << ResolvePath(name, folder);
    places << ResolvePath(u"Kadrs\\"_s + name);
    const auto found =
        std::find_if(places.begin(), places.end(), [](const QString& p) { return QFileInfo(p).isFile(); });
    return found == places.end() ? QString() : *found;
}

void AddToSearchPath(const QString& folder) {
    if (folder.trimmed().isEmpty()) return;
    const QString path = QDir::cleanPath(folder);
    if (!searchPath.contains(path)) searchPath << path;
}
