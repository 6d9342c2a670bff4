#include "ports/link_records.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "engine/device.h"
#include "engine/image.h"
#include "ports/linked_channels.h"

namespace {

enum TLinkContent : quint8 {
    ctSetPoints = 1 << 0,  // from the controller: states
    ctCommands = 1 << 1,   // from the controller: alarms
    ctChannels = 1 << 2,
    ctTrust = 1 << 3,
    ctRefs = 1 << 4,
    ctExtra = 1 << 5,
    ctDirectives = 1 << 6,
};

struct TContentRow {
    TLinkContent Content;
    TFBFlag Mark;
    quint32 Down = 0, Up = 0;  // the properties that select its fields in each direction
};
constexpr TContentRow contentRows[] = {
    {ctSetPoints, fbSetPointsChanged, 1u << dpSetPointChannel, 1u << dpStatusChannel},
    {ctCommands, fbCommandsChanged, 1u << dpCommandChannel, 1u << dpAlarmChannel},
    {ctDirectives, fbDirectivesChanged, 1u << dpValueChannel},
    {ctChannels, fbChannelsChanged},
    {ctTrust, fbTrustChanged},
    {ctRefs, fbRefsChanged},
};

std::vector<int> SelectedFields(const TFB& fb, quint8 content, quint32 TContentRow::*direction) {
    quint32 properties = 0;
    for (const TContentRow& row : contentRows)
        if (content & row.Content) properties |= row.*direction;
    std::vector<int> fields;
    for (int n = 1; n <= fb.OwnFieldCount; ++n)
        if (DataTypeProperties[fb.FieldDataType(n)] & properties) fields.push_back(n);
    return fields;
}

bool StaysOnUpperLevel(const TRefInfo* ref) {
    return !ref || IsUpperLevelRef(ref->Access);
}

TLinkedChannels& ChannelsOf(TFB& fb) {
    auto* channels = dynamic_cast<TLinkedChannels*>(&fb);
    Assert(channels, u"Каналы есть только у модулей ввода-вывода"_s);
    return *channels;
}

int FieldOfChannel(int channel) {
    return 256 - channel;
}

// Booleans go eight to a byte, from its top bit down; the byte stands where the first of them would.
void WriteLinkFields(TByteWriter& out, TFB& fb, quint8 content, quint32 streamMask) {
    qsizetype bitsAt = 0;
    quint8 bits = 0, nextBit = 0;
    for (const int n : SelectedFields(fb, content, &TContentRow::Down)) {
        const void* value = fb.FieldAddr(n);
        Assert(value, Format(u"Адрес Nil у поля %s в ФБ %s", fb.FieldName(n), fb.Name()));
        if (fb.FieldStorageKind(n) != fdtBool) {
            WriteFieldValue(out, fb.FieldStorageKind(n), value, streamMask);
            continue;
        }
        if (nextBit == 0) {
            bitsAt = out.Pos(), bits = 0, nextBit = 0x80;
            out.U8(0);
        }
        if (IntegerValue(value, fdtBool)) out.PutAt<quint8>(bitsAt, bits |= nextBit);
        nextBit >>= 1;
    }
}

void WriteLinkChannels(TByteWriter& out, TFB& fb) {
    TLinkedChannels& channels = ChannelsOf(fb);
    Assert(channels.SendsChannelsDown(), u"Каналы этого модуля не передаются на НУ"_s);
    for (int i = 1; i <= channels.LinkedChannelCount(); ++i) {
        const void* value = fb.FieldAddr(FieldOfChannel(i));
        Assert(value);
        WriteFieldValue(out, fb.FieldStorageKind(FieldOfChannel(i)), value, 0);
    }
    channels.ChannelsSentDown();
}

void WriteLinkRefs(TByteWriter& out, TFB& fb) {
    out.U8(Narrow<quint8>(fb.RefCount()));
    for (int n = 1; n <= fb.RefCount(); ++n) {
        TFBAddr target;
        if (!StaysOnUpperLevel(fb.RefInfo(n))) {
            target = fb.RefAt(n);
            fb.Device()->ResolveExtenderRef(target);
            fb.Device()->ResolveLocalRef(target);
        }
        out.U32(target.Raw());
    }
}

// A value that has been read and waits until its whole record has proved sound. Unlike a TFieldValue it can put a block
// back into its field.
struct TArrivedValue {
    void* Field;
    TStorage Storage;
    QString Text = {};
    alignas(TFB*) char Plain[sizeof(TFB*)] = {};

    void* Value() { return Storage == fdtStr ? static_cast<void*>(&Text) : Plain; }
    void Store() {
        if (Storage == fdtFB)
            std::memcpy(Field, Plain, sizeof Plain);
        else if (Storage != fdtFloat || std::isfinite(NumberValue(Plain, fdtFloat)))
            CopyFieldValue(Value(), Field, Storage);
    }
};

TArrivedValue PlaceFor(TFB& fb, int n) {
    void* field = fb.FieldAddr(n);
    Assert(field, Format(u"Не найдено поле номер %d в ФБ %s", n, fb.Name()));
    return {field, fb.FieldStorageKind(n)};
}

}  // namespace

void WriteServiceRecord(TByteWriter& out, TLinkCode code, qint32 checksum) {
    out.U16(LinkServiceSize);
    out.U16(code);
    out.I32(checksum);
}

void MarkForFirstPass(TFB& fb) {
    fb.Flags |= fbSetPointsChanged | fbDirectivesChanged;
    for (int n = 1; n <= fb.RefCount(); ++n) {
        const TRefInfo* ref = fb.RefInfo(n);
        if (StaysOnUpperLevel(ref)) continue;
        fb.Flags |= fbRefsChanged;
        if (ref->Access == acTrusted || ref->Access == acSimulated) fb.Flags |= fbTrustChanged;
    }
    // The word of a discrete output goes as a directive.
    if ((fb.Is(kyCodeOutputs) || fb.Is(kyRealOutputs)) && ChannelsOf(fb).SendsChannelsDown())
        fb.Flags |= fbChannelsChanged;
    if (fb.CodeFitsOnline()) fb.Flags |= fbInternalChanged;
}

void WriteBlockRecord(TByteWriter& out, TFB& fb, quint32 streamMask, int longestWithExtra) {
    quint8 content = 0;
    for (const TContentRow& row : contentRows)
        if (fb.HasFlag(row.Mark)) content |= row.Content;
    TByteWriter data;
    WriteLinkFields(data, fb, content, streamMask);
    if (content & ctChannels) WriteLinkChannels(data, fb);
    if (content & ctTrust) data.U32(fb.RefModes);
    if (content & ctRefs) WriteLinkRefs(data, fb);
    if (fb.HasFlag(fbInternalChanged) && longestWithExtra > 0) {
        const qsizetype before = data.Pos();
        SaveExtraBlock(data, fb, streamMask);
        if (LinkHeaderSize + data.Pos() > longestWithExtra) {
            data.Cut(before);
        } else {
            content |= ctExtra;
            fb.Flags &= ~fbInternalChanged;
        }
    }
    fb.Flags &= ~LinkDataMarks;
    if (data.Pos() == 0) return;
    out.U16(Narrow<quint16>(LinkHeaderSize + data.Pos()));
    out.U16(fb.Kind == fkController ? 0 : quint16(fb.AgrNo << LinkMemberBits | fb.Index));
    out.U8(content);
    out.Bytes(data.Data());
}

bool ReadBlockRecord(TByteReader& in, qsizetype end, TFB& fb, quint32 streamMask) {
    const quint8 content = in.U8();
    std::vector<TArrivedValue> values;
    quint8 bits = 0, nextBit = 0;
    for (const int n : SelectedFields(fb, content, &TContentRow::Up)) {
        TArrivedValue& value = values.emplace_back(PlaceFor(fb, n));
        if (value.Storage != fdtBool) {
            ReadFieldValue(in, value.Storage, value.Value(), streamMask, fb.Project());
            continue;
        }
        if (nextBit == 0) bits = in.U8(), nextBit = 0x80;
        value.Plain[0] = (bits & nextBit) != 0;
        nextBit >>= 1;
    }
    TLinkedChannels* channels = content & ctChannels ? &ChannelsOf(fb) : nullptr;
    for (int i = 1; channels && i <= channels->LinkedChannelCount(); ++i) {
        TArrivedValue& value = values.emplace_back(PlaceFor(fb, FieldOfChannel(i)));
        ReadFieldValue(in, value.Storage, value.Value(), 0, nullptr);
    }
    if (in.Pos() != end) return false;

    for (TArrivedValue& value : values) value.Store();
    if (content & ctSetPoints) fb.Flags |= fbDataReceived;
    if (channels) channels->ChannelsReceived();
    return true;
}
