// The window of the archive monitor: a row for each cycle in which something changed, a column for each watched field.
#pragma once

#include "forms/fields/field_cells.h"
#include "forms/monitors/monitor_form.h"

class TArchMonitorForm final : public TGridMonitorForm {
public:
    TArchMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor);

private:
    void Take(const TMonitorNews& news) override;
    void BuildColumns();
    TFieldPlace FieldOfColumn(int n) const;
    TCellData ValueCell(int item, int n) const;

    const std::deque<TFBArchMon::TRecord>& history;  // under the lock
    std::vector<TFBAddr> shownRefs;
};
