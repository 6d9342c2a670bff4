#include "forms/programs/condition_dialog.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>

#include "base/ask.h"
#include "forms/core/button.h"
#include "forms/core/rows.h"
#include "forms/fields/ref_picker.h"
#include "forms/programs/calc_frame.h"
#include "forms/programs/reference_box.h"
#include "widgets/placement.h"

QString StepName(const TFBSfc& step, int member) {
    const TProjectDataLock locked(*step.Project());
    return member ? step.Aggregate()->MemberName(member) : u"<None>"_s;
}

std::optional<int> ChooseStep(QWidget* parent, const TFBSfc& step, int present) {
    const TRefInfo wanted = *step.RefInfo(TFBSfc::FixedRefs() + 1);
    const auto chosen = ChooseReference(parent, step, present ? TFBAddr(step.AgrNo, present) : TFBAddr(), wanted);
    if (!chosen) return {};
    if (chosen->Agr != step.AgrNo) throw EError(u"Можно выбрать шаг только в своём агрегате."_s);
    return int(chosen->Index);
}

TOneStepForm::TOneStepForm(QWidget* parent, TPlantAccess& access, TFBSfc& step, const TEditedCondition& condition,
                           bool isFirst, bool isLast)
    : QDialog(parent),
      access(access),
      step(step),
      condition(condition),
      isFirst(isFirst),
      isLast(isLast),
      frame(new TCalcFrame(access, step, true)) {
    setWindowTitle(u"Условие шага"_s);
    auto* all = new QVBoxLayout(this);
    all->addWidget(frame, 1);
    all->addWidget(NewKindGroup());
    all->addLayout(NewSettings());
    all->addLayout(NewButtons());
    frame->HideFlags();
    frame->TakeOneExpression();
    ShowCondition();
    frame->setFocus();
    resize(600, 380);
    CenterOnScreen(*this);
}

QWidget* TOneStepForm::NewKindGroup() {
    auto* group = new QGroupBox(u"Тип шага"_s);
    auto* line = new QHBoxLayout(group);
    kinds = new QButtonGroup(group);
    for (int kind = 0; kind < ConditionKindNames.size(); ++kind) {
        auto* button = new QRadioButton(ConditionKindNames[kind]);
        kinds->addButton(button, kind);
        line->addWidget(button);
    }
    KeepReadable(*group);
    group->setEnabled(isFirst || isLast);
    connect(kinds, &QButtonGroup::idClicked, this, [this](int kind) { ChangeKind(TSFCCondKind(kind)); });
    return group;
}

QFormLayout* TOneStepForm::NewSettings() {
    auto* delay = new QDoubleSpinBox;  // the plain one holds only 31 bits
    delay->setDecimals(0);
    delay->setMaximum(std::numeric_limits<quint32>::max());
    delay->setValue(condition.Delay);
    connect(delay, &QDoubleSpinBox::valueChanged, this, [this](double ticks) { condition.Delay = quint32(ticks); });

    goOn = new QComboBox;
    goOn->addItems(ConditionGoOnNames);
    connect(goOn, &QComboBox::activated, this, [this](int mode) { condition.GoOn = quint8(mode); });

    const auto leadTo = [this](int member) { target->SetText(StepName(step, condition.Step = member)); };
    target = new TReferenceBox([=, this] { leadTo(ChooseStep(this, step, condition.Step).value_or(condition.Step)); },
                               [=] { leadTo(0); });

    auto* rows = new QFormLayout;
    rows->addRow(u"Уставка таймера"_s, delay);
    rows->addRow(u"Автопереход"_s, goOn);
    rows->addRow(u"На шаг"_s, target);
    return rows;
}

QLayout* TOneStepForm::NewButtons() {
    auto* line = new QHBoxLayout;
    line->addWidget(check = NewFormButton(u"Проверить"_s, [this] { CheckText(); }));
    line->addWidget(NewFormButton(u"Сжать выражение"_s, [this] { frame->Compress(); }));
    line->addStretch();
    line->addWidget(NewFormButton(u"Закрыть"_s, [this] { accept(); }));
    return line;
}

TEditedCondition TOneStepForm::Condition() const {
    TEditedCondition now = condition;
    if (frame->IsEdited()) now.Text = frame->Text();
    return now;
}

void TOneStepForm::ChangeKind(TSFCCondKind kind) {
    condition = Condition();
    try {
        condition.SetKind(kind, isFirst, isLast);
    } catch (const EError& e) {
        condition.Kind = skToStep;
        Ask(akWarning, e.Message);
    }
    ShowCondition();
}

void TOneStepForm::ShowCondition() {
    const auto locked = access.Lock();
    TCalc calc;
    calc.Text = condition.Text;
    frame->Load(calc);
    frame->UpdateState();
    frame->setEnabled(condition.Kind != skElse);
    check->setEnabled(condition.Kind != skElse);
    kinds->button(condition.Kind)->setChecked(true);
    goOn->setCurrentIndex(condition.GoOn);
    goOn->setEnabled(condition.MayPause());
    target->SetText(StepName(step, condition.Step));
}

void TOneStepForm::CheckText() {
    QString errors;
    {
        const auto locked = access.Lock();
        errors = CheckProgram(step, frame->Text(), stBoolean).Errors;
    }
    if (!errors.isEmpty()) Ask(akError, errors);
}
