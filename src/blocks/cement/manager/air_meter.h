// The flow of air through an orifice plate, from the air's temperature, its pressure and the drop across the plate,
// with its mean over the accounting interval.
#pragma once

#include "engine/fb.h"

class TFBPAPT;

enum TAirBounds : quint8 { abWithin, abBelowCritical, abBelowWarning, abAboveWarning, abAboveCritical };

class TAirMtr final : public TFBType<TAirMtr, TFB> {
public:
    float XT = 0, XTep = 0;
    float ExtD = 0, IntD = 0;      // of the pipe and of the plate, at 20 °C
    float kExt_D = 0, kInt_D = 0;  // how they grow with a degree
    float Kpr = 0;                 // the bluntness of the plate's edge
    float XBmin = 0, XBmax = 0, XBLL = 0, XBL = 0, XBH = 0, XBHH = 0;
    quint8 XAlBounds = abWithin;
    TBool XAlm, XACalc;
    QString EU;
    float TepSum = 0;  // the flow summed over ticks

    TFBPAPT *APT = nullptr, *APP = nullptr, *APdP = nullptr;

    static TTypeDesc Describe();
    void InitFieldState(int n) override;
    void Start() override;
    void Serve() override;
    void ResetTEPField(int n) override;
    quint8 FieldAlarmState(int n) const override;

private:
    void OrderBounds();
    void Measure();
    float Flow(double t, double p, double dp) const;  // throws when these give none
    TAirBounds CrossedBound() const;
    void Account();

    TTickTimer sinceAccounted;
    float accountedTicks = 0;
};
