#include "grid/model/undo.h"

#include "grid/model/column.h"

void TListGridUndoStorage::Add(int item, const TColumnData& column, const QString& oldText, const QString& newText) {
    if (oldText == newText) return;
    steps.resize(position);
    steps.push_back({item, column.Ident, oldText, newText});
    ++position;
}

TListGridUndoStorage::TStep TListGridUndoStorage::Undo() {
    TStep step = steps.at(--position);
    std::swap(step.OldText, step.NewText);
    return step;
}
