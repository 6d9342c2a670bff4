#include "grid/model/undo.h"

#include "grid/model/column.h"

void TListGridUndoStorage::Add(int item, const TColumnData& column, const TCellState& before, const TCellState& after) {
    if (column.Options & coOrder) return;
    if (before.Text == after.Text && before.Value == after.Value) return;
    steps.resize(position);
    steps.push_back({item, column.Ident, before, after});
    ++position;
}

TListGridUndoStorage::TStep TListGridUndoStorage::Next(TDirection direction) const {
    if (direction == udRedo) return steps.at(position);
    TStep step = steps.at(position - 1);
    std::swap(step.Old, step.New);
    return step;
}

// The owner's setter may have emptied the storage meanwhile, by setting the item count.
void TListGridUndoStorage::Pass(TDirection direction) {
    if (direction == udUndo && CanUndo()) --position;
    if (direction == udRedo && CanRedo()) ++position;
}
