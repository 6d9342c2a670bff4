#include "blocks/drives/sequenced_unit.h"

#include "blocks/drives/motor.h"

namespace {

constexpr QStringView phaseStepRefs[] = {{}, u"NoWorktep", u"PuskStep", u"WorkStep", u"ShutupStep"};

}  // namespace

TTypeDesc TSfcUlu::Describe() {
    TTypeDesc desc{{fkUlu, 13},
                   fbLink,
                   SequenceFields<TSfcUlu>(),
                   {R<&TSfcUlu::LSIn>(rkBool, u"LS"_s, u"Ключ МПУ"_s, acTrusted).Trusted(),
                    R<&TSfcUlu::RSIn>(rkBool, u"RS"_s, u"Готовность УЛУ"_s, acSimulated).Trusted(),
                    R<&TSfcUlu::ALIn>(rkBool, u"AL_IN"_s, u"Внутренний отказ устройства"_s, acTrusted).Trusted(),
                    R<&TSfcUlu::IL0In>(rkBool, u"IL0"_s, u"Останавливающая блокировка"_s, acOptional),
                    R<&TSfcUlu::IL1In>(rkBool, u"IL1"_s, u"Запускающая блокировка"_s, acOptional),
                    Ref(rkFB, u"StartStep"_s, u"Начальный шаг SFC"_s, acRequired).Target(kySequenceStep),
                    Ref(rkFB, u"ILStep"_s, u"Шаг SFC при внутреннем отказе"_s, acOptional).Target(kySequenceStep),
                    Ref(rkFB, u"NoWorktep"_s, u"Шаг \"СТОЯНКА\""_s, acRequired).Target(kySequenceStep),
                    Ref(rkFB, u"PuskStep"_s, u"Шаг \"ЗАПУСК\""_s, acRequired).Target(kySequenceStep),
                    Ref(rkFB, u"WorkStep"_s, u"Шаг \"РАБОТА\""_s, acRequired).Target(kySequenceStep),
                    Ref(rkFB, u"ShutupStep"_s, u"Шаг \"ОСТАНОВКА\""_s, acRequired).Target(kySequenceStep)},
                   {},
                   true};
    desc.Fields.push_back(Again<TMotor>(u"AlarmNo"));  // it fails as a motor does
    return desc;
}

void TSfcUlu::InitRefs() {
    TUlu::InitRefs();
    Block.InitRefs(*this);
    Block.ILCond.BindTo(faulty);
    for (int p = phParked; p <= phStopping; ++p) steps[p] = TSFCBlock::ReadStepRef(*this, phaseStepRefs[p]);
}

void TSfcUlu::Start() {
    phase = phNone;
    TUlu::Start();
    Block.Reset();
}

void TSfcUlu::ServeStartMode() {
    if (!Block.MayBegin()) return;
    Block.ActivateInitialStep();
    ReadPhase();
    ShowPhase();  // the mode takes its order from what the unit does now
    ApplyModeDirective();
}

void TSfcUlu::ServeUnit() {
    if (RunsElsewhere()) return;
    faulty = InnerFault();
    Block.Serve();
    ServeModes();
    Supervise();
    ShowPhase();
    UpdateStatusFlags();
    if (phase == phStopping) State = usStopping;
}

void TSfcUlu::ReadPhase() {
    for (int p = phParked; p <= phStopping; ++p)
        if (Block.Step && Block.Step == steps[p]) phase = TPhase(p);
    S0 = phase == phParked;
    S1 = phase == phWorking;
}

// A unit that is stopped before it has worked never counts as on: others wait for that to start behind it.
void TSfcUlu::ShowPhase() {
    if (phase == phNone) return;
    if (phase != phStopping) hasWorked = phase == phWorking;
    SetState(hasWorked, phase == phStarting || phase == phStopping);
    Dir = Runs(phase);
}

// Each order restarts the control time, also when the sequence is already in the step that it asks for. A stop leads
// through the stopping step also when the unit is parked, since its drives may have been run by others meanwhile.
void TSfcUlu::Lead(TPhase to) {
    if (to == phStarting && phase == phWorking) return;
    if (phase != to) Block.ActivateStep(steps[to]);
    phase = to;
    Tmr.Start();
}

void TSfcUlu::Supervise() {
    const TPhase before = phase;
    ReadPhase();
    const bool moves = phase == phStarting || phase == phStopping;
    if (moves && !Tmr.Running()) Tmr.Start();
    if (!moves) Tmr.Stop();
    // No order reaches a unit that is not ready, so it must not run. Its own fault may have a step for that.
    const bool hasOwnWay = faulty && Block.BlockingStep() && Runs(before);
    if (Mode == umNotReady && Runs(phase) && !hasOwnWay) Lead(phStopping);
    if (Mode < umStart || before == phNone) return;

    if (!GS && Dir != SSF) {
        Lead(Dir ? phStarting : phStopping);
    } else if (Runs(phase) && Mode == umAlarm && IL0In.Or(false)) {
        Lead(phStopping);  // somebody has started it by its steps, and in alarm the modes heed no interlock
    } else if ((before == phStarting && !Runs(phase)) || (phase == phStarting && MovedFor(CTm))) {
        SetAlarmNo(maNoStart);
        Lead(phStopping);  // or it would start whenever its steps find what they waited for
    } else if (phase == phStopping && MovedFor(CTm)) {
        SetAlarmNo(maNoStop);
    } else if (Runs(phase) != Runs(before)) {
        SetAlarmNo(Runs(phase) ? maRunsUnasked : maStoppedUnasked);
    }
}

QString TSfcUlu::ValueName(int n, const TFieldValue& value) const {
    return n == TypeInfo().FieldNamed(u"Step") ? Aggregate()->MemberName(int(value.Raw)) : TUlu::ValueName(n, value);
}

QString TSfcUlu::CheckConfig() {
    QString text = JoinLines(TUlu::CheckConfig(), Block.CheckConfig(*this));
    const QString names[] = {{}, u"стояночный"_s, u"пусковой"_s, u"рабочий"_s, u"остановочный"_s};
    for (int p = phParked; p <= phStopping; ++p)
        AddLine(text, Block.CheckStepRef(*this, TSFCBlock::ReadStepRef(*this, phaseStepRefs[p]), names[p]));
    return text;
}
