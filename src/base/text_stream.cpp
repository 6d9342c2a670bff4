#include "base/text_stream.h"

#include <algorithm>

#include "base/errors.h"
#include "base/format.h"

bool TTextStream::ReadLn(QString& line) {
    line.clear();
    if (Eof()) return false;
    const char *start = data.constData() + pos, *last = data.constData() + data.size();
    const char* end = std::find_if(start, last, [](char c) { return c == '\r' || c == '\n'; });
    line = decode({start, end});
    if (end != last && *end++ == '\r' && end != last && *end == '\n') ++end;
    pos = end - data.constData();
    return true;
}

bool TTextStream::ReadInt(int& n) {
    QString line;
    if (!ReadLn(line)) return false;
    bool ok = false;
    n = line.trimmed().toInt(&ok);
    if (!ok) throw EConvertError(Format(u"'%s' не является целым числом"_s, line));
    return true;
}
