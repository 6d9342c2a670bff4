// Reads lines that end with CR, LF or CR LF, whatever their length; the last one needs no end. Files of the plant are
// small enough to be read whole, so this walks over their bytes.
#pragma once

#include "base/text.h"

class TTextStream {
public:
    using TDecode = QString (*)(QByteArrayView);
    explicit TTextStream(QByteArray bytes, TDecode decode = From1251) : data(std::move(bytes)), decode(decode) {}

    bool ReadLn(QString& line);  // False, and an empty line, when no data is left
    bool ReadInt(int& n);        // a line that is no number throws
    bool Eof() const { return pos == data.size(); }

private:
    QByteArray data;
    TDecode decode;
    qsizetype pos = 0;
};
