#include "blocks/cement/machines/chamber_pump.h"

#include <cmath>

#include "base/arithmetic.h"

TTypeDesc TPKN1::Describe() {
    return {
        {fkUlu, 12},
        fbNoFlags,
        {F<&TPKN1::PKNVolume>(u"PKNVolume"_s, u"Объем камеры ПКН"_s, dtEditor),
         F<&TPKN1::CementQty>(u"CementQty"_s, u"Произведенное с начала часа количество цемента"_s, dtTEP),
         F<&TPKN1::LWorkPressure>(u"LWorkPressure"_s, u"Нижний диапазон рабочего давления сжатого воздуха"_s, dtEditor),
         F<&TPKN1::HWorkPressure>(u"HWorkPressure"_s, u"Верхний диапазон рабочего давления сжатого воздуха"_s,
                                  dtEditor),
         F<&TPKN1::CycleMode>(u"CycleMode"_s, u"Непрерывная работа насоса"_s, dtEditor),
         F<&TPKN1::PSL>(u"PSL"_s, u"ПКН разгружен"_s, dtComputed),
         F<&TPKN1::PSH>(u"PSH"_s, u"ПКН готов к разгрузке"_s, dtComputed),
         F<&TPKN1::LSH>(u"LSH"_s, u"Камера ПКН заполнена"_s, dtComputed),
         F<&TPKN1::Pressure>(u"Pressure"_s, u"Давление сжатого воздуха"_s, dtComputed),
         F<&TPKN1::CementDensity>(u"CementDensity"_s, u"Плотность цемента"_s, dtComputed),
         F<&TPKN1::CurPhase>(u"CurPhase"_s, u"Текущая фаза работы ПКН"_s, dtComputed),
         F<&TPKN1::SmallPressure>(u"SmallPressure"_s, u"Давление воздуха в магистрали ниже нормы"_s, dtAlarm),
         F<&TPKN1::HighPressure>(u"HighPressure"_s, u"Давление воздуха в магистрали выше нормы"_s, dtAlarm),
         F<&TPKN1::LSHAlarm>(u"LSHAlarm"_s, u"Отказ датчика верхнего уровня материала в камере ПКН"_s, dtAlarm),
         F<&TPKN1::PSHAlarm>(u"PSHAlarm"_s, u"Отказ датчика верхнего уровня давления в камере ПКН"_s, dtAlarm),
         F<&TPKN1::PSLAlarm>(u"PSLAlarm"_s, u"Отказ датчика нижнего уровня давления в камере ПКН"_s, dtAlarm),
         F<&TPKN1::CementInVlvAlarm>(u"CementInVlvAlarm"_s, u"Отказ клапана подачи цемента"_s, dtAlarm),
         F<&TPKN1::MaxTEndLoading>(u"MaxTEndLoading"_s, u"Максимальное время закрытия задвижки подачи цемента"_s,
                                   dtTuning),
         F<&TPKN1::MaxTLoading>(u"MaxTLoading"_s, u"Максимальное время загрузки камеры ПКН, мсек"_s, dtTuning),
         F<&TPKN1::MaxTIncPressure>(u"MaxTIncPressure"_s, u"Максимальное время набора давления в камере ПКН"_s,
                                    dtTuning),
         F<&TPKN1::MaxTUnloading>(u"MaxTUnloading"_s, u"Максимальное время выгрузки цемента из камеры ПКН"_s, dtTuning),
         F<&TPKN1::Sim>(u"Sim"_s, u"Режим имитации"_s, dtEditor),
         F<&TPKN1::CementInValve>(u"CementInValve"_s, u"Клапан подачи цемента открыт"_s, dtComputed),
         F<&TPKN1::CementOutValve>(u"CementOutValve"_s, u"Клапан выгрузки цемента открыт"_s, dtComputed),
         F<&TPKN1::AirInValve>(u"AirInValve"_s, u"Клапан подачи воздуха открыт"_s, dtComputed),
         F<&TPKN1::AirOutValve>(u"AirOutValve"_s, u"Клапан выпуска воздуха открыт"_s, dtComputed)},
        {R<&TPKN1::UnloadedIn>(rkBoolIn, {}, u"ПКН разгружен"_s, acRequired),
         R<&TPKN1::ReadyIn>(rkBoolIn, {}, u"ПКН готов к разгрузке"_s, acRequired),
         R<&TPKN1::FullIn>(rkBoolIn, {}, u"Камера ПКН заполнена цементом"_s, acRequired),
         R<&TPKN1::PressureIn>(rkFloat, {}, u"Давление в магистрали воздуха"_s, acOptional),
         R<&TPKN1::CementInDO>(rkBoolOut, {}, u"Открытие клапан загрузки цемента"_s, acRequiredRW),
         R<&TPKN1::CementOutDO>(rkBoolOut, {}, u"Открытие клапан разгрузки цемента"_s, acRequiredRW),
         R<&TPKN1::AirInDO>(rkBoolOut, {}, u"Открытие клапан подачи воздуха"_s, acRequiredRW),
         R<&TPKN1::AirOutDO>(rkBoolOut, {}, u"Открытие клапан выпуска воздуха"_s, acRequiredRW),
         R<&TPKN1::InletClosedIn>(rkBoolIn, {}, u"Клапан загрузки цемента закрыт"_s, acOptional),
         R<&TPKN1::DensityIn>(rkFloat, {}, u"Плотность цемента"_s, acRequired)}};
}

void TPKN1::ExecCommand(int) {
    enum { start = 1, stop };
    const qint32 command = std::exchange(Command, 0);
    if (command == start && CurPhase == stopped) CurPhase = starting;
    if (command == stop) Stop();
}

// A chamber under pressure is unloaded first.
void TPKN1::Stop() {
    if (CurPhase < pressurising) Enter(ending);
    stopRequested = true;
}

void TPKN1::TakeOverOutputs(const TOutputs&) {
    if (Ok && CurPhase == stopped) CloseValves();
}

// It waits for an order, also when it has gone on to other valves meanwhile.
void TPKN1::ModuleLost(const TOutputs& its, const TOutputs&) {
    const bool valves = its(CementInDO) || its(CementOutDO) || its(AirInDO) || its(AirOutDO);
    if (!valves || CurPhase == stopped) return;
    CementInVlvAlarm = true;
    Enter(ending);
    stopRequested = true;
}

void TPKN1::ResetTEPField(int n) {
    if (IsField<&TPKN1::CementQty>(n)) CementQty = 0;
}

// ── Signals and valves ──────────────────────────────────────────────────────────────────────────────────────────────

void TPKN1::ReadInputs() {
    constexpr float simulatedDensity = 1150;
    if (Sim) {
        Pressure = LWorkPressure / 2 + HWorkPressure / 2;
        CementDensity = simulatedDensity;
        return;
    }
    PSL = UnloadedIn.Or(PSL);
    PSH = ReadyIn.Or(PSH);
    LSH = FullIn.Or(LSH);
    if (PressureIn && std::isfinite(*PressureIn)) Pressure = *PressureIn;
    if (DensityIn && std::isfinite(*DensityIn)) CementDensity = *DensityIn;
    if (CementInDO) CementInValve = *CementInDO;
    if (CementOutDO) CementOutValve = *CementOutDO;
    if (AirInDO) AirInValve = *AirInDO;
    if (AirOutDO) AirOutValve = *AirOutDO;
}

void TPKN1::SetValve(TBool& field, const TOut<TBool>& output, bool open) const {
    if (Sim)
        field = open;
    else if (output)
        *output = open;
}

void TPKN1::CloseValves() {
    SetCementInlet(false);
    SetCementOutlet(false);
    SetAirInlet(false);
    SetAirRelease(false);
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TPKN1::SetUp() {
    PSL = PSH = LSH = false;
    CementInValve = CementOutValve = AirInValve = AirOutValve = false;
    CementDensity = 1;
    CloseValves();
    stopRequested = false;
    Enter(stopped);
}

void TPKN1::Serve() {
    if (!std::exchange(Ok, true)) SetUp();
    ReadInputs();
    SmallPressure = Pressure < LWorkPressure;
    HighPressure = Pressure > HWorkPressure;
    // A chamber that is full at the start is emptied first.
    if ((CurPhase == starting || CurPhase == blowingThrough) && FullIn && LSH && !LSHAlarm) CurPhase = pressurising;
    switch (CurPhase) {
        case stopped: break;
        case starting: Prepare(); break;
        case blowingThrough: BlowThrough(); break;
        case loading: Load(); break;
        case closingInlet: CloseInlet(); break;
        case pressurising: Pressurise(); break;
        case unloading: Unload(); break;
        case ending: EndCycle(); break;
    }
}

void TPKN1::Enter(TPhase phase) {
    timer.Stop();
    CurPhase = phase;
}

bool TPKN1::Overdue(qint32 ms) const {
    constexpr int msInTick = 10;
    return qint64(timer.Elapsed()) > ms / msInTick;
}

void TPKN1::Prepare() {
    CementInVlvAlarm = false;
    CloseValves();
    SetAirRelease(true);
    Enter(blowingThrough);
}

void TPKN1::BlowThrough() {
    constexpr quint32 duration = 600;
    if (!timer.Running()) {
        SetAirInlet(true);
        timer.Start();
    } else if (timer.Elapsed() > duration) {
        Enter(loading);
    }
}

void TPKN1::Load() {
    constexpr quint32 simulatedDuration = 300;
    CementInVlvAlarm = false;
    SetAirInlet(false);
    if (!CementInValve && !Sim && UnloadedIn && !PSL) return Vent();
    if (!CementInValve) {
        SetCementInlet(true);
        SetAirRelease(true);
        if (FullIn) LSHAlarm = false;
        timer.Start();
    }
    if (Sim && timer.Running() && timer.Elapsed() > simulatedDuration) LSH = true;
    if ((FullIn || Sim) && LSH) return Enter(closingInlet);
    if (!Overdue(MaxTLoading)) return;
    if (FullIn) LSHAlarm = true;
    Enter(closingInlet);
}

// A chamber under pressure would blow its cement back through the inlet.
void TPKN1::Vent() {
    SetAirRelease(true);
    if (!timer.Running()) timer.Start();
    if (Overdue(MaxTUnloading)) PSLAlarm = true;
}

void TPKN1::CloseInlet() {
    SetCementInlet(false);
    if (!timer.Running()) return timer.Start();
    if (InletClosedIn && (Sim || *InletClosedIn)) return Enter(pressurising);
    if (!Overdue(MaxTEndLoading)) return;
    if (!InletClosedIn) return Enter(pressurising);
    CementInVlvAlarm = true;
    Stop();
}

void TPKN1::Pressurise() {
    PSHAlarm = false;
    SetAirRelease(false);
    if (!AirInValve) {
        SetAirInlet(true);
        timer.Start();
    }
    if (!PSH && !Overdue(MaxTIncPressure)) return;
    PSHAlarm = !PSH;
    Enter(unloading);
}

void TPKN1::Unload() {
    constexpr quint32 simulatedDuration = 50;
    if (!timer.Running()) {
        if (Sim) LSH = false;
        PSLAlarm = false;
        SetCementOutlet(true);
        return timer.Start();
    }
    if (Sim && timer.Elapsed() > simulatedDuration) PSL = true;
    if (!PSL && !Overdue(MaxTUnloading)) return;
    PSLAlarm = !PSL;
    Enter(ending);
    CementQty = Narrow<float>(CementQty + double(PKNVolume) * CementDensity);
}

void TPKN1::EndCycle() {
    CloseValves();
    Enter(CycleMode && !stopRequested ? loading : stopped);
    stopRequested = false;
}
