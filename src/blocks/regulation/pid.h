// The analog regulator of the library: brings a measured value to its set point by moving an output, or lets an
// operator move it. An incremental PID law; without the integral part a positional PD law. It changes between its modes
// without a jump of the output, watches the deviation and how its actuator follows, and yields to conditions of the
// plant that prescribe an output and a mode ("selection pairs").
#pragma once

#include "blocks/operator/operator_interface.h"

enum TPidMode : quint8 { pmTrack, pmManual, pmAuto, pmRemote, pmHold };

class TPid final : public TFBType<TPid, TInterf> {
public:
    // ── Tunings
    quint16 Sim = 0, N = 0, TOL = 0;
    TBool AbsNol, InvPid;
    float KP = 0, KPP = 0, TI = 0, TD = 0, TF_PID = 0, KFF = 0, TS = 0;
    qint32 TimeBase = 0, TimeBand = 0;
    float Sigin = 0, Sigout = 0, Sigimp = 0, TAum = 0, TFix = 0;
    float HRateSP = 0, LRateSP = 0, HRateOP = 0, LRateOP = 0;
    float HL_OP = 0, LL_OP = 0, HL_SP = 0, LL_SP = 0, HAA = 0, LAA = 0, XBMin = 0, XBMax = 0;
    float HDV = 0, LDV = 0, TDV = 0, HystV = 0, HDZ = 0, LDZ = 0, TDZ = 0, HystZ = 0;
    TBool SP_Stat, HLimSP, LLimSP, HLimOP, LLimOP, DisSPBal, FBEnable, SP_Track, EnbTrack, DisSL, EnaRem, EnAuto,
        FFEnable;

    // ── What operators enter, and what comes of it
    float EdVal = 0, EdValOP = 0;
    quint8 Mode = pmTrack, OldMode = pmTrack;
    float OP = 0, SP = 0, SL = 0, TrimIn = 0, TrimOut = 0, ER = 0, ERZ = 0;
    float PV = 0, FB_PID = 0, FF = 0, RemSP = 0, TrimSP = 0;
    TBool NotAuto, ManSel, FHiLimOP, FLoLimOP, FHiLimSP, FLoLimSP, RS, LS;
    TBool CAlarms, HighAbs, LowAbs, HighDV, LowDV, HighDZ, LowDZ, TooSlow, F_Man, F_Auto, FTiZero, FTaumMax;

    // While Condition holds, the output is Value and the regulator is in Mode.
    struct TSelection {
        TIn<TBool> Condition;
        TIn<float> Value;
        quint8 Mode = pmTrack;
        quint8 Tag = 0;  // only people read it
    };
    std::vector<TSelection> Selections;

    static TTypeDesc Describe();
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Start() override;
    void Serve() override;
    void ExecCommand(int n) override;
    int FirstMenuBit() const override { return 1; }
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@selection MODE [TAG]"_s}; }
    QString GetExtraText() const override;
    QString CheckConfig() override;
    // The output that somebody left by hand would move the actuator in the first second.
    bool SetsGoing(int n, const TFieldValue&) const override { return IsField<&TPid::EdValOP>(n); }

    float AveragePeriod() const { return averagePeriod; }  // ticks between moves of the actuator, times TimeBase

private:
    // Watches a deviation that may leave its band for a while.
    struct TWatch {
        float High, Low, Hysteresis, Time;
        TBool &TooHigh, &TooLow;
        TTickTimer& Timer;
    };

    static constexpr int maxSelections = 120;
    bool Automatic() const { return Mode == pmAuto || Mode == pmRemote; }
    void Order(TPidMode mode);  // a command that the regulator gives itself
    void FirstServe();
    void FollowFeedback();
    bool DriveIsAway() const;
    void OfferCommands();
    void Select();
    void EnterAuto();
    void EnterRemote();
    void UpdateInputs();
    void ClearAlarms();
    void ServeManual();
    bool Regulate();
    void UpdateSetPoint();
    void FollowOperator();
    void LimitSetPoint();
    void Differences();
    void Watch(float deviation, const TWatch& w);
    bool IncrementalLaw();
    void PositionalLaw();
    float OutputBase() const;
    void FinishOutput();
    void CountMoves();
    double Action() const { return InvPid ? 1 : -1; }  // which way the output answers a rising value

    TIn<float> valueIn, feedbackIn, forwardIn, remoteIn, trimIn;
    TIn<TBool> valueBad, feedbackBad, forwardBad, remoteBad, notReadyIn, localIn;
    TOut<float> outputOut;

    float rawPV = 0, previousPV = 0, previousSP = 0, previousOP = 0, previousFF = 0;
    float dPV = 0, d2PV = 0, dSP = 0, dE = 0, dFF = 0, dOP = 0, previousDOP = 0;
    float samplePV = 0, sampleDPV = 0;       // at the last sample step, and the change since the one before
    float baseOP = 0, shiftSP = 0;           // where the positional law starts from: OP, and the value less SP
    float knownEdVal = 0, knownEdValOP = 0;  // of the last cycle; a difference means that an operator has written
    float averagePeriod = 0;
    quint16 moves = 0, startServes = 0;
    int selected = -1;  // the selection pair that held in the last cycle
    bool starting = false, balance = false, holdTrack = false;
    bool followsDrive = false;  // from the start until the drive behind the output obeys, or somebody orders something
    quint8 returnMode = pmManual;
    TTickTimer sampleTimer, averagingTimer, freezeTimer, deviationTimer, responseTimer, moveTimer;
};
