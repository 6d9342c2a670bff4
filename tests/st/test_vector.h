#pragma once

#include "engine/param_vector.h"

// A vector block outside any project.
class TTestVector : public TFBVectorBase {
public:
    TTestVector(TStorage type, int n) {
        Kind = fkParamVector;
        SetElemType(type);
        SetElementCount(n);
    }

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override {
        info.Number = quint8(n);
        info.Storage = ElemType();
        return &info;
    }

private:
    mutable TFieldInfo info;
};
