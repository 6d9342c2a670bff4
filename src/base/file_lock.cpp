#include "base/file_lock.h"

#include <cerrno>
#include <sys/file.h>

#include "base/log.h"

TFileLock::TFileLock(const QString& fileName) : file(fileName) {
    if (file.open(QFile::ReadWrite))
        taken = flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
    else
        LogMessageFmt(llWarning, u"Файл %s: %s", file.fileName(), file.errorString());
}
