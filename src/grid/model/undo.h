// The edits of a list's cells, to be taken back one by one. A step holds what the cell showed before and after, since
// that is what can be compared and typed again.
#pragma once

#include <vector>

#include <QString>

class TColumnData;

class TListGridUndoStorage {
public:
    struct TStep {
        int Item;
        QString Column, OldText, NewText;
    };

    void Add(int item, const TColumnData& column, const QString& oldText, const QString& newText);  // if they differ
    void Clear() { steps.clear(), position = 0; }
    bool CanUndo() const { return position > 0; }
    bool CanRedo() const { return position < steps.size(); }

    // The step to take, turned so that NewText is what the cell shall show.
    TStep Undo();
    TStep Redo() { return steps.at(position++); }

private:
    std::vector<TStep> steps;
    size_t position = 0;  // steps before it can be undone, the others redone
};
