#include "archive/hour_writer.h"

#include <cstdio>

#include <QFile>

#include "base/crc32.h"
#include "base/text.h"

THourWriter::THourWriter(const QString& root, std::function<QByteArray()> initSection)
    : root(root), initSection(std::move(initSection)) {}

// A server that was restarted, or a clock that was put back, goes on with the file that is there.
void THourWriter::OpenHour(TDateTime time) {
    if (hour != 0) Write();
    hour = HourStart(time);
    lastMark = 0;
    body = {};
    crc = CalcCRC32({}), crcSize = 0;
    if (const auto file = THourFile::Load(GetArcPath(root, false, hour) + GetArcName(hour))) {
        header = file->Header;
        body.Bytes(file->InitSection());
        body.Bytes(file->Records());
        return;
    }
    body.Bytes(initSection());
    header = {0, time, time, qint32(body.Pos())};
}

void THourWriter::Mark(TDateTime time) {
    if (HourStart(time) != hour) OpenHour(time);
    if (time <= lastMark) return;  // clocks are put right by a second now and then; readers want the order of time
    lastMark = time;
    header.LastTime = std::max(header.LastTime, time);
    body.U16(TimeMarkId);
    body.Put<double>(time);
}

void THourWriter::Add(TDateTime time, quint16 globalId, quint8 fieldIndex, quint8 eventType, QByteArrayView value) {
    if (globalId == TimeMarkId) return;  // the last possible block cannot be told from a time mark
    Mark(time);
    body.U16(globalId);
    body.U8(fieldIndex);
    body.U8(eventType);
    body.U16(quint16(value.size()));
    body.Bytes(value);
}

void THourWriter::Save(TDateTime time) {
    Mark(time);
    Write();
}

void THourWriter::Write() {
    crc = CalcCRC32(QByteArrayView(body.Data()).sliced(crcSize), crc);
    crcSize = body.Pos();
    header.Crc = crc;
    const QString fileName = GetArcPath(root, true, hour) + GetArcName(hour), temporary = fileName + u".tmp"_s;
    QFile file(temporary);
    if (!file.open(QIODevice::WriteOnly) || file.write(header.Write()) != HourHeaderSize ||
        file.write(body.Data()) != body.Pos() || !file.flush())
        throw EInOutError(u"%1: %2"_s.arg(temporary, file.errorString()));
    file.close();
    if (std::rename(QFile::encodeName(temporary).constData(), QFile::encodeName(fileName).constData()) != 0)
        throw EInOutError(u"Не удалось заменить файл "_s + fileName);
}
