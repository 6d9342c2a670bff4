#include "exchange/tag_tree.h"

#include <numeric>

#include <QVarLengthArray>

namespace {

using TBlockPath = QVarLengthArray<const TFB*, 3>;  // controller, aggregate, member

// Tags are numbered in the order of the project, so a block's branch is the last one of its owner or a new one.
struct TBranchTrail {
    TBranchNode& Root;
    TBlockPath Blocks = {};

    TBranchNode& BranchOf(const TFB& fb) {
        TBlockPath path{fb.Device()};
        if (fb.Aggregate()) path.push_back(fb.Aggregate());
        if (path.back() != &fb) path.push_back(&fb);
        TBranchNode* node = &Root;
        for (qsizetype depth = 0; depth < path.size(); ++depth) {
            if (depth >= Blocks.size() || Blocks[depth] != path[depth])
                node->Branches.push_back({path[depth]->Name(), path[depth]->Comment, node});
            node = &node->Branches.back();
        }
        Blocks = std::move(path);
        return *node;
    }
};

}  // namespace

QString TBranchNode::GetFullName() const {
    return Parent && Parent->Parent ? Parent->GetFullName() + u'.' + Name : Name;
}

TItemTree::TItemTree(const TTagSession& session) {
    TBranchNode& system = root.Branches.emplace_back(TBranchNode{SystemBranch.toString(), {}, &root});
    for (int tag = 0; tag < SystemTagCount; ++tag) system.Leaves.push_back(tag);

    const TProjectDataLock locked(session.Project());
    TBranchTrail trail{root};
    session.Project().ForEachFB([&](const TFB& fb) {
        const auto [first, count] = session.TagsOf(fb);
        if (count == 0) return;
        TBranchNode& branch = trail.BranchOf(fb);
        branch.Leaves.resize(size_t(count));
        std::iota(branch.Leaves.begin(), branch.Leaves.end(), first);
    });
}

const TBranchNode* TItemTree::FindBranch(QStringView path) const {
    const TBranchNode* node = &root;
    for (const QStringView name : path.trimmed().tokenize(u'.')) {
        const auto it = std::ranges::find_if(node->Branches, [name](const auto& b) { return SameText(b.Name, name); });
        if (it == node->Branches.end()) return nullptr;
        node = &*it;
    }
    return node;
}
