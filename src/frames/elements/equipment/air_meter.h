// An air flow meter in three lines: the flow, what has flowed, and the pressure difference that it is worked out from.
// Each line has the colour of its alarm.
#pragma once

#include <optional>

#include "frames/kernel/element.h"
#include "frames/kernel/window_elem.h"

class TQvDrawAirMeter : public TWindowElem {
public:
    static const TClassInfo Info;
    enum TLine { amFlow, amTotal, amPressure, LineCount };

    bool ShowEU = false;
    TColor NormalColor = clBtnFace, AlarmColor = clRed, WarningColor = clYellow;
    QString FCaption = u"  F    =  "_s, FtepCaption = u"  Ftep =  "_s, PDCaption = u"  PD   =  "_s;
    TFloatFormat ValueFormat = u"0.000"_s;

    QString LineText(TLine line) const;
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override { Paint(p); }  // it has dashes for what it does not know

protected:
    enum TLevel { alNormal, alWarning, alAlarm };
    struct TReading {
        std::optional<double> Value;
        QString Unit;
        TLevel Level = alNormal;
    };

    TQvDrawAirMeter();
    void SetValueFormat(const TFloatFormat& format);

    TReading readings[LineCount];

private:
    // Older frames describe it as a grid, whose cells follow from its size anyway.
    TValue NoGrid() const { return {}; }
    void SkipGrid(const TValue&) {}
    static TProp GridRow(const char* name);
};

class TDataAirMeter : public TBound<TQvDrawAirMeter> {
public:
    static const TClassInfo Info;
    TDataAirMeter() { FbDPName.IsNumbered = false; }

    TFbName FbName;
    TFbName FbDPName;  // the pressure sensor, for a meter whose block names none
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;

    void ForgetValues() override;
    void Bind() override;
    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;

private:
    QString SensorOfBlock() const;
    const TFbName& Sensor() const { return blockSensor.IsEmpty() ? FbDPName : blockSensor; }

    TFbName blockSensor;
    quint8 flowBounds = 0;
    bool XAlm = false, XACalc = false;                          // of the meter
    bool XAL = false, XAH = false, XALL = false, XAHH = false;  // of the sensor
};
