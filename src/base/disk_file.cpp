#include "base/disk_file.h"

#include <cerrno>
#include <cstdio>
#include <unistd.h>

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/text.h"

namespace {

QString WithExtension(const QString& fileName, const QString& extension) {
    const qsizetype folder = fileName.lastIndexOf(u'/') + 1, point = fileName.lastIndexOf(u'.');
    return FindFile(point > folder ? fileName.left(point) + extension : fileName + extension);
}

[[noreturn]] void Fail(const QFileDevice& file) {
    throw EInOutError(Format(u"Файл %s: %s", file.fileName(), file.errorString()));
}

// A second name for the file, or a copy where the file system has no links: the file keeps its own name meanwhile.
void KeepBackup(const QString& fileName, const QString& backup) {
    if (QFile::exists(backup) && !QFile::remove(backup)) throw EBackup(Format(u"Файл %s не удаляется", backup));
    if (link(QFile::encodeName(fileName).constData(), QFile::encodeName(backup).constData()) == 0) return;
    if (QFile file(fileName); !file.copy(backup)) throw EBackup(Format(u"Файл %s: %s", backup, file.errorString()));
}

}  // namespace

void WriteDiskFile(const QString& name, QByteArrayView bytes, const QString& backup) {
    const QString fileName = FindFile(name);
    QFile file(WithExtension(fileName, u".TMP"_s));
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes.data(), bytes.size()) != bytes.size() || !file.flush() ||
        fsync(file.handle()) != 0)
        Fail(file);
    file.close();
    if (QFile::exists(fileName)) KeepBackup(fileName, WithExtension(fileName, backup));
    if (std::rename(QFile::encodeName(file.fileName()).constData(), QFile::encodeName(fileName).constData()) != 0)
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

void WriteWholeFile(const QString& fileName, QByteArrayView bytes) {
    QSaveFile file(fileName);
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes.data(), bytes.size()) != bytes.size() || !file.commit())
        Fail(file);
}

QByteArray ReadWholeFile(const QString& fileName) {
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly)) Fail(file);
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError) Fail(file);
    return bytes;
}
