// A pneumatic pump of one chamber: it loads cement while it vents, closes the inlet, builds up pressure and blows the
// cement out. Each phase has a time limit, after which the cycle goes on with an alarm.
#pragma once

#include "engine/fb.h"
#include "engine/machine.h"

class TPKN1 final : public TFBType<TPKN1, TFBObj>, public TMachine {
public:
    enum TPhase : quint8 { stopped, starting, blowingThrough, loading, closingInlet, pressurising, unloading, ending };

    float PKNVolume = 1.5f, CementQty = 0;
    float LWorkPressure = 4, HWorkPressure = 6;
    TBool CycleMode = true;
    TBool PSL, PSH, LSH;  // unloaded, ready to unload, full
    float Pressure = 0, CementDensity = 0;
    TPhase CurPhase = stopped;
    TBool SmallPressure, HighPressure, LSHAlarm, PSHAlarm, PSLAlarm, CementInVlvAlarm;
    qint32 MaxTEndLoading = 3000, MaxTLoading = 0, MaxTIncPressure = 3000, MaxTUnloading = 1000;  // ms
    quint16 Sim = 0;
    TBool CementInValve, CementOutValve, AirInValve, AirOutValve;  // open
    TIn<TBool> UnloadedIn, ReadyIn, FullIn, InletClosedIn;
    TIn<float> PressureIn, DensityIn;
    TOut<TBool> CementInDO, CementOutDO, AirInDO, AirOutDO;

    static TTypeDesc Describe();
    void Serve() override;
    void ExecCommand(int n) override;
    void ResetTEPField(int n) override;
    QString CommandList(TCommandListKind) const override { return u"Запуск ПКН;Останов ПКН"_s; }

    void TakeOverOutputs(const TOutputs& areOn) override;
    void ModuleLost(const TOutputs& its, const TOutputs& orderedOn) override;

private:
    // Outside simulation a valve's field follows its output in the next cycle.
    void SetValve(TBool& field, const TOut<TBool>& output, bool open) const;
    void SetCementInlet(bool open) { SetValve(CementInValve, CementInDO, open); }
    void SetCementOutlet(bool open) { SetValve(CementOutValve, CementOutDO, open); }
    void SetAirInlet(bool open) { SetValve(AirInValve, AirInDO, open); }
    void SetAirRelease(bool open) { SetValve(AirOutValve, AirOutDO, open); }

    void SetUp();
    void ReadInputs();
    void CloseValves();
    void Stop();
    void Enter(TPhase phase);
    bool Overdue(qint32 ms) const;

    void Prepare();
    void BlowThrough();
    void Load();
    void Vent();
    void CloseInlet();
    void Pressurise();
    void Unload();
    void EndCycle();

    TTickTimer timer;  // of the phase
    bool stopRequested = false;
};
