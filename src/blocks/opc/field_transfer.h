// Fields of blocks as tags of an OPC group: what arrived goes into the fields, what changed goes to the server, and
// each tag has a quality that tells whether this works. Only the thread of the cycle touches a field.
#pragma once

#include "blocks/opc/da_client.h"
#include "engine/fb.h"

enum TOPCTagType : quint8 {
    ottRO,
    ottWCmd,    // written when a write is requested
    ottWData,   // written whenever the field differs from the server's value
    ottRWCmd,   // the same two,
    ottRWData,  // and read as well
};
TOPCTagType AccessKindOfDataType(TDataType type);  // throws for a data type that means nothing to OPC

enum TOPCTagQual : quint8 { otqBad, otqWriteBad, otqGood };
enum TOPCDuvTagStatus : quint8 { ktsStart, ktsInited, ktsDirty, ktsWriteStarted, ktsNeedRead };
enum TOPCGroupKind : quint8 { ogkRead, ogkWrite, ogkReadWrite, ogkCustom };
enum TOPCGroupQuality : quint8 { ogqAllBad, ogqManyBad, ogqSomeBad, ogqAllGood };
extern const TValueNames OPCGroupQualityNames;

// A server key is "host\ProgID".
QString ServerNameOf(const QString& serverKey);
QString HostOf(const QString& serverKey);

class TOPCGroup {
public:
    // Connects to the server, and throws when it cannot.
    TOPCGroup(TOPCDAClient& client, const QString& serverKey, qint64 rate, TOPCGroupKind kind, const QString& name);
    ~TOPCGroup();
    TOPCGroup(const TOPCGroup&) = delete;

    const QString ServerKey, Name;
    const TOPCGroupKind Kind;
    qint64 Rate, WriteTimeout, RefreshTimeout;  // ms; a time-out of 0 never expires
    TTickTimer SinceTransfer;                   // runs while the group is active
    TOPCGroupQuality Quality = ogqAllBad;
    bool Inited = false;    // every tag has had its first value or write
    bool Accepted = false;  // the server took every step of the last activation

    // The field is asked for its address at each transfer, since vectors move their values. Its block removes the tag
    // before it goes.
    TOPCDAItem& AddTag(const QString& name, TFB& fb, int field, TOPCTagType type);
    void RemoveTag(TOPCDAItem& item);
    void RequestWrite(const TOPCDAItem& item);

    bool IsActive() const { return SinceTransfer.Running(); }
    void Activate();  // a group whose server is lost stays inactive, and CheckServer says so
    void Deactivate();
    bool CheckServer(qint32 periodTicks);
    bool TryActualTransfer();  // false: a callback holds the lock

private:
    struct TTag {
        TFB* FB = nullptr;
        int Field = 0;
        TStorage Storage = fdtUnknown;
        TOPCTagType Type = ottRO;
        TOPCDuvTagStatus Status = ktsStart;
        TOPCTagQual Quality = otqBad;
        bool Inited = false;
        TTickTimer Timer = {};  // since the last value or the start of a write

        bool Reads() const { return Type == ottRO || Type >= ottRWCmd; }
        bool Writes() const { return Type != ottRO; }
        bool FollowsField() const { return Type == ottWData || Type == ottRWData; }
        bool WriteUnderWay() const { return Status == ktsDirty || Status == ktsWriteStarted; }
    };

    TTag& TagOf(const TOPCDAItem& item) { return tags[size_t(item.ClientHandle)]; }
    void EnsureServer();
    void CheckTagType(const QString& name, TStorage storage);
    void ReportFailures(QStringView verb);
    void OnDataChange(TOPCDAItem& item);
    void OnWriteComplete(TOPCDAItem& item);
    void Transfer();
    void TakeNewValue(TOPCDAItem& item, void* field);
    bool StartWriteIfDue(TOPCDAItem& item, const void* field);
    void WatchTimeout(TTag& tag) const;
    void SumUp(const TGroupMgr::TItems& items);

    TOPCDAClient& client;
    TServerMgr& server;
    TGroupMgr* manager = nullptr;
    std::vector<TTag> tags;  // by the items' handles; shared with the callbacks, under the client's lock
};
