#include "archive/hour_writer.h"

#include <thread>

#include <QFile>

#include "base/crc32.h"
#include "base/disk_file.h"
#include "base/log.h"
#include "base/pattern.h"
#include "base/text.h"

namespace {

constexpr qsizetype backlogLimit = 512 << 20;  // bytes of hours that wait for the disk
constexpr std::chrono::seconds startLimit{10}, readLimit{1};

// Nobody joins the thread of a disk that hangs: the plant's cycle waits here. False when the time has passed.
bool ReadInTime(const QString& name, std::chrono::seconds limit, std::optional<THourFile>& file) {
    std::packaged_task<std::optional<THourFile>()> read([name] { return THourFile::Load(name); });
    auto result = read.get_future();
    std::thread(std::move(read)).detach();
    if (result.wait_for(limit) != std::future_status::ready) return false;
    file = result.get();
    return true;
}

void PutFileAside(const QString& name, TDateTime time) {
    const QString aside = name + FormatDateTime(u"'.'hhnnss"_s, time);
    if (QFile::exists(name) && !QFile::rename(name, aside))
        throw EInOutError(Format(u"Файл %s не переименован в %s", name, aside));
}

}  // namespace

THourWriter::THourWriter(const QString& root, std::function<QByteArray()> initSection)
    : root(root), initSection(std::move(initSection)) {}

bool THourWriter::OpenHour(TDateTime time) {
    const QString name = HourFileName(root, time);
    bool begun = hours.contains(name);
    if (!begun) {
        THour hour{HourStart(time), {}, {}};
        std::optional<THourFile> file;
        hour.Unread = !ReadInTime(name, current ? readLimit : startLimit, file);
        if (hour.Unread) LogMessage(Format(u"Архив этого часа не прочитан, диск не отвечает: %s", name), llWarning);
        if (file) {
            begun = true;
            hour.Header = file->Header;
            hour.Body.Bytes(file->InitSection());
            hour.Body.Bytes(file->Records());
        } else {
            hour.Body.Bytes(initSection());
            hour.Header = {0, time, time, qint32(hour.Body.Pos())};
        }
        hours.emplace(name, std::move(hour));
    }
    current = &hours.at(name);
    lastMark = 0;
    LimitBacklog();
    return begun;
}

void THourWriter::LimitBacklog() {
    qsizetype size = 0;
    for (const auto& [name, hour] : hours) size += hour.Body.Pos();
    for (auto oldest = hours.begin(); size > backlogLimit && &oldest->second != current; oldest = hours.erase(oldest)) {
        size -= oldest->second.Body.Pos();
        LogMessage(Format(u"Архив не записан, данные потеряны: %s", oldest->first), llError);
    }
}

// Events keep their own times when the clock is put back: the file then runs through that time a second time.
void THourWriter::Mark(TDateTime time) {
    if (!InHour(time)) OpenHour(time);
    ++current->Changes;
    if (std::exchange(lastMark, time) == time) return;
    current->Header.FirstTime = std::min(current->Header.FirstTime, time);
    current->Header.LastTime = std::max(current->Header.LastTime, time);
    current->Body.U16(TimeMarkId);
    current->Body.Put<double>(time);
}

void THourWriter::Add(TDateTime time, quint16 globalId, quint8 fieldIndex, quint8 eventType, QByteArrayView value) {
    if (globalId == TimeMarkId) return;  // the last possible block cannot be told from a time mark
    Mark(time);
    TByteWriter& body = current->Body;
    body.U16(globalId);
    body.U8(fieldIndex);
    body.U8(eventType);
    body.U16(quint16(value.size()));
    body.Bytes(value);
}

void THourWriter::AddBreak(TDateTime since, TDateTime time) {
    TByteWriter value;
    value.Put<double>(since);
    Add(time, 0, 0, HiddenEventType, value.Data());
}

void THourWriter::Restart(QByteArrayView init) {
    current->Body = {};
    current->Body.Bytes(init);
    current->Header.InitLength = qint32(init.size());
    ++current->Changes;
    lastMark = 0;
}

QString THourWriter::PutAside(const QString& suffix) {
    const QString name = HourFileName(root, current->Start) + suffix;
    hours.emplace(name, *current);
    return name;
}

// ── Saving ──────────────────────────────────────────────────────────────────────────────────────────────────────────

THourWriter::TWritten THourWriter::Write(const QString& root, const THours& hours) {
    TWritten written;
    for (const auto& [name, hour] : hours) {
        THourHeader header = hour.Header;
        header.Crc = CalcCRC32(hour.Body.Data());
        try {
            MakeArcFolders(root, hour.Start);
            if (hour.Unread) PutFileAside(name, hour.Header.FirstTime);
            WriteWholeFile(name, header.Write() + hour.Body.Data());
            written.Changes[name] = hour.Changes;
        } catch (const EError& e) {
            written.Problem = e.Message;
        }
    }
    return written;
}

void THourWriter::BeginSave(TDateTime time) {
    if (writing.valid()) return;
    Mark(time);
    writing = std::async(std::launch::async, Write, root, hours);
}

bool THourWriter::SaveEnded() {
    if (!writing.valid() || writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return false;
    const TWritten written = writing.get();
    for (const auto& [name, changes] : written.Changes) {
        const auto it = hours.find(name);
        if (it == hours.end()) continue;
        it->second.Unread = false;
        if (&it->second != current && it->second.Changes == changes) hours.erase(it);
    }
    if (!written.Problem.isEmpty()) throw EInOutError(written.Problem);
    return true;
}

void THourWriter::Save(TDateTime time) {
    try {
        if (writing.valid()) writing.wait();
        SaveEnded();
    } catch (const EInOutError&) {  // whatever it refused is written again
    }
    BeginSave(time);
    writing.wait();
    SaveEnded();
}
