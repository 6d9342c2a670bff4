// Writes the hour archive while the plant runs. The current hour is kept in memory and replaced on disk as a whole,
// since readers skip a file whose checksum does not fit.
#pragma once

#include <functional>

#include "archive/hour_file.h"

class THourWriter {
public:
    // The init section is asked for at the start of every hour.
    THourWriter(const QString& root, std::function<QByteArray()> initSection);

    void OpenHour(TDateTime time);  // from now on; later hours are opened by what happens in them
    void Add(TDateTime time, quint16 globalId, quint8 fieldIndex, quint8 eventType, QByteArrayView value);
    // Notes that the plant was followed until now, even if nothing changed, and replaces the file. Throws EInOutError.
    void Save(TDateTime time);
    qsizetype Size() const { return body.Pos(); }

private:
    void Mark(TDateTime time);
    void Write();

    const QString root;
    const std::function<QByteArray()> initSection;
    THourHeader header;
    TDateTime hour = 0, lastMark = 0;
    TByteWriter body;
    quint32 crc = 0;  // of the first crcSize bytes of the body
    qsizetype crcSize = 0;
};
