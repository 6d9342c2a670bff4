#include "base/folders.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

#include "base/errors.h"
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
        if (value.isEmpty()) throw EError(u"После %1 нужна папка."_s.arg(name));
    }
    return value;
}

}  // namespace

void TakeFolderOptions(QStringList& arguments) {
    if (const QString s = TakeOption(arguments, u"--settings"_s); !s.isEmpty()) SetSettingsFolder(s);
    if (const QString s = TakeOption(arguments, u"--data"_s); !s.isEmpty()) SetDataFolder(s);
}

QString SettingsFolder() {
    if (!settingsFolder.isEmpty()) return settingsFolder;
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u"/velkor"_s;
}
void SetSettingsFolder(const QString& folder) {
    settingsFolder = QDir(folder).absolutePath();
}

// Installed, the data stand beside the program's folder; in a build tree two levels up, in the sources.
QStringList DataFolders() {
    QStringList folders;
    if (!dataFolder.isEmpty()) folders += dataFolder;
    for (const QString& up : {u"/../data"_s, u"/../../data"_s})
        if (const QDir dir(QCoreApplication::applicationDirPath() + up); dir.exists()) {
            folders += dir.absolutePath();
            break;
        }
    return folders;
}
void SetDataFolder(const QString& folder) {
    dataFolder = QDir(folder).absolutePath();
}
