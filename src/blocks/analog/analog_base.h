#pragma once

#include "blocks/analog/channel.h"

// What every analog point has: the sensor's range in codes and in physical units, red and yellow bounds, the current
// and the filtered value, six alarms.
class TFBPAPT : public TFBType<TFBPAPT, TFBObj> {
public:
    float XI = 0, XT = 0, DXT = 0, XBmin = 0, XBmax = 100, XBLL = 0, XBL = 0, XBH = 100, XBHH = 100, XdBH = 0;
    quint16 ADMin = 0, ADMax = 65535;
    QString EU, FltFmt = u"####0.00"_s;
    TBool XAL, XAH, XALL, XAHH, XADH, XALINT;
    TChannel AIACP;
    TIn<TBool> IlAlm;

    static TTypeDesc Describe();
    void InitFieldState(int n) override;
    QString ValueName(int n, const TFieldValue& value) const override;

protected:
    static bool IsMeasured(int n) { return IsField<&TFBPAPT::XI, &TFBPAPT::XT, &TFBPAPT::DXT>(n); }
    void NotifyValueChanged();               // tells the archive that XI and XT are worth a record
    void NotifyEvery(qint32 ticks);          // the same, when it has not been told for so long
    void SetAlarm(TBool& flag, bool value);  // a change is recorded with the value that caused it
    float ClampToRange(double x) const {
        return float(std::clamp(x, double(std::min(XBmin, XBmax)), double(std::max(XBmin, XBmax))));
    }
    QString CheckRanges(bool invertible) const;
    QString ValueOf(float x) const;

    // The operator moves a simulated sensor by twentieths of its range.
    void MoveSimulated(float& xSim) const;
    static std::vector<TCommandRow> SimulationCommands();

    TTickTimer notifyTimer;
};
