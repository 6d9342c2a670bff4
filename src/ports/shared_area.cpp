#include "ports/shared_area.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/format.h"

namespace {

bool LockArea(const TSocket& file, int kind) {
    return flock(file.Fd(), kind | LOCK_NB) == 0;
}

// The last user may have removed it between our opening and our locking.
bool IsOwnLivingArea(const TSocket& file) {
    struct stat state {};
    return fstat(file.Fd(), &state) == 0 && state.st_uid == geteuid() && state.st_nlink > 0;
}

}  // namespace

TSharedArea::TSharedArea(const QString& name, size_t size)
    : systemName("/cement-" + QByteArray::number(geteuid()) + '-' + name.toUtf8().toPercentEncoding()),
      size(size),
      file(shm_open(systemName.constData(), O_RDWR | O_CREAT, S_IRUSR | S_IWUSR)) {
    bool ready = file && IsOwnLivingArea(file);
    if (ready && LockArea(file, LOCK_EX)) ready = ftruncate(file.Fd(), 0) == 0;
    ready = ready && LockArea(file, LOCK_SH) && IsOwnLivingArea(file) && ftruncate(file.Fd(), off_t(size)) == 0;
    memory = ready ? mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file.Fd(), 0) : MAP_FAILED;
    if (memory == MAP_FAILED) throw EInOutError(Format(u"Невозможно открыть разделяемую в памяти область %s", name));
}

TSharedArea::~TSharedArea() {
    munmap(memory, size);
    if (LockArea(file, LOCK_EX) && IsOwnLivingArea(file)) shm_unlink(systemName.constData());
}
