// OPC Data Access as this system calls it. Linux has no COM, so a package brings a provider that reaches the servers in
// its own way (a gateway, a tunnel) and enters it in OPCProviders; without one, every server is unreachable.
//
// A provider is called by the thread that drives the cycle, and should answer at once. It may call back from any
// thread, but holds no lock of its own meanwhile. Only Unadvise may wait for a callback, and none comes after it has
// returned.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include <QDateTime>
#include <QVariant>

enum THResult : quint32 {
    hrOk = 0,
    hrFalse = 1,  // done, but not for every item
    hrFail = 0x80004005,
    hrOutOfMemory = 0x8007000E,
    hrNoSuchServer = 0x800401F3,
};
constexpr bool Succeeded(THResult result) {
    return !(result & 0x80000000);
}

enum TVarType : quint16 {
    varEmpty = 0,
    varNull = 1,
    varI2 = 2,
    varI4 = 3,
    varR4 = 4,
    varR8 = 5,
    varCurrency = 6,
    varDate = 7,
    varText = 8,
    varBool = 11,
    varI1 = 16,
    varUI1 = 17,
    varUI2 = 18,
    varUI4 = 19,
    varI8 = 20,
    varUI8 = 21,
    varInt = 22,
    varUInt = 23,
    varAnsiText = 30,
    varWideText = 31,
};

struct TOPCVariant {
    TVarType Type = varEmpty;
    QVariant Value;  // a date is a number of days
};

enum TOPCDataSource { odsCache = 1, odsDevice = 2 };
enum TOPCAccessRights : quint32 { oarRead = 1, oarWrite = 2, oarReadWrite = 3 };
constexpr quint16 OPCQualityGood = 0xC0;
constexpr bool IsGoodQuality(quint16 quality) {
    return (quality & OPCQualityGood) == OPCQualityGood;
}

// Each side numbers the groups and items by itself: calls carry the server's handles, callbacks the client's.
using TOPCHandle = qint32;
constexpr TOPCHandle NoOPCHandle = -1;

struct TOPCServerStatus {
    QDateTime StartTime, CurrentTime, LastUpdateTime;
    quint32 ServerState = 0, GroupCount = 0, BandWidth = 0;
    quint16 MajorVersion = 0, MinorVersion = 0, BuildNumber = 0;
    QString VendorInfo;
};

struct TOPCGroupDef {
    QString Name;
    bool Active = true;
    quint32 RequestedUpdateRate = 1000;  // ms
    qint32 TimeBias = 0;
    float PercentDeadband = 0;
    quint32 LCID = 0;
};

struct TOPCItemDef {
    QString AccessPath = {}, ItemID;
    bool Active = false;
    TVarType RequestedDataType = varEmpty;
    TOPCHandle ClientHandle = NoOPCHandle;
};

struct TOPCItemResult {
    THResult Error = hrOk;
    TOPCHandle ServerHandle = NoOPCHandle;
    TVarType CanonicalDataType = varEmpty;
    quint32 AccessRights = oarReadWrite;
    QByteArray Blob = {};
};

// What the server says of one item. A completed write has only the handle and the error.
struct TOPCItemState {
    TOPCHandle ClientHandle = NoOPCHandle;
    THResult Error = hrOk;
    TOPCVariant Value;
    quint16 Quality = 0;
    QDateTime Timestamp;
};

struct TOPCNotice {
    quint32 Transaction = 0;  // 0: nobody asked for it
    TOPCHandle Group = NoOPCHandle;
    THResult MasterError = hrOk;
    std::vector<TOPCItemState> Items;
};

struct TItemProperty {
    quint32 Id = 0;
    QString Description = {};
    TVarType ValueType = varEmpty;
    TOPCVariant Value;
    THResult Error = hrOk;
};
using TItemProperties = std::vector<TItemProperty>;

struct IOPCDataCallback {
    virtual ~IOPCDataCallback() = default;
    virtual void OnDataChange(const TOPCNotice& notice) = 0;
    virtual void OnReadComplete(const TOPCNotice& notice) = 0;
    virtual void OnWriteComplete(const TOPCNotice& notice) = 0;
    virtual void OnCancelComplete(const TOPCNotice&) {}
};

// A group on the server. Lists of results have one entry for each item asked for, in the same order.
struct IOPCGroup {
    using THandles = std::span<const TOPCHandle>;
    virtual ~IOPCGroup() = default;
    virtual THResult AddItems(std::span<const TOPCItemDef> items, std::vector<TOPCItemResult>& results) = 0;
    virtual THResult RemoveItems(THandles items, std::vector<THResult>& errors) = 0;
    virtual THResult SetActiveState(THandles items, bool active, std::vector<THResult>& errors) = 0;
    virtual THResult Read(TOPCDataSource source, THandles items, std::vector<TOPCItemState>& states) = 0;
    virtual THResult Refresh2(TOPCDataSource source, quint32 transaction, quint32& cancelId) = 0;
    virtual THResult Write(THandles items, std::span<const TOPCVariant> values, quint32 transaction,
                           quint32& cancelId) = 0;
    virtual THResult Cancel2(quint32 cancelId) = 0;
    virtual THResult Advise(IOPCDataCallback& callback, quint32& cookie) = 0;
    virtual THResult Unadvise(quint32 cookie) = 0;
};

struct IOPCItemProperties {
    virtual ~IOPCItemProperties() = default;
    // The first call gives the numbers, descriptions and types, the second adds the values and errors.
    virtual THResult QueryAvailableProperties(const QString& itemId, TItemProperties& properties) = 0;
    virtual THResult GetItemProperties(const QString& itemId, TItemProperties& properties) = 0;
};

struct IOPCServer {
    struct TAddedGroup {
        TOPCHandle ServerHandle = NoOPCHandle;
        quint32 RevisedUpdateRate = 0;
        std::shared_ptr<IOPCGroup> Object;
    };
    virtual ~IOPCServer() = default;
    virtual THResult GetStatus(TOPCServerStatus& status) = 0;
    virtual THResult AddGroup(const TOPCGroupDef& def, TOPCHandle clientHandle, TAddedGroup& added) = 0;
    virtual THResult RemoveGroup(TOPCHandle serverHandle, bool force) = 0;
    virtual IOPCItemProperties* ItemProperties() { return nullptr; }  // not every server has them
};

// Makes the server object on that host; an empty host is this computer. hrNoSuchServer leaves it to the next provider.
using TOPCProvider = std::function<THResult(const QString& host, const QString& progId, std::shared_ptr<IOPCServer>&)>;
extern std::vector<TOPCProvider> OPCProviders;
