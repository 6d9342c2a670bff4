// Field values as they travel between the master server and a workstation, and at the start of an hour archive: items
// of 19 bytes, then the values of strings as lines of text to which the items refer by number.
#pragma once

#include <vector>

#include "base/datetime.h"
#include "engine/field_value.h"

// Both ends number the tags of a project alike; the block and its field tell whether they still do.
struct TTagAddr {
    quint16 FB = 0;
    quint8 Field = 0;
    qint32 Tag = RawReference;

    static constexpr qint32 RawReference = -1;  // no tag: the value is reference number Field of the block

    bool operator==(const TTagAddr&) const = default;
};

struct TFieldItem {
    TTagAddr Addr;
    TDateTime Time = 0;
    quint32 Value = 0;  // of a string: its line
};

class TFieldsDataBuff {
public:
    static constexpr int ItemSize = 19, HeadSize = 8;

    int AddField(const TTagAddr& addr, const TFieldValue& value, TDateTime time);
    int AddRaw(quint16 fb, quint8 reference, quint32 value);
    int Add(const TFieldItem& item);
    quint32 AddLine(const QString& text);
    void Clear();

    // The package, valid until the next change.
    QByteArrayView Pack();
    // Replaces the contents. A package that announces more than it holds is refused whole.
    void Unpack(QByteArrayView package);

    int Count() const { return count; }
    TFieldItem Item(int i) const {
        const char* p = data.constData() + HeadSize + qsizetype(i) * ItemSize;
        TFieldItem item;
        std::memcpy(&item.Addr.FB, p, 2);
        std::memcpy(&item.Addr.Field, p + 2, 1);
        std::memcpy(&item.Addr.Tag, p + 3, 4);
        std::memcpy(&item.Time, p + 7, 8);
        std::memcpy(&item.Value, p + 15, 4);
        return item;
    }
    void Readdress(int i, quint16 fb, quint8 field) {
        char* p = data.data() + HeadSize + qsizetype(i) * ItemSize;
        std::memcpy(p, &fb, 2);
        std::memcpy(p + 2, &field, 1);
    }
    // The last line may be missing when it is empty.
    bool HasLine(quint32 number) const { return number <= lines.size(); }
    QString Line(quint32 number) const;
    int LineCount() const { return int(lines.size()); }
    TFieldValue Value(int i, TStorage kind) const;

private:
    struct TLine {
        qint32 Begin, Length;
    };

    int count = 0;
    QByteArray data{HeadSize, '\0'};  // place for the head, the items, and the text once it is packed
    QByteArray text;
    std::vector<TLine> lines;
};
