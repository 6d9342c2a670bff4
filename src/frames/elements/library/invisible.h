// Components of old frames that do nothing by themselves here. They are read so that the frame opens.
#pragma once

#include "frames/kernel/invisible_elem.h"

// Its events were handled by code that frames no longer carry.
class TTimer : public TInvisibleElem {
public:
    static const TClassInfo Info;

    bool Enabled = true;
    quint32 Interval = 1000;
};

// The way to the plant that frames once needed. It disappears when the frame is saved.
class TShadowData : public TInvisibleElem {
public:
    static const TClassInfo Info;

    bool Connection = false;  // files hold it; the program keeps the link by itself

    bool IsStored() const override { return false; }
    void Loaded() override;
};
