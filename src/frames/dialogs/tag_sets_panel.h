// Sets of tags for graphs, at most five in each: the sets by their numbers on the left, the tags of the chosen one on
// the right.
#pragma once

#include <QSplitter>

#include "engine/field_types.h"

class QListWidget;

class TTagSetsPanel : public QSplitter {
public:
    TTagSetsPanel();

    QStringList Sets() const;  // a line for each: the full names of its tags, with a blank between them

    void AddTag(const QString& name, TStorage kind);  // to the chosen set; a full one asks for a new set
    void DeleteTag();
    void AddSet();
    void DeleteSet();  // after a question

private:
    void ShowSets(int chosen);
    void ShowTags();

    QList<QStringList> sets;
    QListWidget *const LBTrendGroups, *const FieldList;
};
