// What the operator has just written stands on the screen for a second, while it travels to the plant and back. Then
// the plant's value is shown again: a block that has kept its old value tells nothing.
#pragma once

#include "base/ticks.h"

class TAwaitedEcho {
public:
    void Begin() { since.Start(); }
    void End() { since.Reset(); }
    bool IsAwaited() const { return since.Running() && !IsOverdue(); }
    bool IsOverdue() const { return since.Elapsed() > second; }

private:
    static constexpr quint32 second = 100;
    TTickTimer since;
};
