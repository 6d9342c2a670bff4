#include "blocks/drives/motor.h"

namespace {

// Codes 2 and 3 begin with a Latin letter; stored filters and reports know them so.
const TValueNames motorAlarms{{u"Нет аварии"_s, u"Внутренняя авария"_s, u"Cамопроизвольный пуск"_s,
                               u"Cамопроизвольный останов"_s, u"Нет пуска"_s, u"Нет останова"_s},
                              {}};

}  // namespace

// Without a control time a motor is at once what it is ordered to be.
bool TAnyMotor::ReadMode() const {
    return S1In ? bool(*S1In) : CTm > 0 ? PosTicks >= (S1 ? 1 : CTm) : bool(Dir);
}

// A motor that a starting server finds between its states gets its control time like one that was ordered there.
void TAnyMotor::ServeStartMode() {
    if (Toggles() && Switching() && !Dir) return ApplyModeDirective();  // it may yet have to be pushed off
    BeginIn(S0);
    if (Dir == SSF && InMode() != S0) {
        SetDirection(false, true);
        if (S0) SetState(false, true), Tmr.Start();
    }
    ApplyModeDirective();
}

void TAnyMotor::Supervise() {
    const bool contact = S0, inMode = InMode();
    if (GS && Tmr.Running()) {
        SuperviseMove(contact, inMode);
    } else if (Dir != SSF && !GS) {
        StartMove(contact != SSF && (Toggles() || inMode != SSF));  // a push would start what runs down
        if (Dir == SSF && inMode != SSF) SetState(inMode, true), Tmr.Start();
        // A start that is taken back was never told as running, and is not now, or others would start behind it. But
        // where nothing tells of a start, it runs until a push can end it.
        if (!Dir && !contact && !inMode && (GS || S0In || S1In)) SSF = GS = false;
    } else if (Switching() || Tmr.Running()) {
        // Where each push turns it over, the next one waits for a gap, and until the start shows: alone it would start
        // the motor.
        if (!PushIsOut() || !(Toggles() ? !pulsed && (contact || MovedFor(CTm)) : ContactTells(true))) return;
        contact && !SSF ? (SSF = true, StartMove(false)) : StopSwitching();  // it may have started all the same
    } else if (Mode < umStart) {
        SetState(inMode, inMode != contact);
        HoldOutputs();
    } else if (contact != SSF || inMode != SSF) {
        SuperviseRest(contact);
    }
}

void TAnyMotor::SuperviseMove(bool contact, bool inMode) {
    if (!ContactTells(contact != SSF)) return;
    const bool target = !SSF;
    const quint8 noStarter = target ? maNoStart : maNoStop;
    if (contact == target)
        StarterTurned();
    else if (MovedFor(StarterTime()) && AlarmNo == 0)
        SetAlarmNo(noStarter);
    if (contact == target && (inMode == target || MovedFor(CTm))) {
        SetState(target, false);
        StopSwitching();
        if (inMode != target && AlarmNo == 0) SetAlarmNo(target ? maNotEntered : maNotLeft);
    } else if (MovedFor(CTm) && !target) {
        if (AlarmNo == 0) SetAlarmNo(noStarter);
        if (!Toggles()) StartMove(false);  // a stop stays ordered until it is obeyed
    }
}

void TAnyMotor::SuperviseRest(bool contact) {
    // The signals differ after a failed order too; then the alarm of that order is kept.
    const bool failed = AlarmNo == maNoStart || AlarmNo == maNoStop || AlarmNo == maNotEntered ||
                        AlarmNo == maNotLeft || AlarmNo == maStoppedUnasked;
    if (failed && contact == SSF) return;
    if (SSF)
        SetAlarmNo(contact ? maLeftUnasked : maStoppedUnasked);
    else
        SetAlarmNo(contact ? maRunsUnasked : maEnteredUnasked);
    if (contact != SSF) Toggles() ? SetState(contact, false) : SetDirection(RunsLeftAlone(), true);
}

// Where there is none, a push must have had its length. After an order was taken back, a module may still tell what was
// before: on a full bus it takes two seconds until the contact is read anew.
bool TAnyMotor::ContactTells(bool arrived) {
    constexpr qint32 untilRead = 200;
    if (!arrived) pushed = Dir ? drSet1 : drSet0;
    if ((S0In || S1In) && !TurnsBack(Dir)) return true;
    const TFB* source = RefTarget(S0In ? RefNo<&TUlu::S0In>() : RefNo<&TUlu::S1In>()).FB;
    return PushIsOut() && MovedFor(source && source->Kind == fkModule ? std::min(CTm, untilRead) : 0);
}

// The starter has felt it. One that has latched takes a reversing output for a push button.
bool TAnyMotor::PushIsOut() const {
    return !OutputsBusy() && MovedFor(OutTyp == otReversing ? ImpulsTime : 0);
}

// ── The motor with one contact ──────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TMotor::Describe() {
    return {{fkUlu, 1},
            fbLink,
            {Again<TUlu>(u"AlarmNo").Names(motorAlarms),
             F<&TMotor::AutoBaseSt>(u"AutoBaseSt"_s, u"Автоматический перевод в базовое состояние"_s, dtTuning)},
            {R<&TMotor::S0In>(rkBoolIn, u"S0"_s, u"Резерв - не используется"_s, acUnused).Trusted(),
             R<&TMotor::S1In>(rkBoolIn, u"S1"_s, u"Состояние УЛУ (останов/работа)"_s, acSimulated).Trusted()}};
}

void TMotor::EstimateState() {
    if (S1In.Or(false) && !S1) PosTicks = CTm;
    S0 = S1 = ReadMode();
}

void TMotor::HoldOutputs() {
    if (OutTyp == otBernard) {
        bool away = (SSF != BaseSt) != GS;
        if (Mode < umAlarm) away = Mode != umNotReady && AutoBaseSt == (Mode == umLocal);
        SetDirectiveOnOff(away != BaseSt);
    } else if (OutTyp == otSolenoid && (Mode < umStart || (Mode == umStart && AutoBaseSt))) {
        SetDirectiveOnOff(BaseSt && Mode != umNotReady);  // somebody may repair it then
    }
}

QString TMotor::CheckConfig() {
    return JoinLines(TUlu::CheckConfig(), CheckAutoBaseSt(AutoBaseSt));
}
