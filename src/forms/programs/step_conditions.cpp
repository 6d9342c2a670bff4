#include "forms/programs/step_conditions.h"

#include <set>

const QStringList ConditionKindNames{u"Откат"_s, u"На шаг"_s, u"Иначе"_s, u"С задержкой"_s};
const QStringList ConditionGoOnNames{u"Всегда"_s, u"Никогда"_s, u"Можно запретить"_s, u"Можно разрешить"_s};

void TEditedCondition::SetKind(TSFCCondKind kind, bool isFirst, bool isLast) {
    if (kind == skRollback && !isFirst) throw EError(u"Условие отката должно быть первым условием"_s);
    if (kind == skElse && !isLast) throw EError(u"Условие <иначе> должно быть последним условием"_s);
    Kind = kind;
    if (!MayPause()) GoOn = goNever;
    if (kind == skElse) Text.clear();
}

void TStepConditions::Load(TFBSfc& step) {
    list.clear();
    for (int n = 1; n <= step.ChildCount(); ++n) {
        const TFBSfc::TCondition& c = step.Condition(n);
        list.push_back({n, c.Step, c.Delay, c.Kind, c.GoOn, c.Calc.Text});
    }
    loaded = list;
}

void TStepConditions::Add(const TFBSfc& step) {
    if (!list.empty() && list.back().Kind == skElse)
        throw EError(u"Нельзя добавлять условия после условия типа <иначе>"_s);
    const int fields = TFBSfc::FixedFields() + TFBSfc::CondFields * (Count() + 1) + int(step.ExtFields().size());
    if (fields > step.FieldLimit()) throw EError(u"Нельзя добавлять слишком много условий"_s);
    list.emplace_back();
}

void TStepConditions::CheckDelete(int count) const {
    if (Count() - count < 2) throw EError(u"Нельзя удалять первые два условия"_s);
}

void TStepConditions::Delete(const std::vector<int>& rows) {
    CheckDelete(int(rows.size()));
    for (const int row : std::set<int, std::greater<>>(rows.begin(), rows.end())) list.erase(list.begin() + row);
}

void TStepConditions::WriteTo(TFBSfc& step) const {
    if (!IsEdited()) return;
    for (int n = int(loaded.size()); n >= 1; --n) {
        if (std::ranges::find(list, n, &TEditedCondition::Origin) != list.end()) continue;
        if (step.ChildCount() == 1) step.AddCondition();  // a step is never without one
        step.DeleteCondition(n);
    }
    while (step.ChildCount() < Count()) step.AddCondition();

    for (int n = 1; n <= Count(); ++n) {
        const TEditedCondition& now = list[size_t(n - 1)];
        const TEditedCondition* before = now.Origin ? &loaded[size_t(now.Origin - 1)] : nullptr;
        TFBSfc::TCondition& c = step.Condition(n);
        c.Delay = now.Delay;
        c.Kind = now.Kind;
        c.Calc.Text = now.Text;
        if (!before || before->GoOn != now.GoOn) c.GoOn = now.GoOn;
        if (!before || before->Step != now.Step) step.SetConditionStep(n, now.Step);
    }
}
