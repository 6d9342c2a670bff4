// The tags of a session as a tree, for the dialogs in which people pick one: SYSTEM, then the controllers with their
// aggregates and blocks. Only blocks with a tag in or below them are branches. Made when a dialog opens; it holds no
// pointer into the project.
#pragma once

#include <list>

#include "exchange/tag_session.h"

struct TBranchNode {
    QString Name, Hint;                   // of a block: its name and its comment
    const TBranchNode* Parent = nullptr;  // none at the root
    std::list<TBranchNode> Branches = {};
    std::vector<int> Leaves = {};  // tags; the session knows their names and hints

    QString GetFullName() const;  // "K1.Mill.Level"; empty at the root
};

class TItemTree {
public:
    explicit TItemTree(const TTagSession& session);
    TItemTree(const TItemTree&) = delete;

    const TBranchNode& Root() const { return root; }
    const TBranchNode* FindBranch(QStringView path) const;  // without regard to case; nil when there is none

private:
    TBranchNode root;
};
