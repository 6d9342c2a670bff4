// The edits of a list's cells, to be taken back one by one.
#pragma once

#include <vector>

#include "grid/model/cell.h"

class TColumnData;

class TListGridUndoStorage {
public:
    struct TStep {
        int Item;
        QString Column;
        TCellState Old, New;
    };

    void Add(int item, const TColumnData& column, const TCellState& before, const TCellState& after);  // if they differ
    void Clear() { steps.clear(), position = 0; }
    bool CanUndo() const { return position > 0; }
    bool CanRedo() const { return position < steps.size(); }

    // The next step, turned so that New is what the cell shall hold. It stays the next one until it is passed.
    enum TDirection { udUndo, udRedo };
    TStep Next(TDirection direction) const;
    void Pass(TDirection direction);

private:
    std::vector<TStep> steps;
    size_t position = 0;  // steps before it can be undone, the others redone
};
