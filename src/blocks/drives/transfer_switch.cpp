#include "blocks/drives/transfer_switch.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "engine/naming.h"
#include "engine/original.h"

namespace {

constexpr int ucChangeUlu = 9;

enum TTransferAlarm : quint8 {
    taRunsUnasked = 2,
    taStoppedUnasked,
    taNoStart,
    taNoStop,
    taNoReserve,
    taPairTooLong,
    taPair,
    taNoneRuns,
};
// Codes 2 and 3 begin with a Latin letter, as those of the motors.
const TValueNames transferAlarms{
    {u"Нет аварии"_s, u"Внутренняя авария"_s, u"Cамопроизвольный пуск"_s, u"Cамопроизвольный останов"_s, u"Нет пуска"_s,
     u"Нет останова"_s, u"Нет резерва"_s, u"Включены оба УЛУ"_s, u"Работают оба УЛУ"_s, u"Оба УЛУ стоят"_s},
    {}};
const TValueNames units{{u"УЛУ 1"_s, u"УЛУ 2"_s}, {}};
const TValueNames sequences{{u"Сначала остановить"_s, u"Сначала запустить"_s}, {}};

}  // namespace

TTypeDesc TABP::Describe() {
    std::vector<TCommandRow> commands = TUlu::StaticInfo().Commands;
    commands.push_back({u"Сменить УЛУ"_s, u"ChangeUlu"_s});
    TFieldRow time = Again<TUlu>(u"CTm");
    time.DataType = dtComputedBoth;
    return {{fkUlu, 9},
            fbLink,
            {time, Again<TUlu>(u"AlarmNo").Names(transferAlarms),
             F<&TABP::PriorLU>(u"PriorLU"_s, u"Приоритетное УЛУ"_s, dtSetPoint).Names(units),
             F<&TABP::TCircle>(u"TCircle"_s, u"Период регулярной работы обоих УЛУ"_s, dtSetPoint),
             F<&TABP::PriPrcnt>(u"PriPrcnt"_s, u"% работы приоритетного УЛУ"_s, dtSetPoint),
             F<&TABP::OnOffSeq>(u"OnOffSeq"_s, u"Прямая/обратная последовательность переключения УЛУ"_s, dtSetPoint)
                 .Names(sequences),
             F<&TABP::RegTime>(u"RegTime"_s, u"Регламентная задержка при переключении"_s, dtSetPoint),
             F<&TABP::TPair>(u"TPair"_s, u"Допустимое время одновременой работы обоих УЛУ"_s, dtTuning)},
            {R<&TABP::LU1>(rkFB, u"LU1"_s, u"УЛУ1"_s, acRequired).Target(grControlUnits),
             R<&TABP::LU2>(rkFB, u"LU2"_s, u"УЛУ2"_s, acRequired).Target(grControlUnits),
             R<&TABP::IL0In>(rkBool, u"IL0"_s, u"Останавливающая блокировка"_s, acOptional),
             R<&TABP::IL1In>(rkBool, u"IL1"_s, u"Запускающая блокировка"_s, acOptional)},
            std::move(commands),
            true};
}

void TABP::InitRefs() {
    TUlu::InitRefs();
    LSIn.BindTo(groupIsLocal);
    RSIn.BindTo(groupIsReady);
}

void TABP::Start() {
    if (LU1 && LU2) {
        CTm = Narrow<qint32>(qint64(LU1->CTm) + LU2->CTm);
        TUlu::Start();
    }
    pairTimer.Reset();
    runTimer.Reset();
    lost1.Reset();
    lost2.Reset();
    Phase = phSteady;
    current = PriorLU;
}

void TABP::ServeUnit() {
    if (!LU1 || !LU2) return;
    if (RunsElsewhere()) return UpdateStatusFlags();

    ReadUnits();
    const bool on = SSF && !GS;
    if (Phase == phSteady || !on) target = auto1 == auto2 ? bool(PriorLU) : auto2;
    if (Command == ucChangeUlu && on && auto1 && auto2 && Phase == phSteady) {
        Command = ucNone;
        BeginChange(!current);
    }
    ServeModes();
    if (Mode == umStart) return UpdateStatusFlags();  // it orders nothing before it knows how its units stand
    WatchPair();
    WatchRunningUnit();
    FallOffTogether();

    if (Mode < umStart) {
        SetGroupState(LU1->SSF || LU2->SSF, LU1->GS || LU2->GS);
        if (AlarmNo == taRunsUnasked || AlarmNo == taStoppedUnasked) ClearAlarm();
    } else if (GS) {
        Dir ? SuperviseStart() : SuperviseStop();
    } else {
        SSF ? SuperviseOn() : SuperviseOff();
    }

    UpdateStatusFlags();
    if (GS && !Dir) State = usStopping;
    if (SSF && !GS && auto1 && auto2 && Phase == phSteady) MenuMask |= 1 << (ucChangeUlu - 1);
}

// ── The two units ───────────────────────────────────────────────────────────────────────────────────────────────────

void TABP::ReadUnits() {
    runs1 = Runs(*LU1), runs2 = Runs(*LU2);
    auto1 = LU1->Mode == umAuto, auto2 = LU2->Mode == umAuto;
    CTm = Narrow<qint32>(qint64(LU1->CTm) + LU2->CTm);

    groupIsReady = LU1->Mode != umNotReady || LU2->Mode != umNotReady;
    groupIsLocal = groupIsReady && !auto1 && !auto2;
    if (auto1 && auto2) {
        if (AlarmNo == taNoReserve) ClearAlarm();
    } else if ((auto1 || auto2) && AlarmNo == 0) {
        SetAlarmNo(taNoReserve);
    }
}

void TABP::ModuleLost(const TOutputs& its, const TOutputs&) {
    if (!LU1 || !LU2) return;
    if (its(LU1->DO0) || its(LU1->DO1)) lost1.Start();
    if (its(LU2->DO0) || its(LU2->DO1)) lost2.Start();
    FallOffTogether();  // before a start of the reserve gets through
}

// The reserve stands in for a unit that has failed. Where both had lost their power, the group has fallen off like any
// other drive. The modules of one cabinet don't come back at once.
void TABP::FallOffTogether() {
    constexpr quint32 together = 2000;
    const bool lost = lost1.Running() && lost2.Running() && std::max(lost1.Elapsed(), lost2.Elapsed()) <= together;
    if (!lost || Mode <= umStart || SSF == GS || LU1->SSF || LU2->SSF) return;
    SetGroupState(true, true);  // the reserve may have been told to start already, and must be stopped first
    Tmr.Start();
    SetAlarmNo(taStoppedUnasked);
    Order(false, false);
}

void TABP::Order(bool first, bool second) {
    LU1->ADir = first;
    LU2->ADir = second;
}

void TABP::WatchPair() {
    if (!runs1 || !runs2) {
        if (AlarmNo == taPair || AlarmNo == taPairTooLong || (AlarmNo == taNoneRuns && !SSF)) ClearAlarm();
        pairTimer.Stop();
    } else if (AlarmNo == taPairTooLong || Phase != phSteady) {
        pairTimer.Stop();
    } else {
        SetAlarmNo(taPair);
        if (!pairTimer.Running())
            pairTimer.Start();
        else if (qint64(pairTimer.Elapsed()) >= TPair)
            SetAlarmNo(taPairTooLong);
    }
}

void TABP::WatchRunningUnit() {
    if (!runs1 && !runs2) {
        runTimer.Stop();
        return;
    }
    if (runs1 != runs2 && runs2 != current) {
        current = runs2;
        runTimer.Start();
    }
    if (!runTimer.Running()) runTimer.Start();
}

// ── The pair as one unit ────────────────────────────────────────────────────────────────────────────────────────────

void TABP::ServeStartMode() {
    for (const TUlu* unit : {LU1, LU2})  // one that somebody starts by hand is no start of the pair
        if (unit->Mode == umStart || (unit->State == usStarting && unit->Mode != umAuto)) return;
    const auto either = [this](TUluState state) { return LU1->State == state || LU2->State == state; };
    SetGroupState(either(usOn), !either(usOn) && either(usStarting));
    if (GS) Tmr.Start();
    lost1.Stop();  // its units have found their state since
    lost2.Stop();
    ApplyModeDirective();
}

void TABP::SetGroupState(bool stable, bool moving) {
    if (SSF != stable || GS != moving) {
        Tmr.Stop();
        Phase = phSteady;
    }
    SetState(stable, moving);
}

void TABP::SetAlarmNo(quint8 code) {
    AlarmNo = code;
    Alm = code != 0 && code != taNoReserve && code != taPair && code != taNoneRuns;
}

void TABP::SuperviseOff() {
    if (Dir != SSF) {
        const bool runs = (LU1->SSF && !LU1->GS) || (LU2->SSF && !LU2->GS);
        SetGroupState(runs, !runs);  // others would stop behind a pair that is only told once more to run
        if (GS) Tmr.Start();
        unasked = false;
        lost1.Stop();
        lost2.Stop();
        return;
    }
    Order(false, false);
    if (Mode > umStart) unasked = true;
    if (runs1 || runs2) {
        SetAlarmNo(taRunsUnasked);
        SetState(true, false);
    }
}

void TABP::SuperviseStart() {
    if (!auto1 && !auto2) return;  // the next cycle makes the group local
    if (auto1 && auto2)
        target = runs1 == runs2 ? bool(PriorLU) : runs2;
    else
        target = auto1 ? runs2 : !runs1;
    OrderOne(target);
    if (!AnyPending()) {
        const bool started = LU1->SSF || LU2->SSF;
        if (!started) SetAlarmNo(taNoStart);
        SetGroupState(started, false);
    } else if (MovedFor(CTm)) {
        SetGroupState(false, false);
        SetAlarmNo(taNoStart);
    }
}

// A stop stays ordered until it is obeyed, or the other unit would start in place of one that runs down.
void TABP::SuperviseStop() {
    Order(false, false);
    if (!AnyPending() && !LU1->SSF && !LU2->SSF)
        SetGroupState(false, false);
    else if (MovedFor(CTm))
        SetAlarmNo(taNoStop);
}

void TABP::SuperviseOn() {
    if (!auto1 && !auto2) Phase = phSteady;
    if (Dir != SSF) {
        SetGroupState(LU1->SSF || LU2->SSF, true);  // others would start behind a pair that has never run
        Dir = false;
        Tmr.Start();
        unasked = true;
    } else if (Phase == phSteady) {
        Steady();
    } else {
        ChangeOver();
    }
}

void TABP::Steady() {
    if (runs1 != runs2 && (runs1 ? auto1 : auto2)) unasked = false;
    if (unasked && !runs1 && !runs2) {  // nobody wants the reserve when he stops what he has run by hand
        if (AlarmNo == taRunsUnasked) ClearAlarm();
        ADir = false;
        return SetGroupState(false, false);
    }
    OrderOne(current);
    if (runs1 && runs2 && AlarmNo == taPairTooLong) return BeginChange(!target);
    if (!runs1 && !runs2) {
        SetAlarmNo(taNoneRuns);
        return BeginChange(target);
    }
    if (runs1 != runs2 && AlarmNo == taNoneRuns) ClearAlarm();
    if (!auto1 || !auto2) return;
    const qint64 priority = qint64(TCircle) * PriPrcnt / 100;
    if (priority <= 0 || priority >= TCircle) return;
    if (runTimer.Elapsed() >= (current == PriorLU ? priority : TCircle - priority)) BeginChange(!current);
}

void TABP::BeginChange(bool toSecond) {
    Phase = phOverlap;
    target = toSecond;
    Tmr.Start();
}

void TABP::ChangeOver() {
    if (!Tmr.Running()) Tmr.Start();  // a change of mode has stopped it
    if (Phase == phOverlap) {
        Order(OnOffSeq, OnOffSeq);
        if (MovedFor(RegTime) || (OnOffSeq ? runs1 && runs2 : !runs1 && !runs2)) {
            Phase = phSettle;
            Tmr.Start();
        }
        return;
    }
    OrderOne(target);
    if (AnyPending() && !MovedFor(CTm)) return;
    if (AnyPending()) SetAlarmNo(Pending(target ? *LU2 : *LU1) ? taNoStart : taNoStop);
    Phase = phSteady;
    Tmr.Stop();
}

QString TABP::CheckConfig() {
    QString text = TUlu::CheckConfig();
    const QString name = DescribeFB(this);
    if (PriPrcnt < 50 || PriPrcnt > 99)
        AddLine(text, Format(u"У %s %% работы приоритетного УЛУ должен быть от 50 до 99, а не %d", name, PriPrcnt));
    if (TCircle < 360000)
        AddLine(text, Format(u"У %s период регулярной работы обоих УЛУ должен быть НЕ меньше часа", name));
    if (LU1 && LU2 && OriginalOf(*this).Ok) {
        // The cycle itself keeps CTm at the sum of the two, from the first one on; only another value can be too short.
        const qint64 units = qint64(LU1->CTm) + LU2->CTm;
        if (CTm != units && CTm <= units + RegTime)
            AddLine(text, Format(u"У %s контрольное время переключения обоих УЛУ (%d) должно больше суммарного времени "
                                 u"переключения обоих УЛУ и регламентной задержки (%d)",
                                 name, CTm, units + RegTime));
    }
    return text;
}
