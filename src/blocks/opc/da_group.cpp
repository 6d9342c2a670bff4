// The groups and items of the OPC DA client, and what the servers tell of them.
#include "base/errors.h"
#include "base/text.h"
#include "blocks/opc/da_client.h"
#include "blocks/opc/variants.h"

namespace {

constexpr quint32 pendingWriteLimit = 1000;  // ticks

// Drops the items that the server does not have, and gives its handles of the others.
std::vector<TOPCHandle> KeepAdded(TGroupMgr::TItems& items) {
    std::erase_if(items, [](const TOPCDAItem* item) { return !item->Added(); });
    std::vector<TOPCHandle> handles;
    for (const TOPCDAItem* item : items) handles.push_back(item->OnServer.ServerHandle);
    return handles;
}

void CheckAnswerCount(size_t answers, const TGroupMgr::TItems& items) {
    Assert(answers == items.size(), Format(u"%d ответов на %d тэгов", int(answers), int(items.size())));
}

void StoreErrors(const std::vector<THResult>& errors, const TGroupMgr::TItems& items) {
    CheckAnswerCount(errors.size(), items);
    for (size_t i = 0; i < items.size(); ++i) items[i]->OnServer.Error = errors[i];
}

}  // namespace

// ── An item ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TOPCDAItem::TOPCDAItem(const TOPCItemDef& def) : TOPCItemDef(def) {
    Assert(IsRequestableType(RequestedDataType),
           Format(u"Тэг %s нельзя запросить с типом %s", ItemID, VarTypeName(RequestedDataType)));
    ReadBuffer = WriteBuffer = ConvertVariant({}, RequestedDataType);
}

void TOPCDAItem::Store(const TOPCItemState& state) {
    Timestamp = state.Timestamp;
    Quality = state.Quality;
    if (IsGoodQuality(Quality)) ReadBuffer = ConvertVariant(state.Value, RequestedDataType);
    Consumed = false;
}

void TOPCDAItem::SetWritePending(bool on) {
    on ? pendingFor.Start() : pendingFor.Reset();
}

bool TOPCDAItem::WritePending() {
    if (pendingFor.Elapsed() >= pendingWriteLimit) pendingFor.Reset();
    return pendingFor.Running();
}

// ── A group ─────────────────────────────────────────────────────────────────────────────────────────────────────────

THResult TGroupMgr::Call(QStringView operation, const std::function<THResult(IOPCGroup&)>& call) {
    const auto lock = Server.Client.Lock();
    return LastResult = TryOPCCall(operation, [&] { return Created() ? call(*onServer.Object) : hrFail; });
}

TOPCDAItem& TGroupMgr::ItemOf(const TOPCItemState& state) const {
    TOPCDAItem* item = Items.At(state.ClientHandle);
    Assert(item, Format(u"В группе %s нет тэга с номером %d", Name, state.ClientHandle));
    return *item;
}

THResult TGroupMgr::CreateItems() {
    return Call(u"TGroupMgr.CreateItems", [this](IOPCGroup& group) {
        TItems items = Items.All();
        std::erase_if(items, [](const TOPCDAItem* item) { return item->Added(); });
        if (items.empty()) return hrOk;
        std::vector<TOPCItemDef> defs;
        for (TOPCDAItem* item : items) {
            defs.push_back(*item);
            item->OnServer.Error = hrFail;  // stays when the answer makes no sense
        }
        std::vector<TOPCItemResult> results;
        const THResult result = group.AddItems(defs, results);
        if (!Succeeded(result)) results.assign(items.size(), {.Error = result});
        CheckAnswerCount(results.size(), items);
        for (size_t i = 0; i < items.size(); ++i)
            items[i]->OnServer = Succeeded(results[i].Error) ? results[i] : TOPCItemResult{.Error = results[i].Error};
        return result;
    });
}

THResult TGroupMgr::DeleteItems(TItems items) {
    return Call(u"TGroupMgr.DeleteItems", [&](IOPCGroup& group) {
        const std::vector<TOPCHandle> handles = KeepAdded(items);
        if (handles.empty()) return hrFalse;
        std::vector<THResult> errors;
        const THResult result = group.RemoveItems(handles, errors);
        if (!Succeeded(result)) return result;
        StoreErrors(errors, items);
        for (TOPCDAItem* item : items) item->OnServer.ServerHandle = NoOPCHandle;
        return result;
    });
}

THResult TGroupMgr::SetActiveState(TItems items, bool active) {
    return Call(u"TGroupMgr.SetActiveState", [&](IOPCGroup& group) {
        const std::vector<TOPCHandle> handles = KeepAdded(items);
        if (handles.empty()) return hrFalse;
        std::vector<THResult> errors;
        const THResult result = group.SetActiveState(handles, active, errors);
        if (!Succeeded(result)) return result;
        StoreErrors(errors, items);
        for (TOPCDAItem* item : items)
            if (Succeeded(item->OnServer.Error)) item->Active = active;
        return result;
    });
}

THResult TGroupMgr::SyncRead(TOPCDataSource source, TItems items) {
    return Call(u"TGroupMgr.SyncRead", [&](IOPCGroup& group) {
        if (source == odsCache)
            std::erase_if(items, [this](const TOPCDAItem* item) { return !Active || !item->Active; });
        const std::vector<TOPCHandle> handles = KeepAdded(items);
        if (handles.empty()) return hrFalse;
        std::vector<TOPCItemState> states;
        const THResult result = group.Read(source, handles, states);
        if (!Succeeded(result)) return result;
        for (const TOPCItemState& state : states)
            TryOPCCall(u"TGroupMgr.SyncRead", [&] {
                TOPCDAItem& item = ItemOf(state);
                if (Succeeded(state.Error)) item.Store(state);
                return item.OnServer.Error = state.Error;
            });
        return result;
    });
}

// The server may complete a transaction before the call that starts it has returned.
THResult TGroupMgr::Transact(const std::function<THResult(quint32, quint32&)>& start) {
    if (++lastTransaction == 0) ++lastTransaction;
    const quint32 transaction = lastTransaction;
    transactions[transaction] = 0;
    quint32 cancelId = 0;
    const THResult result = start(transaction, cancelId);
    if (!Succeeded(result)) transactions.erase(transaction);
    if (transactions.contains(transaction)) transactions[transaction] = cancelId;
    return result;
}

THResult TGroupMgr::AsyncRefresh(TOPCDataSource source) {
    return Call(u"TGroupMgr.AsyncRefresh", [&](IOPCGroup& group) {
        return Transact([&](quint32 id, quint32& cancelId) { return group.Refresh2(source, id, cancelId); });
    });
}

THResult TGroupMgr::AsyncWrite() {
    return Call(u"TGroupMgr.AsyncWrite", [this](IOPCGroup& group) {
        TItems items = Items.All();
        std::erase_if(items, [](TOPCDAItem* item) { return !item->WritePending(); });
        const std::vector<TOPCHandle> handles = KeepAdded(items);
        if (handles.empty()) return hrFalse;
        std::vector<TOPCVariant> values;
        for (const TOPCDAItem* item : items)
            values.push_back({item->WriteBuffer.isValid() ? item->RequestedDataType : varEmpty, item->WriteBuffer});
        return Transact([&](quint32 id, quint32& cancelId) { return group.Write(handles, values, id, cancelId); });
    });
}

THResult TGroupMgr::AsyncCancel(quint32 transaction) {
    return Call(u"TOPCDAClient.AsyncCancel", [&](IOPCGroup& group) {
        const auto open = transactions.extract(transaction);
        return open ? group.Cancel2(open.mapped()) : hrFalse;
    });
}

void TGroupMgr::CancelTransactions() {
    const auto lock = Server.Client.Lock();
    while (!transactions.empty()) AsyncCancel(transactions.begin()->first);
}

THResult TGroupMgr::Connect() {
    if (cookie || !Created()) return cookie ? hrOk : hrFail;
    const auto advise = [this] {
        quint32 given = 0;
        const THResult result = onServer.Object->Advise(Server.Callback, given);
        if (Succeeded(result)) cookie = given;
        return result;
    };
    return LastResult = TryOPCCall(u"TGroupMgr.Disconnect", advise, llTrace);
}

THResult TGroupMgr::Disconnect() {
    if (!cookie) return hrOk;
    const quint32 given = *std::exchange(cookie, {});
    return LastResult = TryOPCCall(
               u"TGroupMgr.Disconnect", [&] { return onServer.Object->Unadvise(given); }, llTrace);
}

void TGroupMgr::ClearResults() {
    const auto lock = Server.Client.Lock();
    for (TOPCDAItem* item : Items.All()) item->OnServer.Error = hrOk;
}

void TGroupMgr::ForgetServerSide() {
    onServer = {};
    const auto lock = Server.Client.Lock();
    for (TOPCDAItem* item : Items.All()) item->OnServer = {};
    if (OnDeleted) OnDeleted();
}

// ── Callbacks ───────────────────────────────────────────────────────────────────────────────────────────────────────

// A notice is checked whole before any item takes from it.
void TOPCDataCallback::Deliver(QStringView operation, const TOPCNotice& notice, TTake take) {
    const auto lock = server.Client.Lock();
    TryOPCCall(operation, [&] {
        TGroupMgr* group = server.Groups.At(notice.Group);
        Assert(group, Format(u"Нет группы с номером %d", notice.Group));
        group->transactions.erase(notice.Transaction);
        if (!Succeeded(notice.MasterError)) return notice.MasterError;
        for (const TOPCItemState& state : notice.Items) group->ItemOf(state);
        for (const TOPCItemState& state : notice.Items) {
            TOPCDAItem& item = group->ItemOf(state);
            item.OnServer.Error = state.Error;
            take(*group, item, state);
        }
        return hrOk;
    });
}

void TOPCDataCallback::OnDataChange(const TOPCNotice& notice) {
    Deliver(u"TOPCDataCallback.OnDataChange", notice,
            [](TGroupMgr& group, TOPCDAItem& item, const TOPCItemState& state) {
                item.Store(state);
                if (group.OnDataChange) group.OnDataChange(item);
            });
}

void TOPCDataCallback::OnReadComplete(const TOPCNotice& notice) {
    Deliver(u"TOPCDataCallback.OnReadComplete", notice,
            [](TGroupMgr&, TOPCDAItem& item, const TOPCItemState& state) { item.Store(state); });
}

void TOPCDataCallback::OnWriteComplete(const TOPCNotice& notice) {
    Deliver(u"TOPCDataCallback.OnWriteComplete", notice, [](TGroupMgr& group, TOPCDAItem& item, const TOPCItemState&) {
        item.SetWritePending(false);
        if (group.OnWriteComplete) group.OnWriteComplete(item);
    });
}
