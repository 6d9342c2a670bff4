// The page "Калькулятор": the program of a calculator, or the template whose program an instance runs.
#pragma once

#include "forms/programs/program_editor.h"

class TReferenceBox;

class TDCVForm final : public TProgramEditor {
public:
    static QString Title() { return u"Калькулятор"_s; }
    TDCVForm(TPlantAccess& access, TFBDraft& draft);

    void UpdateState() override;
    void ChangeTemplate(TFBAddr chosen);

private:
    void FixFlagsOfType();
    QWidget* NewTemplateGroup();
    void ChooseTemplate();

    QPushButton *compile = nullptr, *compress = nullptr;
    TReferenceBox* templateBox = nullptr;  // of an instance only
};
