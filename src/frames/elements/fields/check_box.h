// A check box on a Boolean field. A click writes the opposite; the mark changes only when the plant tells it.
#pragma once

#include "frames/elements/library/access_level.h"
#include "frames/kernel/element.h"
#include "frames/kernel/window_elem.h"

class TCheckBox : public TWindowElem {
public:
    static const TClassInfo Info;
    TCheckBox() { Width = 97, Height = 17, TabStop = true; }

    QString Caption;
    TAlignment Alignment = taRightJustify;  // the side of the caption
    bool Checked = false;

    virtual void Toggle() {}  // the operator wants the other state
    bool TurnsOver() const override { return true; }

protected:
    QWidget* MakeWidget(QWidget* parent) override;
    void ShowState() override;
};

class TDataCheckBox : public TBound<TCheckBox> {
public:
    static const TClassInfo Info;

    TFieldIdentity DataLink{"DataLink", 1 << fdtBool};
    TFieldIdentity EnableLink{"EnableLink", 1 << fdtBool}, VisibleLink{"VisibleLink", 1 << fdtBool};
    TSecureMode Access = smOper;  // the lowest level that may use it
    bool InvertData = false, InvertEnable = false, InvertVisible = false, ReadOnly = false;

    void Loaded() override;
    void ForgetValues() override;
    bool IsBlank() const override { return !hasValue && !IsDesigning(); }
    void Toggle() override;

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override { SetEnabled(isAllowed && level >= Access); }

private:
    bool hasValue = false, isAllowed = true;
    quint8 level = smOper;
};

// The same under the name that old frames have for it.
class TVOLQDiscreteSwitch : public TDataCheckBox {
public:
    static const TClassInfo Info;
};
