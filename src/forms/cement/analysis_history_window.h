// The latest analyses of cement portions, with buttons to try the list out.
#pragma once

#include "blocks/cement/laboratory/analysis_history.h"
#include "forms/cement/list_window.h"

class TAnalysProps final : public TListWindow {
public:
    TAnalysProps(TPlantAccessPtr access, TFB& fb);

private:
    void Refresh() override { RepaintIfChanged(manager.ChangeCount()); }
    const TAnalysRec& Record(int item) const { return manager.Analyses.at(size_t(item)); }
    void AddColumns();
    void ColourByState(TColumnData& column, const QColor& fresh, const QColor& confirmed);
    void AddTrialAnalysis();

    TFbAnalysManager& manager;
    const TFbCache mills, silos;
};
