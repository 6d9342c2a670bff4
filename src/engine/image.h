// The stored form of a project: its image (.QXP, and the same bytes from the master server) and the stream of one
// block's references and fields, which copying and the link to the controllers use too.
#pragma once

#include <map>

#include "engine/fb.h"

constexpr quint32 ImageMagic = 0x51584408, SettingsMagic = 0x51585301;

// What a stream holds; the word stands at the head of every section.
enum TStreamFlag : quint32 {
    sfNames = 1u << 0,   // upper level: names, storage kinds and field states are stored
    sfValues = 1u << 1,  // references and values; otherwise the structure
    sfLowerLevel = 1u << 2,
    sfRefTexts = 1u << 3,  // each reference is followed by the text of its target
    sfReal48 = 1u << 4,
    sfGroups = 1u << 5,
    sfGlobalIds = 1u << 7,
    sfRefsFirst = 1u << 8,  // the type's own block stands at the end of the structure, before any value
    sfTrustModes = 1u << 9,
    sfRefNames = 1u << 10,
    sfAccessMask = 1u << 11,
    sfMasters = 1u << 12,
    sfRawRefs = 1u << 13,  // references as they are, not led back through extension vectors
    sfDesignData = 1u << 14,
    sfNoSameAgr = 1u << 15,
    sfStateLevels = 1u << 16,
    sfWideModes = 1u << 18,
    sfLink = 1u << 19,
    sfAgrTexts = 1u << 20,
    sfForeign = 1u << 22,  // never set in an image
    sfProject = sfNames | sfRefTexts | sfGroups | sfGlobalIds | sfRefsFirst | sfTrustModes | sfRefNames | sfMasters |
                sfStateLevels | sfWideModes | sfAgrTexts,
};

// Of a block's flags, those that its type decides and those that a file decides; the others mark changes.
constexpr quint16 TypeFBFlags = fbSqlCapable | fbLink;
constexpr quint16 StoredFBFlags = fbUpperOnly | fbSqlUsed | fbLowerOnly | 1 << 14 | 1 << 15;
constexpr quint16 MergeFBFlags(quint16 own, quint16 stored) {
    return (own & TypeFBFlags) | (stored & StoredFBFlags);
}

// What an image says but for the values: the names, numbers and kinds of its blocks and fields, and what they are wired
// to. Where two images agree in that, a number means the same field in both.
class TImageLayout {
public:
    explicit TImageLayout(const QByteArray& image);  // throws for a damaged one
    bool Fits(QByteArrayView other) const;  // at a glance: False may only mean that some text has another length
    bool operator==(const TImageLayout& other) const { return sum == other.sum; }

    struct TSpan {
        qsizetype Begin, End;
    };

private:
    QByteArray image;
    std::vector<TSpan> values;
    size_t sum = 0;
};

// The numbers that the fields had when an image was written: a type may have got more since then. Stored fields are
// found by their names, the others keep their order.
class TFieldNumbersThen {
public:
    TFieldNumbersThen() = default;
    TFieldNumbersThen(QByteArrayView image, const TProject& project);  // which has been loaded from it
    int Now(int globalId, int then) const {                            // 0: the field is gone
        const auto block = moved.find(globalId);
        return block == moved.end() ? then : size_t(then) < block->second.size() ? block->second[size_t(then)] : 0;
    }

private:
    std::map<int, std::vector<quint8>> moved;
};

void ReadProjectImage(TProject& project, TByteReader& file);
QByteArray WriteProjectImage(TProject& project);
// The settings file; empty when the project keeps nothing. "named" adds what they are, so that another project finds
// them.
QByteArray WriteSettingsImage(TProject& project, bool named);
constexpr int SettingsBlockHead = 13;  // bytes before the values of a controller

// Calls fn for each value that the settings keep of a block: fast-written fields of a fixed size.
template <class Fn>
void ForEachSetting(TFB& fb, Fn&& fn) {
    for (int n = 1; n <= fb.FieldCount(); ++n) {
        const TFieldInfo* info = fb.FldInfoByIndex(n);
        if (!info || !HasProperty(info->DataType, dpFastWrite) || StorageSize[info->Storage] == 0) continue;
        if (void* p = fb.FieldAddr(n)) fn(*info, p);
    }
}

// The field states of the block that was read last. The next of its type mostly has the same, and takes them as they
// are.
struct TLastStates {
    const TTypeInfo* Type = nullptr;
    quint16 Flags = 0;
    std::vector<TFieldState> States;
    QByteArrayView Stored;  // the bytes that gave them

    bool Suit(const TFB& fb) const {
        return Type == &fb.TypeInfo() && Flags == fb.Flags && int(States.size()) == fb.FieldCount();
    }
    void Keep(const TFB& fb, QByteArrayView stored = {}) {
        if (!fb.TypeInfo().SharesStates || !fb.ExtFields().empty()) return;
        Type = &fb.TypeInfo(), Flags = fb.Flags, States = fb.States, Stored = stored;
    }
};

void LoadFBFields(TByteReader& file, TFB& fb, quint32 flags, TLastStates* last = nullptr);
void SaveFBFields(TByteWriter& file, TFB& fb, quint32 flags);

void ReadFieldValue(TByteReader& file, TStorage storage, void* value, quint32 flags, TProject* project);
void SkipFieldValue(TByteReader& file, TStorage storage, quint32 flags);
void WriteFieldValue(TByteWriter& file, TStorage storage, const void* value, quint32 flags);
void ReadFieldState(TByteReader& file, TFieldState& state, quint32 flags);  // into the state that the type gives
void WriteFieldState(TByteWriter& file, const TFieldState& state, quint32 flags);

// A type's own block before its fields: 255, a length, and what the type writes.
TByteReader ReadPreBlock(TByteReader& file);
void WritePreBlock(TByteWriter& file, QByteArrayView block);

// The extra data of a type: a length and what the type writes.
void LoadExtraBlock(TByteReader& file, TFB& fb, quint32 flags);
void SaveExtraBlock(TByteWriter& file, TFB& fb, quint32 flags);
