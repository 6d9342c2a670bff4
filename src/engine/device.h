// A controller: owns the aggregates of one control node, resolves the addresses that its blocks hold, and runs their
// cycle. The node's own state (link, master role, saving) are ordinary fields, so screens and archives see them too.
#pragma once

#include <array>

#include "engine/aggregate.h"
#include "engine/companion.h"

constexpr int MaxControllers = 15;

enum TDeviceStatus : quint8 {
    dsTurnedOff,
    dsNoMaster,
    dsWaitImit,
    dsWaitIO,
    dsWaitLink,
    dsArch,
    dsNoServe,
    dsOn,
    dsAttach,
    dsCheck,
};

class TFBData;
class TFBVect;

class TDevice final : public TFBType<TDevice, TFBObj> {
public:
    TBool Real48 = true;
    qint32 MaxSaveDelay = 18000, SavePause = 6000, SaveSettingsPeriod = 60000;
    quint16 SaveBytePerScan = 100, SaveFBPerScan = 1, Incarn = 0, QxcMaxFBSize = 100, QxcMaxOnlineData = 1024;
    quint16 LowSaveCnt = 0, LowResetCount = 0, DevIndex = 0;
    qint32 QxcCrc32 = 0;
    TBool ShowSaveTime, NotLink = true, CanLocalOutput, CanRemoteOutput, LowSimPrj, LowSaveError, LowResetByPower,
                        IsMaster, UseLowLevel, FirstScan, CanImit = true;
    quint8 TurnedOff = 0, Status = dsTurnedOff;
    TTickTimer SinceFirstScan;

    explicit TDevice(TProject* project = nullptr) : project(project) {}
    static TTypeDesc Describe();
    void Constructed() override;
    void Done() override;
    TProject* OwnerProject() const { return project; }

    // ── The cycle
    void Start() override;
    void PresServe() override;
    void Serve() override;
    void ServeAggregates();
    TFB* LinkFB() const { return linkFB; }  // known once the aggregates have started
    // The pre-serve list. A block that is added is served first; false when the block to remove was not listed.
    void AddToPresServe(TFB& fb);
    bool RemoveFromPresServe(const TFB& fb);
    // A block leaves the project: the cycle lets go of it. Whoever removed it calls InitAllRefs before the next cycle.
    void Forget(const TFB& fb);
    void ExecCommand(int n) override;
    void ResetSaveTimer();
    void ClearChangeFlags();
    void ResetTEPs() override;
    bool LinkBusy = false;
    std::unique_ptr<TCompanion> Companion;  // only under external simulation

    // ── What it owns. The lists are in project order.
    int ChildCount() const override;
    void SetChildCount(int) override {}
    TAgr* Agr(int n) const { return n > 0 && n <= MaxAggregates ? agrs[size_t(n)].get() : nullptr; }
    void SetAgr(int n, TFBOwner<TAgr> agr);
    std::vector<TFBData*> VectorList;           // containers whose field names are known in the whole controller
    std::vector<TFBVect*> Extenders();          // vectors that graft fields onto other blocks
    bool SUChanged = false, NUChanged = false;  // the upper and the lower level's project file need saving

    // ── Addresses and names
    TFB* FBByAddr(TFBAddr a) const;
    TTarget Resolve(TFBAddr a);  // throws on the tenth nested level: a circle through vectors
    const TFieldInfo* FieldInfoByRef(TFBAddr a) const;
    QString FBName(const TFB* fb) const;
    QString RefBytesToText(TFBAddr a) const;
    QString RefToText(TFBAddr a) const;
    QString RefToRelativeText(TFBAddr a, const TFB* seenFrom = nullptr) const;  // shorter for what stands near it
    bool RefTextIs(TFBAddr a, QByteArrayView text1251) const;  // RefBytesToText without making the text
    int AgrNumberByName(QStringView name) const;
    TAgr* AgrByName(QStringView name) const { return Agr(AgrNumberByName(name)); }
    TFB* FindByPath(QStringView path) const;
    TFBAddr ParseFBRef(QStringView text) const;
    TFBAddr ParseFieldRef(QStringView text) const;
    void ResolveLocalRef(TFBAddr& a) const;
    void ResolveExtenderRef(TFBAddr& a) const;
    void PreInitRefsInAllFB();
    void InitRefsInAllFB();

    // ── Stored form
    quint32 GetStreamMask(int purpose) const;
    quint32 CalcLayoutHash() const;  // of the values that the settings file holds
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    QString GetExtraText() const override;
    void SwapSavedValues();
    void SaveSettings(TByteWriter& file, quint32 stamp);
    bool LoadSettings(TByteReader& file);
    bool KeepsSettings() const;

    QString CommandList(TCommandListKind) const override;

    // Calls fn for the controller, each aggregate and each member, in slot order.
    template <class Fn>
    void ForEachFB(Fn&& fn) {
        fn(static_cast<TFB&>(*this));
        for (int a = 1; a <= MaxAggregates; ++a)
            if (TAgr* agr = Agr(a)) {
                fn(static_cast<TFB&>(*agr));
                for (int m = 1; m <= agr->ChildCount(); ++m)
                    if (TFB* fb = agr->Member(m)) fn(*fb);
            }
    }

private:
    struct TSavedValue {
        TFBAddr Addr;
        TFieldValue Value;
    };

    void ServeLink();
    void CheckMaster();
    void EndOfCycle();
    void RequestLowSave();

    TProject* const project;
    std::array<TFBOwner<TAgr>, MaxAggregates + 1> agrs;
    std::vector<TFB*> presServeList;  // nil: removed, perhaps while the list is being served
    TFB *linkFB = nullptr, *archFB = nullptr;
    bool linkWasOk = false, lowSimCmd = false;
    quint16 savedLowSaveCnt = 0;
    TTickTimer saveRequestTimer, savePauseTimer, saveDelayTimer;
    std::vector<TSavedValue> savedValues;
    int refDepth = 0;
};
