// A list whose chosen line is the value of a field: the first line is 0.
#pragma once

#include "frames/elements/fields/echo.h"
#include "frames/elements/fields/input_links.h"
#include "frames/elements/library/combo_box.h"

class TDataComboBox : public TBound<TComboBox> {
public:
    static const TClassInfo Info;
    TDataComboBox() { Style = csDropDownList; }

    TDataComboObj Fields{*this};

    void ForgetValues() override;
    void Unbind() override;
    void Refresh() override;
    void CheckDesign(QStringList& problems) override { Fields.CheckBindings(problems); }

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;
    void Picked() override;

private:
    qint32 told = -1;       // by the plant
    bool isBehind = false;  // another line is shown
    TAwaitedEcho echo;
};
