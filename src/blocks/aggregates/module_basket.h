#pragma once

#include "engine/aggregate.h"

// A basket of I/O modules: tells how many of them do not answer, and when it is half of them.
class TIOAgr final : public TFBType<TIOAgr, TAgr> {
public:
    quint8 SlowServs = 0;
    TBool IsHalfDown;

    static TTypeDesc Describe();
    void Serve() override;
};

// An aggregate whose fields a designer may describe one day; until then it is a plain one.
class TDesignAgr final : public TFBType<TDesignAgr, TAgr> {
public:
    static TTypeDesc Describe() { return {{fkAggregate, 13}, fbNoFlags, {}, {}, {}, true}; }
    const TRefInfo* RefInfo(int n) const override { return TFB::RefInfo(n); }
};
