// The OPC DA client: a tree of servers, their groups and the groups' items, kept in step with the real servers. It
// knows nothing of blocks; field_transfer.h moves the values between its items and their fields.
//
// One thread drives it. The servers' callbacks come in any thread and change items under the client's one lock, which
// is therefore held wherever an item or a list is touched, and never while a provider may wait for a callback.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "base/log.h"
#include "base/ticks.h"
#include "blocks/opc/opc_da.h"

class TGroupMgr;
class TOPCDAClient;
class TServerMgr;

// Owns objects under numbers that stay while others come and go: these are the client's handles.
template <class T>
class THandleList {
public:
    T& Add(std::unique_ptr<T> object) {
        auto place = std::ranges::find(places, nullptr, &std::unique_ptr<T>::get);
        if (place == places.end()) place = places.emplace(place);
        object->ClientHandle = TOPCHandle(place - places.begin());
        return *(*place = std::move(object));
    }
    std::unique_ptr<T> Take(const T& object) { return std::move(places[size_t(object.ClientHandle)]); }
    T* At(TOPCHandle handle) const { return size_t(handle) < places.size() ? places[size_t(handle)].get() : nullptr; }
    std::vector<T*> All() const {
        std::vector<T*> all;
        for (const auto& place : places)
            if (place) all.push_back(place.get());
        return all;
    }

private:
    std::vector<std::unique_ptr<T>> places;
};

class TOPCDAItem : public TOPCItemDef {
public:
    explicit TOPCDAItem(const TOPCItemDef& def);  // throws for a type that cannot be asked for

    TOPCItemResult OnServer;  // its Error is the result of the last operation on the item
    bool Added() const { return OnServer.ServerHandle != NoOPCHandle; }

    QVariant ReadBuffer, WriteBuffer;  // in the requested type
    quint16 Quality = 0;
    QDateTime Timestamp;
    bool Consumed = true;  // the user has taken what was stored last
    void Store(const TOPCItemState& state);

    void SetWritePending(bool on);
    bool WritePending();  // a write that could not be sent for ten seconds is given up

private:
    TTickTimer pendingFor;
};

class TGroupMgr : public TOPCGroupDef {
public:
    using TItems = std::vector<TOPCDAItem*>;
    TGroupMgr(const TOPCGroupDef& def, TServerMgr& server) : TOPCGroupDef(def), Server(server) {}

    TServerMgr& Server;
    TOPCHandle ClientHandle = NoOPCHandle;
    THandleList<TOPCDAItem> Items;
    THResult LastResult = hrOk;
    std::function<void(TOPCDAItem&)> OnDataChange, OnWriteComplete;  // in the server's thread, under the lock
    std::function<void()> OnDeleted;                                 // from the server, or with it
    bool Created() const { return bool(onServer.Object); }

    // Items that the server has not taken are left out of every list.
    THResult CreateItems();
    THResult DeleteItems(TItems items);
    THResult SetActiveState(TItems items, bool active);
    THResult SyncRead(TOPCDataSource source, TItems items);
    THResult AsyncRefresh(TOPCDataSource source);
    THResult AsyncWrite();  // the items whose write is pending
    THResult AsyncCancel(quint32 transaction);
    THResult Connect();  // asks for callbacks
    THResult Disconnect();
    void ClearResults();

private:
    friend class TOPCDataCallback;
    friend class TServerMgr;

    THResult Call(QStringView operation, const std::function<THResult(IOPCGroup&)>& call);
    THResult Transact(const std::function<THResult(quint32 transaction, quint32& cancelId)>& start);
    TOPCDAItem& ItemOf(const TOPCItemState& state) const;
    void CancelTransactions();
    void ForgetServerSide();

    IOPCServer::TAddedGroup onServer;
    std::optional<quint32> cookie;
    std::map<quint32, quint32> transactions;  // to the server's number for cancelling
    quint32 lastTransaction = 0;
};

class TOPCDataCallback final : public IOPCDataCallback {
public:
    explicit TOPCDataCallback(TServerMgr& server) : server(server) {}
    void OnDataChange(const TOPCNotice& notice) override;
    void OnReadComplete(const TOPCNotice& notice) override;
    void OnWriteComplete(const TOPCNotice& notice) override;

private:
    using TTake = void (*)(TGroupMgr&, TOPCDAItem&, const TOPCItemState&);
    void Deliver(QStringView operation, const TOPCNotice& notice, TTake take);

    TServerMgr& server;
};

class TServerMgr {
public:
    TServerMgr(const QString& host, TOPCDAClient& client, const QString& progId)
        : Client(client), HostName(host), ProgID(progId) {}

    TOPCDAClient& Client;
    const QString HostName, ProgID;
    TOPCHandle ClientHandle = NoOPCHandle;
    THandleList<TGroupMgr> Groups;
    TOPCDataCallback Callback{*this};
    TOPCServerStatus Status;
    THResult LastResult = hrOk;
    qint64 CheckPeriod = 5000;  // ms

    bool Connect();
    void Disconnect() { object.reset(); }
    bool Connected() const { return bool(object); }
    bool CheckConnection();  // asks the server once in a CheckPeriod
    THResult GetStatus();
    IOPCItemProperties* ItemProperties() const { return object ? object->ItemProperties() : nullptr; }
    THResult CreateGroup(TGroupMgr& group);
    THResult DeleteGroup(TGroupMgr& group);

private:
    std::shared_ptr<IOPCServer> object;
    TTickTimer sinceCheck;
};

class TOPCDAClient {
public:
    TOPCDAClient(const QString& makerWord, const QString& clientName) : makerWord(makerWord), clientName(clientName) {}
    ~TOPCDAClient() { Deactivate(); }

    // Recursive: the transfer step reads items back while it holds the lock.
    using TLock = std::unique_lock<std::recursive_mutex>;
    [[nodiscard]] TLock Lock() { return TLock(mutex); }
    [[nodiscard]] TLock TryLock() { return TLock(mutex, std::try_to_lock); }

    THandleList<TServerMgr> Servers;
    TServerMgr& AddServer(const QString& host, const QString& progId);
    TGroupMgr& AddGroup(TServerMgr& server, const TOPCGroupDef& def);
    TOPCDAItem& AddItem(TGroupMgr& group, const TOPCItemDef& def);
    void RemoveServer(TServerMgr& server);
    void RemoveGroup(TGroupMgr& group);
    void RemoveItem(TGroupMgr& group, TOPCDAItem& item);
    // Adds the servers, groups and items that the machine's settings name. For a client that has no project: the blocks
    // bring their own, and would have no field for such an item.
    bool LoadFromRegistry();

    void SetActive(bool on);
    void Activate();  // makes on the servers whatever is not there yet
    void Deactivate();

private:
    const QString makerWord, clientName;
    std::recursive_mutex mutex;
    bool active = false;
};

// Runs a call into a provider. What it throws is logged under the name of the operation and becomes a failure.
THResult TryOPCCall(QStringView operation, const std::function<THResult()>& call, TLogLevel level = llError);
