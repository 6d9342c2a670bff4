// The processor of one run: registers and memory, the float stack and the flags.
#pragma once

#include "st/run_memory.h"
#include "st/run_watch.h"

// Eight places in a ring, as in the x87: a place may be freed in the middle of use, and values keep their 80 bits.
class TFloatStack {
public:
    void Push(long double v) {
        top = (top - 1) & 7;
        if (used >> top & 1) [[unlikely]]
            Fault();
        used |= quint8(1 << top);
        values[top] = v;
    }
    long double& Top() {
        if (!(used >> top & 1)) [[unlikely]]
            Fault();
        return values[top];
    }
    long double Pop() {
        const long double v = Top();
        Free();
        top = (top + 1) & 7;
        return v;
    }
    // What a push and a pop leave behind: nothing, or a fault when the ring is full.
    void PassThrough() const {
        if (used >> ((top - 1) & 7) & 1) [[unlikely]]
            Fault();
    }
    void Free() { used &= quint8(~(1 << top)); }

private:
    [[noreturn, gnu::noinline]] static void Fault();

    long double values[8];
    quint8 used = 0;
    int top = 0;
};

class TRun : public TRunMemory {
public:
    using TRunMemory::TRunMemory;
    quint32 Execute(const TLinkedCode& program, TWatchedRun* watch);  // no watch: the program has no loops or calls

    TFloatStack Floats;

private:
    [[gnu::noinline]] void CallProcedure(int slot);
};
