// An OPC DA server for the tests. It enters itself among the providers, tells its clients from a thread of its own, and
// misbehaves when told to. It must outlive its clients, and several end in the reverse order of their beginning.
#pragma once

#include <condition_variable>
#include <deque>
#include <gtest/gtest.h>
#include <map>
#include <thread>

#include "blocks/opc/opc_da.h"

enum TOPCMisdeed {
    omNone,
    omRefusesWrites,        // the completion carries an error
    omFailsWrites,          // the call itself fails
    omSwallowsCompletions,  // and does not write either
    omRefusesGroups,
    omHidesProperties,
    omLiesAboutItemHandles,
    omLiesAboutGroupHandles,
    omLiesAboutCounts,
    omThrows,
};

class TStandInOPCServer {
public:
    explicit TStandInOPCServer(const QString& ownProgId, const QString& ownHost = {}) {
        OPCProviders.push_back(
            [=, this](const QString& host, const QString& progId, std::shared_ptr<IOPCServer>& made) {
                const std::lock_guard lock(mutex);
                if (host != ownHost || progId != ownProgId) return hrNoSuchServer;
                if (!running) return unavailable;
                made = std::make_shared<TSession>(*this);
                return hrOk;
            });
    }
    ~TStandInOPCServer() {
        OPCProviders.pop_back();
        EXPECT_EQ(GroupCount(), 0) << "groups were left on the server";
    }

    void Add(const QString& id, TVarType type, const QVariant& value, quint16 quality = OPCQualityGood) {
        const std::lock_guard lock(mutex);
        tags[id] = {.Value = {type, value}, .Quality = quality, .Timestamp = {}};
    }
    void Set(const QString& id, const QVariant& value, quint16 quality = OPCQualityGood) {
        const std::lock_guard lock(mutex);
        Change(id, value, quality);
    }
    void Misbehave(TOPCMisdeed what) {
        const std::lock_guard lock(mutex);
        misdeed = what;
    }
    // The server's process ends: whatever the clients hold of it is dead, also after its return.
    void Drop() {
        const std::lock_guard lock(mutex);
        running = false;
        ++life;
        groups.clear();
    }
    void Return() {
        const std::lock_guard lock(mutex);
        running = true;
    }

    QVariant Value(const QString& id) {
        const std::lock_guard lock(mutex);
        return tags.at(id).Value.Value;
    }
    QStringList TakeWrites() {  // "Mill.Speed=12", carried out or not
        const std::lock_guard lock(mutex);
        return std::exchange(writes, {});
    }
    std::vector<TOPCGroupDef> Groups() {
        const std::lock_guard lock(mutex);
        std::vector<TOPCGroupDef> defs;
        for (const auto& [handle, group] : groups) defs.push_back(group.Def);
        return defs;
    }
    int GroupCount() { return int(Groups().size()); }

    void Settle() {  // until the clients have heard all that there is to tell
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return calls.empty() && !calling; });
    }

private:
    static constexpr THResult unavailable = THResult(0x800706BA), badRights = THResult(0xC0040006),
                              unknownItem = THResult(0xC0040007);
    static constexpr TOPCHandle strangeHandle = 4711;

    using TCallback = void (IOPCDataCallback::*)(const TOPCNotice&);
    struct TGroup {
        TOPCGroupDef Def;
        TOPCHandle ClientHandle;
        std::map<TOPCHandle, TOPCItemDef> Items = {};
        IOPCDataCallback* Sink = nullptr;
    };
    struct TCall {
        TOPCHandle Group;
        TCallback Callback;
        TOPCNotice Notice;
    };

    // What a client holds: each call takes the server's lock, and fails once the server has been dropped.
    struct TRemote {
        explicit TRemote(TStandInOPCServer& server) : Server(server), Life(server.life) {}
        THResult Ask(const std::function<THResult()>& answer) {
            const std::lock_guard lock(Server.mutex);
            if (Server.misdeed == omThrows) throw std::runtime_error("the provider has broken down");
            return Life == Server.life ? answer() : unavailable;
        }
        TStandInOPCServer& Server;
        const int Life;
    };

    struct TGroupObject final : IOPCGroup, TRemote {
        TGroupObject(TStandInOPCServer& server, TOPCHandle handle) : TRemote(server), Handle(handle) {}

        THResult AddItems(std::span<const TOPCItemDef> items, std::vector<TOPCItemResult>& results) override {
            return Ask([&] {
                for (const TOPCItemDef& item : items) {
                    if (!Server.tags.contains(item.ItemID)) {
                        results.push_back({.Error = unknownItem});
                        continue;
                    }
                    Group().Items[++Server.lastHandle] = item;
                    results.push_back({hrOk, Server.lastHandle, Server.tags[item.ItemID].Value.Type});
                }
                return Counted(results);
            });
        }
        THResult RemoveItems(THandles items, std::vector<THResult>& errors) override {
            return Ask([&] {
                for (const TOPCHandle item : items) EXPECT_EQ(Group().Items.erase(item), 1u);
                errors.assign(items.size(), hrOk);
                return Counted(errors);
            });
        }
        THResult SetActiveState(THandles items, bool active, std::vector<THResult>& errors) override {
            return Ask([&] {
                for (const TOPCHandle item : items) Group().Items.at(item).Active = active;
                errors.assign(items.size(), hrOk);
                return Counted(errors);
            });
        }
        THResult Read(TOPCDataSource, THandles items, std::vector<TOPCItemState>& states) override {
            return Ask([&] {
                for (const TOPCHandle item : items) states.push_back(Server.StateOf(Group().Items.at(item)));
                return Counted(states);
            });
        }
        THResult Refresh2(TOPCDataSource, quint32 transaction, quint32& cancelId) override {
            return Ask([&] {
                cancelId = transaction;
                return Server.TellValues(Handle, {}, transaction) ? hrOk : hrFail;
            });
        }
        THResult Write(THandles items, std::span<const TOPCVariant> values, quint32 transaction,
                       quint32& cancelId) override {
            return Ask([&] {
                if (!Group().Sink || Server.misdeed == omFailsWrites) return hrFail;
                cancelId = transaction;
                TOPCNotice done{.Transaction = transaction, .Items = {}};
                for (size_t i = 0; i < items.size(); ++i)
                    done.Items.push_back(Server.WriteItem(Group().Items.at(items[i]), values[i]));
                if (Server.misdeed != omSwallowsCompletions)
                    Server.Tell(Handle, &IOPCDataCallback::OnWriteComplete, done);
                return hrOk;
            });
        }
        THResult Cancel2(quint32) override {
            return Ask([] { return hrFail; });  // always too late
        }
        THResult Advise(IOPCDataCallback& callback, quint32& cookie) override {
            return Ask([&] {
                Group().Sink = &callback;
                cookie = quint32(Handle);
                return hrOk;
            });
        }
        THResult Unadvise(quint32 cookie) override {
            EXPECT_EQ(cookie, quint32(Handle));
            std::unique_lock lock(Server.mutex);
            if (Life == Server.life) Group().Sink = nullptr;
            Server.changed.wait(lock, [this] { return Server.calling != Handle; });
            return Life == Server.life ? hrOk : unavailable;
        }

        TGroup& Group() { return Server.groups.at(Handle); }
        template <class T>
        THResult Counted(std::vector<T>& answers) {
            if (Server.misdeed == omLiesAboutCounts) answers.pop_back();
            return hrOk;
        }
        const TOPCHandle Handle;
    };

    struct TSession final : IOPCServer, IOPCItemProperties, TRemote {
        using TRemote::TRemote;

        THResult GetStatus(TOPCServerStatus& status) override {
            return Ask([&] {
                status.VendorInfo = u"Stand-in"_s;
                return hrOk;
            });
        }
        THResult AddGroup(const TOPCGroupDef& def, TOPCHandle clientHandle, TAddedGroup& added) override {
            return Ask([&] {
                if (Server.misdeed == omRefusesGroups) return hrFail;
                const TOPCHandle handle = ++Server.lastHandle;
                Server.groups.emplace(handle, TGroup{def, clientHandle});
                added = {handle, def.RequestedUpdateRate, std::make_shared<TGroupObject>(Server, handle)};
                return hrOk;
            });
        }
        THResult RemoveGroup(TOPCHandle handle, bool) override {
            return Ask([&] { return Server.groups.erase(handle) ? hrOk : hrFail; });
        }
        IOPCItemProperties* ItemProperties() override {
            const std::lock_guard lock(Server.mutex);
            return Server.misdeed == omHidesProperties ? nullptr : this;
        }
        THResult QueryAvailableProperties(const QString&, TItemProperties& properties) override {
            return Ask([&] {
                properties = {{.Id = 1, .ValueType = varI2, .Value = {}}};
                return hrOk;
            });
        }
        THResult GetItemProperties(const QString& id, TItemProperties& properties) override {
            return Ask([&] {
                properties[0].Value = {varI2, int(Server.tags.contains(id) ? Server.tags[id].Value.Type : varEmpty)};
                return hrOk;
            });
        }
    };

    // ── Under the lock
    TOPCItemState StateOf(const TOPCItemDef& item) {
        TOPCItemState state = tags.at(item.ItemID);
        state.ClientHandle = misdeed == omLiesAboutItemHandles ? strangeHandle : item.ClientHandle;
        return state;
    }
    void Change(const QString& id, const QVariant& value, quint16 quality) {
        tags.at(id).Value.Value = value;
        tags.at(id).Quality = quality;
        for (const auto& [handle, group] : groups) TellValues(handle, id, 0);
    }
    TOPCItemState WriteItem(const TOPCItemDef& item, const TOPCVariant& value) {
        EXPECT_EQ(value.Type, item.RequestedDataType);
        writes << item.ItemID + u'=' + value.Value.toString();
        if (misdeed != omRefusesWrites && misdeed != omSwallowsCompletions)
            Change(item.ItemID, value.Value, OPCQualityGood);
        TOPCItemState state;
        state.ClientHandle = StateOf(item).ClientHandle;
        state.Error = misdeed == omRefusesWrites ? badRights : hrOk;
        return state;
    }
    // An empty id stands for all active items. False: the group has none.
    bool TellValues(TOPCHandle handle, const QString& id, quint32 transaction) {
        TOPCNotice notice{.Transaction = transaction, .Items = {}};
        for (const auto& [itemHandle, item] : groups.at(handle).Items)
            if (item.Active && (id.isEmpty() || item.ItemID == id)) notice.Items.push_back(StateOf(item));
        if (!notice.Items.empty()) Tell(handle, &IOPCDataCallback::OnDataChange, notice);
        return !notice.Items.empty();
    }
    void Tell(TOPCHandle handle, TCallback callback, TOPCNotice notice) {
        notice.Group = misdeed == omLiesAboutGroupHandles ? -strangeHandle : groups.at(handle).ClientHandle;
        calls.push_back({handle, callback, std::move(notice)});
        changed.notify_all();
    }

    void Notify(const std::stop_token& stop) {
        std::unique_lock lock(mutex);
        while (changed.wait(lock, stop, [this] { return !calls.empty(); })) {
            const TCall call = std::move(calls.front());
            calls.pop_front();
            if (IOPCDataCallback* sink = groups.contains(call.Group) ? groups.at(call.Group).Sink : nullptr) {
                calling = call.Group;
                lock.unlock();
                (sink->*call.Callback)(call.Notice);
                lock.lock();
                calling.reset();
            }
            changed.notify_all();
        }
    }

    std::mutex mutex;
    std::condition_variable_any changed;
    std::map<QString, TOPCItemState> tags;
    std::map<TOPCHandle, TGroup> groups;
    std::deque<TCall> calls;
    std::optional<TOPCHandle> calling;  // the group whose client is being told now
    QStringList writes;
    TOPCMisdeed misdeed = omNone;
    TOPCHandle lastHandle = 100;  // far from the client's handles, so that a mix-up shows
    int life = 0;
    bool running = true;
    std::jthread notifier{[this](const std::stop_token& stop) { Notify(stop); }};
};
