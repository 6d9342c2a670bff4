// Writes the hour archive while the plant runs. An hour is kept in memory until it has ended and stands on the disk,
// and its file is always replaced as a whole, since readers skip a file whose checksum does not fit.
#pragma once

#include <functional>
#include <future>
#include <map>

#include "archive/hour_file.h"

class THourWriter {
public:
    // The init section is asked for at the start of every hour.
    THourWriter(const QString& root, std::function<QByteArray()> initSection);

    // Makes the hour of that moment the current one. True when it had been begun before: by an earlier run of the
    // server, or before the clock was put back. Add and Save open hours by themselves. What a disk that hangs may hold
    // of the hour is not waited for, and put aside when it answers again.
    bool OpenHour(TDateTime time);
    bool InHour(TDateTime time) const { return current && (time == lastMark || HourStart(time) == current->Start); }
    void Add(TDateTime time, quint16 globalId, quint8 fieldIndex, quint8 eventType, QByteArrayView value);
    void AddBreak(TDateTime since, TDateTime time);  // nobody followed the plant between the two

    // ── The current hour
    qsizetype Size() const { return current ? current->Body.Pos() : 0; }
    TDateTime LastTime() const { return current->Header.LastTime; }
    QByteArray InitSection() const { return current->Body.Data().first(current->Header.InitLength); }
    QByteArray Records() const { return current->Body.Data().sliced(current->Header.InitLength); }
    void Restart(QByteArrayView init);        // begins it anew with another init section and no records
    QString PutAside(const QString& suffix);  // keeps a copy under a name that no reader looks for; gives that name

    // ── Saving notes that the plant was followed until that time, even if nothing changed, and replaces the files.
    // What the disk refuses stays in memory for the next save.
    void Save(TDateTime time);  // throws EInOutError
    // The same in another thread, since a disk may take seconds; nothing while the save before is still at work.
    void BeginSave(TDateTime time);
    // Throws what the save that was begun has met. False when none has ended since the last call.
    bool SaveEnded();

private:
    struct THour {
        TDateTime Start = 0;
        THourHeader Header;
        TByteWriter Body;
        quint32 Changes = 0;
        bool Unread = false;  // the disk did not tell whether it has a file of this hour
    };
    using THours = std::map<QString, THour>;  // by file name, so the oldest come first
    struct TWritten {
        std::map<QString, quint32> Changes;  // of the hours as they now stand on the disk
        QString Problem;
    };

    static TWritten Write(const QString& root, const THours& hours);
    void Mark(TDateTime time);
    void LimitBacklog();

    const QString root;
    const std::function<QByteArray()> initSection;
    THours hours;
    THour* current = nullptr;
    TDateTime lastMark = 0;
    std::future<TWritten> writing;
};
