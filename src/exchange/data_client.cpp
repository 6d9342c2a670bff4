// The thread of the connection: it alone reads and writes the link, and it only ever waits for the socket, for a
// request of the windows and for the next moment when something is due.
#include "base/format.h"
#include "base/log.h"
#include "engine/project_loader.h"
#include "exchange/data_cache.h"
#include "exchange/discovery.h"

using namespace std::chrono_literals;

namespace {

constexpr TMsec searchLimit = 1s, connectLimit = 5s, retryPause = 5s;
constexpr TMsec projectLimit = 30s, sliceLimit = 5s, answerLimit = 3s, overdueLimit = 10s, pingPeriod = 3s;
constexpr TMsec saveLimit = 5s, allLimit = 5s, judgementPeriod = 1s;

constexpr QStringView notConnected = u"Соединение с MASTER-сервером НЕ инициализировано (IP: %s).";

void Tell(QStringView text, const QString& host, quint8 level) {
    LogMessage(Format(text, host), level);
}

// "3" alone tells an operator nothing.
QString MessageText(const TFB& fb, int field) {
    const bool isNamed = !fb.ValueNameHooked(field, fb.FieldValue(field)).isEmpty();
    return isNamed ? fb.FieldValueText(field) : fb.FieldHint(field) + u": "_s + fb.FieldValueText(field);
}

}  // namespace

void TClientDataCache::Run() {
    while (!ending) {
        const bool wanted = enabled;
        if (wanted) {
            try {
                if (Connect())
                    while (enabled && !ending) Step();
            } catch (const ESocket&) {
                // Disconnect logs the loss.
            } catch (const EError& e) {
                LogMessage(e.Message, llError);
            }
            Disconnect();
        }
        const TMoment until = wanted ? Moment() + retryPause : Never;
        for (; !ending && enabled == wanted && Moment() < until; waker.Clear()) {
            pollfd wake[] = {{waker.Fd(), POLLIN, 0}};
            WaitSockets(wake, until);
        }
    }
}

bool TClientDataCache::Connect() {
    waker.Clear();
    TCmdClient search(options.BasePort, options.Project);
    if (const auto address = TNetAddress::Parse(options.SearchAddress, search.Target.Port)) search.Target = *address;
    if (!search.FindMaster(searchLimit, waker)) {
        // Said once: a server may be away for days.
        if (!std::exchange(missed, true)) LogMessage(u"MASTER-сервер не обнаружен."_s, llWarning);
        return false;
    }
    missed = false;
    const bool isLocal = search.Local();
    Tell(u"Обнаружен MASTER-сервер (Host: %s).", isLocal ? u"LOCALHOST"_s : search.Master.Host, llInfo);

    // The name that it gave may stand for another machine.
    const TNetAddress address{search.MasterIp, quint16(search.Master.BasePort)};
    try {
        TSocket socket = ConnectTcp(address, Moment() + connectLimit, waker);
        if (!socket) return false;
        link.emplace(std::move(socket), address.IpText());
    } catch (const ESocket&) {
        Tell(notConnected, address.IpText(), llInfo);
        return false;
    }
    const auto needed = [](bool done, QStringView otherwise) {
        if (!done) LogMessage(otherwise.toString(), llError);
        return done;
    };
    const QByteArray kind(1, char(options.Kind));
    const bool polls = options.Kind == pkPolls;
    const auto takeSlice = [&] {
        lastSlice = Moment();
        return needed(Call(cmSlice, {}, sliceLimit * (live->Count() / 1000 + 1)),
                      u"Не удалось получить срез данных с MASTER-сервера.");
    };
    // The image holds no present values, so there is nothing to show before the first slice. A workstation that polls
    // is known to the server before it asks for one.
    if (!needed(Call(cmProject, kind, projectLimit) && live, u"Не удалось загрузить проект с MASTER-сервера.") ||
        (!polls && !takeSlice()) ||
        !needed(Call(cmReady, kind, answerLimit), u"Не удалось известить MASTER-сервер о готовности клиента.") ||
        (polls && !takeSlice()))
        return false;

    ready = true;
    allBy = Moment() + allLimit;
    {
        const std::scoped_lock guard(lock);
        accepting = live.get();
    }
    Publish(live, isLocal ? QString() : search.Master.Host);
    Tell(u"Соединение с MASTER-сервером инициализировано (IP: %s).", link->PeerIp, llInfo);
    return true;
}

void TClientDataCache::Disconnect() {
    std::deque<TRequest> lost;
    {
        const std::scoped_lock guard(lock);
        accepting = nullptr;
        lost.swap(requests);
        messages.clear();
    }
    std::vector<TOutcome> outcomes;
    if (request || !overdue.empty()) link->Reset();
    if (request) outcomes.push_back(Fail(*request, u"Команда не подтверждена сервером: %s."));
    for (TRequest& r : lost) outcomes.push_back(Fail(r, u"Команда не отправлена: %s: нет связи с сервером."));
    request.reset();
    overdue.clear();
    if (link && enabled && !ending)
        Tell(ready ? u"Потеряно соединение с MASTER-сервером (IP: %s)." : notConnected, link->PeerIp,
             ready ? llWarning : llInfo);
    if (ready) Publish(nullptr, {});
    if (!outcomes.empty()) Deliver(std::move(outcomes));
    ready = collected = complained = asksWhetherSaved = awaitsSlice = false;
    savedBy = allBy = Never;
    call = {};
    link.reset();
    live.reset();
    told.clear();
    standing.clear();
}

// ── Requests and answers. Frames carry no number, so one request is open at a time. ─────────────────────────────────

void TClientDataCache::Open(qint32 command, QByteArrayView payload, TMsec limit) {
    call = {command, Moment() + limit, limit};
    link->Send(command, ServerTime, payload);
    lastSend = Moment();
}

bool TClientDataCache::Call(qint32 command, QByteArrayView payload, TMsec limit) {
    Open(command, payload, limit);
    while (call.Command == command && enabled && !ending) Step();
    return std::exchange(answered, false);
}

void TClientDataCache::Close(bool answer) {
    if (!answer)
        LogMessage(Format(u"Истек тайм-аут ожидания ответа на команду (TimeOut = %d; Command = %d).",
                          call.Limit.count(), call.Command),
                   llWarning);
    call = {};
    answered = answer;
    if (!request) return;
    // The write may still be on its way: only the end of the connection keeps it from being carried out later.
    if (!answer && !request->MayComeLate) throw ESocket(u"send"_s, ETIMEDOUT);
    if (answer) {
        Deliver({{std::move(request->Reply), {true, {}}}});
    } else {
        overdue.push_back(Moment() + overdueLimit);
        Deliver({Fail(*request, u"Сервер не подтвердил изменения: %s. Они ещё могут быть приняты с опозданием.")});
    }
    request.reset();
}

TClientDataCache::TOutcome TClientDataCache::Fail(TRequest& failed, QStringView text) {
    LogMessage(Format(u"Ошибка записи тэга (%s)", failed.What), llError);
    return {std::move(failed.Reply), {false, Format(text, failed.What)}};
}

// The answer to an order comes behind the slice that is on its way. On a line that stands still the order must not
// wait: it would be carried out when nobody expects it any more.
TMoment TClientDataCache::CallEnds() const {
    if (!call.Command) return Never;
    const TMoment began = call.Until - call.Limit;
    return request ? std::min(call.Until, std::max(began, link->LastHeard()) + answerLimit) : call.Until;
}

void TClientDataCache::TakeRequest() {
    if (call.Command != 0) return;
    {
        const std::scoped_lock guard(lock);
        if (requests.empty()) return;
        request = std::move(requests.front());
        requests.pop_front();
    }
    Open(cmWrite, request->Package, awaitsSlice ? overdueLimit : answerLimit);
}

// ── The loop ────────────────────────────────────────────────────────────────────────────────────────────────────────

// Only who polls asks for slices regularly.
TMoment TClientDataCache::NextSlice() const {
    if (options.Kind != pkPolls) return Never;
    return lastSlice + (awaitsSlice ? std::max(options.Refresh, overdueLimit) : options.Refresh);
}

void TClientDataCache::Step() {
    const TMoment regular = std::min({lastSend + pingPeriod, NextSlice(), allBy});
    const TMoment due =
        std::min({link->SilenceEnds(), link->SendingEnds(), CallEnds(), ready ? regular : Never,
                  overdue.empty() ? Never : overdue.front(), savedBy, standing.empty() ? Never : judgement});
    pollfd wait[] = {link->Poll(), {waker.Fd(), POLLIN, 0}};
    WaitSockets(wait, due);
    if (wait[1].revents) waker.Clear();
    if (wait[0].revents) link->Work([this](const TNetFrame& frame) { OnFrame(frame); });

    const TMoment now = Moment();
    if (now >= link->SilenceEnds() || now >= link->SendingEnds())
        throw ENetFrame(u"Истек тайм-аут ожидания пинга от MASTER-сервера. Клиент разорвал соединение."_s);
    // Were an answer lost for good, every later one would be taken for that of the write before.
    if (!overdue.empty() && now >= overdue.front()) throw ESocket(u"send"_s, ETIMEDOUT);
    if (now >= CallEnds()) Close(false);
    if (!ready) return;

    TakeRequest();
    if (now >= allBy) {
        allBy = Never;
        live->ExpectAll();
    }
    bool wantsSlice = now >= NextSlice();
    if (now >= savedBy) {
        savedBy = Never;
        asksWhetherSaved = live->Value(stSavePrj).Raw != 0;
        wantsSlice |= asksWhetherSaved;
    }
    if (wantsSlice) {
        link->Send(cmSlice, ServerTime);
        lastSend = lastSlice = now;
        awaitsSlice = true;
    } else if (now >= lastSend + pingPeriod) {
        link->Send(cmPing, ServerTime);
        lastSend = now;
    }
    if (collected != collecting) TellStandingAlarms();
    if (!standing.empty() && now >= judgement) JudgeStandingAlarms();
}

void TClientDataCache::OnFrame(const TNetFrame& frame) {
    ServerTime = frame.Time;
    switch (frame.Command) {
        case cmProject: TakeProject(frame.Payload); break;
        case cmChanges:
        case cmSlice:
        case cmWrite:
            if (!live || frame.Payload.isEmpty()) break;  // a bare header is an empty package
            awaitsSlice = awaitsSlice && frame.Command != cmSlice;
            ApplyPackage(frame.Payload);
            if (frame.Command == cmWrite) AwaitSaved();
            if (frame.Command == cmSlice && std::exchange(asksWhetherSaved, false)) TellUnsaved();
            break;
        default: break;
    }
    // Writes are answered in their order, so a late answer confirms nothing that was sent since.
    if (frame.Command == cmWrite && !overdue.empty())
        overdue.pop_front();
    else if (call.Command && frame.Command == call.Command)
        Close(true);
}

void TClientDataCache::TakeProject(QByteArrayView image) {
    const auto project = LoadProjectFromMemory(image);
    if (!live) {
        if (!project) return;
        live = std::make_shared<TTagSession>(project, std::nullopt);
        project->FieldHasCome = [session = std::weak_ptr(live)](const TFB& fb, int field) {
            const auto present = session.lock();
            return present && present->HasCome(fb, field);
        };
        return;
    }
    // An image that was not asked for: the server may run another project now.
    const TProjectDataLock locked(live->Project());
    if (project && !CompareProjects(live->Project(), *project, pcAllButNames).isEmpty())
        LogMessage(u"От ОСНОВНОГО сервера получен проект несовместимый с загруженным ране."_s, llFatal);
}

void TClientDataCache::ApplyPackage(QByteArrayView payload) {
    try {
        received.Unpack(payload);
    } catch (const EError& e) {
        throw ENetFrame(u"Неверный формат пакета данных. "_s + e.Message);
    }
    alarms.clear();
    const bool fitted = live->FitsServer();
    try {
        live->Apply(received, collected ? &alarms : nullptr);
    } catch (const EError& e) {
        if (!std::exchange(complained, true) || fitted != live->FitsServer())
            LogMessage(u"TClientDataCache.ApplyPackage: "_s + e.Message, llError);
    }
    AddMessages();
}

quint8 TClientDataCache::SaysUnsaved() const {
    for (int i = 0; i < received.Count(); ++i)
        if (received.Item(i).Addr == live->Addr(stSavePrj)) return quint8(received.Item(i).Value);
    return unSaved;
}

// The answer to a write that asked for a save may hold the save's flag: because the save has failed, because it is
// still to be done, or because a master answers with what was written. Only a reason or a flag that stands longer tells
// of a failure, and a master that has done its work may never mention it again, so it is asked.
void TClientDataCache::AwaitSaved() {
    const quint8 why = SaysUnsaved();
    if (why >= unFileChanged && why <= unServedTwice)
        TellUnsaved();
    else if (why)
        savedBy = Moment() + saveLimit;
}
void TClientDataCache::TellUnsaved() {
    if (const quint8 why = SaysUnsaved()) Deliver({{{}, {false, UnsavedText(why)}}});
}

// ── Messages ────────────────────────────────────────────────────────────────────────────────────────────────────────

// When the collecting of messages begins, the alarms that stand already make one each.
void TClientDataCache::TellStandingAlarms() {
    collected = collecting;
    alarms.clear();
    told.assign(collected ? size_t(live->Count()) : 0, {});
    standing.clear();
    for (int tag = 0; tag < live->Count() && collected; ++tag)
        if (live->Info(tag).IsAlarm() && live->HasCome(tag)) alarms.push_back(tag);
    AddMessages();
}

// What an alarm modifier makes of an alarm may hang on more than its value.
void TClientDataCache::JudgeStandingAlarms() {
    judgement = Moment() + judgementPeriod;
    alarms.clear();
    const TProjectDataLock locked(live->Project());
    for (const int tag : standing) {
        const TFB* fb = live->Project().FBByGlobalId(live->Info(tag).FB);
        if (fb && fb->AlarmLevel(live->Info(tag).Field) != told[size_t(tag)].Level) alarms.push_back(tag);
    }
    AddMessages(true);
}

void TClientDataCache::AddMessages(bool anew) {
    if (alarms.empty()) return;
    const TProjectDataLock locked(live->Project());
    for (int tag : alarms) {
        const quint32 version = live->Version(tag);
        if (std::exchange(told[size_t(tag)].Version, version) == version && !anew) continue;
        const TTagInfo& info = live->Info(tag);
        const TFB* fb = live->Project().FBByGlobalId(info.FB);
        if (!fb) continue;
        const TFB* owner = fb->Aggregate() ? static_cast<const TFB*>(fb->Aggregate()) : fb->Device();
        TMessInfo message;
        // A value that the server has not stamped still needs a time, since it may end an older alarm.
        message.StartTime = live->Time(tag) > 0 && !anew ? live->Time(tag) : TDateTime(ServerTime);
        message.FBNumber = info.FB;
        message.FieldIndex = info.Field;
        message.Value = live->Value(tag);
        message.FBName = fb->DisplayName();
        message.AgrName = owner->DisplayName();
        message.Level = told[size_t(tag)].Level = fb->AlarmLevel(info.Field);
        message.Value.Raw ? void(standing.insert(tag)) : void(standing.erase(tag));
        if (message.Level <= 7 && options.MsgShowMask >> message.Level & 1) message.Text = MessageText(*fb, info.Field);
        const std::scoped_lock guard(lock);
        messages.push_back(std::move(message));
    }
}
