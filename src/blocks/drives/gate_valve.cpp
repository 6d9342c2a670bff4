#include "blocks/drives/gate_valve.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "engine/naming.h"

namespace {

enum TValveAlarm : quint8 {
    vaStuckOpen = 2,
    vaStuckClosed,
    vaNotOpened,
    vaNotClosed,
    vaNoMove,
    vaLeftClosed,
    vaLeftOpen,
    vaBothEnds,
    vaMovedUnasked,
    vaDistrustOpen,
    vaDistrustClosed,
    vaTorqueClosing,
    vaTorqueOpening,
};
// Code 10 begins with a Latin letter; stored filters and reports know it so.
const TValueNames gateValveAlarms{
    {u"Нет аварии"_s, u"Внутренняя авария клапана"_s, u"Нет сброса КВ1"_s, u"Нет сброса КВ0"_s, u"Нет включения КВ1"_s,
     u"Нет включения КВ0"_s, u"Нет переключения"_s, u"Самопроизвольный сход с КВ0"_s, u"Самопроизвольный сход с КВ1"_s,
     u"Включены оба КВ"_s, u"Cамопроизвольное переключение"_s, u"Установлено недоверие КВ1"_s,
     u"Установлено недоверие КВ0"_s, u"Сработал момент закрытия"_s, u"Сработал момент открытия"_s},
    {}};

}  // namespace

TTypeDesc TVLV2::Describe() {
    static const TValueNames states{{u"Закрыто"_s, u"Открывается"_s, u"Открыто"_s, u"Закрывается"_s}, UluStates.Idents};
    std::vector<TCommandRow> commands = TUlu::StaticInfo().Commands;
    commands[ucStart - 1].Caption = u"Открыть"_s;
    commands[ucStop - 1].Caption = u"Закрыть"_s;
    return {
        {fkUlu, 2},
        fbLink,
        {Again<TUlu>(u"ADir").Names(ClosedOpen), Again<TUlu>(u"BaseSt").Names(ClosedOpen),
         Again<TUlu>(u"SSF").Names(ClosedOpen), Again<TUlu>(u"Dir").Names(ClosedOpen),
         Again<TUlu>(u"ILP").Names(ClosedOpen), Again<TUlu>(u"AlarmNo").Names(gateValveAlarms),
         Again<TUlu>(u"State").Names(states), F<&TVLV2::TOff>(u"TOff"_s, u"Контрольное время схода с КВ"_s, dtTuning),
         F<&TVLV2::Ena1KB>(u"Ena1KB"_s, u"Автоустановка недоверия одному КВ"_s, dtEditor).Names(NoYes),
         F<&TVLV2::EnaRclk0>(u"EnaRclk0"_s, u"% отката при незакрытии"_s, dtTuning),
         F<&TVLV2::TKB>(u"TKB"_s, u"Последнее время схода с конечника"_s, dtStatus),
         F<&TVLV2::TMB>(u"TMB"_s, u"Контрольное время перевода в безопасное положение"_s, dtTuning),
         F<&TVLV2::AutoBaseSt>(u"AutoBaseSt"_s, u"Автоматический перевод в базовое состояние"_s, dtTuning)},
        {R<&TVLV2::S0In>(rkBoolIn, u"S0"_s, u"Состояние КВ0"_s, acSimulated).Trusted(),
         R<&TVLV2::S1In>(rkBoolIn, u"S1"_s, u"Состояние КВ1"_s, acSimulated).Trusted(),
         R<&TVLV2::AMS0In>(rkBoolIn, u"AMS0"_s, u"Момент закрытия"_s, acTrusted).Trusted(),
         R<&TVLV2::AMS1In>(rkBoolIn, u"AMS1"_s, u"Момент открытия"_s, acTrusted).Trusted()},
        std::move(commands)};
}

const TRefInfo* TVLV2::RefInfo(int n) const {
    static const TRefInfo unused0 = Changed(*StaticInfo().Ref(RefNo<&TVLV2::AMS0In>()), acUnused,
                                            u"Неиспользуемый момент закрытия"_s),
                          unused1 = Changed(*StaticInfo().Ref(RefNo<&TVLV2::AMS1In>()), acUnused,
                                            u"Неиспользуемый момент открытия"_s);
    if (n == RefNo<&TVLV2::AMS0In>() && !HasTwoOutputs()) return &unused0;
    if (n == RefNo<&TVLV2::AMS1In>() && !HasTwoOutputs()) return &unused1;
    return TUlu::RefInfo(n);
}

void TVLV2::InitRefs() {
    TUlu::InitRefs();
    if (!HasTwoOutputs()) AMS0In = AMS1In = {};
}

void TVLV2::SwitchSimulation() {
    SwitchSimulationTo(SimulatedTrust() | Trust(RefNo<&TVLV2::AMS0In>(), tmFalse) |
                       Trust(RefNo<&TVLV2::AMS1In>(), tmFalse));
}

void TVLV2::Start() {
    TUlu::Start();
    fastMove = false;
    previousAlarm = AlarmNo;
}

void TVLV2::ServeUnit() {
    ServeLogic();
    if (AlarmNo != anInnerFault) TorqueWhileMoving(torque.Closing, false, vaTorqueClosing);
    if (AlarmNo != anInnerFault) TorqueWhileMoving(torque.Opening, true, vaTorqueOpening);
    DistrustStuckSwitch();
    // Somebody moved the gate by hand: a local key that is forced to False is now forced to True.
    if (AlarmNo == vaMovedUnasked) ChangeTrust(LocalKeyRef(), tmFalse, tmTrue);

    UpdateStatusFlags();
    if (AlarmNo == vaTorqueClosing) WithdrawCommand(ucStop);
    if (AlarmNo == vaTorqueOpening) WithdrawCommand(ucStart);
}

// ── Where the gate is ───────────────────────────────────────────────────────────────────────────────────────────────

qint64 TVLV2::TravelSpeed(bool dir) const {
    return OutTyp == otBernard && BaseSt == dir ? IDiv(CTm, TMB) + 1 : 1;
}

void TVLV2::EstimateState() {
    if (S0In && *S0In && !S0) PosTicks = 0;
    if (S1In && *S1In && !S1) PosTicks = CTm;
    S0 = S0In ? bool(*S0In) : PosTicks <= (S0 ? std::max(TOff / 2, 0) : 0);
    S1 = S1In ? bool(*S1In) : PosTicks >= (S1 ? qint64(CTm) - TOff / 2 : CTm);

    const TTorque tripped{previousAlarm == vaTorqueClosing, previousAlarm == vaTorqueOpening};
    const bool oneWire = RefAt(RefNo<&TVLV2::AMS0In>()) == RefAt(RefNo<&TVLV2::AMS1In>());
    torque = ReadTorque({AMS0In.Or(false), AMS1In.Or(false)}, oneWire, tripped);
    if (AlarmNo != anInnerFault && torque.Closing != (AlarmNo == vaTorqueClosing))
        TorqueEvent(torque.Closing, false, vaTorqueClosing);
    if (AlarmNo != anInnerFault && torque.Opening != (AlarmNo == vaTorqueOpening))
        TorqueEvent(torque.Opening, true, vaTorqueOpening);
    previousAlarm = AlarmNo;
}

void TVLV2::TorqueEvent(bool active, bool dir, quint8 code) {
    if (active) {
        SetAlarmNo(code);
        if (Alm && GS) SetState(!SSF, false);  // the move counts as finished
    } else {
        ClearAlarm();
        if (dir == SSF && !GS && !S0 && !S1) SetDirection(dir, true);
    }
}

void TVLV2::TorqueWhileMoving(bool active, bool dir, quint8 code) {
    if (!active || (lastDirective != (dir ? drSet1 : drSet0) && (Alm || GS))) return;
    ClearAlarm();
    TorqueEvent(true, dir, code);
}

// ── Moves ───────────────────────────────────────────────────────────────────────────────────────────────────────────

// Under the local panel the output says nothing, nor when the server starts; at other times it holds the last order.
void TVLV2::EnterStartMode() {
    outputOrders = Ok && Mode != umLocal && OutTyp == otSolenoid && DO0;
    if (S0 == S1 && BaseMode < bmOnlyLocal && !Tmr.Running()) Tmr.Start();
}

void TVLV2::ServeStartMode() {
    const bool between = !S0 && !S1, open = between && outputOrders ? !*DO0 : bool(S1);
    if (S0 != S1 || (between && outputOrders)) {
        if (!Switching() || Pushes(SSF)) Tmr.Stop();  // it timed the wait for a switch, and no move
        BeginIn(open);
        if (outputOrders) SetDirection(*DO0, false);
        ApplyModeDirective();
        if (GS || Dir != SSF) return;
        StopSwitching();
        if (!AutoBaseSt) SetDirectiveOnOff(open);
    } else if (MovedFor(CTm)) {
        SetState(BaseSt, false);
        StopSwitching();
        SetMode(umAlarm);
        SetAlarmNo(open ? vaBothEnds : vaNoMove);
    }
}

void TVLV2::SetState(bool stable, bool moving) {
    TUlu::SetState(stable, moving);
    if (!moving) return;
    rollBackTime = Narrow<qint32>((qint64(CTm) * EnaRclk0 + 50) / 100 + (OutTyp == otReversing ? ImpulsTime : 0));
    rollBackDeadline = 0;
    rollBacks = 0;
}

// One held output moves the gate on, whatever becomes of the mode.
void TVLV2::StopSwitching() {
    if (!GS || OutTyp != otSolenoid || AutoBaseSt || Mode < umAlarm) TUlu::StopSwitching();
}

void TVLV2::HoldOutputs() {
    fastMove = false;
    const bool toBase = AutoBaseSt && (Mode == umStart || Mode == umAlarm);
    if (OutTyp == otBernard) {
        bool away = (SSF != BaseSt) != GS;
        if (Mode == umNotReady || toBase)
            away = false;
        else if (Mode < umAlarm)
            away = true;
        // A change of mode does not end a move away from the spring, whose motor still has to run.
        if (!(away && GS && Mode >= umForced && lastDirective == (BaseSt ? drSet0 : drSet1)))
            SetDirectiveOnOff(BaseSt != away);
        fastMove = GS && !away;
    } else if (OutTyp == otSolenoid && toBase) {
        SetDirectiveOnOff(BaseSt);
    }
}

void TVLV2::Supervise() {
    if (Mode >= umAlarm) return GS ? SuperviseMove() : SuperviseRest();
    if (S0 && S1 && AlarmNo != anInnerFault) {
        SetAlarmNo(vaBothEnds);
        return;
    }
    if (AlarmNo != anInnerFault && !TorqueAlarm()) ClearAlarm();
    if (S0 != S1)
        SetState(S1, false);
    else if (!S0)
        SetState(SSF, true);
}

void TVLV2::SuperviseRest() {
    const bool open = SSF, here = open ? S1 : S0, there = open ? S0 : S1;
    if (Dir != SSF) {
        // A switch may have stuck when the gate left its end, but then the estimate has moved on.
        StartMove(there && !here && (Holds() || PosTicks == (open ? 0 : CTm)));
        if (!GS) return;
        TKB = 0;
        fastMove = OutTyp == otBernard && BaseSt != open;
    } else if (Switching() || Tmr.Running()) {
        const bool known = bool(open ? S1In : S0In);  // else only a whole move leads there
        if (known || !Pushes(open) || MovedFor(CTm)) StopSwitching();
    } else if (here && there) {
        SetAlarmNo(vaBothEnds);
    } else if (there) {
        // A drive that is held towards the other end after an alarm was meant to arrive there.
        const bool held = AlarmNo != 0 && lastDirective == (open ? drSupport0 : drSupport1);
        SetState(!open, false);
        if (!held) SetAlarmNo(vaMovedUnasked);
    } else if (!here) {
        const quint8 failed = open ? vaNotOpened : vaNotClosed;
        if (AlarmNo != failed && AlarmNo != vaNoMove && !TorqueAlarm()) SetAlarmNo(open ? vaLeftOpen : vaLeftClosed);
    }
}

void TVLV2::SuperviseMove() {
    const bool closing = SSF, known = bool(closing ? S0In : S1In);
    // A switch may have stuck when the gate left its end, so the estimate must agree. An end without a switch is known
    // only from a whole move.
    const bool near = PosTicks == (closing ? 0 : CTm), whole = (known && near) || MovedFor(CTm);
    const bool turnsBack = rollBacks == 0 && TurnsBack(!closing) && (OutputsBusy() || !whole);
    const bool left = closing ? S1 : S0, target = (closing ? S0 : S1) && (near || whole) && !turnsBack;
    qint64 moved = Tmr.Elapsed();
    if (fastMove) {
        if (!target && moved < TMB) {
            ClearAlarm();
            return;
        }
        moved = CTm;
    }
    if (left && moved >= TOff) SetAlarmNo(closing ? vaStuckOpen : vaStuckClosed);
    if (!left && TKB == 0 && moved > 0 && !fastMove) {
        if (!TorqueAlarm()) ClearAlarm();
        TKB = Narrow<quint16>(moved);
    }
    const bool resists = torque.Closing || lastDirective != drSet0;
    if (closing && EnaRclk0 > 0 && !fastMove && resists && !turnsBack) RollBack(moved);

    const bool falls = closing && Holds() && (OutTyp == otSolenoid || !BaseSt);  // as soon as it can
    const qint64 limit = closing ? CTm + qint64(3) * rollBackTime * rollBacks : CTm;
    if (target) {
        SetState(!closing, false);
    } else if (moved >= limit) {
        if (!falls) SetState(left == closing, false);
        if (left)
            SetAlarmNo(vaNoMove);
        else if (!closing)
            SetAlarmNo(vaNotOpened);
        else if (!TorqueAlarm())
            SetAlarmNo(vaNotClosed);
    }
    if (!GS) StopSwitching();
}

// The gate met resistance while closing: back off a little and try again, three times at most.
void TVLV2::RollBack(qint64 moved) {
    if (rollBackDeadline == 0) {
        rollBackDeadline = moved + rollBackTime;
        if (++rollBacks > 3)
            SetState(false, false);
        else
            SetDirective(drSet1);
    } else if (moved >= rollBackDeadline) {
        if (!torque.Closing) SetDirective(drSet0);
        rollBackDeadline = 0;
    }
}

// ── Alarms ──────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TVLV2::TorqueAlarm() const {
    return AlarmNo == vaTorqueClosing || AlarmNo == vaTorqueOpening;
}

bool TVLV2::TrustsBothEnds() const {
    return RefTrustMode(RefNo<&TVLV2::S0In>()) == tmReal && RefTrustMode(RefNo<&TVLV2::S1In>()) == tmReal;
}

void TVLV2::SetAlarmNo(quint8 code) {
    if (code == AlarmNo) return;
    AlarmNo = code;
    switch (code) {
        case 0: Alm = false; break;
        case vaStuckOpen:
        case vaStuckClosed: Alm = !(Ena1KB && TrustsBothEnds()); break;
        case vaMovedUnasked: Alm = RefTrustMode(LocalKeyRef()) == tmReal; break;
        case vaDistrustOpen:
        case vaDistrustClosed: Alm = !Ena1KB; break;
        case vaTorqueClosing: Alm = lastDirective != drSet1 && !RollsBack(); break;
        case vaTorqueOpening: Alm = lastDirective != drSet0; break;
        default: Alm = true;
    }
}

quint8 TVLV2::FieldAlarmState(int n) const {
    return IsField<&TVLV2::AlarmNo>(n) && AlarmNo == vaTorqueClosing && !Alm && RollsBack() ? 3
                                                                                            : TUlu::FieldAlarmState(n);
}

// An end switch that stayed on although the gate has left it is no longer read, so that the valve remains usable.
void TVLV2::DistrustStuckSwitch() {
    const bool stuck = AlarmNo == vaStuckOpen || AlarmNo == vaStuckClosed;
    if (Ena1KB && !GS && S0 && S1 && stuck && TrustsBothEnds()) {
        const bool open = AlarmNo == vaStuckOpen;
        SetRefTrustMode(open ? RefNo<&TVLV2::S1In>() : RefNo<&TVLV2::S0In>(), tmNone);
        SetAlarmNo(open ? vaDistrustOpen : vaDistrustClosed);
    } else if ((AlarmNo == vaDistrustOpen && RefTrustMode(RefNo<&TVLV2::S1In>()) != tmNone) ||
               (AlarmNo == vaDistrustClosed && RefTrustMode(RefNo<&TVLV2::S0In>()) != tmNone)) {
        ClearAlarm();
    }
}

QString TVLV2::CheckConfig() {
    QString text = TUlu::CheckConfig();
    const QString name = DescribeFB(this);
    const auto add = [&](QStringView pattern, const auto&... args) { AddLine(text, Format(pattern, name, args...)); };

    if (CTm / 2 < TOff) {
        add(u"В %s поле TOff (%d) должно быть меньше или равно %d", TOff, CTm / 2);
    } else {
        const qint64 most = IDiv((CTm - qint64(2) * TOff - 1) * 100, CTm), least = IDiv(100, CTm);
        if (most <= least) {  // no percentage would do
            if (EnaRclk0 != 0)
                add(u"В %s поле EnaRclk0 должно быть 0 (отключено) либо СИЛЬНО уменьшите TOff (%d)", TOff);
        } else if (EnaRclk0 >= most) {
            add(u"В %s поле EnaRclk0 должно быть меньше %d", most);
        } else if (EnaRclk0 != 0 && least >= EnaRclk0) {
            add(u"В %s поле EnaRclk0 должно быть большее %d", least);
        }
    }
    if (!HasTwoOutputs() && (RefAt(RefNo<&TVLV2::AMS0In>()) || RefAt(RefNo<&TVLV2::AMS1In>())))
        add(u"В %s поле OutTyp обязательно должно быть установлено в <%s>, <%s> или <%s> или убраны ссылки на датчики "
            u"моментов открытия и закрытия",
            OutTypText(otReversing), OutTypText(otTwoPulses), OutTypText(otBernard));
    if (OutTyp == otBernard) {
        if (EnaRclk0 != 0)
            add(u"В %s поле EnaRclk0 должно быть 0 или поле OutTyp не должно быть <%s>", OutTypText(otBernard));
        if (TMB > CTm / 5)
            add(u"В %s поле TMB (%3.2f) должно быть НЕ БОЛЬШЕ пятой части CTm (%3.2f)", TMB / 100.0, CTm / 5 / 100.0);
        else
            AddLine(text, CheckSpringTime(TMB));
    }
    AddLine(text, CheckAutoBaseSt(AutoBaseSt));
    return text;
}
