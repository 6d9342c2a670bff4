// The output side of a drive: turns an order ("towards open", "hold", "back to rest") into the values of one or two
// discrete outputs, as the switchgear behind them wants it.
#pragma once

#include "engine/fb.h"
#include "engine/machine.h"

enum TDirective : quint8 {
    drClrOuts,  // nothing more to do: outputs off, or left where they hold
    drSet0,
    drSet1,
    drSupport0,
    drSupport1,
    drSetBaseSt,  // towards the base state, whichever it is
    drNotBaseSt,
};

enum TOutTyp : quint8 {
    otSolenoid,    // one output, held
    otReversing,   // two outputs, both off for a pause before a reversal
    otTwoPulses,   // two outputs, a pulse on either
    otSlowOutput,  // one output that keeps each value for a while
    otOnePulse,    // one output, a pulse for any order
    otBernard,     // two outputs of a drive that a spring returns
};

class TDoFB : public TFBType<TDoFB, TFBObj>, public TMachine {
public:
    // Bit 0: simulation wanted, bit 1: simulation runs; then the bits above keep the trust modes of the real plant.
    qint32 Sim = 0;
    TBool ADir, BaseSt;
    quint8 OutTyp = otSolenoid;
    quint16 ImpulsTime = 100;
    TOut<TBool> DO0, DO1;

    static TTypeDesc Describe();

    void SetDirective(quint8 d);
    void SetDirectiveOnOff(bool on) { SetDirective(on ? drSupport1 : drSupport0); }
    void CheckImpulse();  // ends a pulse or a pause that has lasted long enough
    void TakeOverOutputs(const TOutputs& areOn) override;
    bool IsPushedBy(const TOutputs& these) const override { return Toggles() && these(DO0); }

    // ── What the outputs are doing
    quint8 LastDirective() const { return lastDirective; }
    bool Switching() const { return Pushes(false) || Pushes(true); }
    bool Pushes(bool to) const { return lastDirective == (to ? drSet1 : drSet0); }
    // They have pushed the other way without a rest since. The drive's signals may not show that yet, so they don't
    // tell that it is where it is ordered to be.
    bool TurnsBack(bool to) const { return pushed & (to ? drSet0 : drSet1); }

    bool HasTwoOutputs() const { return OutTyp == otReversing || OutTyp == otTwoPulses || OutTyp == otBernard; }
    bool Holds() const { return OutTyp == otSolenoid || OutTyp == otBernard; }       // an output holds the drive on
    bool Toggles() const { return OutTyp == otSlowOutput || OutTyp == otOnePulse; }  // each push turns the drive over

protected:
    bool Accepts(int n, TFieldValue& value) override;
    const TFieldInfo* OwnFieldInfo(int n) const override;
    virtual bool Simulated() const { return Sim != 0 && SimPrj(); }
    void SwitchOutputsOff();                                   // at once, whatever the kind of control
    bool OutputsBusy() const { return pulseTimer.Running(); }  // with a pulse, or the pause before a reversal

    quint8 lastDirective = drClrOuts;
    quint8 pushed = drClrOuts;  // drSet0, drSet1 or both, since the outputs last rested

private:
    quint8 Drive(quint8 d);
    quint8 PauseReversal(quint8 d);
    quint8 DriveBernard(quint8 d);

    TTickTimer pulseTimer;
    quint8 pendingDirective = drClrOuts;  // waits for the pulse timer
    quint8 lastPulse = drClrOuts;
    bool wasSimulated = false;
};
