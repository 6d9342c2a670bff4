#pragma once

#include "engine/fb.h"

// How fast a value changes, with alarms while the value itself lies in its valid range. A generated sine in place of
// the input shows how exact the result is.
class TDerAP final : public TFBType<TDerAP, TFBObj> {
public:
    float XI = 0, XBMin = 0, XBMax = 0, XBL = 0, XBH = 0, XBLDiap = 0, XBHDiap = 0, Ampl = 0, Freq = 0, Phase = 0,
          Arg = 0, DerY = 0;
    qint32 Treg = 0;
    TBool SumAlarms, Sim, XAH, XAL, XAHH, XALL;
    QString EU, FltFmt;
    TIn<float> PArg;

    static TTypeDesc Describe();
    void Serve() override;

private:
    void GenerateSine();
    void TakeRate(quint32 ticks);

    bool valid = false;  // a rate has been computed
    TTickTimer rateTimer, sineTimer;
    float simTime = 0, prevArg = 0;
};
