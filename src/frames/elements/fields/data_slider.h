// A slider on a real field: letting go of the mouse writes it. A Boolean field can lock it.
#pragma once

#include "frames/elements/fields/echo.h"
#include "frames/elements/fields/slider.h"
#include "frames/kernel/element.h"

class TVolqSlider : public TBound<TProtoSlider> {
public:
    static const TClassInfo Info;
    TVolqSlider() { FieldIdentity.CheckFieldName = IsWritableTag; }

    TFieldIdentity FieldIdentity{"AnalogField", 1 << fdtFloat};
    TFieldIdentity LockIdentity{"SliderLock", 1 << fdtBool};  // it can be used while this is set

    void ForgetValues() override;
    void Unbind() override;
    void Refresh() override;
    bool KeyDown(int key) override;
    void KeyboardLeft() override;
    void CheckDesign(QStringList& problems) override;
    bool IsBlank() const override {
        return TBound::IsBlank() && !(Binding().HasValues() && (IsPressed() || echo.IsAwaited()));
    }

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;
    void Change() override;
    void PressCutShort() override { ShowPlant(); }

private:
    void ShowPlant();

    double told = 0;        // by the plant
    bool isBehind = false;  // that value is to be shown as soon as the dragger is free
    bool isKeyed = false;   // the keys, which write nothing, have moved the dragger
    TAwaitedEcho echo;
};
