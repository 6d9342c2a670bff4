// How a type of function block is declared: one row a field, one row a reference, in the order that people see. The
// rows answer by themselves for addressing, files, network, forms and checks; a type writes only what it does.
//
//     struct TSetD final : TFBType<TSetD, TFBObj> {
//         qint32 TImp = 0;
//         TBool Status;
//         TOut<TBool> Output;
//         static TTypeDesc Describe() {
//             return {{fkPoint, 6}, fbLink,
//                     {F<&TSetD::TImp>(u"TImp"_s, u"Время импульса"_s, dtTuning), …},
//                     {R<&TSetD::Output>(rkBoolOut, u"DO1"_s, u"Дискретный выход"_s, acOptionalRW), …}};
//         }
//     };
//
// A row for a member that the base has declared takes the place of the base's row; any other row follows the last,
// unless it says Before or InPlaceOf. Nobody counts rows: FieldNo<&TSetD::TImp>() and RefNo<&TSetD::Output>() ask them.
#pragma once

#include <type_traits>
#include <vector>

#include "base/errors.h"
#include "base/ticks.h"
#include "engine/field_types.h"

// Names of a field's values, the index being the value; beyond the end a value has no name.
struct TValueNames {
    std::vector<QString> Texts, Idents;
    QString Text(qint64 v) const { return v >= 0 && v < qint64(Texts.size()) ? Texts[size_t(v)] : QString(); }
    QString Ident(qint64 v) const { return v >= 0 && v < qint64(Idents.size()) ? Idents[size_t(v)] : QString(); }
};
extern const TValueNames NoYes, OffOn, ClosedOpen, ResetSet;  // "Нет"/"Да", "Выкл."/"Вкл.", "Закр."/"Откр.", …
extern const TValueNames AlarmLevels;                         // "Не определено" … "Авария": 0..6

struct TFieldInfo {
    QString Name, Caption;
    quint8 Number = 0;
    TDataType DataType = dtNone;
    TStorage Storage = fdtUnknown;
    quint8 AlarmLevel = 0;  // of a non-zero alarm; 0: the rule of its storage kind
    const TValueNames* Values = nullptr;
};

// Tells one member from all others. It is a hash of the member's full name, because an address may differ from library
// to library.
using TMemberId = quint64;
template <auto M>
consteval TMemberId MemberId() {
    TMemberId hash = 0xCBF29CE484222325;
    for (const char c : __PRETTY_FUNCTION__) hash = (hash ^ quint8(c)) * 0x100000001B3;
    return hash;
}

// Which member a row declares, and where it wants to stand among the rows before it.
template <class Row>
struct TRowPlace {
    TMemberId Member = 0, Replaced = 0, Next = 0;

    template <auto M>
    Row InPlaceOf() && {
        Replaced = MemberId<M>();
        return static_cast<Row&&>(*this);
    }
    template <auto M>
    Row Before() && {
        Next = MemberId<M>();
        return static_cast<Row&&>(*this);
    }
};

struct TFieldRow : TFieldInfo, TRowPlace<TFieldRow> {
    void* (*At)(TFB&) = nullptr;
    bool Elsewhere = false;  // the value may lie behind a reference, so whoever points at it is bound after this block
    QByteArray Stored = {};  // the name and the storage kind as an image holds them before the value

    TFieldRow Names(const TValueNames& names) && {
        Values = &names;
        return std::move(*this);
    }
    TFieldRow Alarm(int level) && {
        AlarmLevel = quint8(level);
        return std::move(*this);
    }
};

struct TRefInfo {
    TRefKind Kind = rkNone;
    QString Name, Caption;
    quint16 TargetKind = 0, TargetType = 0;  // 0: any; fkTypeGroup: TargetType is a TTypeGroup
    TRefAccess Access = acOptional;
    bool (*Check)(const TFB& candidate, QString& refusal) = nullptr;
};

// What an address stands for: the block, and with a field number also the field's descriptor and value.
struct TTarget {
    TFB* FB = nullptr;
    const TFieldInfo* Info = nullptr;
    void* Value = nullptr;
    TStorage Storage = fdtUnknown;
    // What a trust mode puts in the place of a value: wide enough for a number of any kind.
    bool IsConstant() const { return Value && !FB; }
};

struct TRefRow : TRefInfo, TRowPlace<TRefRow> {
    void (*Bind)(TFB&, const TTarget&) = nullptr;
    bool ByMode = false;  // the trust mode may replace the value by False, True or nothing
    quint8 Number = 0;
    QByteArray Stored = {};  // the name as an image holds it

    TRefRow Target(TFBKey key) && {
        TargetKind = key.Kind, TargetType = key.Type;
        return std::move(*this);
    }
    TRefRow Target(TFBKind kind) && { return std::move(*this).Target({kind, 0}); }
    TRefRow Target(TTypeGroup group) && { return std::move(*this).Target({fkTypeGroup, group}); }
    TRefRow Trusted() && {
        ByMode = true;
        return std::move(*this);
    }
    TRefRow Checked(bool (*check)(const TFB&, QString&)) && {
        Check = check;
        return std::move(*this);
    }
};

struct TCommandRow {
    QString Caption, Ident = {};
};

// Flags word of a block. The bits from fbSetPointsChanged on are marks of the running plant.
enum TFBFlag : quint16 {
    fbNoFlags = 0,
    fbUpperOnly = 1 << 0,  // exists only on the upper level
    fbSqlCapable = 1 << 1,
    fbSqlUsed = 1 << 2,
    fbLowerOnly = 1 << 3,  // runs only on the lower level
    fbLink = 1 << 4,       // supports the efficient link between the levels
    fbSetPointsChanged = 1 << 5,
    fbCommandsChanged = 1 << 6,
    fbChannelsChanged = 1 << 7,
    fbTrustChanged = 1 << 8,
    fbRefsChanged = 1 << 9,
    fbDataReceived = 1 << 10,
    fbInternalChanged = 1 << 11,
    fbInitRefsOnData = 1 << 12,
    fbDirectivesChanged = 1 << 13,
};

struct TTypeDesc {
    TFBKey Key;
    int Flags = fbNoFlags;
    std::vector<TFieldRow> Fields = {};
    std::vector<TRefRow> Refs = {};
    std::vector<TCommandRow> Commands = {};
    bool OwnRefsOnly = false;   // the base's references do not exist in this type
    bool OutputModule = false;  // its channels are written on the upper level and sent down; heirs inherit it
    bool WholeUndo = false;     // a write that throws leaves all its fields as they were; heirs inherit it
};

// A type's rows joined with those of its base, numbered from 1; made once, shared by every block of the type.
struct TTypeInfo : TTypeDesc {
    static TTypeInfo Join(const TTypeInfo& base, TTypeDesc desc);
    // For the loading of an image, set by TFBType. Blocks with equal flags begin with equal field states; the rows
    // alone bind the references.
    bool SharesStates = false, BoundByRows = false;
    const TFieldRow* Field(int n) const { return n > 0 && n <= int(Fields.size()) ? &Fields[size_t(n - 1)] : nullptr; }
    const TRefRow* Ref(int n) const { return n > 0 && n <= int(Refs.size()) ? &Refs[size_t(n - 1)] : nullptr; }

    // The number of a member's row in this very type, which may have moved the rows of its base; 0: it has none.
    template <auto M>
    int FindField() const {
        return NumberOf(Fields, MemberId<M>());
    }
    template <auto M>
    int FindRef() const {
        return NumberOf(Refs, MemberId<M>());
    }
    // For rows without a member. A name that no row has is a fault of the program: these throw.
    int FieldNamed(QStringView name) const;
    int RefNamed(QStringView name) const;

private:
    template <class Row>
    static int NumberOf(const std::vector<Row>& rows, TMemberId member) {
        for (const Row& row : rows)
            if (row.Member == member) return row.Number;
        return 0;
    }
};

template <class T>
constexpr TStorage StorageOf() {
    using std::is_same_v;
    if constexpr (std::is_enum_v<T>)
        return StorageOf<std::underlying_type_t<T>>();
    else if constexpr (is_same_v<T, TBool>)
        return fdtBool;
    else if constexpr (is_same_v<T, quint8>)
        return fdtByte;
    else if constexpr (is_same_v<T, quint16>)
        return fdtWord;
    else if constexpr (is_same_v<T, qint16>)
        return fdtInt;
    else if constexpr (is_same_v<T, qint32> || is_same_v<T, quint32> || is_same_v<T, TTickTimer>)
        return fdtLong;
    else if constexpr (is_same_v<T, float>)
        return fdtFloat;
    else if constexpr (is_same_v<T, QString>)
        return fdtStr;
    else if constexpr (is_same_v<T, TFB*>)
        return fdtFB;
    else
        static_assert(!sizeof(T), "no storage kind holds this type");
}

template <class M>
struct TMemberOf;
template <class C, class V>
struct TMemberOf<V C::*> {
    using Class = C;
    using Value = V;
};

int DeclaredRow(int number);  // throws for 0

// The number of a member's field or reference in type In; a cycle can afford it, the rows are asked only once. Inside a
// type these names mean that type's own rows (TFBType). They need finished rows, so neither the type's own Describe nor
// the initialiser of a global may call them.
template <auto M, class In = typename TMemberOf<decltype(M)>::Class>
int FieldNo() {
    static const int n = DeclaredRow(In::StaticInfo().template FindField<M>());
    return n;
}
template <auto M, class In = typename TMemberOf<decltype(M)>::Class>
int RefNo() {
    static const int n = DeclaredRow(In::StaticInfo().template FindRef<M>());
    return n;
}

template <auto M>
TFieldRow F(const QString& name, const QString& caption, TDataType type) {
    using O = TMemberOf<decltype(M)>;
    TFieldRow row{{name, caption, 0, type, StorageOf<typename O::Value>()}, {MemberId<M>()}};
    row.At = [](TFB& fb) -> void* { return &(static_cast<typename O::Class&>(fb).*M); };
    return row;
}
// A field whose value is not a member: a process-wide flag, a value that lives in another block.
inline TFieldRow FieldAt(const QString& name, const QString& caption, TDataType type, TStorage storage,
                         void* (*at)(TFB&)) {
    TFieldRow row{{name, caption, 0, type, storage}, {}};
    row.At = at;
    row.Elsewhere = true;
    return row;
}

// Thrown where a block reads or writes through a reference that nothing stands behind: the block's fault is told, and
// the others go on.
class EUnassigned : public EError {
public:
    EUnassigned() : EError(QStringLiteral("Обращение по неназначенной ссылке")) {}
};
[[noreturn]] void ThrowUnassigned();

// A bound input: reads the value that the reference names; false while nothing stands behind it. A field of another
// size than the input expects is no value for it (the project check names it), so foreign memory is never read.
template <class T>
class TIn {
public:
    explicit operator bool() const { return value; }
    const T& operator*() const {
        if (!value) [[unlikely]]
            ThrowUnassigned();
        return *value;
    }
    T Or(T otherwise) const { return value ? *value : otherwise; }
    void Bind(const TTarget& t) {
        const bool fits = Fits(t.Storage) || (t.IsConstant() && StorageOf<T>() <= fdtFloat);
        value = fits ? static_cast<const T*>(t.Value) : nullptr;
    }
    void BindTo(const T& own) { value = &own; }
    const T* Get() const { return value; }

    static constexpr bool Fits(TStorage s) {
        constexpr TStorage own = StorageOf<T>();
        if constexpr (own == fdtBool || own == fdtByte)
            return s >= fdtBool && s <= fdtFloat;
        else if constexpr (own == fdtWord || own == fdtInt)
            return s == fdtWord || s == fdtInt || s == fdtLong;
        else
            return s == own;
    }

private:
    const T* value = nullptr;
};

// A bound output: the same, written through.
template <class T>
class TOut {
public:
    explicit operator bool() const { return value; }
    T& operator*() const {
        if (!value) [[unlikely]]
            ThrowUnassigned();
        return *value;
    }
    void Bind(const TTarget& t) { value = t.Storage == StorageOf<T>() ? static_cast<T*>(t.Value) : nullptr; }
    T* Get() const { return value; }

private:
    T* value = nullptr;
};

// M is a TIn, a TOut, a pointer to a block of some type, or anything with Bind(const TTarget&).
template <auto M>
TRefRow R(TRefKind kind, const QString& name, const QString& caption, TRefAccess access) {
    using O = TMemberOf<decltype(M)>;
    TRefRow row{{kind, name, caption, 0, 0, access}, {MemberId<M>()}};
    row.Bind = [](TFB& fb, const TTarget& target) {
        auto& slot = static_cast<typename O::Class&>(fb).*M;
        if constexpr (std::is_pointer_v<typename O::Value>)
            slot = target.Info || target.Value ? nullptr : dynamic_cast<typename O::Value>(target.FB);
        else
            slot.Bind(target);
    };
    return row;
}
// A reference that its type resolves by itself.
inline TRefRow Ref(TRefKind kind, const QString& name, const QString& caption, TRefAccess access) {
    return TRefRow{{kind, name, caption, 0, 0, access}, {}};
}
