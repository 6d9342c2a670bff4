#include "runner/instance_lock.h"

#include <cerrno>
#include <sys/file.h>

#include <QCryptographicHash>
#include <QDir>
#include <QStandardPaths>

#include "base/log.h"
#include "base/text.h"

// The lock is the kernel's and ends with its process, however that ends; the file that stays behind means nothing. It
// lies in the runtime folder because the settings may be read-only or copied from another machine.
TInstanceLock::TInstanceLock(const QString& settingsFolder) {
    const QDir settings(settingsFolder);
    const QString path = settings.exists() ? settings.canonicalPath() : settings.absolutePath();
    const QByteArray name = QCryptographicHash::hash(path.toUtf8(), QCryptographicHash::Sha1).toHex();
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    file.setFileName(
        Format(u"%s/runner-%s.lock", folder.isEmpty() ? QDir::tempPath() : folder, QString::fromLatin1(name)));
    if (file.open(QFile::ReadWrite))
        first = flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
    else
        LogMessageFmt(llWarning, u"Файл %s: %s", file.fileName(), file.errorString());
}
