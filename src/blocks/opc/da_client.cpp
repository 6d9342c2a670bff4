// The client and its servers. Groups, items and callbacks are in da_group.cpp.
#include "blocks/opc/da_client.h"

#include "base/errors.h"
#include "base/settings.h"
#include "base/text.h"

std::vector<TOPCProvider> OPCProviders;

THResult TryOPCCall(QStringView operation, const std::function<THResult()>& call, TLogLevel level) {
    try {
        return call();
    } catch (const std::bad_alloc&) {
        return hrOutOfMemory;
    } catch (const std::exception& e) {
        LogMessageFmt(level, u"%s: %s", operation.toString(), QString::fromUtf8(e.what()));
        return hrFail;
    }
}

// ── A server ────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TServerMgr::Connect() {
    if (Connected() && Succeeded(GetStatus())) return true;
    for (TGroupMgr* group : Groups.All()) DeleteGroup(*group);  // they belong to the object that is dropped
    Disconnect();

    const QString host = HostName == u"." ? QString() : HostName;
    LastResult = hrNoSuchServer;
    for (const TOPCProvider& provider : OPCProviders) {
        LastResult = TryOPCCall(u"TServerMgr.Connect", [&] { return provider(host, ProgID, object); });
        if (LastResult != hrNoSuchServer) break;
    }
    if (Succeeded(LastResult) && !object) LastResult = hrFail;
    if (!Succeeded(LastResult)) {
        Disconnect();
        return false;
    }
    sinceCheck.Start();
    GetStatus();
    return true;
}

THResult TServerMgr::GetStatus() {
    return LastResult = TryOPCCall(u"TServerMgr.GetStatus", [this] {
               TOPCServerStatus status;
               if (!object || !Succeeded(object->GetStatus(status))) return hrFail;
               Status = status;
               return hrOk;
           });
}

bool TServerMgr::CheckConnection() {
    if (!Connected()) return false;
    if (qint64(sinceCheck.Elapsed()) * 10 < CheckPeriod) return true;
    sinceCheck.Start();
    if (Succeeded(GetStatus())) return true;
    Disconnect();
    LogMessageFmt(llError, u"Потеряно соединение с ОРС-сервером (%s\\\\%s).", HostName, ProgID);
    return false;
}

THResult TServerMgr::CreateGroup(TGroupMgr& group) {
    if (group.Created()) return hrOk;
    return LastResult = TryOPCCall(u"TServerMgr.CreateGroup", [&] {
               IOPCServer::TAddedGroup added;
               const THResult result = object ? object->AddGroup(group, group.ClientHandle, added) : hrFail;
               if (!Succeeded(result)) return result;
               Assert(added.Object, u"OPC-сервер не дал объект группы"_s);
               group.onServer = added;
               return result;
           });
}

// The group is forgotten whatever the server says: a lost server confirms nothing, and the next one must make it anew.
THResult TServerMgr::DeleteGroup(TGroupMgr& group) {
    if (!group.Created()) return hrFalse;
    group.CancelTransactions();
    group.Disconnect();
    group.DeleteItems(group.Items.All());
    LastResult = TryOPCCall(u"TServerMgr.DeleteGroup",
                            [&] { return object ? object->RemoveGroup(group.onServer.ServerHandle, false) : hrFail; });
    group.ForgetServerSide();
    return LastResult;
}

// ── The client ──────────────────────────────────────────────────────────────────────────────────────────────────────

TServerMgr& TOPCDAClient::AddServer(const QString& host, const QString& progId) {
    return Servers.Add(std::make_unique<TServerMgr>(host, *this, progId));
}

TGroupMgr& TOPCDAClient::AddGroup(TServerMgr& server, const TOPCGroupDef& def) {
    const TLock lock = Lock();
    return server.Groups.Add(std::make_unique<TGroupMgr>(def, server));
}

TOPCDAItem& TOPCDAClient::AddItem(TGroupMgr& group, const TOPCItemDef& def) {
    const TLock lock = Lock();
    return group.Items.Add(std::make_unique<TOPCDAItem>(def));
}

void TOPCDAClient::RemoveServer(TServerMgr& server) {
    for (TGroupMgr* group : server.Groups.All()) RemoveGroup(*group);
    Servers.Take(server);
}

void TOPCDAClient::RemoveGroup(TGroupMgr& group) {
    group.Server.DeleteGroup(group);
    const TLock lock = Lock();
    group.Server.Groups.Take(group);
}

void TOPCDAClient::RemoveItem(TGroupMgr& group, TOPCDAItem& item) {
    const TLock lock = Lock();
    if (item.Added()) group.DeleteItems({&item});
    group.Items.Take(item);
}

void TOPCDAClient::SetActive(bool on) {
    if (std::exchange(active, on) == on) return;
    on ? Activate() : Deactivate();
}

void TOPCDAClient::Activate() {
    for (TServerMgr* server : Servers.All()) {
        if (!server->Connect()) continue;
        for (TGroupMgr* group : server->Groups.All()) {
            if (!Succeeded(server->CreateGroup(*group))) continue;
            if (!Succeeded(group->CreateItems()) || !Succeeded(group->Connect()))
                LogMessageFmt(llTrace, u"TOPCDAClient.Activate %s - %s", group->Name,
                              Format(u"отказ $%.8X", quint32(group->LastResult)));
        }
    }
}

void TOPCDAClient::Deactivate() {
    for (TServerMgr* server : Servers.All()) {
        for (TGroupMgr* group : server->Groups.All()) server->DeleteGroup(*group);
        server->Disconnect();
    }
}

namespace {

void LoadGroup(TOPCDAClient& client, TServerMgr& server, const QString& name, const TSettings& key) {
    TGroupMgr& group =
        client.AddGroup(server, {.Name = name,
                                 .Active = key.GetBool(u"Active", true),
                                 .RequestedUpdateRate = quint32(key.GetInt(u"RequestedUpdateRate", 1000)),
                                 .TimeBias = key.GetInt(u"TimeBias"),
                                 .PercentDeadband = float(key.GetInt(u"PercentDeadband"))});
    try {
        for (const QString& itemName : key.Subkeys()) {
            const TSettings item = key.Sub(itemName);
            client.AddItem(group, {.AccessPath = item.GetStr(u"AccessPath"),
                                   .ItemID = item.GetStr(u"ItemID", itemName),
                                   .Active = item.GetBool(u"Active", true),
                                   .RequestedDataType = TVarType(item.GetInt(u"RequestedDataType"))});
        }
    } catch (const EError&) {
        client.RemoveGroup(group);
        throw;
    }
}

}  // namespace

bool TOPCDAClient::LoadFromRegistry() {
    return Succeeded(TryOPCCall(u"TOPCDAClient.LoadFromRegistry", [this] {
        const TSettings root = MachineSettings(Format(u"SOFTWARE\\%s\\OPC\\Clients\\%s", makerWord, clientName));
        for (const QString& progId : root.Subkeys()) {
            TServerMgr& server = AddServer(u"."_s, progId);
            const TSettings key = root.Sub(progId);
            for (const QString& group : key.Subkeys()) LoadGroup(*this, server, group, key.Sub(group));
        }
        return hrOk;
    }));
}
