// A melody that a frame plays while a Boolean field is set: once, or for as long as it stays so.
#pragma once

#include <memory>

#include "exchange/messages.h"
#include "frames/kernel/element.h"

class TSoundGen : public TBound<TInvisibleElem> {
public:
    static const TClassInfo Info;
    ~TSoundGen() override { Switch(false); }

    TFileName FileName;
    bool PlayIFTrue = false;
    TFieldIdentity DataLink{"FieldName", 1 << fdtBool};

    void Unbind() override;

protected:
    std::vector<TLink> Links() override { return {{DataLink.FieldName.Name, &isSet}}; }
    void ValuesTaken() override { Switch(isSet && !IsDesigning()); }

private:
    void Switch(bool on);

    bool isSet = false;
    std::shared_ptr<TMessInfo> message;  // while it is on
};
