#include "screenwright/designer.h"

#include <algorithm>

#include "base/log.h"

namespace {

std::vector<TDesignObserver*> designObservers;
TComponentPtr designRoot, designSelection;

// An observer may close a window, and with it other observers.
template <class... TParams, class... TArgs>
void TellObservers(void (TDesignObserver::*message)(TParams...), TArgs&&... args) {
    const std::vector<TDesignObserver*> all(designObservers.rbegin(), designObservers.rend());
    for (TDesignObserver* observer : all)
        if (std::ranges::count(designObservers, observer)) (observer->*message)(args...);
}

void TakeSelection(TComponent* c) {
    designSelection = c;
    TellObservers(&TDesignObserver::ComponentSelected, c);
}

void TakeRoot(TFrame* root) {
    if (root == Designer::Root()) return;
    TakeSelection(nullptr);
    designRoot = root;
    TellObservers(&TDesignObserver::RootChanged, root);
}

}  // namespace

TDesignObserver::TDesignObserver() {
    designObservers.push_back(this);
}

TDesignObserver::~TDesignObserver() {
    std::erase(designObservers, this);
}

TFrame* Designer::Root() {
    return As<TFrame>(designRoot.Get());
}

TComponent* Designer::Selected() {
    return designSelection.Get();
}

void Designer::SetRoot(TFrame* root) {
    if (root == Root()) return;
    CommitTyping();
    TakeRoot(root);
}

void Designer::Select(TComponent* c) {
    const TComponentPtr chosen(c);
    CommitTyping();
    if (chosen && chosen->Frame()) TakeRoot(chosen->Frame());
    TakeSelection(chosen.Get());
}

void Designer::ShowOnFrame(TComponent& c) {
    const TComponentPtr chosen(&c);
    Select(&c);
    if (chosen) TellObservers(&TDesignObserver::ComponentShown, c);
}

void Designer::Inserted(TComponent& c) {
    TellObservers(&TDesignObserver::ComponentInserted, c);
}

void Designer::Modified(TComponent& c) {
    TellObservers(&TDesignObserver::ComponentModified, c);
}

void Designer::Deleting(TComponent& c) {
    const bool wasSelected = IsWithin(Selected(), c);
    if (wasSelected) TakeSelection(nullptr);
    TellObservers(&TDesignObserver::ComponentDeleted, c);
    if (&c == Root())
        TakeRoot(nullptr);
    else if (wasSelected)
        TakeSelection(Root());
}

void Designer::CommitTyping() {
    TellObservers(&TDesignObserver::CommitTyping);
}

void Designer::ReportError(const QString& text) {
    LogMessage(text, llWarning);
    TellObservers(&TDesignObserver::DesignError, text);
}

bool IsWithin(const TComponent* c, const TComponent& ancestor) {
    while (c && c != &ancestor) c = c->Parent();
    return c != nullptr;
}
