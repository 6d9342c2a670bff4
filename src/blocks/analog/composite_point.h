#pragma once

#include "blocks/analog/analog_base.h"

// An analog point of the upper level: a filtered value whose alarms are held for a while, so that they don't flicker.
class TSAPoint final : public TFBType<TSAPoint, TFBPAPT> {
public:
    float CfXI = 0, XSim = 0;
    qint32 THold = 0, TReg = 500, TArj = 60000;

    static TTypeDesc Describe();
    void ExecCommand(int n) override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;
    void Start() override;
    void Serve() override;

private:
    void FieldWritten(int n) override;
    void Measure();
    void UpdateAlarms();
    bool Held();  // the value has been back in bounds for THold, so an alarm may go

    TAnalogScale scale;
    TTickTimer holdTimer, fastTimer;
};

// Turns a set point in physical units into a code and leads a 16-bit output to it with a limited pace.
class TIAOut final : public TFBType<TIAOut, TFB> {
public:
    quint16 Cmd = 0, Step = 0, TM = 0, ADMin = 0, ADMax = 65535;
    float XBmin = 0, XBmax = 0;
    TIn<float> SP;
    TChannel AO;

    static TTypeDesc Describe();
    QString CheckConfig() override;
    void Start() override;
    void Serve() override;

private:
    void FieldWritten(int n) override;
    void Rescale();
    void Move(quint32 ticks);

    TAnalogScale scale;
    TTickTimer rampTimer;
    quint32 moved = 0;  // ticks of the ramp already done
};
