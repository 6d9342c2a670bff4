// A project: up to 15 controllers that know each other's blocks by GlobalId. A program may hold several (the running
// one, one that is being loaded, one from an archive); a thread works on the one it is bound to.
#pragma once

#include <mutex>

#include "base/datetime.h"
#include "engine/device.h"
#include "engine/kept_values.h"

class TShiftList;

// A worker that needs its names holds it by weak_from_this.
class TProject : public TProjectState, public std::enable_shared_from_this<TProject> {
public:
    TProject() = default;
    ~TProject() { Clear(); }
    TProject(const TProject&) = delete;

    // ── Contents
    TDevice* Dev(int n) const { return n > 0 && n <= MaxControllers ? devs[size_t(n)].get() : nullptr; }
    TDevice& AddDevice(int n);
    int ControllerCount() const;
    int CountFBs() const;
    void Clear();
    template <class Fn>
    void ForEachFB(Fn&& fn) {
        for (int d = 1; d <= MaxControllers; ++d)
            if (TDevice* dev = Dev(d)) dev->ForEachFB(fn);
    }

    // ── Finding blocks
    TFB* FBByGlobalId(int id) const { return id > 0 && id < int(byId.size()) ? byId[size_t(id)] : nullptr; }
    int MaxGlobalId() const { return maxGlobalId; }
    TDevice* ControllerByName(QStringView name) const;
    QString GetFullFBName(const TFB* fb) const;
    TFB* FindFBByPath(QStringView path) const;  // "Controller.Aggregate.Block"
    TFBAddr TextToFBRef(TDevice* from, QStringView text) const;
    TFBAddr TextToFieldRef(TDevice* from, QStringView text) const;

    // ── References. Whoever changes several at once brackets them with BeginUpdate and EndUpdate.
    void InitAllRefs();
    void BindingsWentStale();  // a field came or went: a pass of InitAllRefs that is under way is followed by another
    // Gives the grafted fields the order that loading the project's image would give them, and binds everything anew.
    void Regraft();
    void RefChanged(TFB& fb, int n);
    bool RefsChanged() const { return refsChanged; }  // and not yet bound anew
    void BeginUpdate() { ++updateLock; }
    void EndUpdate();
    void MarkRefChanged(TFB& fb, int n);  // the same without binding anything anew
    // After loading: references to a vector's fields become references to the fields on the hosts. False when there was
    // nothing to turn.
    bool FixVectorRefs();
    // Redirects references after count fields moved to another block; references to later fields of "from" move down.
    void MoveFieldRefs(const TFB& from, int first, int count, const TFB& to, int toFirst);
    // Fields of fb were deleted (m = 0), inserted (n = 0), moved from n to m, or exchanged: everybody's references
    // follow.
    bool RenumberFieldRefs(TFB& fb, int n, int m, bool exchange = false, bool initRefs = true);
    bool RemapRefsAfterLayoutChange(TFB& fb, const TFB& newLayout);

    bool CheckMasterAgrChain(int id) const;
    void CheckMasterAgrs();

    // Blocks that others look up by their type, in the order of their making. Some may not stand in the project yet.
    std::vector<TFB*> DataProcedures, CalcInstances;

    // ── Running
    void Start();
    void ResetTEPs();
    TDateTime StartTime = 0;
    TDateTime LastServed = 0;  // before this start, as the settings file tells; 0: it doesn't
    bool StoodLong = false;    // before this start, for more than three minutes: nothing may start by what was kept
    bool IsNewBuild = false;   // another project file ran before this start
    TShiftList* Shifts = nullptr;
    int CurrentShift = -1;

    // ── Files
    QString FileName;      // full path of the project file last loaded
    quint32 FileMark = 0;  // the checksum of that file
    void LoadFromFile(const QString& name);
    void Load(QByteArrayView image);  // shows what is wrong and throws EAbort; then the project is empty
    QByteArray Save();
    QString GetName() const;
    QString GetSettingsFileName() const;
    bool IsQXLFile() const;
    bool IsUnderscoreFile() const;  // "_Mill.QXP" is the project that simulates the plant for "Mill.QXP"
    void LoadSettings();
    void SaveSettings();
    bool TakeSettings(QByteArrayView settings);  // false when something has found no place
    bool KeepsSettings() const;                  // it is served from an image
    bool IsTrial = false;                        // another server has its files: they are read, and left as they are
    quint32 SettingsStamp = 0;
    // 1 the settings file is ignored, 2 it is read at any age, but for what could set a machine going
    quint8 SettingsMode = 0;
    TKeptValues Kept;  // what the project said when it was last started; its Value holds nothing of the present
    TKeptOrders Orders;

    int ExtensionCount = 0;     // keys given to grafted elements; 0: nothing is grafted
    quint32 NameChanges = 0;    // counts renamings, so that names derived from others know when they are stale
    quint32 LayoutChanges = 0;  // grows whenever fields may have come, gone or moved in memory
    bool Loading = false;       // an image is being read: grafted fields still have the names stored in it

private:
    friend class TFB;
    friend class TProjectDataLock;
    void Register(TFB& fb, quint16 id);
    void Release(TFB& fb);
    void BindStoredRefs();

    std::array<TFBOwner<TDevice>, MaxControllers + 1> devs;
    std::vector<TFB*> byId;
    int maxGlobalId = 0;
    int updateLock = 0;
    bool refsChanged = false, refInitBusy = false, refInitAgain = false;
    mutable std::recursive_mutex dataLock;
};

// The project of the calling thread: the one it is bound to, otherwise the program's own.
TProject* GetProject();
TProject& GlobalProject();
void BindThreadToProject(TProject* project);

class TProjectScope {
public:
    explicit TProjectScope(TProject* project);
    ~TProjectScope();
    TProjectScope(const TProjectScope&) = delete;

private:
    TProject* before;
};

// On a workstation the connection's thread writes into the blocks while windows look at them. Both hold this lock for
// everything that they ask of a block or its working copy, names included: even a const call may fill a cache. Only the
// block's address, key, place and GlobalId may be used without it. Binds the thread to the project meanwhile. Never
// held while waiting for a thread, the server or a person, and never for two projects at once.
class TProjectDataLock {
public:
    explicit TProjectDataLock(TProject& project) : locked(project.dataLock), bound(&project) {}
    // For a thread that the holder may be waiting for.
    TProjectDataLock(TProject& project, std::try_to_lock_t how) : locked(project.dataLock, how), bound(&project) {}
    explicit operator bool() const { return locked.owns_lock(); }

private:
    const std::unique_lock<std::recursive_mutex> locked;
    const TProjectScope bound;
};
