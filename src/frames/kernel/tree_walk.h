// The components of a tree as it is now, children before parents, for steps that may free and make components: the
// place of one that is freed meanwhile becomes null. A frame is walked many times a second, and a TComponentPtr for
// each component would cost as much as the whole refresh.
#pragma once

#include <vector>

class TComponent;

class TTreeWalk {
public:
    explicit TTreeWalk(TComponent& root);
    ~TTreeWalk();
    TTreeWalk(const TTreeWalk&) = delete;

    auto begin() const { return all.begin(); }
    auto end() const { return all.end(); }

    static void Forget(const TComponent& freed);

private:
    void Collect(TComponent& c);

    mutable std::vector<TComponent*> all;
    const TTreeWalk* const outer;  // a step may start a walk of its own
};
