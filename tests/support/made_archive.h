// An hour archive that a test makes file by file, in a folder of its own.
#pragma once

#include <QTemporaryDir>

#include "archive/hour_file.h"
#include "base/crc32.h"
#include "base/disk_file.h"
#include "base/text.h"
#include "exchange/package.h"

// A moment of 15 March 2008; hours beyond 24 reach into the next days.
inline TDateTime ArcTime(int hour, int minute = 0, int second = 0, int msec = 0) {
    return JoinDateTime({2008, 3, 15 + hour / 24, hour % 24, minute, second, msec});
}

struct TMadeHour {
    TDateTime FirstTime = 0, LastTime = 0;
    TFieldsDataBuff Slice = {};
    QByteArray Project = "project";  // empty: the file has no init section
    TByteWriter Records = {};

    TMadeHour& Mark(TDateTime time) {
        Records.U16(TimeMarkId);
        Records.Put<double>(time);
        return *this;
    }
    TMadeHour& Record(quint16 fb, quint8 field, QByteArrayView value, quint8 eventType = 0) {
        Records.U16(fb);
        Records.U8(field);
        Records.U8(eventType);
        Records.U16(quint16(value.size()));
        Records.Bytes(value);
        return *this;
    }
    QByteArray Bytes() {
        const QByteArray init = Project.isEmpty() ? QByteArray() : TInitSection{Project, Slice.Pack()}.Write();
        const QByteArray body = init + Records.Data();
        return THourHeader{CalcCRC32(body), FirstTime, LastTime, qint32(init.size())}.Write() + body;
    }
};

class TMadeArchive {
public:
    QString Root() const { return folder.path() + u'/'; }
    QString FileName(TDateTime time) const { return GetArcPath(Root(), true, time) + GetArcName(time); }
    void Put(TDateTime hour, QByteArrayView bytes) const { WriteWholeFile(FileName(hour), bytes); }
    void Put(TMadeHour hour) const { Put(hour.FirstTime, hour.Bytes()); }

private:
    QTemporaryDir folder;
};
