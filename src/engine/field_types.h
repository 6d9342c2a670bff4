// The vocabulary of declarations: what a field is for in the plant (data type), how its value is held (storage kind),
// what a reference may point at, and the address that it holds. Every number here stands in files and on the wire.
#pragma once

#include <QString>

#include "base/text.h"
#include "engine/type_keys.h"

class TFB;

// How a field's value is held in its block, in files and in packages.
enum TStorage : quint8 {
    fdtUnknown,
    fdtBool,
    fdtByte,
    fdtWord,
    fdtInt,
    fdtLong,
    fdtFloat,
    fdtStr,
    fdtFB,
};
constexpr int StorageCount = 9;
constexpr int StorageSize[StorageCount] = {0, 1, 1, 2, 2, 4, 4, 0, 4};  // bytes in files; a string tells its own

// A Boolean field is a byte: files and peers may deliver 2, and the logic compares bytes.
struct TBool {
    quint8 Byte = 0;

    constexpr TBool() = default;
    constexpr TBool(bool v) : Byte(v) {}
    constexpr operator bool() const { return Byte != 0; }
};
static_assert(sizeof(TBool) == 1);

// The role of a field in the control system. Its property word decides who may write it, where it is stored and over
// which channel it travels.
enum TDataType : quint8 {
    dtNone,            // no role: an empty place among user fields
    dtEditor,          // set in the designer only
    dtEditorSU,        // the same, unknown to the lower level
    dtAutoProject,     // part of the project that the system fills in by itself
    dtAutoProjectSU,   // the same, unknown to the lower level
    dtTuning,          // a tuning: stored, changed from the level smTuning on, sent down
    dtTuningSU,        // a tuning that stays on the upper level
    dtCommand,         // an order: writing it runs it, on the level where the block runs; not stored
    dtCommandSU,       // an order that always runs on the upper level
    dtSavedDirective,  // a standing order (on, off): runs when written, and is kept over a restart
    dtSetPoint,        // an operator's set point: stored, kept over a restart, sent down
    dtSetPointSU,      // a set point that stays on the upper level
    dtComputed,        // a block's inner result: neither stored nor sent
    dtComputedBoth,    // a result that each level computes for itself; workstations see it
    dtStatus,          // a state that the block reports, sent up from the lower level
    dtStatusSU,        // a state that arises on the upper level
    dtSavedStatus,     // a state that is kept over a restart
    dtAlarm,           // an alarm: archived, sent up, and a message for the operator
    dtAlarmSU,         // an alarm that arises on the upper level
    dtTEP,             // a mean, sum or running time over the accounting interval
    dtWorkData,        // working data that other blocks read and write; neither stored nor sent
    dtWorkSetPoint,    // a set point that operators and blocks both write; not stored
    dtValueDirective,  // an order that carries a value; not stored
    dtAutoTuning,      // a tuning that the system computes: stored and sent down, edited by nobody
};
constexpr int DataTypeCount = 24;

enum TDataProperty : quint8 {
    dpStoredSU = 0,  // in the upper-level project file; a write there marks that file changed
    dpArchive = 1,   // archived by default
    dpTransfer = 2,  // sent to the upper level by default
    dpOperatorEdits = 3,
    dpDesignerEdits = 4,
    dpCommand = 5,  // writing the field runs the command
    dpSetByUpperLevel = 6,
    dpSetByOthers = 7,
    dpSetByItself = 8,
    dpAlarm = 9,
    dpDesignOnly = 10,  // edited only in the designer, so its value is valid on every node
    dpDesignDataSU = 13,
    dpDesignDataNU = 14,
    dpReadOnSU = 15,  // valid on the upper level for a block that runs on the lower one
    dpNotOnNU = 16,
    dpStoredNU = 17,
    dpFastWrite = 18,  // set points, commands, states: the contents of the settings file
    dpSetPointChannel = 19,
    dpCommandChannel = 20,
    dpValueChannel = 21,
    dpStatusChannel = 22,
    dpAlarmChannel = 23,
};

extern const quint32 DataTypeProperties[DataTypeCount];
inline bool HasProperty(quint8 dataType, int bit) {
    return dataType < DataTypeCount && bit < 32 && (DataTypeProperties[dataType] >> bit & 1);
}
// By the names that people write: "Float", "Уставка".
TStorage StorageByName(const QString& name);
TDataType DataTypeByName(const QString& name);
bool IsOperatorWritableAccess(quint8 dataType);
bool IsEditableAccess(quint8 dataType);

// What kind of event a change of the field is: for the archive, and for the messages that operators get (0 is an
// alarm).
quint8 FieldAccessCategory(quint8 dataType, TStorage storage);

// Who sits at the screen; also the level that a field asks for.
enum TSecureMode : quint8 { smOper, smTuning, smAdmin, smSimulate, smEditor };
TSecureMode AccessLevelForType(quint8 dataType);

// What a reference may point at. rkFB designates a whole block, every other kind a field.
enum TRefKind : quint8 {
    rkNone,
    rkFB,
    rkBoolIn,
    rkBoolOut,
    rkFloatIn,
    rkFloatOut,
    rkBool,
    rkByte,
    rkWord,
    rkInt,
    rkLong,
    rkFloat,
    rkStr,
    rkCalc,
    rkFBCalc,
    rkAny,
};
constexpr int RefKindCount = 16;
TRefKind RefKindOf(TStorage storage);                 // what a reference to a field of that kind asks for
bool RefKindAdmits(TRefKind kind, TStorage storage);  // whether such a reference may point at a field of that kind

// What a block does with the target of a reference, and whether it must have one.
enum TRefAccess : quint8 {
    acOptional,         // read; may be empty
    acTrusted,          // read; its trust mode may put a constant or nothing in its place
    acSimulated,        // the same, for simulating an input
    acRequired,         // read; the project check demands it
    acRequiredSU,       // required, and not sent to the lower level
    acOptionalSU,       // optional, and not sent to the lower level
    acOptionalRW,       // read and written; may be empty
    acRequiredRW,       // read and written; required
    acOptionalNoValue,  // names a field whose value is not read; may be empty
    acRequiredNoValue,  // the same, required
    acRequiredRWSU,     // read and written, required, and not sent to the lower level
    acUnused,           // a place that the type keeps free
};
constexpr int RefAccessCount = 12;
constexpr bool IsWritingRef(TRefAccess access) {
    return access == acOptionalRW || access == acRequiredRW || access == acRequiredRWSU;
}
constexpr bool IsRequiredRef(TRefAccess access) {
    return access == acRequired || access == acRequiredSU || access == acRequiredRW || access == acRequiredNoValue ||
           access == acRequiredRWSU;
}
constexpr bool IsUpperLevelRef(TRefAccess access) {
    return access == acRequiredSU || access == acOptionalSU || access == acRequiredRWSU;
}

extern const char16_t* const StorageNames[StorageCount];   // "Логическое", "Слово", …
extern const char16_t* const StorageIdents[StorageCount];  // "fdtBool", "fdtWord", …
extern const char16_t* const DataTypeNames[DataTypeCount];
extern const char16_t* const RefKindNames[RefKindCount];
extern const char16_t* const RefKindPluralNames[RefKindCount];
extern const char16_t* const RefKindIdents[RefKindCount];
extern const char16_t* const RefAccessNames[RefAccessCount];

// Where a block or one of its fields stands in the project. Inside one controller: aggregate 1..63, member (0 the
// aggregate itself), field (0 the block itself). Across controllers: aggregate 253 and the GlobalId for the member.
struct TFBAddr {
    static constexpr quint8 SameAgr = 254, Global = 253, Controller = 255;

    quint32 Agr : 8 = 0;
    quint32 Index : 16 = 0;
    quint32 Field : 8 = 0;

    constexpr TFBAddr() = default;
    constexpr TFBAddr(int agr, int index, int field = 0)
        : Agr(quint8(agr)), Index(quint16(index)), Field(quint8(field)) {}
    static constexpr TFBAddr FromRaw(quint32 raw) { return {int(raw & 0xFF), int(raw >> 8 & 0xFFFF), int(raw >> 24)}; }
    constexpr quint32 Raw() const { return Agr | Index << 8 | quint32(Field) << 24; }
    constexpr explicit operator bool() const { return Raw() != 0; }
    constexpr bool operator==(const TFBAddr& a) const { return Raw() == a.Raw(); }
};
static_assert(sizeof(TFBAddr) == 4);

QString AddressText(TFBAddr a);   // "2.15.0"
QString TypeKeyText(TFBKey key);  // "13.*", "7.0", "6.1.2"
