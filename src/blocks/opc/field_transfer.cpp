#include "blocks/opc/field_transfer.h"

#include "blocks/opc/variants.h"

const TValueNames OPCGroupQualityNames{{u"All Bad"_s, u"Many Bad"_s, u"Some Bad"_s, u"All Good"_s}, {}};

namespace {

TServerMgr& FindOrAddServer(TOPCDAClient& client, const QString& key) {
    const QString host = HostOf(key), progId = ServerNameOf(key);
    for (TServerMgr* server : client.Servers.All())
        if (SameText(server->HostName, host) && SameText(server->ProgID, progId)) return *server;
    return client.AddServer(host, progId);
}

bool KindAllows(TOPCGroupKind kind, TOPCTagType type) {
    return kind == ogkCustom || kind == (type == ottRO ? ogkRead : type <= ottWData ? ogkWrite : ogkReadWrite);
}

void CheckOPCResult(THResult result, QStringView what) {
    if (!Succeeded(result)) throw EError(Format(u"%s ($%.8X)", what.toString(), quint32(result)));
}

}  // namespace

TOPCTagType AccessKindOfDataType(TDataType type) {
    switch (type) {
        case dtStatusSU: return ottRO;
        case dtCommandSU: return ottWCmd;
        case dtSetPointSU: return ottWData;
        case dtWorkSetPoint: return ottRWCmd;
        default:
            throw EError(Format(u"Поля с таким типом доступа (%s)НЕЛЬЗЯ использовать в ФБ OPC",
                                QString::fromUtf16(DataTypeNames[type])));
    }
}

QString ServerNameOf(const QString& serverKey) {
    return serverKey.mid(serverKey.indexOf(u'\\') + 1);
}

QString HostOf(const QString& serverKey) {
    const qsizetype end = serverKey.indexOf(u'\\');
    return end > 0 ? serverKey.left(end) : u"."_s;
}

// ── The group and its tags ──────────────────────────────────────────────────────────────────────────────────────────

TOPCGroup::TOPCGroup(TOPCDAClient& client, const QString& serverKey, qint64 rate, TOPCGroupKind kind,
                     const QString& name)
    : ServerKey(serverKey),
      Name(name),
      Kind(kind),
      Rate(rate),
      WriteTimeout(3 * rate),
      RefreshTimeout(2 * rate),
      client(client),
      server(FindOrAddServer(client, serverKey)) {
    try {
        EnsureServer();
    } catch (const EError&) {
        if (server.Groups.All().empty()) client.RemoveServer(server);
        throw;
    }
    manager = &client.AddGroup(server, {.Name = name, .RequestedUpdateRate = quint32(rate)});
    manager->OnDataChange = [this](TOPCDAItem& item) { OnDataChange(item); };
    manager->OnWriteComplete = [this](TOPCDAItem& item) { OnWriteComplete(item); };
    // Another group's activation may find that the server has restarted; this one must then ask for its values again.
    manager->OnDeleted = [this] { SinceTransfer.Reset(); };
}

TOPCGroup::~TOPCGroup() {
    client.RemoveGroup(*manager);
    if (server.Groups.All().empty()) client.RemoveServer(server);
}

void TOPCGroup::EnsureServer() {
    if (!server.Connected() && !server.Connect()) CheckOPCResult(server.LastResult, u"сервер недоступен");
}

bool TOPCGroup::CheckServer(qint32 periodTicks) {
    server.CheckPeriod = qint64(periodTicks) * 10;
    return server.CheckConnection();
}

void TOPCGroup::CheckTagType(const QString& name, TStorage storage) {
    IOPCItemProperties* properties = server.ItemProperties();
    const TVarType canonical = properties ? CanonicalTypeOf(GetItemProperties(*properties, name)) : varNull;
    if (canonical == varEmpty) throw EError(Format(u"тэг %s отсутвует", name));
    if (canonical != varNull && !VarTypesCompatible(canonical, VarTypeOf(storage)))
        throw EError(Format(u"тэг %s имеет тип %s несовместимый с типом <%s>", name, VarTypeName(canonical),
                            QString::fromUtf16(StorageNames[storage]).toLower()));
}

TOPCDAItem& TOPCGroup::AddTag(const QString& name, TFB& fb, int field, TOPCTagType type) {
    Assert(KindAllows(Kind, type), Format(u"тэг %s имеет доступ, недопустимый в этой группе", name));
    const TStorage storage = fb.Field(field).Storage;
    EnsureServer();
    CheckTagType(name, storage);

    const auto lock = client.Lock();
    TOPCDAItem& item = client.AddItem(*manager, {.ItemID = name, .RequestedDataType = VarTypeOf(storage)});
    tags.resize(std::max(tags.size(), size_t(item.ClientHandle) + 1));
    TTag& tag = TagOf(item) = {.FB = &fb, .Field = field, .Storage = storage, .Type = type};
    if (type == ottWCmd) {
        tag.Inited = true;
        tag.Quality = otqGood;
    }
    if (type == ottWData) tag.Status = ktsDirty;
    if (tag.Reads()) tag.Timer.Start();
    SinceTransfer.Reset();  // a group that another block has activated is activated again, with this tag
    return item;
}

void TOPCGroup::RemoveTag(TOPCDAItem& item) {
    client.RemoveItem(*manager, item);
}

void TOPCGroup::RequestWrite(const TOPCDAItem& item) {
    const auto lock = client.Lock();
    Assert(TagOf(item).Writes(), Format(u"тэг %s только читается", item.ItemID));
    TagOf(item).Status = ktsDirty;
}

void TOPCGroup::Activate() {
    if (!manager->Created()) client.Activate();
    if (!server.Connected()) return;
    SinceTransfer.Start();
    Inited = Accepted = false;
    if (!manager->Created()) return ShowEngineMessage(Format(u"OPC-сервер %s не создал группу %s", ServerKey, Name));

    const bool itemsAnswered = Succeeded(manager->CreateItems());
    ReportFailures(u"создал");
    if (!itemsAnswered) return;
    const QString refusal = Format(u"OPC-сервер %s не активировал группу %s", ServerKey, Name);
    CheckOPCResult(manager->Connect(), refusal);
    CheckOPCResult(manager->SetActiveState(manager->Items.All(), true), refusal);
    ReportFailures(u"активировал");
    manager->AsyncRefresh(odsCache);
    Accepted = true;
}

void TOPCGroup::Deactivate() {
    if (manager->Created()) {
        manager->ClearResults();  // a write that was refused long ago is no failure of this step
        manager->SetActiveState(manager->Items.All(), false);
        ReportFailures(u"дезактивировал");
    }
    SinceTransfer.Reset();
}

void TOPCGroup::ReportFailures(QStringView verb) {
    QStringList failed;
    {
        const auto lock = client.Lock();
        for (const TOPCDAItem* item : manager->Items.All())
            if (!Succeeded(item->OnServer.Error)) failed << item->ItemID;
        manager->ClearResults();
    }
    if (!failed.isEmpty())
        ShowEngineMessage(Format(u"OPC-сервер %s не %s тэги: %s", ServerKey, verb.toString(), failed.join(u", ")));
}

// ── What the server tells, in its own thread ────────────────────────────────────────────────────────────────────────

void TOPCGroup::OnDataChange(TOPCDAItem& item) {
    TTag& tag = TagOf(item);
    if (tag.WriteUnderWay())
        item.Consumed = true;  // the value is older than the write
    else
        tag.Status = tag.Reads() ? ktsInited : ktsStart;
}

void TOPCGroup::OnWriteComplete(TOPCDAItem& item) {
    TTag& tag = TagOf(item);
    if (tag.Status != ktsWriteStarted) return;
    if (tag.Reads()) {
        tag.Status = ktsNeedRead;  // the next transfer restarts its timer: the clock belongs to the cycle's thread
    } else {
        tag.Timer.Reset();
        tag.Status = ktsStart;
        tag.Inited = true;
        item.ReadBuffer = item.WriteBuffer;  // what was sent, so that a field that changed meanwhile still differs
    }
    item.Consumed = true;
    tag.Quality = Succeeded(item.OnServer.Error) ? otqGood : otqWriteBad;
}

// ── The transfer step ───────────────────────────────────────────────────────────────────────────────────────────────

bool TOPCGroup::TryActualTransfer() {
    const auto lock = client.TryLock();
    if (!lock) return false;
    try {
        Transfer();
    } catch (const EError& e) {
        throw EError(Format(u"TOPCDuvGroup.TryActualTransfer (группа %s) - %s", Name, e.Message));
    }
    return true;
}

void TOPCGroup::Transfer() {
    const TGroupMgr::TItems items = manager->Items.All();
    TGroupMgr::TItems readBack;
    bool writeDue = false;
    for (TOPCDAItem* item : items) {
        TTag& tag = TagOf(*item);
        const TTarget field = tag.FB->Field(tag.Field);
        Assert(field.Value && field.Storage == tag.Storage, Format(u"у поля тэга %s изменился тип", item->ItemID));
        if (tag.Reads() && !item->Consumed && !tag.WriteUnderWay()) TakeNewValue(*item, field.Value);
        if (tag.Status == ktsNeedRead) {
            readBack.push_back(item);
            tag.Status = ktsInited;
            tag.Timer.Start();
        } else if (tag.Writes()) {
            writeDue |= StartWriteIfDue(*item, field.Value);
        }
        WatchTimeout(tag);
    }
    SumUp(items);
    if (writeDue) {
        CheckOPCResult(manager->AsyncWrite(), u"запись не удалась");
        for (TOPCDAItem* item : items) item->SetWritePending(false);
    }
    if (!readBack.empty()) CheckOPCResult(manager->SyncRead(odsCache, readBack), u"чтение не удалось");
}

void TOPCGroup::TakeNewValue(TOPCDAItem& item, void* field) {
    TTag& tag = TagOf(item);
    // The buffer holds no value of the server's while the quality is bad from the start.
    const bool good = IsGoodQuality(item.Quality) && VariantToField(item.ReadBuffer, field, tag.Storage);
    item.Consumed = true;
    tag.Status = ktsInited;
    tag.Inited = true;
    tag.Timer.Start();
    if (!good || tag.Quality != otqWriteBad) tag.Quality = good ? otqGood : otqBad;
}

bool TOPCGroup::StartWriteIfDue(TOPCDAItem& item, const void* field) {
    TTag& tag = TagOf(item);
    const QVariant value = FieldToVariant(field, tag.Storage);
    if (tag.Status == ktsDirty)
        item.SetWritePending(true);
    else if (tag.FollowsField() && !tag.WriteUnderWay())
        item.SetWritePending(!SameVariant(value, item.ReadBuffer));
    if (!item.WritePending()) return false;
    item.WriteBuffer = value;
    tag.Status = ktsWriteStarted;
    tag.Timer.Start();
    return true;
}

void TOPCGroup::WatchTimeout(TTag& tag) const {
    if (tag.Status == ktsStart || tag.Status == ktsDirty) return;
    const bool writing = tag.Status == ktsWriteStarted;
    const qint64 limit = (writing ? WriteTimeout : RefreshTimeout) / 10;
    if (limit <= 0 || tag.Timer.Elapsed() <= limit) return;
    tag.Inited = true;
    tag.Reads() ? tag.Timer.Start() : tag.Timer.Reset();
    tag.Quality = writing ? otqWriteBad : otqBad;
    tag.Status = !writing ? ktsInited : tag.Reads() ? ktsNeedRead : ktsStart;
}

void TOPCGroup::SumUp(const TGroupMgr::TItems& items) {
    const auto all = std::ssize(items);
    const auto bad = std::ranges::count_if(items, [this](TOPCDAItem* item) { return TagOf(*item).Quality != otqGood; });
    Quality = bad == 0 ? ogqAllGood : bad < all / 5 ? ogqSomeBad : bad == all ? ogqAllBad : ogqManyBad;
    Inited = Inited || std::ranges::all_of(items, [this](TOPCDAItem* item) { return TagOf(*item).Inited; });
}
