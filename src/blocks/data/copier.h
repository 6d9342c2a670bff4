// Blocks that copy values from field to field while their condition holds. The references after the first come in
// groups: what, where to, and in one of the types a condition of the group's own. Fields of different kinds copy
// nothing.
#pragma once

#include "engine/fb.h"

class TCopier : public TFBType<TCopier, TFB> {
public:
    TIn<TBool> Cond;

    static TTypeDesc Describe();
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Serve() override;

private:
    virtual int GroupSize() const = 0;

    struct TGroup {
        TStorage Kind = fdtUnknown;
        const void* Source = nullptr;
        void* Target = nullptr;
        TIn<TBool> Cond;
    };

    std::vector<TGroup> groups;
};

class TFBCopy final : public TFBType<TFBCopy, TCopier> {
public:
    static TTypeDesc Describe();

private:
    int GroupSize() const override { return 2; }
};

class TFBICopy final : public TFBType<TFBICopy, TCopier> {
public:
    static TTypeDesc Describe();

private:
    int GroupSize() const override { return 3; }
};
