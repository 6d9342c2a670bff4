#include "base/folders.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

#include "base/errors.h"
#include "base/format.h"
#include "base/settings.h"
#include "base/text.h"

namespace {

QString settingsFolder, dataFolder;

// "--name DIR" and "--name=DIR"; the last one counts.
QString TakeOption(QStringList& arguments, const QString& name) {
    QString value;
    for (qsizetype i = 0; i < arguments.size();) {
        const QString argument = arguments[i];
        const bool joined = argument.startsWith(name + u'=');
        if (!joined && argument != name) {
            ++i;
            continue;
        }
        arguments.removeAt(i);
        if (joined)
            value = argument.mid(name.size() + 1);
        else
            value = i < arguments.size() ? arguments.takeAt(i) : QString();
        if (value.isEmpty()) throw EError(Format(u"После %s нужна папка.", name));
    }
    return value;
}

}  // namespace

void TakeFolderOptions(QStringList& arguments) {
    if (const QString s = TakeOption(arguments, u"--settings"_s); !s.isEmpty()) SetSettingsFolder(s);
    if (const QString s = TakeOption(arguments, u"--data"_s); !s.isEmpty()) {
        if (!QDir(s).exists()) throw EError(Format(u"Папка %s не найдена.", s));
        SetDataFolder(s);
    }
}

QString SettingsFolder() {
    if (!settingsFolder.isEmpty()) return settingsFolder;
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u"/velkor"_s;
}
void SetSettingsFolder(const QString& folder) {
    settingsFolder = QDir(folder).absolutePath();
}

// Two levels above the programs stands the prefix with its share/cement, or for a build tree the sources.
QStringList DataFolders() {
    QStringList folders;
    if (!dataFolder.isEmpty()) folders += dataFolder;
    for (const QString& up : {u"/../../share/cement"_s, u"/../../data"_s})
        if (const QDir dir(QCoreApplication::applicationDirPath() + up); dir.exists()) {
            folders += dir.absolutePath();
            break;
        }
    return folders;
}
void SetDataFolder(const QString& folder) {
    dataFolder = QDir(folder).absolutePath();
}

QString FindFile(const QString& path) {
    if (QFileInfo::exists(path)) return path;
    const QStringList parts = QDir::cleanPath(path).split(u'/');
    QString found = path.startsWith(u'/') ? u"/"_s : QString();
    for (qsizetype i = path.startsWith(u'/') ? 1 : 0; i < parts.size(); ++i) {
        QString next = parts[i];
        if (!QFileInfo::exists(found + next))
            for (const QString& name :
                 QDir(found.isEmpty() ? u"."_s : found).entryList(QDir::AllEntries | QDir::Hidden))
                if (SameText(name, next)) {
                    next = name;
                    break;
                }
        found += next;
        if (i + 1 < parts.size()) found += u'/';
    }
    return found;
}

bool NamesDriveOrShare(QStringView stored) {
    return stored.startsWith(u"\\\\") || (stored.size() > 1 && stored[0].isLetter() && stored[1] == u':');
}

std::optional<QString> MappedPath(QStringView stored) {
    const TSettings folders = MachineSettings(u"SOFTWARE\\Velkor\\Folders");
    QString best;
    for (const QString& name : folders.Names()) {
        const bool ends = name.endsWith(u'\\') || stored.size() == name.size() || stored.mid(name.size(), 1) == u'\\';
        if (name.size() > best.size() && stored.startsWith(name, Qt::CaseInsensitive) && ends) best = name;
    }
    if (best.isEmpty()) return {};
    return FindFile(
        QDir::cleanPath(folders.GetStr(best) + u'/' + stored.mid(best.size()).toString().replace(u'\\', u'/')));
}

QString ResolvePath(QStringView stored, const QString& folder) {
    QString path = stored.trimmed().toString();
    if (NamesDriveOrShare(path)) {
        if (const auto mapped = MappedPath(path)) return *mapped;
        if (path[1] == u':') path.remove(0, 2);
    }
    path.replace(u'\\', u'/');
    if (path.startsWith(u'/')) return FindFile(QDir::cleanPath(path));
    if (!folder.isEmpty()) return FindFile(QDir::cleanPath(folder + u'/' + path));
    QString first;
    for (const QString& data : DataFolders()) {
        const QString found = FindFile(QDir::cleanPath(data + u'/' + path));
        if (QFileInfo::exists(found)) return found;
        if (first.isEmpty()) first = found;
    }
    return first;
}

QString StoredPath(const QString& path, const QString& folder) {
    return QDir(folder).relativeFilePath(path).replace(u'/', u'\\');
}
