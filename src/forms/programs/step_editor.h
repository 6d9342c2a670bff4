// The page "Шаг": the action of a step of a sequence, the table of its conditions, and its two managers. All but the
// action changes the structure of the plant, and so is edited only while the cycle is halted.
#pragma once

#include "forms/programs/program_editor.h"
#include "forms/programs/step_conditions.h"

class QLayout;
class TColumnData;
class TReferenceBox;
class TTabListGrid;

class TSFCForm final : public TProgramEditor {
public:
    static QString Title() { return u"Шаг"_s; }
    TSFCForm(TPlantAccess& access, TFBDraft& draft);

    void Load() override;
    void UpdateState() override;
    bool IsEdited() const override { return TProgramEditor::IsEdited() || conditions.IsEdited(); }

private:
    bool eventFilter(QObject* watched, QEvent* e) override;
    void WriteTo(TFB& fb) const override;
    bool EditsAllowed() const override;
    bool MayRestructure() const;
    TFBSfc& Step() const { return dynamic_cast<TFBSfc&>(draft.FB); }

    void BuildGrid();
    void AddStepColumn();
    void AddSettingColumns();
    void AddTextColumn();
    void EditCondition(int row);

    QLayout* NewFooter();
    void ChooseManager(int ref);
    void SetManager(int ref, TFBAddr manager);

    TStepConditions conditions;
    TTabListGrid* const grid;
    std::map<int, TReferenceBox*> managers;  // by reference
    std::vector<QWidget*> haltedOnly;
};
