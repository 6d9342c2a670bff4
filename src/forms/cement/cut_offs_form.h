// The form of the time cut-offs. The times are no fields: the form edits a list of its own, which the apply gives to
// the block, and in a workstation they can only be read.
#pragma once

#include "blocks/cement/laboratory/time_cut_offs.h"
#include "forms/core/fb_props.h"

class QSpinBox;
class QTimeEdit;
class TTabListGrid;

class TCutOffsProp final : public TFbProps {
public:
    ~TCutOffsProp() override;

private:
    void Build() override;
    void ApplyToBlock() override;
    void MakeGrid();
    void AddIntervalRows(TRows& rows);
    void SetTime(int item, const QString& text);
    void SetInterval();
    void ClearList();
    void ListReplaced();

    TTimeCutOffs times;
    bool edited = false;  // since the last apply
    TTabListGrid* grid = nullptr;
    QTimeEdit* start = nullptr;
    QSpinBox* interval = nullptr;  // minutes
};
