// The form of a participant queue: those who take part, in their order, which is changed by dragging or by the keys.
#pragma once

#include "forms/core/fb_props.h"

class QListWidget;

class TFbSequenceProp final : public TFbProps {
    void Build() override;
    TPropsPageId FirstPage() const override { return pgCommon; }
    int ParticipantField(QStringView name, int participant) const;  // participants count from 1
    bool MayReorder() const;
    void Rebuild();
    void Renumber();
    void MoveCurrent(int by);

    QListWidget* list = nullptr;  // an item holds the number of its participant's field QueNo
    using TRow = std::pair<QString, int>;
    std::vector<TRow> rows;  // the names and those fields, as they were last filled in
};
