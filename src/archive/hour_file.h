// The history of the plant on disk: a file for each hour, in folders of years and months. It begins with the project
// and all its values at that moment, so that every hour can be understood by itself; the changes follow.
#pragma once

#include <optional>

#include <QString>

#include "base/bytes.h"
#include "base/datetime.h"

// Folder of a moment, with its end separator: ROOT/Archive/2008/03-Mar/. With create, the folders of the whole year
// are made. Empty when that fails.
QString GetArcPath(const QString& root, bool create, TDateTime time);
QString GetArcName(TDateTime time);                         // 2008-03-15.07.HAR
QString HourFileName(const QString& root, TDateTime time);  // folder and name
void MakeArcFolders(const QString& root, TDateTime time);   // of that year; throws EInOutError
TDateTime HourStart(TDateTime time);
TDateTime HourEnd(TDateTime time);  // the start of the next one: callers walk the archive with it

constexpr int HourHeaderSize = 304;
constexpr quint32 ArchiveVersion = 0x010B07D4;
constexpr quint16 TimeMarkId = 0xFFFF;
constexpr quint8 HiddenEventType = 13;  // never delivered by readers

struct THourHeader {
    quint32 Crc = 0;  // of everything behind the header
    TDateTime FirstTime = 0, LastTime = 0;
    qint32 InitLength = 0;

    static THourHeader Read(QByteArrayView bytes);
    QByteArray Write() const;
};

// The project and its values at the start of a file.
struct TInitSection {
    QByteArrayView Project, Slice;  // a project image and a package of field values

    // Throws for another version, and without a whole project. A slice that is cut short fails only when unpacked.
    static TInitSection Read(QByteArrayView bytes);
    QByteArray Write() const;
};

struct TArcRecord {
    TDateTime Time = 0;
    quint16 GlobalId = 0;
    quint8 FieldIndex = 0, EventType = 0;
    QByteArrayView Value;

    // No event of a field: nobody followed the plant between the time in its value and its own.
    bool IsBreak() const { return EventType == HiddenEventType && GlobalId == 0 && Value.size() == sizeof(TDateTime); }
};

// Walks the records behind the init section.
class TArcRecords {
public:
    // A record takes the time of the last mark before it, which may stand in the hour before.
    explicit TArcRecords(QByteArrayView stream, TDateTime time = 0) : in(stream), time(time) {}

    bool Next(TArcRecord& record);  // false at the end; throws when a record is cut short
    TDateTime Time() const { return time; }

private:
    TByteReader in;
    TDateTime time;
};

// Inline, since a day has millions of records and most are passed over.
inline bool TArcRecords::Next(TArcRecord& record) {
    while (!in.AtEnd()) {
        const quint16 id = in.U16();
        if (id == TimeMarkId) {
            time = in.Get<double>();
            continue;
        }
        record.Time = time;
        record.GlobalId = id;
        record.FieldIndex = in.U8();
        record.EventType = in.U8();
        record.Value = in.Take(in.U16());
        return true;
    }
    return false;
}

// A whole hour in memory.
class THourFile {
public:
    // None when the file is missing, short or damaged.
    static std::optional<THourFile> Load(const QString& fileName);

    THourHeader Header;
    QByteArrayView InitSection() const { return Body().first(Header.InitLength); }
    QByteArrayView Records() const { return Body().sliced(Header.InitLength); }

private:
    QByteArrayView Body() const { return QByteArrayView(bytes).sliced(HourHeaderSize); }
    QByteArray bytes;
};
