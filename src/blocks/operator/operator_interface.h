// What operators use on a frame to hand something to the plant: a value, a button, a menu. An accepted input shows for
// one cycle in Edited and leaves its own bit in a receipt word, where a program sees which of its inputs was used.
#pragma once

#include "engine/fb.h"

class TInterf : public TFBType<TInterf, TFBObj> {
public:
    TBool Edited, Ilock = true;
    qint32 SelfBit = 0;
    TOut<qint32> Receipt;
    TIn<TBool> LockIn;

    static TTypeDesc Describe();
    void Start() override { pending = false; }
    void Serve() override;
    void ExecCommand(int n) override;
    QString CheckConfig() override;
    bool InputPending() const { return pending; }

protected:
    bool Accepts(int n, TFieldValue& value) override;
    void Accept(bool input);

private:
    bool pending = false;  // accepted, not yet served
};

// Its heirs have a field EdVal that holds what was entered; while the input is locked, only an engineer may write
// there.
class TValueInput : public TInterf {
protected:
    bool Accepts(int n, TFieldValue& value) override;
};
