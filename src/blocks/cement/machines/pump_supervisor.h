// Watches a pneumatic pump of two chambers. While the pump does not keep up, Corr takes back the set point of the doser
// that feeds it, a tenth at a time, and gives it back when the pump copes again.
#pragma once

#include "engine/fb.h"

class TPKN final : public TFBType<TPKN, TFB> {
public:
    TBool PKNOk;
    quint16 Numer = 0;   // steps down
    TBool HV101, HV111;  // the loading gates of the two chambers
    TBool HV102, HV112;  // their unloading valves
    TBool HV103, HV113;  // their air-release valves
    TBool LSH10, LSH11;  // they are full
    TBool PSL10, PSL11;  // their pressure is low
    TBool PSL12;         // the pressure of the line is low
    TBool AL_Low_PSL12, AL_PKN1, AL_PKN2, AL_TooMuch;
    float Corr = 0;
    qint32 WaitTime = 0;  // ticks after a step
    TIn<TBool> HV101p, HV111p, HV102p, HV112p, HV103p, HV113p, LSH10p, LSH11p, PSL10p, PSL11p, PSL12p;
    TIn<float> SP;

    static TTypeDesc Describe();
    void Serve() override;

private:
    void ReadSignals(bool first);
    void Correct();
    void Step(int down);

    TTickTimer wait;
};
