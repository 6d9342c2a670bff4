#include "forms/programs/calculator_editor.h"

#include <QBoxLayout>
#include <QGroupBox>
#include <QPushButton>

#include "blocks/calc/calc_template.h"
#include "blocks/calc/calculator.h"
#include "forms/core/button.h"
#include "forms/fields/ref_picker.h"
#include "forms/programs/calc_frame.h"
#include "forms/programs/reference_box.h"

TDCVForm::TDCVForm(TPlantAccess& plant, TFBDraft& edited) : TProgramEditor(plant, edited) {
    const bool isInstance = dynamic_cast<TDataExample*>(&draft.FB), isCondition = dynamic_cast<TDCV*>(&draft.FB);
    FixFlagsOfType();
    if (isCondition) frame->TakeOneExpression();

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    if (isInstance) all->addWidget(NewTemplateGroup());
    all->addWidget(frame, 1);
    auto* buttons = new QHBoxLayout;
    all->addLayout(buttons);
    buttons->addWidget(compile = NewFormButton({}, [this] { Compile(); }));
    buttons->addWidget(NewFormButton(u"&Найти"_s, [this] { frame->OpenFind(); }));
    buttons->addWidget(compress = NewFormButton(u"&Сжать выражение"_s, [this] { frame->Compress(); }));
    buttons->addStretch();
    if (!draft.IsBlockItself() || isInstance) compile->hide();
    if (!isCondition) compress->hide();
}

void TDCVForm::FixFlagsOfType() {
    const TFB& fb = draft.FB;
    if (fb.Is(kyDataProcedure) || fb.Is(kyDeclarator)) frame->FixFlag(cfOnline, false);
    if (fb.Is(kyDataProcedure) || dynamic_cast<const TDataExample*>(&fb)) frame->FixFlag(cfNoExec, false);
    if (fb.Is(kyCalcTemplate)) {
        frame->FixFlag(cfRelativeRefs, true);
        frame->FixArea();
    }
}

void TDCVForm::UpdateState() {
    TProgramEditor::UpdateState();
    for (QPushButton* button : {compile, compress}) button->setEnabled(!frame->IsReadOnly());
    compile->setText(access.Project().OnlineMode ? u"Применить"_s : u"&Проверить"_s);
    if (!templateBox) return;
    const TFBAddr present = draft.EditFB().RefAt(TDataClass::ClassSlot);
    templateBox->SetText(present ? draft.FB.Device()->RefToText(present) : u"<None>"_s);
}

// ── The template of an instance ─────────────────────────────────────────────────────────────────────────────────────

QWidget* TDCVForm::NewTemplateGroup() {
    auto* group = new QGroupBox(u"Шаблон"_s);
    templateBox = new TReferenceBox([this] { ChooseTemplate(); }, [this] { ChangeTemplate({}); });
    templateBox->setEnabled(draft.IsBlockItself());
    (new QVBoxLayout(group))->addWidget(templateBox);
    return group;
}

void TDCVForm::ChooseTemplate() {
    const TFB& fb = draft.FB;
    if (const auto chosen =
            ChooseReference(this, fb, fb.RefAt(TDataClass::ClassSlot), *fb.RefInfo(TDataClass::ClassSlot)))
        ChangeTemplate(*chosen);
}

// The template that it has already would only overwrite the instance's own values.
void TDCVForm::ChangeTemplate(TFBAddr chosen) {
    const auto locked = access.Lock();
    auto& instance = dynamic_cast<TDataExample&>(draft.FB);
    if (chosen == instance.RefAt(TDataClass::ClassSlot)) return;
    draft.SetRef(TDataClass::ClassSlot, chosen);
    instance.InitRefs();  // finds the template, also where the cycle's owner binds the others later
    instance.SyncWithClass(true);
    access.Project().InitAllRefs();
    Load();
    StructureChanged();
}
