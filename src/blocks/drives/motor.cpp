#include "blocks/drives/motor.h"

namespace {

// Codes 2 and 3 begin with a Latin letter; stored filters and reports know them so.
const TValueNames motorAlarms{{u"Нет аварии"_s, u"Внутренняя авария"_s, u"Cамопроизвольный пуск"_s,
                               u"Cамопроизвольный останов"_s, u"Нет пуска"_s, u"Нет останова"_s},
                              {}};

}  // namespace

TTypeDesc TMotor::Describe() {
    return {{fkUlu, 1},
            fbLink,
            {Again<TUlu>(u"AlarmNo").Names(motorAlarms),
             F<&TMotor::AutoBaseSt>(u"AutoBaseSt"_s, u"Автоматический перевод в базовое состояние"_s, dtTuning)},
            {R<&TMotor::S0In>(rkBoolIn, u"S0"_s, u"Резерв - не используется"_s, acUnused).Trusted(),
             R<&TMotor::S1In>(rkBoolIn, u"S1"_s, u"Состояние УЛУ (останов/работа)"_s, acSimulated).Trusted()}};
}

void TMotor::EstimateState() {
    if (!S1In) {
        S1 = ReachedByTravel(S1);
        return;
    }
    if (*S1In && !S1) PosTicks = CTm;
    S1 = *S1In;
}

void TMotor::ServeStartMode() {
    BeginIn(S1);
    ApplyModeDirective();
}

void TMotor::Supervise() {
    const bool runs = S1, arrived = runs != SSF;
    if (GS) {
        const bool tells = S1In ? ContactTells(arrived) : PushIsOut();
        if (arrived && !tells) return;
        if (arrived) {
            SetState(runs, false);
            StopSwitching();
        } else if (MovedFor(CTm)) {
            if (AlarmNo == 0) SetAlarmNo(SSF ? maNoStop : maNoStart);
            if (SSF && !Toggles()) StartMove(false);  // a stop stays ordered until it is obeyed
        }
    } else if (Dir != SSF) {
        StartMove(arrived);
    } else if (Switching() || Tmr.Running()) {
        if (PushIsOut()) StopSwitching();
    } else if (Mode < umStart) {
        SetState(runs, false);
        if (Holds() && !AutoBaseSt) HoldBase();
    } else if (arrived) {
        SetAlarmNo(runs ? maRunsUnasked : maStoppedUnasked);
        MovedUnasked(runs);
    }
}

void TMotor::HoldOutputs() {
    if (OutTyp == otBernard) {
        bool away = (SSF != BaseSt) != GS;
        if (Mode == umNotReady || (AutoBaseSt && Mode == umStart))
            away = false;
        else if (Mode < umAlarm)
            away = true;
        SetDirectiveOnOff(away != BaseSt);
    } else if (OutTyp == otSolenoid && Mode < umAlarm && AutoBaseSt) {
        HoldBase();
    }
}

// Somebody may repair a motor that is out of order, so no output holds it on.
void TMotor::HoldBase() {
    SetDirectiveOnOff(BaseSt && (Mode != umNotReady || OutTyp == otBernard));
}

QString TMotor::CheckConfig() {
    return JoinLines(TUlu::CheckConfig(), CheckAutoBaseSt(AutoBaseSt));
}
