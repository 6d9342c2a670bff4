// The last doses of a dosing point. Below the simulator's level the list is empty; the designer may try it out.
#pragma once

#include "blocks/cement/laboratory/dose_history.h"
#include "forms/cement/list_window.h"

class TFbHistPropsProps final : public TListWindow {
public:
    TFbHistPropsProps(TPlantAccessPtr access, TFB& fb);

private:
    void Refresh() override;
    TMassHistData Dose(int item) const;
    void AddNumberColumn(const QString& ident, const QString& caption, float TMassHistData::*number,
                         const QString& pattern);

    TDosesHistory& history;
};
