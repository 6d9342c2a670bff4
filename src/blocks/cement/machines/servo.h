// Positions an actuator that has only a motor and a position sensor: it compares set point and feedback in ADC codes
// and sends pulses towards "more" or "less". Without UseShim a pulse lasts until the feedback is in the dead band;
// with it, as long as the distance should take, and a pause follows in which the feedback can arrive.
#pragma once

#include "blocks/analog/channel.h"
#include "blocks/drives/discrete_output.h"

class TFBIO;

class TIServo final : public TFBType<TIServo, TDoFB> {
public:
    TBool UseShim;
    quint16 ADMin = 0, ADMax = 65535;
    float XBmin = 0, XBmax = 100;
    qint32 TM = 1000, TZH = 2000, TMAX = 5000;  // ticks: the whole travel, a pulse's spare time, an approach
    float DB = 0;
    quint16 IDB = 0;
    float Corr = 0;
    qint16 ICorr = 0;
    quint16 CntBH = 3;
    qint32 TXT = 300;
    float SP = 0;
    quint16 ISP = 0;
    float XT = 0;
    quint16 IXT = 0, IXTPred = 0;
    TBool GS, LocMode;  // a pulse runs; the local key is turned
    TBool AL_NOUP, AL_NODOWN, AL_TMO;
    TChannel Feedback;
    TIn<TBool> LocalKey;

    static TTypeDesc Describe();
    void Constructed() override;
    void InitFieldState(int n) override;
    void InitRefs() override;
    void Start() override { PhysToCodes(); }
    void Serve() override;
    void ExecCommand(int n) override;
    QString CommandList(TCommandListKind) const override { return u"Очистить слово алармов"_s; }
    QString CheckConfig() override;

private:
    void FieldWritten(int n) override;
    TAnalogScale Scale() const;
    int CodeSpan() const;
    qint64 Travel(qint64 ticks) const;  // in codes
    quint16 SetPointCode() const;
    void PhysToCodes();
    void CodesToPhys();
    const TFBIO* FeedbackModule() const;

    void SetUp();
    void TakeSetPoint();
    void ReadFeedback();
    void SimulateFeedback();
    void ReadLocalKey();
    void Control();
    bool FeedbackLost() const;
    void Track();
    void GiveUp();  // until somebody orders or answers the alarm
    void Drive(bool up, int distance);
    void StartPulse(int distance);
    void StopPulse();
    void ClearAlarms() { AL_NOUP = AL_NODOWN = AL_TMO = false; }

    const TFBIO* module = nullptr;  // behind the feedback
    float lastSP = 0;
    quint16 lastISP = 0, simulatedPosition = 0;
    qint64 pulseDuration = 0;
    int pulseCount = 0;  // of this approach
    bool tracking = false, pausing = false;
    bool ordered = false;  // somebody has entered the set point; otherwise it is only where the servo stood, or zero
    bool renewed = false;  // somebody has just entered it
    TTickTimer approachTimer, pulseTime, simulationTimer, feedbackTimer;
};
