#include "blocks/opc/opc_blocks.h"

#include <QRegularExpression>

#include "engine/naming.h"
#include "engine/project.h"

namespace {

const QString noServerChosen = u"<Не выбрано>"_s;

}  // namespace

// ── The server ──────────────────────────────────────────────────────────────────────────────────────────────────────

TFBOPCParam::TFBOPCParam() : ServerName(noServerChosen) {}

TTypeDesc TFBOPCParam::Describe() {
    using T = TFBOPCParam;
    return {{fkService, 27},
            fbNoFlags,
            {F<&T::ServerName>(u"ServerName"_s, u"Имя OPC-сервера"_s, dtEditorSU),
             F<&T::HostName>(u"HostName"_s, u"Имя компьютера OPC-сервера"_s, dtEditorSU),
             F<&T::ConnectTimeout>(u"ConnectTimeout"_s, u"Таймаут на соединение и разрыв связи"_s, dtEditorSU),
             F<&T::State>(u"State"_s, u"Худшее состояние группы"_s, dtStatusSU).Names(OPCGroupQualityNames),
             F<&T::Connected>(u"Connected"_s, u"Хотя бы один OPC-клиенты связаны с этим сервером"_s, dtStatusSU),
             F<&T::Inited>(u"Inited"_s, u"Все OPC-клиенты инициализированы"_s, dtStatusSU)}};
}

bool TFBOPCParam::NamesServer() const {
    return !ServerName.isEmpty() && ServerName != noServerChosen;
}

void TFBOPCParam::Start() {
    State = ogqAllBad;
    Connected = Inited = false;
    Ok = true;
}

void TFBOPCParam::Serve() {
    const std::shared_ptr<TOPCClient> client = TOPCClient::Existing();
    if (!client) return Start();
    const QString key = ServerKey();
    State = client->WorstQuality(key);
    Inited = client->AllInited(key);
    Connected = client->AnyCreated(key);
}

// ── A group: its fields ─────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBOPCRead::Describe() {
    return {{fkVector, 14},
            fbUpperOnly,
            {},
            {R<&TFBOPCRead::OPCparam>(rkFB, u"OPCparam"_s, u"Блок параметров OPC"_s, acRequired)
                 .Target(TFBOPCParam::StaticInfo().Key)}};
}

void TFBOPCRead::DefineGroupField(int n) {
    switch (TGroupField(n)) {
        case ofRefreshRate: return DefineField(n, u"RefreshRate"_s, u"Период обновления"_s, dtEditorSU, fdtLong);
        case ofWriteTimeout: return DefineField(n, u"WriteTimeout"_s, u"Таймаут на запись"_s, dtEditorSU, fdtLong);
        case ofRefreshTimeout: return DefineField(n, u"RefreshTimeout"_s, u"Таймаут на чтение"_s, dtEditorSU, fdtLong);
        case ofState: return DefineField(n, u"State"_s, u"Состояние группы"_s, dtStatusSU, fdtByte);
        case ofInited: return DefineField(n, u"Inited"_s, u"Есть связь с сервером"_s, dtStatusSU, fdtBool);
    }
}

void TFBOPCRead::Constructed() {
    SetNFields(ofLast);
    for (int n = 1; n <= ofLast; ++n) DefineGroupField(n);
    GroupValue<qint32>(ofRefreshRate) = 100;
    GroupValue<qint32>(ofWriteTimeout) = GroupValue<qint32>(ofRefreshTimeout) = 1000;
}

void TFBOPCRead::Done() {
    Disconnect();
    TFBData::Done();
}

void TFBOPCRead::SetTagName(int n, const QString& name) {
    Assert(n > ofLast && n <= OwnFieldCount, u"Это поле не может быть OPC-тэгом"_s);
    Disconnect();
    tagNames[n - 1] = name;
}

void TFBOPCRead::FieldCountChanging(int n) {
    Disconnect();
    tagNames.resize(n);
}

void TFBOPCRead::DeleteField(int n) {
    SetTagName(n, {});
    TFBData::DeleteField(n);
    tagNames.move(n - 1, OwnFieldCount - 1);
}

void TFBOPCRead::InsertField(int n) {
    Assert(n > ofLast, u"Поля самой группы стоят первыми"_s);
    SetTagName(OwnFieldCount, {});
    TFBData::InsertField(n);
    tagNames.move(OwnFieldCount - 1, n - 1);
}

void TFBOPCRead::SetNRefs(int n) {
    if (n != 0) TFB::SetNRefs(n);
}

void TFBOPCRead::InitRefs() {
    if (Refs != connectedRefs) Disconnect();
    TFBData::InitRefs();
    if (FieldKinds() != connectedKinds) Disconnect();  // a field by reference takes the kind of its target
}

std::vector<TStorage> TFBOPCRead::FieldKinds() const {
    std::vector<TStorage> kinds;
    for (int n = ofLast + 1; n <= OwnFieldCount; ++n) kinds.push_back(FieldStorageKind(n));
    return kinds;
}

void TFBOPCRead::BeforeLoadFields(TByteReader& file, quint32 flags) {
    Assert(OwnFieldCount >= ofLast, u"Не хватает полей у "_s + DescribeFB(this));
    TFBData::BeforeLoadFields(file, flags);
    for (int n = 1; n <= ofLast; ++n) DefineGroupField(n);
}

void TFBOPCRead::LoadFieldExtra(TByteReader& file, int n) {
    const QString name = file.LongStr();
    if (n > ofLast) SetTagName(n, name);
}

// @tag FIELD "ITEM": @tag Level "Tank1.Level"
void TFBOPCRead::Define(const QString& what, const QString& text) {
    static const QRegularExpression form(u"^(\\S+)\\s+\"(.*)\"$"_s);
    const auto m = form.match(text);
    if (what != u"tag" || !m.hasMatch()) return TFBData::Define(what, text);
    SetTagName(FieldNumberByName(m.captured(1)), m.captured(2));
}

QString TFBOPCRead::ValueName(int n, const TFieldValue& value) const {
    return n == ofState ? OPCGroupQualityNames.Text(value.Whole()) : TFBData::ValueName(n, value);
}

QString TFBOPCRead::FieldText(int n) const {
    const TFieldInfo& info = *FldInfoByIndex(n);
    return Format(u"%s (%s) Тип=%s OPCтэг=%s", info.Name, QuotedStr(info.Caption),
                  QuotedStr(QString::fromUtf16(StorageNames[info.Storage])), TagName(n));
}

// ── A group: its connection ─────────────────────────────────────────────────────────────────────────────────────────

void TFBOPCRead::Attempt(const TOnError& onError, const std::function<void()>& step) const {
    try {
        step();
    } catch (const EError& e) {
        onError(Format(u"В %s ошибка OPC - %s", DescribeFB(this), e.Message));
    }
}

void TFBOPCRead::Connect(const TOnError& onError) {
    // A trial would write its own set points and orders to the plant's machines. Where none is in reach, it says so.
    if (Project()->IsTrial && !OPCProviders.empty()) return;
    Attempt(onError, [this] {
        const std::shared_ptr<TOPCClient> shared = TOPCClient::Instance();
        group = &shared->GetGroup(OPCparam->ServerKey(), Name(), Milliseconds(ofRefreshRate), GroupKind());
        client = shared;
    });
    if (!group) return;
    group->WriteTimeout = Milliseconds(ofWriteTimeout);
    group->RefreshTimeout = Milliseconds(ofRefreshTimeout);
    connectedRefs = Refs;
    connectedKinds = FieldKinds();
    for (int n = ofLast + 1; n <= OwnFieldCount; ++n)
        if (!TagName(n).isEmpty())
            Attempt(onError, [&] {
                TOPCDAItem& item = group->AddTag(TagName(n), *this, n, AccessKindOfDataType(FieldDataType(n)));
                items[n] = &item;
            });
}

// A block without a group leaves the client alone: it may belong to a project that is only being loaded or copied.
void TFBOPCRead::Disconnect() {
    if (!group) return;
    if (client->Active()) client->Deactivate();
    for (const auto& [n, item] : std::exchange(items, {})) group->RemoveTag(*item);
    client->RemoveGroup(*std::exchange(group, nullptr));
    client.reset();
    retryTimer.Reset();
    Ok = false;
    ShowState(ogqAllBad, false);
}

void TFBOPCRead::ShowState(TOPCGroupQuality quality, bool inited) {
    GroupValue<quint8>(ofState) = quality;
    GroupValue<TBool>(ofInited) = inited;
}

void TFBOPCRead::Start() {
    TFBData::Start();
    Disconnect();
    retryTimer.Reset();
    ShowState(ogqAllBad, false);
}

bool TFBOPCRead::RetryIsDue() {
    if (retryTimer.Running() && qint64(retryTimer.Elapsed()) <= OPCparam->ConnectTimeout) return false;
    retryTimer.Start();
    return true;
}

void TFBOPCRead::Serve() {
    if (!OPCparam) return;
    if (!group) {
        Ok = false;
        if (RetryIsDue()) Connect(ShowEngineMessage);
        return;
    }
    if (group->IsActive() && !group->Accepted && RetryIsDue()) group->Deactivate();
    if (!group->IsActive()) Attempt(ShowEngineMessage, [this] { client->Activate(); });
    if (!group->CheckServer(OPCparam->ConnectTimeout)) return Disconnect();
    ShowState(group->Quality, group->Inited);
    Ok = true;
}

bool TFBOPCRead::RequestWrite(int n) {
    if (items.contains(n)) group->RequestWrite(*items.at(n));
    return items.contains(n);
}

QString TFBOPCRead::CheckConfig() {
    QString text = TFBData::CheckConfig();
    const TOnError add = [&text](const QString& line) { AddLine(text, line); };
    if (ProjectState().RefEditMode) {
        add(Format(u"Проверка %s не может быть выполнена полностью при запущеннм проекте", DescribeFB(this)));
        return text;
    }
    Disconnect();
    if (IsWorkingCopy()) InitRefs();  // nobody else binds it
    if (!OPCparam) {
        add(Format(u"В %s не задана ссылка на блок параметров OPC-сервера", DescribeFB(this)));
    } else if (!OPCparam->NamesServer()) {
        add(Format(u"В %s не задано имя OPC-сервера", DescribeFB(OPCparam)));
    } else {
        Connect(add);
        if (group) Attempt(add, [this] { client->Activate(); });
        Disconnect();
    }
    return text;
}

// ── Groups that write ───────────────────────────────────────────────────────────────────────────────────────────────

void TFBOPCGroup::Constructed() {
    TFBOPCRead::Constructed();
    GroupValue<qint32>(ofRefreshRate) = 10;
}

void TFBOPCGroup::FieldWritten(int n) {
    TFBOPCRead::FieldWritten(n);
    if (FieldDataType(n) == dtWorkSetPoint) RequestWrite(n);
}

// A command without a connection is told and dropped: sent minutes later it would be a surprise.
void TFBOPCGroup::ExecCommand(int n) {
    Assert(FieldDataType(n) == dtCommandSU, u"Это поле не команда OPC: "_s + FieldName(n));
    if (TagName(n).isEmpty()) return;
    Guarded(u"TFBOPCGroup.ExecCommand", this, [&] {
        if (!RequestWrite(n)) throw EError(Format(u"Тэг %s не записан: нет связи с OPC-сервером", TagName(n)));
    });
}

void TFBOPCRefGroup::FieldCountChanging(int n) {
    TFBOPCGroup::FieldCountChanging(n);
    Refs.resize(size_t(n));
}

void TFBOPCRefGroup::SetNRefs(int n) {
    Assert(n >= ofLast, u"Не хватает ссылок у "_s + DescribeFB(this));
    SetNFields(n);
}

const TRefInfo* TFBOPCRefGroup::RefInfo(int n) const {
    static thread_local TRefInfo info;
    if (n <= FixedRefs()) return TFBOPCGroup::RefInfo(n);
    if (n > OwnFieldCount) return nullptr;
    const bool bound = !TagName(n).isEmpty() && KnowsLinkedKinds();
    info = {.Kind = bound ? RefKindOf(FieldStorageKind(n)) : rkAny,
            .Name = QString::number(n),
            .Caption = n > ofLast ? u"Передаваемое поле"_s : u"Не используется"_s,
            .Access = n > ofLast ? acRequired : acOptional};
    return &info;
}
