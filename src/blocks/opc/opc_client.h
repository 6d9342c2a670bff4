// The program's one OPC client: the groups of all OPC blocks, and the schedule on which the cycle hook lets them
// transfer. It lives while a block uses it, and belongs to the thread of the cycle.
#pragma once

#include "blocks/opc/field_transfer.h"

class TOPCClient {
public:
    static std::shared_ptr<TOPCClient> Existing();  // nil: no block has connected
    static std::shared_ptr<TOPCClient> Instance();
    ~TOPCClient();

    // Blocks of one name on one server share a group; it lives until the last of them has removed it.
    TOPCGroup& GetGroup(const QString& serverKey, const QString& name, qint64 rate, TOPCGroupKind kind);
    void RemoveGroup(const TOPCGroup& group);

    bool Active() const { return active; }
    void Activate();
    void Deactivate();
    bool Poll();  // false: a callback was in the way of some group
    void WaitPoll();

    TOPCGroupQuality WorstQuality(const QString& serverKey) const;
    bool AllInited(const QString& serverKey) const;
    bool AnyCreated(const QString& serverKey) const { return !GroupsOf(serverKey).empty(); }

private:
    struct TSharedGroup {
        std::unique_ptr<TOPCGroup> Group;
        int Users = 0;
        QString ToldError = {};  // a lasting error is told once
    };

    TOPCClient();
    void OnCycle();
    std::vector<const TOPCGroup*> GroupsOf(const QString& serverKey) const;

    TOPCDAClient da;
    std::map<QString, TSharedGroup> groups;
    std::function<void()> hookBefore;
    TTickTimer sincePoll;
    bool active = false;
};
