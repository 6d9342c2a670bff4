#include "base/file_lock.h"

#include <cerrno>
#include <sys/file.h>
#include <thread>

#include "base/log.h"

TFileLock::TFileLock(const QString& fileName, std::chrono::milliseconds patience) : file(fileName) {
    // The file of another user can't be written, but it locks all the same.
    if (!file.open(QFile::ReadWrite) && !file.open(QFile::ReadOnly)) {
        LogMessageFmt(llWarning, u"Файл %s: %s", file.fileName(), file.errorString());
        return;
    }
    const auto until = std::chrono::steady_clock::now() + patience;
    const auto take = [this] { return flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; };
    while (!(taken = take()) && std::chrono::steady_clock::now() < until)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
}
