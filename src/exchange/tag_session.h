// All that a program knows of the plant during one connection to the master server: the project, a tag for each value
// that screens may show, and the current values. Its shape never changes: after a lost connection everything is made
// anew, and the old session lives until the last one who looks at it lets go.
//
// Values arrive in the background and only raise the tag's version. Whoever shows one remembers the version and looks
// when it draws; who reads the version before the value misses nothing. A tag whose value has not come in this
// connection has none: what the project was loaded with says nothing about the plant.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "engine/project.h"
#include "exchange/package.h"

enum TTagFlag : quint8 {
    tfArchived = 2,
    tfTransferred = 4,
    tfPlain = 16,  // computed by the blocks: it is stored without SetFieldValue, since no other field depends on it
};

// What a tag stands for. Both ends of a connection number the tags by themselves, so their order is part of the wire.
struct TTagInfo {
    void* Address = nullptr;  // the field's memory in the project
    quint16 FB = 0;           // GlobalId; 0: a value of the whole system
    quint8 Field = 0;         // 0: a status word, or a value of the system
    TStorage Kind = fdtUnknown;
    TDataType DataType = dtNone;
    quint8 Category = 0;  // FieldAccessCategory; 0 is an alarm
    quint8 Flags = 0;
    quint8 Part = 0;  // which status word, or which value of the system

    bool Writable() const { return HasProperty(DataType, dpSetByUpperLevel); }
    bool IsAlarm() const { return Category == 0 && Flags & tfTransferred; }  // its changes make messages
    bool SameShape(const TTagInfo& other) const;
};

// The tags of the whole system stand first, in this order.
constexpr QStringView SystemBranch = u"SYSTEM";
enum TSystemTag { stSavePrj, stSimPrj, stSecureMode, stHangMainLoop, stMasterDbName, stSlaveDbName, SystemTagCount };

// What a server leaves in SavePrj of a save: 0, or else why the project is not on its disk. A Boolean takes any byte
// but 0 for "true", and that is all that other masters and workstations know of it. They write 1, 2 or 255.
enum TUnsaved : quint8 { unSaved, unFailed, unFileChanged = 16, unFromText, unServedTwice };
QString UnsavedText(quint8 why);

class TTagSession {
public:
    // The values that the project holds now get the time given. Without a time no tag has a value until Apply brings
    // it.
    explicit TTagSession(std::shared_ptr<TProject> project, std::optional<TDateTime> time = 0);

    TProject& Project() const { return *project; }
    int Count() const { return int(infos.size()); }
    const TTagInfo& Info(int tag) const { return infos[size_t(tag)]; }
    TTagAddr Addr(int tag) const { return {Info(tag).FB, Info(tag).Field, tag}; }

    // ── Names: "K1.Mill.Level.XT", "SYSTEM.SimPrj", without regard to case. -1 when no value has that name. For
    // any thread: these lock the project.
    int Find(QStringView path) const;
    QString Name(int tag) const { return Text(tag, &TFieldInfo::Name, &TFB::FieldName); }
    QString Hint(int tag) const { return Text(tag, &TFieldInfo::Caption, &TFB::FieldHint); }
    QString FullName(int tag) const;
    std::pair<int, int> TagsOf(const TFB& fb) const;  // the first one and their number
    int TagOf(const TFB& fb, int field) const;        // -1: the field has none

    // ── Values, for any thread and without the project's lock
    quint32 Version(int tag) const { return values[size_t(tag)].Version.load(std::memory_order_acquire); }
    bool HasCome(int tag) const { return tag >= 0 && Version(tag) != 0; }
    bool HasCome(const TFB& fb, int field) const { return HasCome(TagOf(fb, field)); }
    TFieldValue Value(int tag) const;  // of unknown kind while it has not come
    TDateTime Time(int tag) const { return values[size_t(tag)].Time.load(std::memory_order_relaxed); }

    // ── For the workstation: takes over what the master server says, into the project and the tags. The numbers of
    // alarms go into the list. Items that do not fit this numbering are left out, and the first of them is thrown at
    // the end.
    void Apply(const TFieldsDataBuff& package, std::vector<int>* alarms = nullptr);
    void ExpectAll();  // the server has had its time to tell every value
    // False once the server has sent such an item, or has left one out: the number of a tag that has not come may mean
    // another field there.
    bool FitsServer() const { return fitsServer.load(std::memory_order_relaxed); }

    // ── For the master server. Execute writes the values of a package, commands included, and returns a line for each
    // that was refused; tags that may not be written stay, and references go into the list. A package of another
    // numbering throws before anything is written.
    QStringList Execute(const TFieldsDataBuff& package, std::vector<TFieldItem>& references);
    // Notes every value that the blocks have changed since last time. All of them get one new version, so that a single
    // number tells what a workstation has seen.
    template <class Fn>
    void Refresh(TDateTime time, Fn&& changed) {
        for (const int tag : StoreChanges(time)) changed(tag);
    }
    void Touch(const TFB& fb, int field);  // the next Refresh notes this value, changed or not
    quint32 Newest() const { return newest; }
    void Collect(TFieldsDataBuff& package, quint32 after) const;  // the values that changed after that version
    bool SameShape(const TTagSession& other) const;
    // Grafted fields may trade places or inputs and leave the shape as it was; screens have bound them by their names.
    bool SameGrafts(const TTagSession& other) const { return grafts == other.grafts; }
    bool IsPresent() const;                     // the project would be numbered in the same way now
    void Bind();                                // finds the fields' memory anew after references have changed
    void TakeTimes(const TTagSession& before);  // of an earlier numbering, for the values that have not changed since

private:
    struct TValue {
        std::atomic<quint32> Version{0};  // 0: it has not come
        std::atomic<quint32> Raw{0};      // of a string: its place in texts
        std::atomic<TDateTime> Time{0};

        void Set(quint32 raw, TDateTime time, quint32 version) {
            Raw.store(raw, std::memory_order_relaxed);
            Time.store(time, std::memory_order_relaxed);
            Version.store(version, std::memory_order_release);
        }
    };

    TTagSession() = default;
    void Number();
    void AddSystemTags();
    void AddFields(TFB& fb);
    void AddStatusWords(TFB& fb);
    const std::vector<int>& StoreChanges(TDateTime time);
    void Store(int tag, TDateTime time, quint32 version);
    QString Text(int tag, QString TFieldInfo::*part, QString (TFB::*ofField)(int) const) const;
    bool Fits(const TFieldItem& item) const;
    QString WhyForeign(const TFieldItem& item) const;
    void LeaveOut(const TFieldItem& foreign);
    std::pair<int, int> TagsOf(quint16 id) const;  // 0: the system

    std::shared_ptr<TProject> project;
    std::vector<TTagInfo> infos;
    std::unique_ptr<TValue[]> values;
    std::vector<QString> texts;
    mutable std::mutex textLock;
    std::vector<std::pair<int, int>> tagsOfFB;  // by GlobalId; first the system's
    QStringList grafts;                         // vector and name of every grafted field
    std::vector<int> touched, changes;
    quint32 newest = 1;
    std::atomic<bool> fitsServer{true};
};

// Stores the raw items of a package in their blocks and binds the project anew. A block that refuses its new references
// keeps the old ones; the result tells why, and is empty when all were taken.
QString SetReferences(TProject& project, const std::vector<TFieldItem>& items);
