// The half of the window thread; the connection itself is in data_client.cpp.
#include "exchange/data_cache.h"

#include "base/format.h"
#include "base/log.h"
#include "exchange/plant_settings.h"

namespace {

constexpr QStringView noConnection = u"нет связи с сервером";

QString FieldPath(const TFB& fb, int n) {
    return fb.Project()->GetFullFBName(&fb) + u'.' + fb.FieldName(n);
}

QString RefPath(const TFB& fb, int n) {
    const TRefInfo* info = fb.RefInfo(n);
    return Format(u"%s, ссылка %s", fb.Project()->GetFullFBName(&fb), info ? info->Name : QString::number(n));
}

}  // namespace

TClientOptions TClientOptions::FromSettings() {
    const TPlantSettings& s = PlantSettings;
    TClientOptions o;
    o.Project = s.Project;
    o.BasePort = s.PartnerPort;
    o.Kind = s.EnableCurrData ? pkFollows : pkPolls;
    o.Refresh = std::chrono::seconds(std::max(s.RefreshInterval, 1));
    o.SearchAddress = s.SearchAddress;
    o.MsgShowMask = s.MsgShowMask;
    return o;
}

TClientDataCache::TClientDataCache(TClientOptions options) : options(std::move(options)) {
    thread = std::thread([this] { Run(); });
}

TClientDataCache::~TClientDataCache() {
    ending = true;
    waker.Wake();
    thread.join();
    if (session) BindThreadToProject(nullptr);
}

void TClientDataCache::Start() {
    enabled = true;
    waker.Wake();
}
void TClientDataCache::Stop() {
    enabled = false;
    waker.Wake();
}

// Called by the thread of the connection; the window thread gets the session with its next event.
void TClientDataCache::Publish(const TSessionPtr& s, const QString& masterHost) {
    const auto deliver = [this, s, masterHost] {
        session = s;
        outgoing.Clear();
        outgoingProblem.clear();
        SetMasterHost(masterHost);
        BindThreadToProject(s ? &s->Project() : nullptr);
        if (OnSession) OnSession(s);
    };
    QMetaObject::invokeMethod(&receiver, deliver, Qt::QueuedConnection);
}

// Called by either thread. A callback may open a box, so nothing of the cache is in the middle of a change then.
void TClientDataCache::Deliver(std::vector<TOutcome> outcomes) {
    const auto deliver = [this, outcomes = std::move(outcomes)] {
        QStringList failed;
        for (const auto& [reply, result] : outcomes)
            if (!reply.Done) {
                if (!result.Confirmed) failed << result.Problem;
            } else if (reply.Owner) {
                reply.Done(result);
            }
        failed.removeDuplicates();
        if (!failed.isEmpty() && OnOrdersFailed) OnOrdersFailed(failed.join(u'\n'));
    };
    QMetaObject::invokeMethod(&receiver, deliver, Qt::QueuedConnection);
}

// ── Writes ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TClientDataCache::WriteData(int tag, const TFieldValue& value) {
    if (!session) return;
    Assert(tag >= 0 && tag < session->Count(), Format(u"Тег с индексом %d отсутствует в кэше", tag));
    if (!session->Info(tag).Writable()) return;
    Assert(value.Kind == session->Info(tag).Kind);
    const TProjectDataLock locked(session->Project());
    outgoingName = session->FullName(tag);
    if (!session->FitsServer() && !session->HasCome(tag))
        outgoingProblem = outgoingName + u": сервер нумерует поля иначе"_s;
    if (const QString why = value.WhyUnwritable(); !why.isEmpty()) outgoingProblem = outgoingName + u": "_s + why;
    outgoing.AddField(session->Addr(tag), value, Now());
}

void TClientDataCache::WriteRef(const TFB& fb, int reference, TFBAddr value) {
    Assert(reference > 0 && reference <= 255);
    if (!session) return;
    const TProjectDataLock locked(session->Project());
    outgoingName = RefPath(fb, reference);
    outgoing.AddRaw(fb.GlobalId(), quint8(reference), value.Raw());
}

// Drops what was collected.
void TClientDataCache::Refuse(TWriteReply reply, const QString& problem) {
    const QString text = Format(u"Команда не отправлена: %s.", problem);
    LogMessage(text, llWarning);
    outgoing.Clear();
    outgoingProblem.clear();
    Deliver({{std::move(reply), {false, text}}});
}

void TClientDataCache::Send(TWriteReply reply) {
    Enqueue(std::move(reply), false);
}

void TClientDataCache::Enqueue(TWriteReply reply, bool mayComeLate) {
    if (!session) return Refuse(std::move(reply), noConnection.toString());
    if (!outgoingProblem.isEmpty()) return Refuse(std::move(reply), outgoingProblem);
    if (outgoing.Count() == 0) return Deliver({{std::move(reply), {true, {}}}});

    std::unique_lock guard(lock);
    if (accepting != session.get()) {  // the loss is on its way to this thread
        guard.unlock();
        return Refuse(std::move(reply), Format(u"%s: %s", outgoingName, noConnection));
    }
    requests.push_back({outgoing.Pack().toByteArray(), outgoingName, std::move(reply), mayComeLate});
    outgoing.Clear();
    waker.Wake();
}

int TClientDataCache::TagOfField(const TFB& fb, int field) const {
    const int tag = session->TagOf(fb, field);
    return tag >= 0 && session->Info(tag).Writable() ? tag : -1;
}

void TClientDataCache::SendFBCommand(TFB& fb, qint32 command, TWriteReply reply) {
    if (!session || fb.Project() != &session->Project()) return Refuse(std::move(reply), noConnection.toString());
    if (const TProjectDataLock locked(session->Project()); const TFieldInfo* info = fb.CommandFieldInfo()) {
        if (const int tag = TagOfField(fb, info->Number); tag >= 0)
            WriteData(tag, {info->Storage, quint32(command)});
        else
            outgoingProblem = Format(u"поле %s не передаётся серверу", FieldPath(fb, info->Number));
    }
    Send(std::move(reply));
}

// The save travels in the same package as the edits: an edit that adds or moves fields ends the connection, and a
// second package would find none.
void TClientDataCache::ApplyFBChanges(bool save, const TFB& fb, const TFBEdits& edits, TWriteReply reply) {
    if (!session || fb.Project() != &session->Project()) return Refuse(std::move(reply), noConnection.toString());
    try {
        const TProjectDataLock locked(session->Project());
        CollectEdits(fb, edits);
    } catch (const EError& e) {
        return Refuse(std::move(reply), e.Message);
    }
    if (save) {
        const QString edit = outgoing.Count() > 0 ? outgoingName : QString();
        WriteData(stSavePrj, TFieldValue::Of(fdtBool, true));
        if (!edit.isEmpty()) outgoingName = edit + u", "_s + outgoingName;
    }
    Enqueue(std::move(reply), true);
}

void TClientDataCache::CollectEdits(const TFB& fb, const TFBEdits& edits) {
    for (const auto& [n, value] : edits.Fields) {
        const int tag = TagOfField(fb, n);
        if (tag < 0 || value.Kind != session->Info(tag).Kind)
            throw EError(Format(u"поле %s не передаётся серверу", FieldPath(fb, n)));
        if (!fb.CanOperatorSetField(n)) throw EError(Format(u"нет прав на изменение поля %s", FieldPath(fb, n)));
        WriteData(tag, value);
    }
    for (const auto& [n, target] : edits.Refs) {
        if (n > fb.RefCount())
            throw EError(Format(u"у %s изменено количество ссылок", fb.Project()->GetFullFBName(&fb)));
        if (fb.SecurityLevel() < (fb.MaskBitClear(n) ? smAdmin : smEditor))
            throw EError(Format(u"нет прав на изменение (%s)", RefPath(fb, n)));
        WriteRef(fb, n, target);
    }
}

// ── Messages ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TClientDataCache::CollectMessages(bool on) {
    collecting = on;
    waker.Wake();
}

std::optional<TMessInfo> TClientDataCache::ExtractMessage() {
    const std::scoped_lock guard(lock);
    if (messages.empty()) return {};
    TMessInfo message = std::move(messages.front());
    messages.pop_front();
    return message;
}
