#pragma once

#include "engine/fb.h"

// A contact of the plant as people and programs read it: filtered, inverted if need be, with an alarm on either state.
// An operator can put a value in its place.
class TDPoint final : public TFBType<TDPoint, TFBObj> {
public:
    TBool XT, XI, Sim, XSim;
    quint8 AlarmIf = 0;
    TBool Alarm, Inverse;
    qint32 FilterTime = 10;
    quint8 Importance = 0;  // the field AlarmLevel
    TIn<TBool> DI;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    void ExecCommand(int) override;
    quint8 FieldAlarmState(int n) const override;

private:
    bool Accepts(int n, TFieldValue& value) override;
    void Take();

    TTickTimer filter;
};
