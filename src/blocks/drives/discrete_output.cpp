#include "blocks/drives/discrete_output.h"

namespace {

const TValueNames outTypes{
    {u"соленоид"_s, u"2 вых. с О.С."_s, u"имп. 2вых."_s, u"имп. 1вых."_s, u"1вых. с О.С."_s, u"Бернард"_s}, {}};

}  // namespace

TTypeDesc TDoFB::Describe() {
    return {{},
            fbNoFlags,
            {F<&TDoFB::Sim>(u"Sim"_s, u"Тип имитации сигнала"_s, dtTuning),
             F<&TDoFB::ADir>(u"ADir"_s, u"Директива программы в авторежиме"_s, dtWorkData).Names(OffOn),
             F<&TDoFB::BaseSt>(u"BaseSt"_s, u"Базовое состояние"_s, dtEditor).Names(OffOn),
             F<&TDoFB::OutTyp>(u"OutTyp"_s, u"Тип управления"_s, dtEditor).Names(outTypes),
             F<&TDoFB::ImpulsTime>(u"ImpulsTime"_s, u"Длительность импульса (не используется)"_s, dtTuning)}};
}

const TFieldInfo* TDoFB::OwnFieldInfo(int n) const {
    if (!IsField<&TDoFB::ImpulsTime>(n) || Holds()) return TFBObj::OwnFieldInfo(n);
    static const auto captioned = [](const QString& caption) {
        TFieldInfo info = *StaticInfo().Field(FieldNo<&TDoFB::ImpulsTime>());
        info.Caption = caption;
        return info;
    };
    static const TFieldInfo pause = captioned(u"Длительность паузы в тиках таймера"_s),
                            pulse = captioned(u"Длительность импульса в тиках таймера"_s),
                            both = captioned(u"Длительность импульса и паузы в тиках таймера"_s);
    return OutTyp == otReversing ? &pause : OutTyp == otSlowOutput ? &both : &pulse;
}

bool TDoFB::Accepts(int n, TFieldValue& value) {
    // The upper bits hold the trust modes of the real sensors while simulation runs: a 0 must not wipe them out.
    if (IsField<&TDoFB::Sim>(n)) value.Raw = quint32(Sim & ~1) | (value.Raw & 1);
    // Another kind of control would never switch off what the present one has switched on.
    if (IsField<&TDoFB::OutTyp>(n) && value.Raw != OutTyp && Ok) SwitchOutputsOff();
    return TFBObj::Accepts(n, value);
}

void TDoFB::SwitchOutputsOff() {
    if (DO0 && !Simulated()) *DO0 = false;
    if (DO1 && !Simulated()) *DO1 = false;
    pulseTimer.Reset();
    lastDirective = pushed = pendingDirective = drClrOuts;
}

void TDoFB::SetDirective(quint8 d) {
    if ((d == drSupport0 || d == drSupport1) && !Holds()) d = drClrOuts;
    if (d == drSetBaseSt) d = BaseSt ? drSet1 : drSet0;
    if (d == drNotBaseSt) d = BaseSt ? drSet0 : drSet1;
    if (d == drSet0 || d == drSet1) pushed |= d;

    if (!Simulated() && DO0 && (DO1 || !HasTwoOutputs()))
        d = Drive(d);
    else if (OutTyp == otBernard && d == (BaseSt ? drSupport0 : drSupport1))
        d = drClrOuts;
    if (d != drClrOuts || OutTyp == otBernard) lastDirective = d;
}

void TDoFB::CheckImpulse() {
    // In simulation nothing drives the outputs, so one that was on when it began would stay on.
    if ((Sim != 0 || wasSimulated) && !std::exchange(wasSimulated, Simulated()) && wasSimulated) {
        if (DO0) *DO0 = false;
        if (DO1) *DO1 = false;
    }
    if (Holds() || !pulseTimer.Running() || pulseTimer.Elapsed() < ImpulsTime) return;
    pulseTimer.Reset();
    SetDirective(pendingDirective);
}

// An output that holds or moves a drive is an order, and the drive, which is just starting, will see where it leads.
// Nobody else would end a pulse.
void TDoFB::TakeOverOutputs(const TOutputs& areOn) {
    for (const TOut<TBool>& output : {DO0, DO1})
        if (!Ok && output && areOn(output)) *output = true;
    const bool second = HasTwoOutputs() && areOn(DO1), on = second || areOn(DO0);
    if (!on || Simulated() || Switching() || pulseTimer.Running()) return;
    if ((Holds() || OutTyp == otReversing) && !Ok)
        lastDirective = pushed = (OutTyp == otBernard ? !BaseSt : Holds() || second) ? drSet1 : drSet0;
    else if (!Holds())
        pulseTimer.Start();
}

quint8 TDoFB::Drive(quint8 d) {
    pendingDirective = drClrOuts;
    switch (OutTyp) {
        case otSolenoid:
            if (d != drClrOuts) *DO0 = d == drSet1 || d == drSupport1;
            break;
        case otReversing:
        case otTwoPulses:
            if (OutTyp == otReversing)
                d = PauseReversal(d);
            else if (d == drClrOuts)
                pulseTimer.Reset();
            else
                pulseTimer.Start();
            *DO0 = d == drSet0;
            *DO1 = d == drSet1;
            break;
        case otSlowOutput:
        case otOnePulse: {
            const bool on = d != drClrOuts;
            if (bool(*DO0) == on) break;
            if (OutTyp == otOnePulse && !on) {
                pulseTimer.Reset();
                *DO0 = false;
            } else if (!pulseTimer.Running() || pulseTimer.Elapsed() > ImpulsTime) {
                pulseTimer.Start();
                *DO0 = on;
            } else {
                pendingDirective = d;
            }
            break;
        }
        case otBernard: return DriveBernard(d);
        default: Assert(false, u"Неверный тип управления"_s);
    }
    return d;
}

quint8 TDoFB::PauseReversal(quint8 d) {
    if (ImpulsTime == 0) return d;
    if (d == lastPulse) {
        pulseTimer.Reset();
        return d;
    }
    pendingDirective = d;
    if (pulseTimer.Running() && pulseTimer.Elapsed() <= ImpulsTime) {
        d = drClrOuts;
    } else if ((*DO1 && d == drSet0) || (*DO0 && d == drSet1)) {
        d = drClrOuts;
        pulseTimer.Start();
    }
    if (d != drClrOuts) lastPulse = d;
    return d;
}

// One output moves the drive away from its base state, the other lets the spring pull it back.
quint8 TDoFB::DriveBernard(quint8 d) {
    const bool base = BaseSt;
    switch (d) {
        case drClrOuts: *(base ? DO0 : DO1) = false; return d;
        case drSet0: *DO0 = *DO1 = base; return d;
        case drSet1: *DO0 = *DO1 = !base; return d;
        case drSupport0:
            *DO0 = false;
            *DO1 = base;
            return base ? quint8(drClrOuts) : d;
        default:
            *DO0 = !base;
            *DO1 = false;
            return base ? d : quint8(drClrOuts);
    }
}
