#include "frames/elements/fields/field_combo.h"

#include <QAbstractItemView>
#include <QComboBox>

void TDataComboBox::ForgetValues() {
    TBound::ForgetValues();
    told = -1;
    SetItemIndex(told);
}

// A choice that the plant has not told back may never have arrived.
void TDataComboBox::Unbind() {
    TBound::Unbind();
    SetItemIndex(told);
}

void TDataComboBox::Refresh() {
    TBound::Refresh();
    isBehind |= echo.IsOverdue();
    ValuesTaken();
}

std::vector<TLink> TDataComboBox::Links() {
    return Fields.Links([this](const TFieldValue& v) {
        told = NumberAs<qint32>(v.Number());
        isBehind = true;
    });
}

// In the open list the line would move under the operator's Enter.
void TDataComboBox::ValuesTaken() {
    if (!isBehind || (Widget() && static_cast<QComboBox*>(Widget())->view()->isVisible())) return;
    isBehind = false;
    echo.End();
    SetItemIndex(told);
}

void TDataComboBox::Picked() {
    const TComponentPtr alive(this);
    isBehind = true;  // unless the choice goes
    if (TPlantOrder(*this).Set(Fields.XTLink.FieldName.Name, ItemIndex).Send()) {
        isBehind = false;
        echo.Begin();
    } else if (alive) {
        SetItemIndex(told);
    }
}

const TClassInfo TDataComboBox::Info = Published<TDataComboBox>("TDataComboBox", TComboBox::Info,
                                                                {
                                                                    Hide("Sorted"),
                                                                    Hide("Style"),
                                                                    P<&TDataComboBox::ItemIndex>("ItemIndex").Old(),
                                                                    P<&TDataComboBox::Text>("Text").Old(),
                                                                    P<&TDataComboBox::Fields>("Links"),
                                                                });
