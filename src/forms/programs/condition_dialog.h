// One condition of a step in a window of its own, with room for its text. Called without the project's lock.
#pragma once

#include <QDialog>

#include "forms/core/plant_access.h"
#include "forms/programs/step_conditions.h"

class QButtonGroup;
class QComboBox;
class QFormLayout;
class TCalcFrame;
class TReferenceBox;

QString StepName(const TFBSfc& step, int member);  // "<None>" for 0
// The member that a condition is to lead to; nothing when the user leaves. Throws for a step of another aggregate.
std::optional<int> ChooseStep(QWidget* parent, const TFBSfc& step, int present);

class TOneStepForm final : public QDialog {
public:
    TOneStepForm(QWidget* parent, TPlantAccess& access, TFBSfc& step, const TEditedCondition& condition, bool isFirst,
                 bool isLast);
    TEditedCondition Condition() const;  // however the window was closed

private:
    QWidget* NewKindGroup();
    QFormLayout* NewSettings();
    QLayout* NewButtons();
    void ChangeKind(TSFCCondKind kind);
    void ShowCondition();
    void CheckText();

    TPlantAccess& access;
    TFBSfc& step;
    TEditedCondition condition;
    const bool isFirst, isLast;

    TCalcFrame* const frame;
    QButtonGroup* kinds = nullptr;
    QComboBox* goOn = nullptr;
    TReferenceBox* target = nullptr;
    QPushButton* check = nullptr;
};
