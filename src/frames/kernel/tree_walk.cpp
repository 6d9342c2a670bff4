#include "frames/kernel/tree_walk.h"

#include <algorithm>

#include "frames/kernel/component.h"

namespace {

const TTreeWalk* innermostWalk = nullptr;

}  // namespace

TTreeWalk::TTreeWalk(TComponent& root) : outer(innermostWalk) {
    all.reserve(root.Children().size() + 1);
    Collect(root);
    innermostWalk = this;
}

TTreeWalk::~TTreeWalk() {
    innermostWalk = outer;
}

void TTreeWalk::Collect(TComponent& c) {
    for (const auto& child : c.Children()) Collect(*child);
    all.push_back(&c);
}

void TTreeWalk::Forget(const TComponent& freed) {
    for (const TTreeWalk* walk = innermostWalk; walk; walk = walk->outer)
        if (const auto place = std::ranges::find(walk->all, &freed); place != walk->all.end()) *place = nullptr;
}
