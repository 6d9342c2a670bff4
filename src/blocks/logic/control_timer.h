#pragma once

#include "engine/fb.h"

// Switches on when its input has been on for a while, off with the input.
class TFBCtrlTimer final : public TFBType<TFBCtrlTimer, TFB> {
public:
    TBool XT, Active;
    qint32 Delay = 1;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    void ExecCommand(int) override { XT = Active && !timer.IsZero() && XT; }

private:
    TTickTimer timer;
};
