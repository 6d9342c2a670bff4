#include "blocks/opc/opc_client.h"

#include <thread>

#include <QCoreApplication>
#include <QThread>

#include "engine/cycle_hooks.h"

namespace {

constexpr quint32 longestPostponement = 99;  // ticks

std::weak_ptr<TOPCClient> theOPCClient;

QString GroupKey(const QString& serverKey, const QString& name) {
    return (serverKey + u'\\' + name).toCaseFolded();
}

void WaitAMoment() {
    const bool inMainThread = qApp && QThread::currentThread() == qApp->thread();
    if (inMainThread && MainThreadWaitHook)
        MainThreadWaitHook();
    else
        QThread::msleep(1);
}

}  // namespace

std::shared_ptr<TOPCClient> TOPCClient::Existing() {
    return theOPCClient.lock();
}

std::shared_ptr<TOPCClient> TOPCClient::Instance() {
    std::shared_ptr<TOPCClient> client = Existing();
    if (client) return client;
    client.reset(new TOPCClient);
    theOPCClient = client;
    return client;
}

TOPCClient::TOPCClient() : da(u"Velkor"_s, u"VOLQ_OPC_Client"_s) {
    hookBefore = std::exchange(CycleHook, [this] { OnCycle(); });
    sincePoll.Start();
}

TOPCClient::~TOPCClient() {
    CycleHook = std::move(hookBefore);
}

TOPCGroup& TOPCClient::GetGroup(const QString& serverKey, const QString& name, qint64 rate, TOPCGroupKind kind) {
    const QString key = GroupKey(serverKey, name);
    if (!groups.contains(key))
        groups.emplace(key, TSharedGroup{std::make_unique<TOPCGroup>(da, serverKey, rate, kind, name)});
    TSharedGroup& shared = groups.at(key);
    Assert(shared.Group->Kind == kind, Format(u"группа %s уже есть и имеет другой тип", name));
    shared.Group->Rate = rate;
    ++shared.Users;
    return *shared.Group;
}

void TOPCClient::RemoveGroup(const TOPCGroup& group) {
    const QString key = GroupKey(group.ServerKey, group.Name);
    if (--groups.at(key).Users == 0) groups.erase(key);
}

// A group that fails does not keep the others from starting; the first failure is passed on at the end.
void TOPCClient::Activate() {
    da.SetActive(true);
    active = true;
    std::exception_ptr failure;
    for (auto& [key, shared] : groups) {
        try {
            if (!shared.Group->IsActive()) shared.Group->Activate();
        } catch (const EError&) {
            if (!failure) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
}

void TOPCClient::Deactivate() {
    for (auto& [key, shared] : groups) shared.Group->Deactivate();
    active = false;
    da.SetActive(false);
}

bool TOPCClient::Poll() {
    bool allRan = true;
    for (auto& [key, shared] : groups) {
        TOPCGroup& group = *shared.Group;
        if (!group.IsActive() || group.SinceTransfer.Elapsed() < group.Rate / 10 / 2) continue;
        try {
            if (!group.TryActualTransfer()) {
                allRan = false;
                continue;  // the group stays due
            }
            shared.ToldError.clear();
        } catch (const EError& e) {
            if (std::exchange(shared.ToldError, e.Message) != e.Message) ShowEngineMessage(e.Message);
        }
        group.SinceTransfer.Start();
    }
    return allRan;
}

void TOPCClient::WaitPoll() {
    constexpr int yieldsBetweenWaits = 4;
    for (int refusals = 0; !Poll(); ++refusals) {
        if (refusals > 0 && refusals % yieldsBetweenWaits == 0)
            WaitAMoment();
        else
            std::this_thread::yield();
    }
}

void TOPCClient::OnCycle() {
    if (hookBefore) hookBefore();
    if (!Poll()) {
        if (sincePoll.Elapsed() <= longestPostponement) return;
        WaitPoll();
    }
    sincePoll.Start();
}

std::vector<const TOPCGroup*> TOPCClient::GroupsOf(const QString& serverKey) const {
    std::vector<const TOPCGroup*> found;
    for (const auto& [key, shared] : groups)
        if (SameText(shared.Group->ServerKey, serverKey)) found.push_back(shared.Group.get());
    return found;
}

TOPCGroupQuality TOPCClient::WorstQuality(const QString& serverKey) const {
    const std::vector<const TOPCGroup*> found = GroupsOf(serverKey);
    return found.empty() ? ogqAllBad : std::ranges::min(found, {}, &TOPCGroup::Quality)->Quality;
}

bool TOPCClient::AllInited(const QString& serverKey) const {
    const std::vector<const TOPCGroup*> found = GroupsOf(serverKey);
    return !found.empty() && std::ranges::all_of(found, &TOPCGroup::Inited);
}
