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
    Block.ActivateInitialStep();
    ApplyModeDirective();
}

void TSfcUlu::ServeUnit() {
    if (RunsElsewhere()) return;
    faulty = InnerFault();
    Block.Serve();
    ServeModes();
    Supervise();
    UpdateStatusFlags();
}

// Each order restarts the control time, also when the sequence is already in the step that it asks for.
void TSfcUlu::Lead(TPhase to) {
    const TPhase there = to == phStarting ? phWorking : phParked;
    if (phase == there) return;
    if (phase != to) Block.ActivateStep(steps[to]);
    phase = to;
    Tmr.Start();
}

void TSfcUlu::Supervise() {
    for (int p = phParked; p <= phStopping; ++p)
        if (Block.Step && Block.Step == steps[p]) phase = TPhase(p);
    S0 = phase == phParked;
    S1 = phase == phWorking;

    const auto gaveUp = [this] { return AlarmNo == maNoStart || AlarmNo == maNoStop; };
    if (Mode >= umStart) {
        const bool arrived = SSF ? S0 : S1, astray = SSF ? S0 || phase == phStopping : S1 || phase == phStarting;
        if (GS) {
            if (arrived) {
                StopSwitching();
            } else if (Tmr.Running() && MovedFor(CTm)) {
                StopSwitching();
                SetAlarmNo(SSF ? maNoStop : maNoStart);
            }
        } else if (Dir != SSF) {
            Lead(Dir ? phStarting : phStopping);
        } else if (Tmr.Running()) {
            StopSwitching();
        } else if (astray && !gaveUp()) {
            SetAlarmNo(SSF ? maStoppedUnasked : maRunsUnasked);
        }
    }
    // Once the control time has run out, the unit no longer counts as moving, although the step is still active.
    if (phase != phNone) SetState(phase >= phWorking, (phase == phStarting || phase == phStopping) && !gaveUp());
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
