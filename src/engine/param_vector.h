// A parameter vector: its fields are the elements of one array, all of one storage kind. Programs compute with whole
// vectors; people see and archive each element as a field.
#pragma once

#include <memory>

#include "engine/fb.h"

class TFBVectorBase : public TFBType<TFBVectorBase, TFB> {
public:
    static TTypeDesc Describe() { return {{fkParamVector, 0}}; }

    TStorage ElemType() const { return elemType; }
    void SetElemType(TStorage type);  // another kind empties every element
    // The address of element n (from 1). It stays valid as long as the block lives, even when the count changes.
    void* Element(int n);
    template <class T>
    T& At(int n) {
        Assert(n >= 1 && n <= OwnFieldCount && StorageOf<T>() == elemType, u"Нет такого элемента в векторе"_s);
        return *static_cast<T*>(Element(n));
    }

    int ChildCount() const override { return OwnFieldCount; }
    void SetChildCount(int n) override { Assert(n == OwnFieldCount, u"Неверное число элементов вектора"_s); }
    QString CheckConfig() override;

protected:
    void* OwnFieldAddr(int n) override { return Element(n); }
    void SetElementCount(int n);

private:
    static constexpr int maxCount = 255;
    int Stride() const { return elemType == fdtFB ? int(sizeof(TFB*)) : StorageSize[elemType]; }

    TStorage elemType = fdtFloat;
    std::unique_ptr<std::byte[]> numbers{new std::byte[maxCount * sizeof(TFB*)]{}};
    std::unique_ptr<QString[]> texts;
};
