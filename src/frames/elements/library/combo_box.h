// A list that drops down to choose a line from.
#pragma once

#include "frames/kernel/window_elem.h"

FRAME_ENUM(TComboBoxStyle, csDropDown, csSimple, csDropDownList, csOwnerDrawFixed, csOwnerDrawVariable)

class TComboBox : public TWindowElem {
public:
    static const TClassInfo Info;
    TComboBox();

    QStringList Items;
    qint32 ItemIndex = -1;
    QString Text;
    TComboBoxStyle Style = csDropDown;  // the first two can be typed in
    qint32 DropDownCount = 8;
    bool Sorted = false;

    void SetItems(const QStringList& items);  // nothing is selected then
    void SetItemIndex(int index);

protected:
    virtual void Picked() {}  // the operator has chosen ItemIndex

    QWidget* MakeWidget(QWidget* parent) override;
    void ShowState() override;

private:
    bool IsTyped() const { return Style == csDropDown || Style == csSimple; }
};
