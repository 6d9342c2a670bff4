// Declaration, references and elementary operations of the control unit; its modes are in control_unit_modes.cpp.
#include "blocks/drives/control_unit.h"

#include "base/format.h"
#include "engine/device.h"
#include "engine/naming.h"

namespace {

const TValueNames baseModes{{u"Только автомат"_s, u"Только ручное"_s, u"Преимущественно автомат"_s,
                             u"Преимущественно ручное"_s, u"Только местное"_s, u"Местное + блокировки"_s},
                            {u"OnlyAuto"_s, u"OnlyMan"_s, u"PriorAuto"_s, u"PriorMan"_s, u"OnlyLoc"_s, u"LocIL"_s}};

const TValueNames saveModes{
    {u"Неизвестно"_s, u"Ручное, но лучше автомат"_s, u"Автомат"_s, u"Ручное"_s, u"Автомат, но лучше ручное"_s},
    {u"Unknown"_s, u"PrAu_Man"_s, u"PrAu_Auto"_s, u"PrMan_Man"_s, u"PrMan_Auto"_s}};

}  // namespace

const TValueNames UluModes{{u"Неисправен"_s, u"Местный"_s, u"Старт"_s, u"Авария"_s, u"Преодоление"_s, u"Блокировка"_s,
                            u"Ручной"_s, u"Автомат"_s},
                           {u"NotReady"_s, u"Loc"_s, u"Start"_s, u"Alarm"_s, u"FMan"_s, u"IL"_s, u"Man"_s, u"Auto"_s}};

const TValueNames UluStates{{u"Стоянка"_s, u"Запуск"_s, u"Работа"_s, u"Останов"_s, u"Регулирование"_s, u"Рег.пауза"_s},
                            {u"Stand"_s, u"Started"_s, u"Run"_s, u"Stoped"_s, u"RegGo"_s, u"RegStop"_s}};

TTypeDesc TUlu::Describe() {
    return {{fkUlu, 0},
            fbLink,
            {F<&TUlu::CTm>(u"CTm"_s, u"Контрольное время отработки директивы переключения"_s, dtTuning),
             F<&TUlu::SSF>(u"SSF"_s, u"Последнее стабильное состояние"_s, dtStatus).Names(OffOn),
             F<&TUlu::GS>(u"GS"_s, u"Идет переключение"_s, dtStatus).Names(NoYes),
             F<&TUlu::Dir>(u"Dir"_s, u"Текущая директива"_s, dtStatus).Names(OffOn),
             F<&TUlu::Tmr>(u"Tmr"_s, u"Последнее время переключения"_s, dtStatus),
             F<&TUlu::Mode>(u"Mode"_s, u"Текущий режим работы"_s, dtStatus).Names(UluModes),
             F<&TUlu::Alm>(u"Alm"_s, u"Комплексный признак аварии"_s, dtAlarm).Names(ResetSet),
             F<&TUlu::AlarmNo>(u"AlarmNo"_s, u"Внутренняя авария"_s, dtAlarm),
             F<&TUlu::ILP>(u"ILP"_s, u"Приоритетная блокировка"_s, dtEditor).Names(OffOn),
             F<&TUlu::BaseMode>(u"BaseMode"_s, u"Ограничения режима работы"_s, dtTuning).Names(baseModes),
             F<&TUlu::SaveMode>(u"SaveMode"_s, u"Преимущественный режим работы"_s, dtSavedStatus).Names(saveModes),
             F<&TUlu::EnaForce>(u"EnaForce"_s, u"Разрешить преодоления блокировок по командам оператора"_s, dtEditor)
                 .Names(NoYes),
             F<&TUlu::State>(u"State"_s, u"Текущее состояние"_s, dtStatusSU).Names(UluStates)},
            {R<&TUlu::DO0>(rkBoolOut, u"DO0"_s, u"Дискретный выход 0"_s, acRequiredRW),
             R<&TUlu::DO1>(rkBoolOut, u"DO1"_s, u"Дискретный выход 1"_s, acRequiredRW),
             R<&TUlu::LSIn>(rkBoolIn, u"LS"_s, u"Ключ МПУ"_s, acTrusted).Trusted(),
             R<&TUlu::RSIn>(rkBoolIn, u"RS"_s, u"Готовность УЛУ"_s, acSimulated).Trusted(),
             R<&TUlu::ALIn>(rkBoolIn, u"AL_IN"_s, u"Внутренний отказ устройства"_s, acTrusted).Trusted(),
             R<&TUlu::S0In>(rkBoolIn, u"S0"_s, u"Состояние датчика 0"_s, acSimulated).Trusted(),
             R<&TUlu::S1In>(rkBoolIn, u"S1"_s, u"Состояние датчика 1"_s, acSimulated).Trusted(),
             R<&TUlu::IL0In>(rkBool, u"IL0"_s, u"Останавливающая блокировка"_s, acOptional),
             R<&TUlu::IL1In>(rkBool, u"IL1"_s, u"Запускающая блокировка"_s, acOptional)},
            {{u"Автомат"_s, u"Auto"_s},
             {u"Ручное"_s, u"Manual"_s},
             {u"Включить"_s, u"Start"_s},
             {u"Выключить"_s, u"Stop"_s},
             {u"В ремонт"_s, u"ToRepair"_s},
             {u"Из ремонта"_s, u"FromRepair"_s},
             {u"Из местного"_s, u"FromLocal"_s},
             {u"Сбросить аварию"_s, u"ClearAlarms"_s}}};
}

// A unit that can only be run from its local panel needs no outputs, and many drives have but one.
const TRefInfo* TUlu::RefInfo(int n) const {
    const TRefInfo* info = TDoFB::RefInfo(n);
    const int first = RefNo<&TUlu::DO0>(), second = RefNo<&TUlu::DO1>();
    if ((n != first && n != second) || !info) return info;
    static const TRefInfo own0 = *StaticInfo().Ref(first), own1 = *StaticInfo().Ref(second),
                          optional0 = Changed(own0, acOptionalRW, own0.Caption),
                          optional1 = Changed(own1, acOptionalRW, own1.Caption),
                          unused1 = Changed(own1, acUnused, u"Неиспользуемый выход 1"_s);

    if (n == second && !HasTwoOutputs()) return &unused1;
    const auto forced = [this](int ref, TTrustMode mode) { return RefTrustMode(ref) == mode && MaskBitClear(ref); };
    const bool remote = BaseMode != bmOnlyLocal && !forced(LocalKeyRef(), tmTrue) && !forced(ReadyRef(), tmFalse) &&
                        !forced(RefNo<&TUlu::ALIn>(), tmTrue);
    return remote ? info : n == first ? &optional0 : &optional1;
}

TRefInfo TUlu::Changed(TRefInfo info, TRefAccess access, const QString& caption) {
    info.Access = access;
    info.Caption = caption;
    return info;
}

void TUlu::InitRefs() {
    TDoFB::InitRefs();
    static const TBool no = false, yes = true;
    if (!LSIn) LSIn.BindTo(no);
    if (!RSIn) RSIn.BindTo(yes);
    if (!ALIn) ALIn.BindTo(no);
}

void TUlu::ChangeTrust(int ref, TTrustMode from, TTrustMode to) {
    if (ref && RefTrustMode(ref) == from) SetKeptTrustMode(ref, to);
}

// Manual holds it back. Automatic where the project prefers manual hands it to a program.
bool TUlu::SetsGoing(int n, const TFieldValue& kept) const {
    return IsField<&TUlu::SaveMode>(n) && kept.Raw == svPreferManualAuto;
}

quint32 TUlu::SimulatedTrust() {
    static const quint32 modes = Trust(RefNo<&TUlu::LSIn>(), tmFalse) | Trust(RefNo<&TUlu::RSIn>(), tmTrue) |
                                 Trust(RefNo<&TUlu::ALIn>(), tmFalse) | Trust(RefNo<&TUlu::S0In>(), tmNone) |
                                 Trust(RefNo<&TUlu::S1In>(), tmNone);
    return modes;
}

// While simulation runs, Sim keeps the trust modes of the real sensors above its two flags. It begins when the outputs
// are off, since nobody could switch them off afterwards, and ends as if the server had just started: what ran was not
// real.
void TUlu::SwitchSimulationTo(quint32 trustModes) {
    const bool wanted = (Sim & 1) && SimPrj(), runs = Sim & 2;
    if (wanted == runs || (wanted && !RunsElsewhere() && !HasLetGo())) return;
    if (runs) {
        RefModes = quint32(Sim) & ~3u;
        Sim &= 1;
    } else {
        Sim = qint32(RefModes | 3);
        RefModes = trustModes;
        realTravel = PosTicks;
    }
    Flags |= fbTrustChanged;
    InitRefs();
    if (wanted || RunsElsewhere()) return;
    Start();
    Ok = S0 = S1 = false;
    PosTicks = realTravel;
}

void TUlu::Start() {
    cycleFailed = false;
    Mode = umStart;
    SetState(BaseSt, false);
    Alm = true;
    ClearAlarm();
    travelTimer.Reset();
    StopSwitching();
    State = quint8(SSF * 2 + GS);
}

// ── Elementary operations ───────────────────────────────────────────────────────────────────────────────────────────

void TUlu::SetState(bool stable, bool moving) {
    SSF = stable;
    GS = moving;
    Dir = stable != moving;
    if (Mode >= umAlarm) HoldOutputs();
}

void TUlu::StopSwitching() {
    SetDirective(drClrOuts);
    Dir = SSF;
    GS = false;
    Tmr.Stop();
    lastDirective = pushed = drClrOuts;
    HoldOutputs();
}

// Others go by the state, so a drive that is there already keeps it. But where no signal shows that, it is told once
// more, and a motor to stop in any case, since a contact may lie. A held output follows each order: it would start a
// drive that has tripped later.
void TUlu::StartMove(bool there) {
    const bool to = !SSF;
    if (Toggles()) return StartToggle(to, there);
    if (!there || TurnsBack(to)) {
        SetState(!to, true);
        return Push(to);
    }
    const bool shows = Turns() ? to && (S0In || S1In) : bool(to ? S1In : S0In);
    if (Holds() || !shows) Push(to);
    SetState(to, false);
}

// The same order needs no second push, and another waits for the effect of the first and a gap.
void TUlu::StartToggle(bool to, bool there) {
    const bool underWay = Tmr.Running() && !MovedFor(CTm);
    if (underWay && Pushes(to)) return SetState(!to, true);
    if (there && !(underWay && Pushes(!to))) return SetState(to, false);
    if (there || pulsed || OutputsBusy()) return;
    SetState(!to, true);
    Push(to);
}

void TUlu::Push(bool to) {
    SetDirective(to ? drSet1 : drSet0);
    Tmr.Start();
}

void TUlu::BeginIn(bool state) {
    if (Dir != SSF && (!GS || Tmr.Running())) return;  // the last order is still under way
    SetState(state, Pushes(!state));
    if (Switching())
        Tmr.Start();  // also where the push has done its work: it must end
    else
        pushed = drClrOuts;
}

// No signal tells of such a drive, so all that is known is what it was to do when the server ended. Where an output
// still moves it, it is on its way from where it was; one that has to be held, and is not, stands.
void TUlu::RecallState() {
    if (S0In || S1In) return;
    const int state = FieldNo<&TUlu::State>();
    const bool on = State == usOn || State == (Switching() ? usStopping : usStarting);
    if (IsFieldKept(state) && (Switching() || !Holds())) PosTicks = on ? CTm : 0;
    KeepField(state);
}

// A motor has fallen off, whatever its contact says: that may hang on a module which has not been heard yet. A valve on
// its way begins its control time anew.
void TUlu::ModuleLost(const TOutputs&, const TOutputs& orderedOn) {
    if (!orderedOn(DO0) && !orderedOn(DO1)) return;
    if (Mode == umStart) return SwitchOutputsOff();  // what it had taken for its order has ended
    if (Mode < umAlarm || !(Turns() ? Dir : GS)) return;
    if (Turns()) {
        // Whoever orders something in this moment does not know of it yet, and would clear the alarm unseen.
        if (Command <= ucStop || Command == ucClearAlarms) Command = ucNone;
        SwitchOutputsOff();
        SetMode(umAlarm);
        SetAlarmNo(anStoppedUnasked);
        S0 = S1 = false;
        PosTicks = 0;
    }
    SetDirection(Dir && !Turns(), true);
}

// The machine may have done meanwhile what the push was for, which would turn it back. So it is ordered anew if need
// be.
void TUlu::PushIsLate() {
    SwitchOutputsOff();
    if (GS) SetDirection(Dir, true);
}

void TUlu::SetDirection(bool dir, bool force) {
    if (!force && dir == Dir) return;
    Dir = dir;
    SSF = !dir;
    GS = false;
}

void TUlu::SetMode(quint8 mode) {
    if (mode == Mode) return;
    const bool prefers = BaseMode == bmPreferAuto || BaseMode == bmPreferManual;
    if (prefers && (mode == umManual || mode == umAuto)) {
        const quint8 chosen = BaseMode == bmPreferAuto ? (mode == umAuto ? svPreferAutoAuto : svPreferAutoManual)
                                                       : (mode == umAuto ? svPreferManualAuto : svPreferManualManual);
        if (SaveMode != chosen) Set<&TUlu::SaveMode>(chosen);
    }
    switch (mode) {
        case umAuto: ADir = Dir && !stopIsDue; break;
        case umNotReady:
        case umLocal: ClearAlarm(); [[fallthrough]];
        case umAlarm: TakeOrderBack(mode); break;
        case umStart: EnterStartMode(); break;
    }
    Mode = mode;
    stopIsDue = false;
    HoldOutputs();
}

// A valve stays where it is. A motor is stopped, unless the alarm is about a machine that runs as ordered.
void TUlu::TakeOrderBack(quint8 mode) {
    brokenOff = (GS || Dir != SSF) && !Turns() ? std::optional<bool>(Dir) : std::nullopt;
    if (!Turns() || mode == umLocal || (mode == umAlarm && SSF && Dir))
        StopSwitching();
    else if (!SSF || !GS)
        SetDirection(mode == umAlarm && RunsLeftAlone(), true);
}

void TUlu::ApplyModeDirective() {
    switch (BaseMode) {
        case bmOnlyAuto: SetMode(umAuto); break;
        case bmOnlyManual: SetMode(umManual); break;
        case bmPreferAuto: SetMode(SaveMode == svPreferAutoManual ? umManual : umAuto); break;
        case bmPreferManual: SetMode(SaveMode == svPreferManualAuto ? umAuto : umManual); break;
        default: SetMode(umLocal);
    }
}

void TUlu::ClearAlarm() {
    Alm = false;
    AlarmNo = 0;
}

void TUlu::SetAlarmNo(quint8 code) {
    if (code == AlarmNo) return;
    AlarmNo = code;
    Alm = code != 0;
}

// Otherwise an open gate without switches would count as having left its end.
void TUlu::FollowTravelTime() {
    const qint32 before = std::exchange(knownCTm, CTm);
    if (before != CTm && before > 0 && CTm > 0) PosTicks = qint32(qint64(PosTicks) * CTm / before);
}

void TUlu::UpdateTravel() {
    FollowTravelTime();
    if (travelTimer.Elapsed() < 6) return;
    MoveEstimate(travelTimer.Elapsed() + 1);
    travelTimer.Start();
}

void TUlu::MoveEstimate(qint64 step) {
    switch (lastDirective) {
        case drSet1:
        case drSupport1: PosTicks = qint32(std::min<qint64>(PosTicks + step * TravelSpeed(true), CTm)); break;
        case drSet0:
        case drSupport0: PosTicks = qint32(std::max<qint64>(PosTicks - step * TravelSpeed(false), 0)); break;
        default:
            if (Mode >= umAlarm) break;
            if (S0In.Or(false) || !S1In.Or(true))
                PosTicks = 0;
            else if (S0In || S1In)
                PosTicks = CTm;
    }
}

// Both at once, or one switch wired to both inputs: only the direction that the drive was forced in counts.
TUlu::TTorque TUlu::ReadTorque(TTorque switches, bool oneWire, TTorque tripped) const {
    if (!switches.Closing || !switches.Opening) return switches;
    const bool byMove = Switching() && !(oneWire && (tripped.Closing || tripped.Opening));
    const bool opening = byMove ? lastDirective == drSet1 : tripped.Opening;
    return {!opening, opening};
}

// ── What people are told ────────────────────────────────────────────────────────────────────────────────────────────

quint8 TUlu::FieldAlarmState(int n) const {
    // One line on the alarm list is enough for a failure: that of AlarmNo, which says what it is. A workstation may
    // know only one of the two.
    const int complex = FieldNo<&TUlu::Alm>(), failure = FieldNo<&TUlu::AlarmNo>();
    if (IsField<&TUlu::Alm>(n)) return Alm && !(KnowsField(failure) && AlarmLevel(failure) >= 6) ? 6 : 1;
    if (IsField<&TUlu::AlarmNo>(n)) return AlarmNo == 0 ? 1 : Alm || !KnowsField(complex) ? 6 : 4;
    return TDoFB::FieldAlarmState(n);
}

QString TUlu::AlarmText() const {
    QString text = Alm ? FieldHint(FieldNo<&TUlu::Alm>()) : QString();
    if (AlarmNo != 0)
        AddLine(text, AlarmLevels.Text(FieldAlarmState(FieldNo<&TUlu::AlarmNo>())) + u": "_s +
                          FieldValueText(FieldNo<&TUlu::AlarmNo>()));
    return text;
}

QString TUlu::CheckConfig() {
    if (!EnaForce || BaseMode != bmLocalInterlock) return {};
    return Format(u"В %s разрешено преодоление блокировок, что несовместимо с ограничением режима <%s>",
                  DescribeFB(this), ValueName(FieldNo<&TUlu::BaseMode>(), {fdtByte, BaseMode}));
}

QString TUlu::OutTypText(quint8 type) const {
    return ValueName(FieldNo<&TUlu::OutTyp>(), {fdtByte, type});
}

QString TUlu::CheckSpringTime(quint16 tmb) const {
    if (tmb >= 1000)
        return Format(u"В %s поле TMB (%3.2f) должно быть МЕНЬШЕ 10 секунд", DescribeFB(this), tmb / 100.0);
    if (tmb <= 10) return Format(u"В %s поле TMB (%d) должно быть БОЛЬШЕ 10 тиков таймера", DescribeFB(this), tmb);
    return {};
}

QString TUlu::CheckAutoBaseSt(bool autoBaseSt) const {
    if (!autoBaseSt || OutTyp == otSolenoid || OutTyp == otBernard) return {};
    return Format(
        u"В %s поле OutTyp обязательно должно быть установлено в <%s> или <%s>  или поле AutoBaseSt должно "
        u"быть FALSE",
        DescribeFB(this), OutTypText(otSolenoid), OutTypText(otBernard));
}
