// Files whose loss would hurt: projects, frames, menus. The new bytes are written beside the file under ".TMP", then
// the old ones become the backup and one rename replaces the file: whenever the program is killed, the file is there
// and whole.
#pragma once

#include <QByteArray>
#include <QString>

#include "base/errors.h"

// The new bytes could be written, but the old ones could not be kept.
class EBackup : public EInOutError {
public:
    explicit EBackup(const QString& message) : EInOutError(message) {}
};

// Throws EInOutError with the file's name. The backup's name has the extension given, in place of the file's own.
void WriteDiskFile(const QString& fileName, QByteArrayView bytes, const QString& backup = QStringLiteral(".BAK"));

// Reads the backup when the file itself is missing. When there is neither, says so and throws EAbort.
QByteArray ReadDiskFile(const QString& fileName);

// A name with the file's own time, under which it is kept for whoever misses what stands in it.
QString NameAside(const QString& fileName);

// Any other file, taken by its name as it is: written whole or not at all, no backup. Both throw EInOutError.
void WriteWholeFile(const QString& fileName, QByteArrayView bytes);
QByteArray ReadWholeFile(const QString& fileName);

// No more than "most" bytes, and of a regular file only: the name of a device or a pipe would hang whoever reads it.
QByteArray ReadFileStart(const QString& fileName, qint64 most);
