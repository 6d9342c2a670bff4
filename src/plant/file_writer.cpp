#include "plant/file_writer.h"

#include "base/disk_file.h"
#include "base/log.h"

using namespace std::chrono_literals;

namespace {

constexpr TMsec hangLimit = 10s;

}  // namespace

std::future<bool> TFileWriter::Write(const QString& fileName, const QByteArray& bytes, std::function<bool()> may) {
    QString hangs;
    std::future<bool> written;
    {
        const std::scoped_lock guard(lock);
        std::erase_if(files, [&](const TFile& file) { return file.Name == fileName; });
        files.push_back({fileName, bytes, std::move(may), {}});
        written = files.back().Written.get_future();
        if (!atWork.isEmpty() && Moment() - since > hangLimit && !std::exchange(hangTold, true)) hangs = atWork;
    }
    given.notify_one();
    if (!hangs.isEmpty()) LogMessage(Format(u"Файл %s не записан: диск не отвечает", hangs), llError);
    return written;
}

void TFileWriter::Run(const std::stop_token& stop) {
    std::unique_lock guard(lock);
    while (given.wait(guard, stop, [this] { return !files.empty(); })) {
        TFile file = std::move(files.front());
        files.pop_front();
        atWork = file.Name;
        since = Moment();
        hangTold = false;
        guard.unlock();
        try {
            const bool may = !file.May || file.May();
            if (may) WriteDiskFile(file.Name, file.Bytes);
            file.Written.set_value(may);
        } catch (const EError& e) {
            LogMessage(e.Message, llError);
            file.Written.set_value(false);
        }
        guard.lock();
        atWork.clear();
    }
}
