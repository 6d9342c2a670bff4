// A stand-in for an electric valve actuator: it takes the outputs of a regulating valve or a gate, moves a position
// with backlash and overrun, and answers with the position sensor and the switches of a real one. A stone can be laid
// in its way, the spring can pull it home, and each output can be forced or made to chatter.
//
// Positions are ticks of travel (0 closed, TM open) inside and codes of the sensor (FB0 closed, FB100 open) outside.
#pragma once

#include <array>
#include <random>

#include "blocks/analog/channel.h"
#include "blocks/drives/discrete_output.h"

class TIvcI final : public TFBType<TIvcI, TFB> {
public:
    enum TOutput : quint8 {  // in the order of fields and references
        oiS0,                // the end switches
        oiS1,
        oiS2,   // which of them it touched last
        oiWS0,  // switches on the way
        oiWS1,
        oiAMS,  // torque in either direction
        oiTS,   // thermal relay
        oiOS,   // switched on for too long
        oiMS,   // switched on too often
        oiAMS0,
        oiAMS1,
        oiLS,
        oiRS,
        oiAL,
        outputCount,
    };
    // A switch that answers the position, or any other output.
    struct TSignal {
        TBool Value;
        quint8 Mode = 0;
        TOut<TBool> Target;
        bool Touched = false,
             Above = false;  // pressed by the position, and the side that it is on; Mode changes neither
        quint8 Chatter = 0;
    };

    quint16 TM = 6300, TMB, FB0 = 655, FB100 = 64881, WSC, WSO, SafePos, SW, Gap, Dev, MaxTemp, MaxOver = 32,
            MaxOnTime = 80, MinPeriod = 1000, FBScan = 11, KBScan = 1, InpScan = 3, KBOff, AMSOff;
    quint8 OutTyp = otReversing;
    TBool Close, Open, Quick = true;
    quint8 Cmd = 0, State = 0;
    qint16 SimPos = 0;
    qint32 SimFB = 0;
    quint16 FB;
    std::array<TSignal, outputCount> Outputs;
    quint16 CurTemp = 0, CurOver = 0, CurOnTime = 0;
    qint32 CurPeriod = 0;
    quint8 FBMode = 0;
    quint16 Stone = 0, StoneKind = 5;
    float FBProc = 0, FBMin = 0, FBMax = 100;

    TIvcI();
    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override;
    void Start() override;
    void Serve() override;
    QString CheckConfig() override;

    float CodeToValue(qint32 code) const;
    int PosToSlider(int code) const;
    int SliderToPos(int ticks) const;
    void MoveTo(int ticks);  // by hand
    bool AtSafePosition() const { return safe.Touched; }
    bool StoneBrakes() const { return stoneBrakes; }

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override;

private:
    enum TMotion : quint8 { moStand, moOpen, moClose, moBoth };

    int Span() const { return int(FB100) - FB0; }
    bool HasTwoInputs() const { return OutTyp == otReversing || OutTyp == otTwoPulses || OutTyp == otBernard; }
    bool External() const { return FBMode == 1; }

    void ReadInputs();
    void DecodeInputs();
    void Move(int step);
    void BrakeOnStone(int step);
    void ReturnBySpring(int step);
    int Drive();
    void BeginMove();
    void FeelTorque(int position, int step);
    void Warm(bool moving, int step);
    void ShowPosition(bool sensorDue, bool switchesDue);
    void UpdateStone();
    void TransferPosition();
    void ServeSwitches();
    void Touch(TSignal& s, int threshold);
    void Show(TOutput output, bool value);
    void WriteOutputs();

    TIn<TBool> closeIn, openIn, quickIn;
    TChannel sensor;
    TSignal safe;
    bool stoneBrakes = false;
    quint8 latched = moStand;                      // the direction that a pulse has chosen
    bool seenClose = false, seenOpen = false;      // the inputs as last looked at
    quint8 running = moStand;                      // the command that moves the drive
    int moveStart = 0, stopCode = 0, reserve = 0;  // reserve: ticks of backlash, after a stop codes of coasting
    int closingTorque = 0, openingTorque = 0, stoneCount = 0, heat = 0, switchOns = 0;
    quint32 onTime = 0;
    bool alternate = false;
    TTickTimer moveTimer, onTimer, inputTimer, countTimer, sensorTimer, switchTimer;
    std::minstd_rand noise;
};
