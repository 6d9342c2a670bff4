#include "base/disk_file.h"

#include <cerrno>
#include <cstdio>
#include <tuple>
#include <unistd.h>

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QScopeGuard>

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/text.h"

namespace {

QString WithExtension(const QString& fileName, const QString& extension) {
    const qsizetype folder = fileName.lastIndexOf(u'/') + 1, point = fileName.lastIndexOf(u'.');
    return FindFile(point > folder ? fileName.left(point) + extension : fileName + extension);
}

// Qt knows of no error when a disk has filled in the middle of a write.
[[noreturn]] void Fail(const QFileDevice& file) {
    const QString cause = file.error() == QFile::NoError ? qt_error_string(errno) : file.errorString();
    throw EInOutError(Format(u"Файл %s: %s", file.fileName(), cause));
}

bool RenameOver(const QString& from, const QString& to) {
    return std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) == 0;
}

// A second name for the file, or a copy where the file system has no links: the file keeps its own name meanwhile, and
// the earlier backup stays until the new one is whole.
void KeepBackup(const QString& fileName, const QString& backup) {
    const QString fresh = backup + u".TMP"_s;
    QFile::remove(fresh);
    const auto tidy = qScopeGuard([&] { QFile::remove(fresh); });
    const bool isLinked = link(QFile::encodeName(fileName).constData(), QFile::encodeName(fresh).constData()) == 0;
    if (QFile file(fileName); !isLinked && !file.copy(fresh))
        throw EBackup(Format(u"Файл %s: %s", backup, file.errorString()));
    if (!RenameOver(fresh, backup)) throw EBackup(Format(u"Файл %s не удаляется", backup));
}

}  // namespace

void WriteDiskFile(const QString& name, QByteArrayView bytes, const QString& backup) {
    // Others may read a linked file too, and by its own name.
    const QFileInfo found(FindFile(name));
    const QString fileName = found.isSymLink() && found.exists() ? found.canonicalFilePath() : found.filePath();
    QFile file(WithExtension(fileName, u".TMP"_s));
    if (!file.open(QIODevice::WriteOnly)) Fail(file);
    auto stump = qScopeGuard([&] { QFile::remove(file.fileName()); });  // it would hold the last room of a full disk
    if (file.write(bytes.data(), bytes.size()) != bytes.size() || !file.flush() || fsync(file.handle()) != 0)
        Fail(file);
    stump.dismiss();
    file.close();
    if (QFile::exists(fileName)) {
        // Who could read the file still can, whatever the rights that this account gives to new files.
        const QFileInfo former(fileName);
        const QByteArray fresh = QFile::encodeName(file.fileName());
        std::ignore =  // only root may give a file away
            chown(fresh, former.ownerId(), former.groupId()) == 0 || chown(fresh, uid_t(-1), former.groupId()) == 0;
        file.setPermissions(former.permissions() | QFile::WriteOwner);
        KeepBackup(fileName, WithExtension(fileName, backup));
    }
    if (!RenameOver(file.fileName(), fileName))
        throw EInOutError(Format(u"Файл %s: %s", fileName, qt_error_string(errno)));
}

QByteArray ReadDiskFile(const QString& name) {
    QFile file(FindFile(name));
    if (!file.exists()) file.setFileName(WithExtension(file.fileName(), u".BAK"_s));
    if (!file.open(QIODevice::ReadOnly)) {
        ShowEngineMessage(u"File "_s + name + u" not open."_s);
        throw EAbort();
    }
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError) Fail(file);
    return bytes;
}

QString NameAside(const QString& fileName) {
    return fileName + QFileInfo(fileName).lastModified().toString(u"'.'yyyyMMdd-hhmmss-zzz"_s);
}

void WriteWholeFile(const QString& fileName, QByteArrayView bytes) {
    QSaveFile file(fileName);
    // The commit does not notice when the disk refuses what still stands in the buffer.
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes.data(), bytes.size()) != bytes.size() || !file.flush() ||
        !file.commit())
        Fail(file);
}

QByteArray ReadFileStart(const QString& fileName, qint64 most) {
    if (const QFileInfo info(fileName); info.exists() && !info.isFile())
        throw EInOutError(Format(u"%s не является файлом", fileName));
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly)) Fail(file);
    const QByteArray bytes = file.read(most);
    if (file.error() != QFile::NoError) Fail(file);
    return bytes;
}

QByteArray ReadWholeFile(const QString& fileName) {
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly)) Fail(file);
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError) Fail(file);
    return bytes;
}
