// The conditions of a step as its editor holds them, and the rules of their order. A refused change throws with its
// reason and changes nothing.
#pragma once

#include "blocks/calc/sequence_step.h"

extern const QStringList ConditionKindNames, ConditionGoOnNames;

struct TEditedCondition {
    int Origin = 0;  // its number in the step; 0: a new one
    int Step = 0;    // the member of the aggregate that it leads to
    quint32 Delay = 0;
    TSFCCondKind Kind = skToStep;
    quint8 GoOn = goNever;
    QString Text = {};

    bool MayPause() const { return Kind == skToStep || Kind == skDelayed; }
    void SetKind(TSFCCondKind kind, bool isFirst, bool isLast);
    bool operator==(const TEditedCondition&) const = default;
};

class TStepConditions {
public:
    void Load(TFBSfc& step);
    bool IsEdited() const { return list != loaded; }
    // The project's references to the fields of the conditions follow them. Only what was edited is written, since
    // pauses and steps are fields too, which somebody else may have set meanwhile.
    void WriteTo(TFBSfc& step) const;

    int Count() const { return int(list.size()); }
    TEditedCondition& operator[](int row) { return list.at(size_t(row)); }
    bool IsLast(int row) const { return row == Count() - 1; }

    void Add(const TFBSfc& step);
    void CheckDelete(int count) const;
    void Delete(const std::vector<int>& rows);

private:
    std::vector<TEditedCondition> list, loaded;
};
