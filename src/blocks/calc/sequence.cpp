#include "blocks/calc/sequence.h"

#include "base/format.h"
#include "blocks/calc/sequence_step.h"
#include "engine/original.h"
#include "engine/project.h"
#include "st/run_watch.h"

TFBSfc& TSFCBlock::StepAt(int index) const {
    auto* step = agr ? dynamic_cast<TFBSfc*>(agr->Member(index)) : nullptr;
    Assert(step, Format(u"В агрегате нет шага SFC с номером %d", index));
    return *step;
}

void TSFCBlock::RequestStep(qint32 word) {
    const quint32 w = quint32(word);
    requestingStep = w & 0xFFFF;
    if (w >> 31) {
        requestedCondition = w >> 16 & 0x3FFF;
        requestedGoOn = w >> 30 & 1;
    } else {
        requestedStep = int(w >> 16);
    }
}

int TSFCBlock::ReadStepRef(const TFB& owner, QStringView refName) {
    const TFBAddr a = owner.RefAt(owner.TypeInfo().RefNamed(refName));
    Assert(a.Agr == 0 || a.Agr == owner.AgrNo, u"Шаг SFC в другом агрегате"_s);
    return a && owner.Device()->FBByAddr(a) ? int(a.Index) : 0;
}

void TSFCBlock::InitRefs(TFB& owner) {
    agr = owner.Index == 0 ? dynamic_cast<TAgr*>(&owner) : owner.Aggregate();
    Assert(agr);
    manager = &owner;
    initialStep = ReadStepRef(owner, u"StartStep");
    blockingStep = ReadStepRef(owner, u"ILStep");
}

// Step is cleared first: the step's subordinate sequence may lead back here. A program can write any number into Step.
void TSFCBlock::LeaveStep() {
    const int index = std::exchange(Step, 0);
    if (auto* step = index && agr ? dynamic_cast<TFBSfc*>(agr->Member(index)) : nullptr) step->Deactivate();
}

void TSFCBlock::Reset() {
    LeaveStep();
    requestedStep = requestedCondition = requestingStep = 0;
    AgrIL = started = false;
    Active = initialStep != 0;
}

bool TSFCBlock::BelongsToIdleStep() const {
    bool belongs = false, runs = false;
    agr->Project()->ForEachFB([&](const TFB& fb) {
        if (!IsSFCStep(fb) || static_cast<const TFBSfc&>(fb).SubBlock() != this) return;
        belongs = true;
        runs |= bool(static_cast<const TFBSfc&>(fb).Active);
    });
    return belongs && !runs;
}

void TSFCBlock::ActivateInitialStep() {
    started = MayBegin();
    if (started)
        ActivateStep(initialStep);
    else
        Active = initialStep != 0;
}

void TSFCBlock::Serve() {
    newScan = true;
    if (!started && Active && MayBegin()) ActivateStep(BelongsToIdleStep() ? 0 : initialStep);
    if (!Active || !started) return;
    const bool interlock = ILCond.Or(false), rising = interlock && !AgrIL;
    AgrIL = interlock;
    if (rising) {
        if (Step) StepAt(Step).AL_IL = true;
        if (blockingStep) ActivateStep(blockingStep);
    } else if (requestedStep) {
        // The request is cleared first, so that one for a member that is no step does not fail in every cycle.
        const int wanted = std::exchange(requestedStep, 0);
        if (requestingStep == Step) ActivateStep(wanted);
    } else {
        FinishStepCommand();
    }
}

void TSFCBlock::FinishStepCommand() {
    if (const int n = std::exchange(requestedCondition, 0)) StepAt(requestingStep).SetGoOn(n, requestedGoOn);
}

void TSFCBlock::ActivateStep(int index) {
    TFBSfc* next = index ? &StepAt(index) : nullptr;  // before the old one is left
    const int before = Step;
    LeaveStep();
    Active = index != 0;
    if (next) next->Activate();
    if (index != before && Debug) {
        const QString prefix = std::exchange(newScan, false) ? QString() : u"На том  же скане "_s;
        ShowProgramMessage(prefix +
                           (next ? u"Активирован SFC шаг "_s + next->Name() : u"Деактивированы все SFC шаги"_s));
    }
    Step = quint16(index);
    started = true;
}

QString TSFCBlock::CheckConfig(const TFB& owner) const {
    return JoinLines(CheckStepRef(owner, ReadStepRef(owner, u"StartStep"), u"начальный"_s),
                     CheckStepRef(owner, ReadStepRef(owner, u"ILStep"), u"блокировочный"_s));
}

QString TSFCBlock::CheckStepRef(const TFB& owner, int index, const QString& what) const {
    if (index == 0) return {};
    // A working copy is in no aggregate, and no step knows it.
    const TSFCBlock& own = dynamic_cast<TSFCOwner&>(const_cast<TFB&>(OriginalOf(owner))).SfcBlock();
    const TFB* fb = own.agr ? own.agr->Member(index) : nullptr;
    const auto* step = dynamic_cast<const TFBSfc*>(fb);
    if (step && step->Block() == &own) return {};
    return Format(step ? u"В %s %s шаг указывает на шаг %s, относящийся к другой SFC-последовательности."_s
                       : u"В %s %s шаг указывает на ФБ %s, не являющийся шагом SFC."_s,
                  owner.Project()->GetFullFBName(&owner), what, fb ? fb->Name() : QString());
}

// ── Manager ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBSFCBlk::Describe() {
    return {kySequenceManager,
            fbLink,
            SequenceFields<TFBSFCBlk>(),
            {Ref(rkFB, u"StartStep"_s, u"Начальный шаг SFC"_s, acRequired).Target(kySequenceStep),
             Ref(rkFB, u"ILStep"_s, u"Шаг SFC при срабатывании блокировок"_s, acOptional).Target(kySequenceStep),
             Ref(rkBool, u"ILCond"_s, u"Признак работы блокировки"_s, acTrusted)}};
}

void TFBSFCBlk::InitRefs() {
    TFBObj::InitRefs();
    Block.InitRefs(*this);
    Block.ILCond.Bind(RefTargetByMode(TypeInfo().RefNamed(u"ILCond")));
}

void TFBSFCBlk::Serve() {
    if (RunsElsewhere())
        Block.FinishStepCommand();
    else
        Block.Serve();
}

void TFBSFCBlk::ExecCommand(int n) {
    if (IsField<&TFBObj::Command>(n)) Block.RequestStep(Command);
}

QString TFBSFCBlk::ValueName(int n, const TFieldValue& value) const {
    return n == TypeInfo().FieldNamed(u"Step") ? Aggregate()->MemberName(int(value.Raw)) : TFBObj::ValueName(n, value);
}
