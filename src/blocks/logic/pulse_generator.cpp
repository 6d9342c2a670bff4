#include "blocks/logic/pulse_generator.h"

TTypeDesc TPls::Describe() {
    return {{fkPoint, 3},
            fbLink,
            {F<&TPls::CntPrj>(u"CntPrj"_s, u"Задатчик числа импульсов"_s, dtTuning),
             F<&TPls::Cnt>(u"Cnt"_s, u"Счетчик числа импульсов"_s, dtComputed),
             F<&TPls::Tm0>(u"Tm0"_s, u"Уставка таймера на удержание в 0"_s, dtTuning),
             F<&TPls::Tm1>(u"Tm1"_s, u"Уставка таймера на удержание в 1"_s, dtTuning),
             F<&TPls::ShowStatus>(u"ShowStatus"_s, u"Нужны ли изменения Status"_s, dtEditor),
             F<&TPls::Status>(u"Status"_s, u"Состояние"_s, dtStatus).Names(OffOn),
             F<&TPls::StartImmediately>(u"StartImmediately"_s, u"Признак немедленного переключения по ADir"_s, dtTuning)
                 .Names(OffOn)},
            {R<&TPls::DO0>(rkBoolOut, u"DO0"_s, u"Дискретный выход 0"_s, acOptionalRW),
             R<&TPls::DO1>(rkBoolOut, u"DO1"_s, u"Дискретный выход 1"_s, acOptionalRW),
             R<&TPls::Control>(rkBool, u"ADir"_s, u"Управление ADir"_s, acOptional)}};
}

void TPls::Start() {
    before = false;
    Status = BaseSt;
}

void TPls::Serve() {
    if (RunsElsewhere()) return;
    if (!Ok) {
        Ok = true;
        Rest();
    }
    CheckImpulse();
    if (Control) ADir = *Control;
    if (bool(ADir) != before) {
        before = ADir;
        levelTimer.Reset();
        if (ADir) Cnt = 0;  // after a stop it shows how many were given
        if (!ADir) Rest();
        if (ADir && StartImmediately) Switch(!BaseSt);
    }
    if (ADir && (Tm0 != 0 || Tm1 != 0)) ServeSeries();
    if (ShowStatus) Status = level;
}

void TPls::Rest() {
    Switch(BaseSt);
}

void TPls::Switch(bool on) {
    level = on;
    Guarded(u"TPls.Serve Out", this, [&] { SetDirective(on ? drSet1 : drSet0); });
}

void TPls::ServeSeries() {
    if (!levelTimer.Running()) {
        levelTimer.Start();
        if (Cnt < INT32_MAX) ++Cnt;
    }
    if (qint64(levelTimer.Elapsed()) < (level ? Tm1 : Tm0)) return;
    levelTimer.Reset();
    if (CntPrj == 0 || Cnt < CntPrj) return Switch(!level);
    // The last timing has ended. Another switch would last only one cycle, so the output goes straight to its base
    // state.
    ADir = before = false;
    Cnt = 0;
    Rest();
}
