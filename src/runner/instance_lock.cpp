#include "runner/instance_lock.h"

#include <QCryptographicHash>
#include <QDir>
#include <QStandardPaths>

#include "base/text.h"

namespace {

// In the runtime folder, because the settings may be read-only or copied from another machine.
QString LockName(const QString& settingsFolder) {
    const QDir settings(settingsFolder);
    const QString path = settings.exists() ? settings.canonicalPath() : settings.absolutePath();
    const QByteArray name = QCryptographicHash::hash(path.toUtf8(), QCryptographicHash::Sha1).toHex();
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    return Format(u"%s/runner-%s.lock", folder.isEmpty() ? QDir::tempPath() : folder, QString::fromLatin1(name));
}

}  // namespace

TInstanceLock::TInstanceLock(const QString& settingsFolder) : TFileLock(LockName(settingsFolder)) {}
