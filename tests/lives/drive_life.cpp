#include "lives/drive_life.h"

namespace {

constexpr quint32 resetTime = 100;

}  // namespace

QStringList TDriveLife::Outputs(quint8 outTyp) const {
    QStringList settings{u".OutTyp = %1"_s.arg(outTyp), u">DO0 = "_s + Out(1)};
    if (outTyp == otReversing || outTyp == otTwoPulses || outTyp == otBernard) settings << u">DO1 = "_s + Out(2);
    return settings;
}

void TDriveLife::Drive(const QString& type, const QStringList& settings) {
    QStringList lines{u"\n    Unit : %1 upper"_s.arg(type), u">AL_IN = A.W.Fault"_s, u">IL0 = A.W.Stop"_s,
                      IsCompared() ? u">RS = A.W.Ready\n      >LS = A.W.Local"_s : u">RS = !True"_s};
    for (const auto& [name, most] : std::map<QString, int>{{u"BaseMode"_s, 3}, {u"SaveMode"_s, 4}, {u"ILP"_s, 1}})
        if (const int value = Aside(name, 0, most)) lines << u".%1 = %2"_s.arg(name).arg(value);
    Plant += (lines + settings).join(u"\n      "_s);

    const std::tuple<QString, int, TUluCommand> commands[] = {
        {u"Включить"_s, 6, ucStart},        {u"Выключить"_s, 6, ucStop}, {u"Сбросить аварию"_s, 3, ucClearAlarms},
        {u"Автомат"_s, 1, ucAuto},          {u"Ручное"_s, 1, ucManual},  {u"В ремонт"_s, 1, ucToRepair},
        {u"Из ремонта"_s, 2, ucFromRepair},
    };
    for (const auto& [name, weight, command] : commands)
        Can(u"«%1»"_s.arg(name), weight, [this, command = command] { Command(command); });
    Can(u"the program starts it"_s, 4, [this] { Program(true); });
    Can(u"the program stops it"_s, 4, [this] { Program(false); });
    Lasts(u"an interlock stops it"_s, 3, interlocked);
    if (IsCompared()) {
        Lasts(u"its key is turned to local"_s, 2, workedThere);
        Lasts(u"its breaker is off"_s, 2, switchedOff);
    }
    Fails(u"the unit reports a fault"_s, 1, faulty);
}

// Nobody resets a relay at once, nor while the line is disturbed.
void TDriveLife::CanTrip(TStarter& starter) {
    Fails(u"its protection trips"_s, 2, [&](quint32 until) {
        starter.Tripped = std::max(until, Now() + resetTime);
        Lose();
    });
    tripped = &starter.Tripped;
}

void TDriveLife::Served() {
    TWiredLife::Served();
    Unit = &Block<TUlu>(u"A.Unit"_s);
    Wire(wrReady) = Now() >= switchedOff;
}

void TDriveLife::Command(TUluCommand command) {
    const bool free = Now() >= interlocked, answersAlarm = command <= ucStop || command == ucClearAlarms;
    // The alarm has told what has become of the order. «Автомат» resumes a move that it has broken off.
    const bool resumes = command == ucAuto && GoesOn && brokenOff;
    if (Unit->Mode == umAlarm && answersAlarm) Order(free && (resumes ? *brokenOff : bool(Unit->Dir)));
    // One that waits for the first reading of the modules is replaced unread.
    if (Unit->Command == ucToRepair || Unit->Command == ucFromRepair) inRepair = Unit->Command == ucFromRepair;
    Unit->Set<&TFBObj::Command>(command);
    if (command == ucFromRepair && inRepair && StaysForRepair) Order(Unit->S1);  // it is taken as it is found
    if (Now() >= faulty && (command == ucFromRepair || command == ucToRepair)) inRepair = command == ucToRepair;
    if (command == ucStop ? !Stays() : command == ucToRepair && !StaysForRepair) Order(false);
    if (command == ucStart && !inRepair && free) Order(true);
}

// A drive listens to it in automatic mode alone, which ends a cycle after an alarm.
void TDriveLife::Program(bool on) {
    if (Unit->Mode != umAuto || Unit->Alm) return;
    Unit->ADir = on;
    Order(on);
}

void TDriveLife::Machine() {
    if (ServerRuns()) {
        if (CycleComes()) {  // only then anybody reads them
            Wire(wrStop) = Now() < interlocked;
            Wire(wrFault) = Now() < faulty;
            Wire(wrLocal) = Now() < workedThere;
            Wire(wrReady) = Now() >= switchedOff;
        }
        if (Interlocked() && Unit->Mode != umAlarm && !Stays()) Order(false);  // in "Авария" it obeys no interlock
        if (Unit->Mode < umAlarm) brokenOff.reset();
        if (Unit->Mode > umAlarm)
            brokenOff = Unit->GS || Unit->Dir != Unit->SSF ? std::optional<bool>(Unit->Dir) : std::nullopt;
        if ((Wire(wrFault) || !Wire(wrReady)) && !StaysForRepair) Order(false);  // its mode tells that
    }
    if (tripped && Now() < *tripped && !Calm()) *tripped = Now() + resetTime;
    Turn();
}

TSight TDriveLife::See(bool driven, bool runs) const {
    if (!ServerRuns()) return {.Driven = driven, .Runs = runs, .Reached = false, .Known = false};
    const bool taken = Calm() ? bool(Unit->SSF) : !runs;  // until then it tells nothing
    return {driven, runs, Shown(), Unit->AlarmNo, Wired(), Wired() && Unit->Mode != umStart, taken, Unit->Mode};
}
