// A function block: the unit of control logic. A controller, an aggregate, a motor and a calculator are all blocks with
// a place in the project, numbered fields, references to other blocks and a serve operation that the cycle calls.
#pragma once

#include <algorithm>
#include <atomic>
#include <forward_list>
#include <memory>
#include <optional>
#include <span>

#include "base/bytes.h"
#include "base/datetime.h"
#include "engine/declare.h"
#include "engine/field_value.h"
#include "engine/project_state.h"

class TAgr;
class TCalc;
class TDevice;
class TProject;

extern std::atomic<TDateTime> ServerTime;  // the plant's clock as the master server tells it; 0: not yet

// Which list of a block's commands is asked for.
enum TCommandListKind : quint8 {
    cmdCaptions,  // as menus show them
    cmdTable,     // those of a row in a table of blocks
    cmdIdents,    // as programs write them
};

// A numbered message of a block for the operator.
struct TMsgInfo {
    quint8 Kind = 0;  // its level, as of an alarm
    QString Text;
};

// What stands behind a reference: the value that it names, nothing, or a constant.
enum TTrustMode : quint8 { tmReal, tmNone, tmFalse, tmTrue };

struct TFieldState {
    TBool Archive, Transfer;
    quint8 Level = 0;       // lowest TSecureMode that may edit the field
    quint8 StateFlags = 0;  // bits 0..2: archive, transfer, level differ from the type's own
};

// A field that a vector block has grafted onto this one; the value lives in the vector.
struct TExtField {
    TFieldInfo Info;
    quint16 VectorId = 0;
    quint32 VectorKey = 0;
    void* Value = nullptr;
    quint8 Source = 0;  // the field of this block that is the vector's input
};

// A column of a table whose rows are blocks.
struct TTableColumn {
    quint8 Field = 0;
    QString Caption, Unit;  // at most 10 characters each
    quint32 Color = 0;      // 0x00BBGGRR
};

struct TFBDone {
    void operator()(TFB* fb) const;
};
template <class T>
using TFBOwner = std::unique_ptr<T, TFBDone>;
using TFBPtr = TFBOwner<TFB>;

class TFB {
public:
    TFB() = default;
    TFB(const TFB&) = delete;
    virtual ~TFB() = default;
    static const TTypeInfo& StaticInfo();  // no rows: every type's description ends here

    // ── Life. The maker calls Construct once, the owner Done before the end (TFBPtr does).
    void Construct(TDevice* dev, TFBAddr place, const TTypeInfo& type);
    virtual void Constructed() {}  // defaults that depend on the place
    virtual void Done();           // gives back what the block holds in its project
    void InitFields();             // takes a GlobalId and gives the fields their states

    // ── Place and identity
    quint16 Flags = 0;
    bool Failing = false;  // Faults has an entry. The cycle asks every block for this and for Flags: they come first,
                           // so that it reads one cache line of a block that has nothing to do.
    TBool Ok;              // served at least once and ready
    quint16 Kind = 0, Type = 0, Version = 0;
    quint16 Index = 0;
    quint8 AgrNo = 0;
    quint8 Group = 0;  // display group inside the aggregate
    quint16 MenuMask = 65535, MenuMaskTabl = 0, SureMenuMask = 0;
    int OwnFieldCount = 0;

private:
    static TProjectState outsideAnyProject;
    TProjectState* projectState = &outsideAnyProject;  // most types ask for this and the next in every cycle
    const TFB* controller = nullptr;  // dev once more, for the inline gate: this header cannot know TDevice

public:
    std::forward_list<quint32> Faults;  // the operations whose fault has been told; silent until they go well again
    quint16 GlobalId() const { return globalId; }
    quint16 DevNo() const { return devNo; }
    void SetGlobalId(quint16 id);
    TFBKey Key() const { return {Kind, Type, Version}; }
    TFBAddr AddrAs(TFBAddr form, int field) const;  // local, or by GlobalId when form is such an address
    bool HasFlag(int flag) const { return Flags & flag; }
    TDevice* Device() const { return dev; }  // nil only for a block outside any project
    TProject* Project() const;
    TAgr* Aggregate() const;
    bool InProject() const;                             // a working copy of a block stands outside
    bool IsWorkingCopy() const { return workingCopy; }  // known from Constructed on
    const QString& Name() const { return name; }
    void SetName(const QString& s);
    const QString& DisplayName() const { return Comment.isEmpty() ? name : Comment; }
    QString Comment;
    quint16* StatusWordAddr(int i);
    static const TFieldInfo& StatusWordInfo(int i);
    const TTypeInfo& TypeInfo() const { return *type; }
    bool IsOutputModule() const { return type->OutputModule; }
    bool Is(TFBKey key) const { return Kind == key.Kind && Type == key.Type; }  // of any version

    // ── The state of the block's project
    TProjectState& ProjectState() const { return *projectState; }
    TNodeRole NodeRole() const { return projectState->NodeRole; }
    bool NodeRunsPlant() const { return projectState->NodeRunsPlant(); }  // as the runner or as the server
    quint8 SecurityLevel() const { return projectState->SecurityLevel; }
    bool SimPrj() const { return projectState->SimPrj; }
    bool SecondFlag() const { return projectState->Seconds.Flag; }  // a new second began with this cycle
    // The block's controller is simulated on the upper level, so all its blocks run here.
    bool SimulateOnSU() const {
        const int flags = controller ? controller->Flags : 0;
        return (flags & fbUpperOnly) || (projectState->SimulateOnSU && !(flags & fbLowerOnly));
    }

    // ── Fields, numbered from 1: the type's own, then the grafted ones. A module's channels count down from 255.
    int FieldCount() const { return OwnFieldCount + int(ext.size()); }
    virtual int FieldLimit() const { return 255; }  // the highest number that own and grafted fields may take
    const TFieldInfo* FldInfoByIndex(int n) const;  // nil for a channel
    void* FieldAddr(int n);
    const void* FieldAddr(int n) const { return const_cast<TFB*>(this)->FieldAddr(n); }
    TTarget Field(int n);
    const TFieldInfo* FieldInfoByName(QStringView name) const;
    int FieldNumberByName(QStringView name) const;  // without regard to case; 0: none
    QString FieldName(int n) const;
    QString FieldHint(int n) const;  // the caption
    TDataType FieldDataType(int n) const;
    TStorage FieldStorageKind(int n) const;  // also of a channel, which has no descriptor
    const std::vector<TExtField>& ExtFields() const { return ext; }
    TFB* ExtFieldVector(int n, int* sourceField) const;  // the vector behind an extension field

    std::vector<TFieldState> States;
    // Whether the changes of a field go to the archive, and to the workstations.
    virtual bool FieldArchiveFlag(int n) const {
        return n > 0 && n <= int(States.size()) && States[size_t(n - 1)].Archive;
    }
    virtual bool FieldTransferFlag(int n) const {
        return n > 0 && n <= int(States.size()) && States[size_t(n - 1)].Transfer;
    }
    void NotifyFieldChange(int n) const;  // an archived value is worth a record now
    virtual void InitFieldState(int n);   // the flags and the level that the type gives the field
    void InitFieldStates();
    virtual bool FieldEnabled(int) const { return true; }  // false: in this block the field is not in use
    virtual void FieldExtraInfo(int, int) {}               // the flags of a field were changed by hand

    // ── Values
    TFieldValue FieldValue(int n) const;  // of kind fdtUnknown where there is none, and for a field that holds a block
    // Writes a field with all that follows from it: the command that it is, and what the block makes of it. True: the
    // value is stored. A value of another kind than the field's throws.
    bool SetFieldValue(int n, const TFieldValue& value);
    // The same for a member, which says the number and the kind: feeder->Set<&TFeeder::EdVal>(rest)
    template <auto M>
    bool Set(const typename TMemberOf<decltype(M)>::Value& value) {
        constexpr TStorage kind = StorageOf<typename TMemberOf<decltype(M)>::Value>();
        return SetFieldValue(DeclaredRow(type->FindField<M>()), TFieldValue::Read(kind, &value));
    }
    // The same for what people order or enter through a menu or an input where the project else decides, in a tuning or
    // a state: it outlives a restart, until somebody tunes the field in a form.
    template <auto M>
    void SetKept(const typename TMemberOf<decltype(M)>::Value& value) {
        const int n = DeclaredRow(type->FindField<M>());
        const TFieldValue said = SaidOfField(n);
        if (Set<M>(value)) KeepField(n, said);
    }
    // The value that the field has whenever the settings are written. It holds over a new build of the plant, unless it
    // is what the project said before somebody set it.
    void KeepField(int n, const TFieldValue& said = {});
    bool IsFieldKept(int n) const;
    // The rows of which the field's value names one, counted from 1: a block by its full name, else the text. In a
    // changed plant the choice is found by them. Nothing: the value is no choice.
    virtual std::optional<QStringList> ChoiceRows(int) const { return {}; }
    // Whether a kept value could set a machine going with nobody asking. It then returns after a short stop alone.
    virtual bool SetsGoing(int, const TFieldValue&) const { return false; }
    // A program's write through a reference: done only where an operator might, and marks no file as changed.
    void SetFieldFromProgram(int n, const TFieldValue& value);
    bool IsFieldZero(int n) const;
    virtual void ResetTEPField(int) {}                           // the interval has ended: the field begins anew
    virtual void ResetTEPs();                                    // the same for all own fields of that data type
    virtual bool FieldValueValid(const TFieldInfo* info) const;  // whether this node knows the value; nil: a channel
    // Whether the value here is the plant's. In a workstation all that the server does not tell stays as the project
    // was loaded, so whoever shows a value asks first. A member that is no field is known only where the plant runs.
    bool KnowsField(int n) const;
    bool KnowsMember(const void* member) const;  // of this block; one that holds a field counts as that field
    bool KnowsInput(int ref) const;              // what stands behind a reference
    bool CanOperatorSetField(int n) const;
    bool CanSetField(int n) const;
    QString FieldValueText(int n) const;
    QString Unit() const;  // of measure, which the block keeps in its field EU; empty: it has none
    virtual QString ValueName(int n, const TFieldValue& value) const;   // as people read it; empty: the plain number
    virtual QString ValueIdent(int n, const TFieldValue& value) const;  // as programs write it; empty: it has no name
    QString ValueNameHooked(int n, const TFieldValue& value) const;
    QString ValueIdentHooked(int n, const TFieldValue& value) const;
    virtual quint8 FieldAlarmState(int n) const;  // the level of an alarm field at its present value (AlarmLevels)
    quint8 AlarmLevel(int n) const;

    // ── Commands
    virtual const TFieldInfo* CommandFieldInfo() const { return nullptr; }  // the field that menus write to
    virtual QString CommandList(TCommandListKind kind) const;               // from command 1 on, with ";" between
    QString CommandName(qint32 value, TCommandListKind kind) const;
    virtual int FirstMenuBit() const { return 0; }  // the bit of MenuMask that allows command 1
    void RunCommand(const TFieldInfo& info);
    virtual void ExecCommand(int) {}  // does the command that stands in this field
    virtual void CommandToNU(int) {}  // the same for a block of the lower level: readies it for sending

    // ── References
    std::vector<TFBAddr> Refs;
    quint32 RefModes = 0;     // two bits a reference, 1..16
    quint16 RefLockMask = 0;  // bit n-1: reference n is for smEditor alone
    int RefCount() const { return int(Refs.size()); }
    TFBAddr RefAt(int n) const { return n > 0 && n <= RefCount() ? Refs[size_t(n - 1)] : TFBAddr(); }
    virtual void SetNRefs(int n);                        // throws unless the type may have that many
    virtual const TRefInfo* RefInfo(int n) const;        // nil: no such reference; may hold only until the next call
    virtual int EditableRefCount() const { return -1; }  // the first so many may be changed; -1: as the catalogue says
    int RefTrustMode(int n) const { return n >= 1 && n <= 16 ? int(RefModes >> (2 * n - 2) & 3) : 0; }
    void SetRefTrustMode(int n, int mode);
    void StoreRefTrustMode(int n, int mode);                    // binds nothing anew
    void SetKeptTrustMode(int n, int mode);                     // as people have ordered: it outlives a restart
    virtual quint32 PlantRefModes() const { return RefModes; }  // also while simulation has others
    int PlantTrustMode(int n) const { return int(PlantRefModes() >> (2 * n - 2) & 3); }
    void LockRef(int n, bool on) { RefLockMask = quint16((RefLockMask & ~(1 << (n - 1))) | int(on) << (n - 1)); }
    bool MaskBitClear(int n) const { return n < 1 || n > 16 || !(RefLockMask >> (n - 1) & 1); }
    TTarget RefTarget(int n) const;        // what reference n names
    TTarget RefTargetByMode(int n) const;  // the same, unless its trust mode puts a constant or nothing there
    virtual void PreInitRefs() {}          // called for all blocks before the first InitRefs of a pass
    virtual void InitRefs();               // binds every row; types add what a row cannot say

    // ── Life in the cycle
    virtual int ChildCount() const { return 0; }  // the size that the file keeps: members, user fields, channels
    virtual void SetChildCount(int n) { Assert(n == 0); }  // called before anything else is loaded
    virtual void Start() {}                                // once, when the references are bound; on a workstation too
    // The work of ports, monitors and dispatchers before the aggregates are served; the controller waits for their Ok.
    // This one takes the block off that list, so an override doesn't call it.
    virtual void PresServe();
    virtual void Serve() {}  // one cycle
    // The gate of most types: a block of the lower level stands still here unless everything is simulated.
    bool RunsElsewhere() const { return HasFlag(fbLowerOnly) && !SimulateOnSU(); }

    // ── Stored form (flags: TStreamFlag of engine/image.h). Extra data comes and goes as one block whose length the
    // stream keeps, so no type can read past its own.
    virtual void LoadExtra(TByteReader& block, quint32 flags);  // what stands behind the fields
    virtual void SaveExtra(TByteWriter& block, quint32 flags);
    virtual void BeforeLoadFields(TByteReader&, quint32) {}  // what defines the fields, and so stands before them
    virtual void BeforeSaveFields(TByteWriter&, quint32) {}
    virtual void LoadSettingsExtra(TByteReader&) {}  // what the settings file keeps over a restart beside the fields
    virtual void SaveSettingsExtra(TByteWriter&) {}
    virtual QStringList SettingsExtraNames() const { return {}; }  // of each four bytes of it
    void CopyFrom(TFB& source);
    // A copy for a form to edit, of any block or controller. It has the same place and GlobalId, but the project
    // doesn't know it; it must go before the project does.
    TFBPtr MakeWorkingCopy();
    // What a project text says of this type beyond fields and references: "@program", "@field", "@condition".
    virtual void Define(const QString& what, const QString& text);
    virtual QStringList Definitions() const { return {}; }  // their forms: "@field NAME KIND [ACCESS]"
    virtual bool CodeFitsOnline() const { return false; }   // its program can be sent to a running controller

    // ── What people are told
    virtual QString GetExtraText() const { return {}; }  // the extra data in words, for listings and comparisons
    virtual QString CheckConfig() { return {}; }         // one line a finding
    virtual std::optional<TMsgInfo> MessageInfo(int) const { return {}; }     // the message of that number
    void FieldChangeHook(int message) const;                                  // announces it
    virtual std::span<const TTableColumn> GetTableRef() const { return {}; }  // the block is a row with these columns
    virtual TCalc* GetCalc() { return nullptr; }                              // the program of a calculator

protected:
    // What a type adds to a write; each override calls its base's. A workstation mirrors the plant: there nobody asks
    // Accepts, and nothing is undone.
    virtual bool Accepts(int n, TFieldValue& value);  // before: may refuse the value, or correct it
    // After: what follows from the new value. When it throws, a command is taken back; a type whose writes change other
    // fields too says WholeUndo in its description, and then all its fields get back what they had.
    virtual void FieldWritten(int) {}

    // For types whose fields are not all rows; n is 1..OwnFieldCount.
    virtual const TFieldInfo* OwnFieldInfo(int n) const { return type->Field(n); }
    virtual void* OwnFieldAddr(int n);
    // For modules; n is above FieldLimit. Empty where there is no such channel.
    virtual TTarget ChannelField(int) { return {}; }
    virtual QString ChannelFieldName(int) const { return {}; }
    // Own fields come or go at the end, after their storage has changed; grafted fields stay behind them.
    void SetOwnFieldCount(int n);
    void CheckOwnFieldCount(int n) const;  // throws before anything has changed

private:
    friend class TFBVect;
    friend class TProject;

    TFieldValue SaidOfField(int n) const;  // by the project, before somebody set it

    const TTypeInfo* type = nullptr;
    TDevice* dev = nullptr;
    quint16 globalId = 0, devNo = 0;
    bool workingCopy = false;
    QString name;
    std::vector<TExtField> ext;
};

// Joins a type's own rows with those of its base.
template <class T, class Base>
class TFBType : public Base {
public:
    static const TTypeInfo& StaticInfo() {
        static const TTypeInfo info = [] {
            TTypeInfo joined = TTypeInfo::Join(Base::StaticInfo(), T::Describe());
            joined.SharesStates = SharesStates();
            joined.BoundByRows = BoundByRows() && std::ranges::none_of(joined.Fields, &TFieldRow::Elsewhere);
            return joined;
        }();
        return info;
    }

    template <auto M>
    static int FieldNo() {
        return ::FieldNo<M, T>();
    }
    template <auto M>
    static int RefNo() {
        return ::RefNo<M, T>();
    }
    // Whether n is the field of one of these members.
    template <auto... M>
    static bool IsField(int n) {
        return ((n == FieldNo<M>()) || ...);
    }
    // How many rows there are; what a project adds stands behind them.
    static int FixedFields() { return int(StaticInfo().Fields.size()); }
    static int FixedRefs() { return int(StaticInfo().Refs.size()); }

private:
    // An operation that no type on the way has overridden is still a member of TFB.
    static constexpr bool SharesStates() {
        return requires {
            requires std::is_same_v<decltype(&T::OwnFieldInfo), const TFieldInfo* (TFB::*)(int) const>;
            requires std::is_same_v<decltype(&T::InitFieldState), void (TFB::*)(int)>;
        };
    }
    static constexpr bool BoundByRows() {
        return requires {
            requires std::is_same_v<decltype(&T::InitRefs), void (TFB::*)()>;
            requires std::is_same_v<decltype(&T::LoadExtra), void (TFB::*)(TByteReader&, quint32)>;
        };
    }
};

// A row of the base once more, so that a type changes only what differs: Again<TUlu>(u"AlarmNo").Names(alarms)
template <class Base>
TFieldRow Again(QStringView name) {
    for (const TFieldRow& row : Base::StaticInfo().Fields)
        if (row.Name == name) return row;
    throw EAssert(u"У базового типа нет поля "_s + name.toString());
}

// The base of most types: the first field takes commands.
class TFBObj : public TFBType<TFBObj, TFB> {
public:
    qint32 Command = 0;
    static TTypeDesc Describe();
    const TFieldInfo* CommandFieldInfo() const override { return FldInfoByIndex(FieldNo<&TFBObj::Command>()); }
};

// Through these hooks the alarm modifier blocks replace the value texts and alarm levels that the types give.
struct TDisplayHooks {
    void (*ValueName)(const TFB&, int n, const TFieldValue& value, QString& text) = nullptr;
    void (*ValueIdent)(const TFB&, int n, const TFieldValue& value, QString& text) = nullptr;
    void (*AlarmLevel)(const TFB&, int n, const TFieldValue& value, quint8& level) = nullptr;
};
extern TDisplayHooks DisplayHooks;

// Called in a catch block: says which block failed and why, once until the same operation goes well again, and lets the
// plant go on.
void FBExceptionReport(QStringView where, TFB* fb);
void ForgetFault(QStringView where, TFB& fb);

// False when fn has failed. A step that does not run in every cycle needs a Guarded of its own, with its own "where":
// otherwise the idle cycles count as success, and a lasting fault is told again and again.
template <class Fn>
bool Guarded(QStringView where, TFB* fb, Fn&& fn) {
    try {
        fn();
        if (fb && fb->Failing) [[unlikely]]
            ForgetFault(where, *fb);
        return true;
    } catch (...) {
        FBExceptionReport(where, fb);
        return false;
    }
}
