#include "exchange/package.h"

#include "base/bytes.h"
#include "base/format.h"

int TFieldsDataBuff::Add(const TFieldItem& item) {
    const qsizetype at = HeadSize + qsizetype(count) * ItemSize;
    // Room is made for many items at once. Pack cuts off what is left, and with it the text of an earlier Pack.
    if (data.size() < at + ItemSize) data.resize(2 * at + ItemSize);
    char* p = data.data() + at;
    std::memcpy(p, &item.Addr.FB, 2);
    std::memcpy(p + 2, &item.Addr.Field, 1);
    std::memcpy(p + 3, &item.Addr.Tag, 4);
    std::memcpy(p + 7, &item.Time, 8);
    std::memcpy(p + 15, &item.Value, 4);
    return count++;
}

int TFieldsDataBuff::AddRaw(quint16 fb, quint8 reference, quint32 value) {
    return Add({{fb, reference, TTagAddr::RawReference}, 0, value});
}

int TFieldsDataBuff::AddField(const TTagAddr& addr, const TFieldValue& value, TDateTime time) {
    Assert(value.Kind > fdtUnknown && value.Kind < fdtFB);
    return Add({addr, time, value.Kind == fdtStr ? AddLine(value.Text) : value.Raw});
}

// A line end inside a value would make two lines of it and shift every string behind.
quint32 TFieldsDataBuff::AddLine(const QString& value) {
    QByteArray line = To1251(value);
    for (char& c : line)
        if (c == '\r' || c == '\n' || c == '\0') c = ' ';
    lines.push_back({qint32(text.size()), qint32(line.size())});
    text += line + "\r\n";
    return quint32(lines.size() - 1);
}

void TFieldsDataBuff::Clear() {
    count = 0;
    data.resize(HeadSize);
    text.resize(0);
    lines.clear();
}

QByteArrayView TFieldsDataBuff::Pack() {
    const qsizetype items = HeadSize + qsizetype(count) * ItemSize;
    const qint32 head[] = {count, qint32(text.size())};
    data.resize(items);
    std::memcpy(data.data(), head, sizeof head);
    return data += text;
}

void TFieldsDataBuff::Unpack(QByteArrayView package) {
    Clear();
    TByteReader r(package);
    const qint32 n = r.I32(), textLength = r.I32();
    if (n == 0) return;
    Assert(n > 0 && textLength >= 0);
    const QByteArrayView items = r.Take(qsizetype(n) * ItemSize), block = r.Take(textLength);
    data += items;
    count = n;

    // CR LF, a lone CR and a lone LF end a line, and a NUL behind them belongs to the line end.
    text += block;
    qint32 at = 0;
    const auto skip = [&](char c) { at += at < textLength && block[at] == c; };
    while (at < textLength) {
        const qint32 begin = at;
        while (at < textLength && block[at] != '\r' && block[at] != '\n') ++at;
        lines.push_back({begin, at - begin});
        for (char c : {'\r', '\n', '\0'}) skip(c);
    }
}

// No field holds more than MaxLongStr. Of a longer line only so much is decoded as shows that it is too long.
QString TFieldsDataBuff::Line(quint32 number) const {
    if (number == lines.size()) return {};
    if (!HasLine(number)) throw ERangeError(Format(u"Строка %u отсутствует в пакете", number));
    const auto [begin, length] = lines[number];
    return From1251(QByteArrayView(text).sliced(begin, std::min(length, MaxLongStr + 1)));
}

TFieldValue TFieldsDataBuff::Value(int i, TStorage kind) const {
    const quint32 raw = Item(i).Value;
    if (kind == fdtStr) return TFieldValue::Of(Line(raw));
    return {kind, raw & RawMask(kind)};
}
