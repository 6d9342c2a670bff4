// The description of a table of the plant. The project learns which cell the operator has selected from two fields.
#pragma once

#include "frames/elements/cells/grid_infos.h"
#include "frames/kernel/element.h"

class TVOLQGridInfos : public TBound<TCustomGridInfos> {
public:
    static const TClassInfo Info;
    TVOLQGridInfos();

    TFieldIdentity RowIndexField{"RowIndex", 1 << fdtByte}, ColIndexField{"ColIndex", 1 << fdtByte};

    bool CanSelectCell(int row, int col) override;
    bool OrdersBySelection() const override;

protected:
    std::vector<TLink> Links() override;

private:
    bool SendPosition(int row, int col);
};
