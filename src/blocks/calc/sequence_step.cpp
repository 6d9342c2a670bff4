#include "blocks/calc/sequence_step.h"

#include <algorithm>
#include <map>

#include <QRegularExpression>

#include "base/format.h"
#include "engine/device.h"
#include "engine/machine.h"
#include "engine/name_scope.h"
#include "engine/project.h"
#include "st/language.h"
#include "st/project_compiler.h"

namespace {

const TValueNames condKinds{{u"Откат"_s, u"На шаг"_s, u"Иначе"_s, u"С задержкой"_s}, {}};
const TValueNames goOnModes{{u"Всегда"_s, u"Никогда"_s, u"Можно запретить"_s, u"Можно разрешить"_s}, {}};

constexpr int DefaultConditions = 2;                // a rollback that never holds, and a way out of the sequence
constexpr quint8 marker = 254, markerOneRef = 255;  // a record without either has no manager references

TSFCBlock* BlockOf(TFB* fb) {
    auto* owner = dynamic_cast<TSFCOwner*>(fb);
    return owner ? &owner->SfcBlock() : nullptr;
}

// A step that names no manager belongs to its aggregate.
TSFCBlock* ManagingBlock(const TFB& step, TFBAddr named) {
    TFB* manager = named ? step.Device()->FBByAddr(named) : nullptr;
    return BlockOf(manager ? manager : step.Aggregate());
}

}  // namespace

TTypeDesc TFBSfc::Describe() {
    const auto current = [](TFB& fb) -> void* {
        auto& step = static_cast<TFBSfc&>(fb);
        step.noStep = 0;
        return step.block ? &step.block->Step : &step.noStep;
    };
    return {kySequenceStep,
            fbLink,
            {F<&TFBSfc::Active>(u"Active"_s, u"Шаг активен"_s, dtStatus),
             F<&TFBSfc::WaitMan>(u"WaitMan"_s, u"Переход на следующий шаг приостановлен"_s, dtStatus),
             F<&TFBSfc::ContExe>(u"ContExe"_s, u"Выполнять ST постоянно"_s, dtEditor),
             F<&TFBSfc::AL_IL>(u"AL_IL"_s, u"Откат по блокировке"_s, dtAlarm),
             F<&TFBSfc::AL_Timer>(u"AL_Timer"_s, u"Переход по таймеру"_s, dtAlarm),
             F<&TFBSfc::AL_Cond>(u"AL_Cond"_s, u"Переход по условию"_s, dtAlarm),
             FieldAt(u"CurStep"_s, u"Номер текущего шага SFC"_s, dtComputedBoth, fdtWord, current)},
            {Ref(rkFB, u"Blk"_s, u"Менеджер для этого шага SFC"_s, acRequired).Target(grSequenceManagers),
             Ref(rkFB, u"SubMgr"_s, u"Менеджер подчинённой SFC-последовательности"_s, acOptional)
                 .Target(kySequenceManager)}};
}

void TFBSfc::Constructed() {
    TFBObj::Constructed();
    SetNRefs(FixedRefs());
    SetConditionCount(DefaultConditions);
    FindManager();
}

void TFBSfc::FindManager() {
    TAgr* agr = Aggregate();
    if (!agr) return;
    TFBAddr& manager = Refs[size_t(ManagerRef() - 1)];
    if (BlockOf(agr)) manager = {AgrNo, 0};
    for (int m = 1; m <= agr->ChildCount() && !manager; ++m)
        if (BlockOf(agr->Member(m))) manager = {AgrNo, m};
}

template <class Fn>
void TFBSfc::ForEachCalc(Fn&& fn) {
    fn(action);
    for (TCondition& c : conditions) fn(c.Calc);
}

// ── Conditions and their fields ─────────────────────────────────────────────────────────────────────────────────────

void TFBSfc::SetConditionCount(int n) {
    const int old = ChildCount();
    Assert(n >= 0 && FixedFields() + CondFields * n < 256, u"Слишком много условий в шаге "_s + Name());
    CheckOwnFieldCount(FixedFields() + CondFields * n);
    conditions.resize(size_t(n));
    for (int i = old + 1; i <= n; ++i) {
        TCondition& c = conditions[size_t(i - 1)];
        if (i == 1) {
            c.Kind = skRollback;
            c.Step = quint16(block ? block->BlockingStep() : 0);
        }
        c.Calc.SetParamCount(RefCount());
        DescribeCondition(i);
    }
    SetOwnFieldCount(FixedFields() + CondFields * n);
}

void TFBSfc::DescribeCondition(int n) {
    static const TFieldInfo parts[CondFields] = {
        {u"Name"_s, u"Имя условия"_s, 0, dtStatusSU, fdtStr},
        {u"GoOn"_s, u"Приостановка"_s, 0, dtTuning, fdtByte, 0, &goOnModes},
        {u"WaitMan"_s, u"Переход на следующий шаг приостановлен"_s, 0, dtStatus, fdtBool},
        {u"Step"_s, u"Шаг для перехода по условию"_s, 0, dtEditor, fdtWord},
    };
    for (int k = 0; k < CondFields; ++k) {
        TFieldInfo& field = Condition(n).Fields[k] = parts[k];
        field.Name = Format(u"Cond%.3d.%s", n, parts[k].Name);
        field.Number = quint8(FirstFieldOfCondition(n) + k);
    }
}

void TFBSfc::SetChildCount(int n) {
    if (n == ChildCount()) return;
    placeholders = false;
    SetConditionCount(0);
    SetConditionCount(n);
}

void TFBSfc::AddCondition() {
    const int n = ChildCount() + 1;
    SetConditionCount(n);
    for (int k = 0; k < CondFields && InProject(); ++k)  // grafted fields move back
        Project()->RenumberFieldRefs(*this, 0, FirstFieldOfCondition(n), false, false);
    ConditionsChanged();
}

void TFBSfc::DeleteCondition(int n) {
    Assert(n >= 1 && n <= ChildCount() && ChildCount() > 1, u"Нельзя удалить условие шага "_s + Name());
    const int first = FirstFieldOfCondition(n);
    // The states of its fields go to the end, where a smaller count drops them.
    if (int(States.size()) >= OwnFieldCount)
        std::rotate(States.begin() + first - 1, States.begin() + first - 1 + CondFields,
                    States.begin() + OwnFieldCount);
    conditions.erase(conditions.begin() + n - 1);
    for (int i = n; i <= ChildCount(); ++i) DescribeCondition(i);
    SetOwnFieldCount(OwnFieldCount - CondFields);
    for (int k = 0; k < CondFields && InProject(); ++k) Project()->RenumberFieldRefs(*this, first, 0, false, false);
    ConditionsChanged();
}

// The compiler lays the references out anew from the conditions' steps. Whoever edits is told the errors of the
// programs by the compilation that ends the edit.
void TFBSfc::ConditionsChanged() {
    placeholders = false;
    CompileFB(*this);
    if (InProject()) Project()->InitAllRefs();
}

void TFBSfc::SetConditionStep(int n, int index) {
    Condition(n).Step = quint16(index);
    if (FixedRefs() + n > RefCount()) return ConditionsChanged();  // never compiled: it has no such reference yet
    Refs[size_t(FixedRefs() + n - 1)] = index ? TFBAddr(AgrNo, index) : TFBAddr();
}

const TFieldInfo* TFBSfc::OwnFieldInfo(int n) const {
    return n <= FixedFields() ? TFBObj::OwnFieldInfo(n) : &conditions.at(ConditionOf(n)).Fields[PartOf(n)];
}

void* TFBSfc::OwnFieldAddr(int n) {
    if (n <= FixedFields()) return TFBObj::OwnFieldAddr(n);
    TCondition& c = conditions.at(ConditionOf(n));
    if (PartOf(n) == cpName) {
        const TFB* target = c.Step && Aggregate() ? Aggregate()->Member(c.Step) : nullptr;
        c.Name = target ? target->Name() : QString();
    }
    void* const places[CondFields] = {&c.Name, &c.GoOn, &c.WaitMan, &c.Step};
    return places[PartOf(n)];
}

void TFBSfc::InitFieldState(int n) {
    TFBObj::InitFieldState(n);
    if (PartOf(n) == cpGoOn) States[size_t(n - 1)].Transfer = true;
}

// ── References: manager, subordinate manager, a step for each condition, then what the programs name ────────────────

void TFBSfc::SetNRefs(int n) {
    if (n == RefCount()) std::ranges::fill(Refs, TFBAddr());
    Refs.resize(size_t(n));
    ForEachCalc([n](TCalc& calc) { calc.SetParamCount(n); });
}

const TRefInfo* TFBSfc::RefInfo(int n) const {
    static const TRefInfo step{rkFB, {}, u"Шаг SFC"_s, kySequenceStep.Kind, kySequenceStep.Type, acRequired};
    if (n <= FixedRefs()) return TFBObj::RefInfo(n);
    return n <= ChildCount() + FixedRefs() ? &step : action.ParamInfo(n, Refs);
}

void TFBSfc::InitRefs() {
    TFBObj::InitRefs();
    TFB* manager = Device()->FBByAddr(RefAt(ManagerRef()));
    block = ManagingBlock(*this, RefAt(ManagerRef()));
    Assert(block || !RefAt(ManagerRef()) || !manager, u"Шагом SFC управляет не менеджер: "_s + Name());
    TFB* sub = RefAt(SubManagerRef()) ? Device()->FBByAddr(RefAt(SubManagerRef())) : nullptr;
    subBlock = BlockOf(sub);
    Assert(!sub || subBlock || dynamic_cast<TFBSfc*>(sub), u"Это не менеджер SFC: "_s + Name());
    for (int n = 1; n <= ChildCount() && n + FixedRefs() <= RefCount(); ++n)
        conditions[size_t(n - 1)].Step = quint16(RefAt(n + FixedRefs()).Index);

    std::vector<TTarget> params{{this, nullptr, &result, fdtBool}};
    for (int n = 1; n <= RefCount(); ++n) params.push_back(RefAt(n) ? RefTarget(n) : TTarget());
    ForEachCalc([&](TCalc& calc) { calc.Params = params; });
    if (!RecompiledForNewRefs(*this)) ForEachCalc([](TCalc& calc) { calc.Link(); });
}

std::vector<TStProgram> TFBSfc::Programs() {
    std::vector<TStProgram> programs{{&action, stFB, u"Действие не скомпилировано из-за ошибки -- "_s, true}};
    for (int n = 1; n <= ChildCount(); ++n) {
        TCondition& c = conditions[size_t(n - 1)];
        programs.push_back({&c.Calc, stBoolean, Format(u"Условие шага %d не скомпилировано из-за ошибки -- ", n),
                            placeholders || c.Kind == skRollback || c.Kind == skElse});
    }
    return programs;
}

std::vector<TFBAddr> TFBSfc::OwnParams() {
    std::vector<TFBAddr> own{{}, RefAt(ManagerRef()), RefAt(SubManagerRef())};
    for (const TCondition& c : conditions) own.push_back(c.Step ? TFBAddr(AgrNo, c.Step) : TFBAddr());
    return own;
}

// ── Life ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBSfc::Activate() {
    Assert(!Active);
    Active = firstScan = true;
    WaitMan = AL_IL = AL_Timer = AL_Cond = false;
    timer.Start();
    if (subBlock) subBlock->ActivateInitialStep();
}

void TFBSfc::Deactivate() {
    ResetState();
    if (subBlock) subBlock->ActivateStep(0);
}

void TFBSfc::ResetState() {
    timer.Stop();
    Active = WaitMan = false;
    for (TCondition& c : conditions) {
        c.WaitMan = false;
        c.Timer.Reset();
    }
}

void TFBSfc::SetGoOn(int condition, bool allowed) {
    if (condition > ChildCount()) return;
    quint8& mode = conditions[size_t(condition - 1)].GoOn;
    if (mode == goCanForbid || mode == goCanAllow) mode = allowed ? goCanAllow : goCanForbid;
}

void TFBSfc::Start() {
    if (conditions.empty()) SetConditionCount(DefaultConditions);
    Ok = false;
    ResetState();
    for (int n = FixedRefs() + 1; n <= ChildCount() + FixedRefs() && n <= RefCount(); ++n)
        Assert(RefAt(n).Field == 0 && (RefAt(n).Agr == 0 || RefAt(n).Agr == AgrNo),
               u"Шаг SFC ведёт в другой агрегат: "_s + Name());
}

void TFBSfc::ExecCommand(int n) {
    if (IsField<&TFBObj::Command>(n) && block) block->RequestStep(Command);
}

void TFBSfc::RunProgram(TCalc& calc, const QString& what) {
    Guarded(u"TFBSfc.Serve Calc Exec - "_s + what + u" Калькулятор отключен до перекомпиляции."_s, this,
            [&] { calc.Exec(); });
}

bool TFBSfc::Holds(TCondition& c, int n) {
    if (c.Kind == skElse) return c.Delay == 0;
    // A program that is switched off or did not compile never holds; only an empty one lets the sequence pass.
    result = false;
    if (c.Calc.Code32.isEmpty() && TrimST(c.Calc.Text).isEmpty())
        result = c.Kind == skDelayed || (c.Kind == skToStep && c.Delay == 0);
    else
        RunProgram(c.Calc, Format(u"условие шага %d.", n));
    if (c.Kind != skDelayed) return result;
    if (firstScan) c.Timer.Reset();
    if (result != c.Timer.Running()) {
        if (result)
            c.Timer.Start();
        else
            c.Timer.Reset();
    }
    return result && c.Timer.Elapsed() > c.Delay;
}

// A machine that does not know its state yet will take what it finds for its order. But a step says only once what it
// wants, so it is told apart.
void TFBSfc::Act() {
    constexpr quint8 unsaid = 0xFF;
    std::map<TMachine*, TBool> unheard;  // and what their directives were
    for (const TFBAddr a : Refs) {
        auto* machine = dynamic_cast<TMachine*>(Device()->FBByAddr(a));
        if (machine && machine->Directive() && !machine->KnowsItsState()) unheard[machine] = *machine->Directive();
    }
    for (const auto& [machine, before] : unheard) machine->Directive()->Byte = unsaid;
    RunProgram(action, u"действия на шаге."_s);
    for (const auto& [machine, before] : unheard) {
        TBool& directive = *machine->Directive();
        if (directive.Byte == unsaid)
            directive = before;
        else
            machine->ToldUnheard(directive);
    }
}

// True when the condition has led away from this step.
bool TFBSfc::ServeCondition(TCondition& c, int n) {
    const bool timeout = c.Kind != skDelayed && c.Delay > 0 && timer.Elapsed() > c.Delay;
    if (!timeout && !Holds(c, n)) {
        c.WaitMan = false;
        return false;
    }
    const bool free = c.GoOn == goNever || c.GoOn == goCanAllow || c.Kind == skRollback || c.Kind == skElse;
    if (!timeout && !free) {
        c.WaitMan = true;
        return false;
    }
    (timeout ? AL_Timer : AL_Cond) = true;
    if (block) block->ActivateStep(c.Step);
    return true;
}

void TFBSfc::Serve() {
    if (RunsElsewhere()) return;
    Ok = true;
    if (!Active) return;
    if ((firstScan || ContExe) && action.State) Act();
    if (!Active) return;  // the action has initialised the sequence
    int n = 0;
    bool left = false, waiting = false;
    for (TCondition& c : conditions) {
        left = ServeCondition(c, ++n);
        if (left) break;
        waiting |= c.WaitMan;
    }
    WaitMan = Active && waiting;
    firstScan = false;
}

// ── Stored form ─────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBSfc::SaveExtra(TByteWriter& block, quint32 flags) {
    block.U8(marker);
    for (auto c = conditions.rbegin(); c != conditions.rend(); ++c) c->Calc.Save(block, flags);
    action.Save(block, flags);
    for (const TCondition& c : conditions) {
        block.U32(c.Delay);
        block.U8(c.Kind);
        block.U8(c.GoOn);
    }
}

void TFBSfc::LoadExtra(TByteReader& block, quint32 flags) {
    placeholders = false;
    // An old record has no count of conditions: it holds two, without their settings.
    const bool oldCount = conditions.empty();
    if (oldCount) SetConditionCount(DefaultConditions);
    if (block.AtEnd()) return;
    const quint8 first = block.U8();
    if (first != marker && first != markerOneRef) block.Seek(0);
    for (auto c = conditions.rbegin(); c != conditions.rend(); ++c) c->Calc.Load(block, flags);
    action.Load(block, flags);
    for (TCondition& c : conditions) {
        if (oldCount) break;
        c.Delay = block.U32();
        c.Kind = TSFCCondKind(block.U8());
        c.GoOn = block.U8();
        Assert(c.Kind <= skDelayed, u"Неизвестный вид условия в шаге "_s + Name());
    }
    if (first == marker) return;
    std::vector<TFBAddr> refs = Refs;
    refs.insert(refs.begin() + (first == markerOneRef), first == markerOneRef ? 1 : 2, TFBAddr());
    SetNRefs(int(refs.size()));
    Refs = refs;
    InitRefs();
}

// @condition STEP ["KIND"] [DELAY] ["GO ON"], its program on the lines below:
//     @condition Heating "С задержкой" 200 "Можно запретить"
//       Sensor.T > 100
void TFBSfc::Define(const QString& what, const QString& text) {
    if (what == u"program") {
        action.Text = text;
        return;
    }
    if (what != u"condition") return TFBObj::Define(what, text);
    static const QRegularExpression form(u"^(\\S+)(?:\\s+\"([^\"]*)\")?(?:\\s+(\\d+))?(?:\\s+\"([^\"]*)\")?\\s*$"_s,
                                         QRegularExpression::UseUnicodePropertiesOption);
    const auto m = form.match(text.section(u"\r\n"_s, 0, 0));
    if (!m.hasMatch()) return TFBObj::Define(what, text);
    const int step = Aggregate()->MemberIndexByName(m.captured(1));
    if (!step) throw EError(Format(u"В агрегате %s нет шага %s", Aggregate()->Name(), m.captured(1)));
    const auto value = [](const TValueNames& names, const QString& name, int otherwise) {
        if (name.isEmpty()) return otherwise;
        const auto it = std::ranges::find(names.Texts, name);
        if (it != names.Texts.end()) return int(it - names.Texts.begin());
        throw EError(Format(u"В условии нет значения \"%s\", есть: %s", name,
                            QStringList(names.Texts.begin(), names.Texts.end()).join(u", "_s)));
    };
    const int kind = value(condKinds, m.captured(2), skToStep), goOn = value(goOnModes, m.captured(4), goNever);
    if (std::exchange(placeholders, false)) SetConditionCount(0);
    SetConditionCount(ChildCount() + 1);
    const std::vector<TFBAddr> refs = Refs;
    SetNRefs(ChildCount() + FixedRefs());
    std::ranges::copy(refs, Refs.begin());
    Refs.back() = {AgrNo, step};
    TCondition& c = conditions.back();
    c.Step = quint16(step);
    c.Kind = TSFCCondKind(kind);
    c.Delay = m.captured(3).toUInt();
    c.GoOn = quint8(goOn);
    c.Calc.Text = text.section(u"\r\n"_s, 1);
}

// ── Texts ───────────────────────────────────────────────────────────────────────────────────────────────────────────

QString TFBSfc::ValueName(int n, const TFieldValue& value) const {
    if (n == TypeInfo().FieldNamed(u"CurStep") || PartOf(n) == cpStep) return Aggregate()->MemberName(int(value.Raw));
    return TFBObj::ValueName(n, value);
}

QString TFBSfc::GetExtraText() const {
    QString text;
    for (const TCondition& c : conditions)
        AddLine(text, Format(u"%s <%s> %d <%s> %s", MemberName(c.Step), condKinds.Text(c.Kind), c.Delay,
                             goOnModes.Text(c.GoOn), u'\'' + c.Calc.Text + u'\''));
    return text;
}

QString TFBSfc::CheckConfig() {
    QString text = JoinLines(TFBObj::CheckConfig(), CheckProgramsOf(*this));
    AddLine(text, FindFieldNameClashes(*this));
    const QString self = Project()->GetFullFBName(this);
    int n = 0;
    for (const TCondition& c : conditions) {
        ++n;
        if (c.Kind == skDelayed && c.Delay == 0)
            AddLine(text, Format(u"В %d шаге %s должна быть указана ненулевая задержка.", n, self));
        const TFB* target = c.Step ? Aggregate()->Member(c.Step) : nullptr;
        const auto* step = dynamic_cast<const TFBSfc*>(target);
        if (!target || (step && step->block == ManagingBlock(*this, RefAt(ManagerRef())))) continue;
        AddLine(text, Format(step ? u"В условии %d шага %s запроектирован переход на шаг %s, относящийся к другой "
                                    u"SFC-последовательности."_s
                                  : u"В условии %d шага %s запроектирован переход на ФБ %s, не являющийся шагом SFC."_s,
                             n, self, target->Name()));
    }
    return text;
}
