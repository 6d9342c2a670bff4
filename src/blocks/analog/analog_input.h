#pragma once

#include <optional>
#include <vector>

#include "blocks/analog/analog_base.h"

// An analog input: averages the codes of a channel, filters them, watches bounds with hysteresis and shows the value in
// physical units. Every bound stands twice, in units for people and in codes for the controller; writing either moves
// the other.
class TIAPoint final : public TFBType<TIAPoint, TFBPAPT> {
public:
    quint16 ACP = 0, ACPf = 0, ACPf2 = 0, wBL, wBLL, wBH, wBHH, wDBL = 0, wDBH, SimACP = 0, MidPts = 0, Pong = 0,
            wSimF = 65535, wHist = 0;
    qint16 dACPf = 0;
    float XTep = 0, fDBL = 0, XSim = 0, SimF = 0.0001f, TepSum = 0, fHist = 0;
    qint32 TimH = 100, Tim1H = 100, TArj = 6000;
    TBool Sim;
    quint8 FilterType = 0;

    TIAPoint();
    static TTypeDesc Describe();
    void InitFieldState(int n) override;
    void ExecCommand(int n) override;
    void ResetTEPField(int n) override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;
    void Start() override;
    void Serve() override;

private:
    struct TWindow {
        quint32 Sum = 0;
        quint16 Count = 0;
        TTickTimer Timer;

        void Take(quint16 code) { Sum += code, ++Count; }
        bool Full() const { return Count == 65535 || Sum > 2147418112; }
        quint16 Mean() const { return quint16(Sum / Count); }
        void Restart() { Sum = 0, Count = 0, Timer.Start(); }
    };

    void FieldWritten(int n) override;
    void CodesToValues();
    void ValuesToCodes();
    void SimFToCode();
    void FirstServe();
    bool ReadInput();  // false: neither a channel nor a simulation gives a code
    void StepSimulation();
    void Average();
    void UpdateAlarms();
    void ClearAlarms();
    void ResetFilter();
    void Filter();
    std::optional<quint16> FilteredCode();   // nothing: XI stays as it is
    std::optional<quint16> JumpingMedian();  // answers once in MidPts averages
    quint16 SlidingMedian();
    quint16 FirstOrderLag();
    void AccumulateTEP(quint32 ticks);

    TAnalogScale scale;
    TWindow transfer, average;
    TTickTimer simTimer, filterTimer, tepTimer;
    quint16 simStep = 0, averages = 0, averagesSeen = 0;
    std::vector<quint16> samples;
    size_t position = 0, filled = 0;
    quint32 filterSum = 0;
    float tepCnt = 0;
    bool alarmsCleared = false;
    bool unheard = false;  // since the start the channel has given no code of the range, as before its module answers
};
