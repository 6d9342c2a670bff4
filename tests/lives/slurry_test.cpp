// A slurry department: mills fill its vertical basins, these run in doses into the horizontal ones, and those feed the
// agitator and the kiln. What runs, and what is in it, follows from the valves alone. People do their usual work there
// by what the screen shows and the laboratory finds, and chance gets in their way. The laws are:
//
//   1. No dosing hangs.
//   2. No basin runs over unannounced.
//   3. A basin that counts as analysed holds what is shown.
//   4. The books agree with what has run, within a per cent.
//   5. A dose that nobody has cut short runs as it was ordered.
#include <deque>
#include <gtest/gtest.h>

#include "blocks/cement/basins/basin_complex.h"
#include "blocks/cement/built_in_members.h"
#include "blocks/operator/inputs.h"
#include "engine/data_container.h"
#include "lives/life.h"

namespace {

constexpr quint32 minute = 6000;
constexpr quint32 someCycles = 500;  // pass between a reading and the outlet's opening, or before an entry is taken
constexpr double rate = 1;           // m³/s, through an open valve

struct TGate {
    double Open = 0;
    void Work(bool shuts, bool opens) {
        constexpr double travel = 8;  // s
        Open = std::clamp(Open + (opens - shuts) / travel, 0.0, 1.0);
    }
};

struct TTank {
    QString Name;
    TBasType Kind = basVertical;
    double Area = 100, Height = 10, Dead = 20;  // the dead remainder stays where it is, and mixes with nothing
    double Volume = 0, Ca = 45;
    TGate In = {}, Out = {};
    int Filling = 0, InAdvance = 0;      // which slurry it holds, and which it has given unanalysed
    quint32 MeterFails = 0, Failed = 0;  // until when, and since when
    quint32 EchoEnds = 0, Mistyped = 0;  // until when its meter jumps, and when somebody entered a wrong analysis
    quint32 Measured = 0;
    float FailsAt = 0, Echo = 0;

    double Came = 0, Gone = 0;  // since it was booked
    double Booked = 0, Ran = 0, Bookings = 0;
    bool Guessed = false;  // without its meter it goes by what should run
    bool Judged = false;
    bool Trusted = true;
    bool Misled = false, Spoilt = false;  // nobody can know what there was, or what it got from such a basin
    double Guesses = 0;
    double Entered = 0, Ordered = 0, Dosed = 0;  // of a dose
    bool CutShort = false;

    TRawSilo* Block = nullptr;
    TFB* Wires = nullptr;

    double Live() const { return std::max(Volume - Dead, 0.0); }
    double Room() const { return Area * Height - Volume; }
    double Emptiness() const { return Height - Volume / Area; }
    void Take(double volume, double ca) {
        if (volume <= 0) return;
        Ca = (Ca * Live() + ca * volume) / (Live() + volume);
        Volume = std::min(Volume + volume, Area * Height);  // the rest runs over
        ++Filling;
        Came += volume;
    }
    double Give(double volume) {
        const double given = std::min(volume, Live());
        Volume -= given;
        Gone += given;
        Dosed += given;
        return given;
    }
};

struct TSample {
    TTank* Of;
    int Filling;
    double Ca;
    quint32 Comes;
};

enum TTankWire {
    wrInShut = 1,
    wrInOpen,
    wrInClosed,
    wrInOpened,
    wrOutShut,
    wrOutOpen,
    wrOutClosed,
    wrOutOpened,
    wrTop,
    wrLevel
};

class TSlurryLife final : public TLife {
public:
    explicit TSlurryLife(const TFate& fate) : TLife(fate, 100) {
        for (int n = 1; n <= 3; ++n)
            tanks.push_back({.Name = u"V%1"_s.arg(n), .Volume = double(Some(u"V%1"_s.arg(n), 20, 900))});
        for (int n = 1; n <= 2; ++n)
            tanks.push_back({.Name = u"G%1"_s.arg(n),
                             .Kind = basHorizontal,
                             .Area = 400,
                             .Height = 6,
                             .Dead = 50,
                             .Volume = double(Some(u"G%1"_s.arg(n), 50, 1500))});
        tanks.push_back({.Name = u"A"_s, .Kind = basAgitator, .Area = 400, .Height = 6, .Dead = 0, .Volume = 1000});
        Write();

        for (TTank& tank : tanks) {
            if (tank.Kind == basAgitator) continue;
            const bool vertical = tank.Kind == basVertical;
            for (int item = 1; item <= 5; ++item) {
                Can(u"%1: item %2 of its menu"_s.arg(tank.Name).arg(item), 1,
                    [this, &tank, item] { Order(tank, item); });
                if (!vertical && item > 3) continue;
                Can(u"%1: item %2 of its row"_s.arg(tank.Name).arg(item), 1,
                    [this, &tank, item] { Order(tank, item | rowMenu); });
            }
            Can(tank.Name + u" is measured"_s, 2, [this, &tank] { Measure(tank); });
            Can(tank.Name + u": its dead remainder is measured"_s, 1, [this, &tank] {
                Select(tank);
                hands.push_back([this, &tank] {
                    if (tank.Live() < 100 || tank.Block->Repair) return;
                    tank.Dead = Any(10, 60);
                    Enter(cxDeadRestInp, float(tank.Dead));
                });
            });
            Fails(tank.Name + u": its meter fails"_s, 3, [this, &tank](quint32 until) {
                if (Now() - servedAt < 500) return;
                tank.Failed = Now();
                tank.MeterFails = until;
                tank.FailsAt = OneIn(2) ? 0 : float(tank.Emptiness());
            });
            Fails(tank.Name + u": its meter hears a false echo"_s, 3, [this, &tank](quint32 until) {
                if (Now() - servedAt < 500 || Now() < tank.EchoEnds + minute) return;  // or it would be a longer one
                constexpr quint32 longest = minute * 5 / 12;
                tank.EchoEnds = std::min(until, Now() + longest);
                tank.Echo = until % 200 ? 1.5f : -1.5f;
            });
            if (vertical) Can(tank.Name + u": its analysis is mistyped"_s, 2, [this, &tank] { Mistype(tank); });
            Lasts(tank.Name + u" is repaired"_s, 1, [this, &tank](quint32) {
                tank.Block->Repair = true;
                CutDosesShort();
            });
        }
        Can(u"somebody starts a dosing"_s, 2, [this] { Quit(inpStartDosing); });
        Can(u"somebody interrupts the dosing"_s, 2, [this] { Quit(inpInterruptDosing); });
        Can(u"somebody takes over the doses"_s, 1, [this] { Quit(inpTransferDoses); });
        Lasts(u"the mills stand"_s, 2, millsStand);
        Can(u"an engineer adds a block for the next start"_s, 2,
            [this] { Plant.replace(u"    W : "_s, u"    New%1 : PFBData\n    W : "_s.arg(Now())); });
    }

private:
    static constexpr qint32 rowMenu = qint32(0x80000000);

    void Write();
    void Served() override;
    void Work() override;
    void Flow();
    void Read();
    void Book();
    bool EndsWrong(TTank& tank) const;
    std::optional<QString> Judge() override;

    // ── What people do
    void People();
    void LookAfterMeter(TTank& tank);
    void LookAfterMills();
    void Analyse();
    void EnterAnalysis(TTank& tank, double ca);
    void Mistype(TTank& tank);
    bool Dose();
    void CutDosesShort() {
        for (TTank& tank : tanks) tank.CutShort = true;
    }
    void Drain(TTank& tank);
    void Measure(TTank& tank) {
        tank.Measured = Now();
        Select(tank);
        hands.push_back([this, &tank] { Enter(cxEdHm, float(tank.Emptiness())); });
    }
    void Select(const TTank& tank) {
        hands.push_back([] {});  // what was entered last is still on its way
        hands.push_back([this, row = &tank - tanks.data() + 1] { complex->Set<&TTableAgr::iRow>(quint16(row)); });
    }
    void Enter(int member, float value) { BuiltInMember<TFBInpFP>(*complex, member)->Set<&TFBInpFP::EdVal>(value); }
    void Quit(TComplexInput input) {
        Note(u"    input %1"_s.arg(input));
        if (input == inpInterruptDosing) CutDosesShort();
        complex->InpQuit |= 1 << input;
    }
    void Order(TTank& tank, qint32 command) {
        if (command == 5 && Now() < tank.EchoEnds) return;  // nobody vouches for what has just jumped
        Note(u"    %1 is ordered %2%3"_s.arg(tank.Name, command < 0 ? u"row "_s : u""_s).arg(command & 0xFF));
        if (command == (tank.Kind == basVertical ? 4 : 2)) CutDosesShort();
        tank.Block->Set<&TFBObj::Command>(command);
    }

    std::vector<TTank> tanks;
    std::deque<std::function<void()>> hands;  // one thing at a time
    std::vector<TSample> samples;
    TBasComplex* complex = nullptr;
    TFB* mills = nullptr;
    bool grinding = true, pumping = true;
    quint32 millsStand = 0, servedAt = 0, restsSince = 0;
    double millCa = 45;
};

TBool& Wire(const TTank& tank, int n) {
    return *static_cast<TBool*>(tank.Wires->FieldAddr(n));
}

void TSlurryLife::Write() {
    Plant =
        uR"(controller K1
  aggregate F
    Shifts : PShift
      @shift 12:30 13:30
      @shift 13:30 12:30
    W : PFBData
      @field Grinds Bool
      @field Pumps Bool
    Mill : PMechSt
      .Typ = 1
      .VMill = 1080
      .SelfBit = 1
      >MechOn = F.W.Grinds
      >BC = S
    MillPump : PMechSt
      .Typ = 2
      .SelfBit = 1
      >MechOn = F.W.Grinds
      >BC = S)"_s;
    const double sees = 9.9 - Some(u"Blind"_s, 0, 5) / 10.0;  // so far down its meters see
    QString rows = u"\n  aggregate S : PBasComplex\n    HP307 : PMechSt\n      >MechOn = F.W.Pumps"_s;
    for (const TTank& tank : tanks) {
        Plant += u"\n    W%1 : PFBData"_s.arg(tank.Name);
        for (const char* wire :
             {"InShut", "InOpen", "InClosed", "InOpened", "OutShut", "OutOpen", "OutClosed", "OutOpened", "Top"})
            Plant += u"\n      @field %1 Bool"_s.arg(QLatin1String(wire));
        Plant += u"\n      @field Level Float"_s;
        if (tank.Kind != basAgitator)
            for (const char* way : {"In", "Out"})
                Plant +=
                    uR"(
    %1%2 : PVLV2 upper
      .OutTyp = %3
      .CTm = 1500
      .TOff = 100
      >RS = !True
      >DO0 = F.W%1.%2Shut
      >DO1 = F.W%1.%2Open
      >S0 = F.W%1.%2Closed
      >S1 = F.W%1.%2Opened)"_s.arg(tank.Name, QLatin1String(way))
                        .arg(int(otReversing));
        rows +=
            uR"(
    %1 : PRawSilo
      .BasType = %2
      .D = %3
      .Hbas = %4
      .Ltube = %4
      .LLB = 0.5
      .Lhmg = 6
      .VO = %5
      .DLLB = 0.05
      .DLcntHB = 30
      .DVSink = 3600
      .StopVol = 30
      .CloseLag = 4
      .IsLA = True
      .Ca = 45
      .Si = 12
      .Dens = 1.65
      .Wet = 38
      .CLF = %6
      .TCLF = %7
      .DL_OK = 0.3
      .StableMeasureZone = %8
      >HI = F.W%1.Level)"_s.arg(tank.Name)
                .arg(tank.Kind)
                .arg(std::sqrt(tank.Area * 4 / M_PI), 0, 'g', 9)
                .arg(tank.Height)
                .arg(tank.Dead)
                .arg(Some(tank.Name + u".CLF"_s, 1, 10) / 10.0)
                .arg(Some(tank.Name + u".TCLF"_s, 1, 10))
                .arg(sees);
        if (tank.Kind == basVertical) rows += u"\n      .IsLS = True\n      >SSL = F.W%1.Top"_s.arg(tank.Name);
        if (tank.Kind != basAgitator) rows += u"\n      >VLVIn = F.%1In\n      >VLVOut = F.%1Out"_s.arg(tank.Name);
    }
    Plant += rows;
}

void TSlurryLife::Served() {
    complex = &Block<TBasComplex>(u"S"_s);
    mills = &Block<>(u"F.W"_s);
    for (TTank& tank : tanks) {
        tank.Block = &Block<TRawSilo>(u"S."_s + tank.Name);
        tank.Wires = &Block<>(u"F.W"_s + tank.Name);
        tank.Came = tank.Gone = 0;  // nobody can book what ran without a server, nor what runs till the valves are shut
        tank.Guessed |= tank.In.Open > 0 || tank.Out.Open > 0;
        tank.Dead = tank.Block->VO;
        tank.Ordered = 0;
        tank.MeterFails = tank.EchoEnds = 0;  // nobody starts a server with a broken meter
    }
    hands.clear();
    servedAt = Now();
    Read();
}

void TSlurryLife::Work() {
    if (ServerRuns()) {
        Book();
        for (TTank& tank : tanks) {
            tank.In.Work(Wire(tank, wrInShut), Wire(tank, wrInOpen));
            tank.Out.Work(Wire(tank, wrOutShut), Wire(tank, wrOutOpen));
        }
    }
    millCa = 45 + 5 * std::sin(Now() / 4e5);
    Flow();
    if (!ServerRuns()) return;
    Read();
    if (Now() - servedAt > minute / 2) People();
    for (TTank& tank : tanks) {
        if (Now() - servedAt < 500) tank.Gone = 0;
        // The outlet of a dose that a restart has cut off closes only now.
        if (Now() - servedAt < minute / 2) (tank.Kind == basVertical ? tank.Gone : tank.Came) = 0;
    }
}

void TSlurryLife::Flow() {
    const auto open = [this](TBasType kind) {
        double sum = 0;
        for (const TTank& tank : tanks) sum += tank.Kind == kind ? tank.In.Open : 0;
        return sum;
    };
    const double verticals = open(basVertical), horizontals = open(basHorizontal);
    constexpr double milled = 0.3;
    TTank& agitator = tanks.back();
    for (TTank& tank : tanks) {
        if (tank.Kind == basVertical) {
            if (grinding && verticals > 0) tank.Take(milled * tank.In.Open / verticals, millCa);
            if (horizontals == 0) continue;
            const double given = tank.Give(rate * tank.Out.Open);
            for (TTank& receiver : tanks)
                if (receiver.Kind == basHorizontal) receiver.Take(given * receiver.In.Open / horizontals, tank.Ca);
        } else if (tank.Kind == basHorizontal && pumping) {
            agitator.Take(tank.Give(rate * tank.Out.Open), tank.Ca);
        }
    }
    constexpr double burnt = 0.3;
    agitator.Give(burnt);
}

void TSlurryLife::Read() {
    for (TTank& tank : tanks) {
        const double noise = Any(-3, 3) / 1000.0;
        *static_cast<float*>(tank.Wires->FieldAddr(wrLevel)) =
            Now() < tank.MeterFails ? tank.FailsAt
                                    : float(tank.Emptiness() + noise) + (Now() < tank.EchoEnds ? tank.Echo : 0);
        Wire(tank, wrInClosed) = tank.In.Open == 0;
        Wire(tank, wrInOpened) = tank.In.Open == 1;
        Wire(tank, wrOutClosed) = tank.Out.Open == 0;
        Wire(tank, wrOutOpened) = tank.Out.Open == 1;
        Wire(tank, wrTop) = tank.Emptiness() < 0.4;
    }
    *static_cast<TBool*>(mills->FieldAddr(1)) = grinding;
    *static_cast<TBool*>(mills->FieldAddr(2)) = pumping;
}

// A dose that has ended, and was not what somebody had ordered.
bool TSlurryLife::EndsWrong(TTank& tank) const {
    const TRawSilo& block = *tank.Block;
    if (block.Step == phAwaitDrainSignal) {
        tank.Ordered = block.DosingMode == umDosed ? std::min<double>(block.VDoseReal, tank.Entered) : 0;
        tank.Dosed = 0;
        tank.CutShort = false;
    }
    tank.CutShort |= !block.IsLA || Now() < tank.MeterFails;
    if (block.Locked()) return false;
    constexpr double slack = 20;  // m³
    const double ordered = std::exchange(tank.Ordered, 0);
    const bool isTooLittle = tank.Dosed < ordered - slack && tank.Live() > 0;
    return ordered > 0 && !tank.CutShort && (isTooLittle || tank.Dosed > ordered + slack);
}

void TSlurryLife::Book() {
    const auto book = [this](TTank& tank, const TRawSilo& block, TBool& done, double booked, double& ran) {
        if (!std::exchange(done, false)) return;
        Note(u"    %1 books %2 m³, and %3 have run"_s.arg(tank.Name).arg(booked).arg(ran));
        const double really = std::exchange(ran, 0);
        const bool isMeasured = tank.Measured > tank.Failed && Now() > tank.Measured + someCycles;
        const bool deceived = Now() < tank.MeterFails && (block.IsLA || !isMeasured);
        if (std::exchange(tank.Misled, deceived) || deceived) {
            for (TTank& other : tanks) other.Spoilt |= other.In.Open > 0;
            return;
        }
        tank.Booked += booked;
        tank.Ran += really;
        ++tank.Bookings;
        tank.Guesses += tank.Guessed;
        if (!tank.Guessed) tank.Judged = true;
        tank.Guessed = false;
    };
    for (TTank& tank : tanks) {
        TRawSilo& block = *tank.Block;
        if (tank.Gone + (tank.Kind == basHorizontal ? tank.Came : 0) == 0)
            tank.Misled = Now() < tank.MeterFails + someCycles;
        const bool newlyTrusted = !std::exchange(tank.Trusted, bool(block.IsLA)) && block.IsLA;
        tank.Misled |= newlyTrusted && Now() < std::max(tank.MeterFails, tank.EchoEnds);
        const bool halfOpen = block.VLVOut && block.VLVOut.Unit->Mode == umAlarm;  // nobody knows how far
        tank.Guessed |= !block.IsLA || Now() < tank.MeterFails || halfOpen;
        if (tank.Mistyped && block.DosingDone)
            for (TTank& other : tanks) other.Spoilt |= other.In.Open > 0;
        book(tank, block, block.DosingDone, block.OutVBVolume, tank.Kind == basVertical ? tank.Gone : tank.Came);
        book(tank, block, block.GbSinkDone, block.SunkGBVolume, tank.Gone);
    }
}

// ── People ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TSlurryLife::People() {
    if (!hands.empty()) {
        hands.front()();
        return hands.pop_front();
    }
    if (Now() % 2000 != 0) return;
    for (TTank& tank : tanks) LookAfterMeter(tank);
    LookAfterMills();
    Analyse();
    for (TTank& tank : tanks)
        if (tank.Kind == basHorizontal) Drain(tank);
    if (hands.empty() && !complex->DosingInProgress) Dose();
}

void TSlurryLife::LookAfterMeter(TTank& tank) {
    const bool broken = Now() < tank.MeterFails;
    TRawSilo& block = *tank.Block;
    if (tank.Kind == basAgitator) return;
    for (TUlu* valve : {block.VLVIn.Unit, block.VLVOut.Unit})  // a restart has caught it half open
        if (valve->Mode == umAlarm && !valve->GS)
            valve->Set<&TFBObj::Command>(!valve->S0 && !valve->S1 ? ucStop : ucClearAlarms);
    const qint32 meter = (tank.Kind == basVertical ? 4 : 3) | rowMenu;
    if (!broken && !block.IsLA && OneIn(30)) Order(tank, meter);
    if (block.IsLA) tank.Measured = 0;
    if (broken && block.IsLA && Now() - tank.Failed > minute / 2) Order(tank, meter);
    if (!block.IsLA && (Now() - tank.Measured > 60 * minute || tank.Measured <= servedAt)) Measure(tank);
    if (block.Repair && OneIn(60)) block.Repair = false;
}

void TSlurryLife::LookAfterMills() {
    TTank* emptiest = nullptr;
    bool open = false, full = false;
    for (TTank& tank : tanks) {
        if (tank.Kind != basVertical) continue;
        open |= tank.In.Open > 0 || (tank.Block->Step >= phBeginFilling && tank.Block->Step <= phAwaitInletOpen);
        full |= tank.In.Open > 0 && (tank.Block->AVHH || tank.Block->AVCHH);
        const bool free = !tank.Block->Locked() && tank.Out.Open == 0 && !tank.Block->Repair;
        if (free && tank.Room() > 200 && (!emptiest || tank.Room() > emptiest->Room())) emptiest = &tank;
    }
    grinding = open && !full && Now() >= millsStand;
    if (!open && emptiest) Order(*emptiest, 1);
    pumping = tanks.back().Room() > 300;
}

// The laboratory takes its time. Its result belongs to the slurry of which the sample was taken.
void TSlurryLife::Analyse() {
    for (TTank& tank : tanks) {
        if (tank.Mistyped && Now() - tank.Mistyped > 2 * minute && hands.empty()) {
            if (tank.Block->Ready & rdFixed) EnterAnalysis(tank, tank.Ca);
            hands.push_back([] {});
            hands.push_back([&tank] { tank.Mistyped = 0; });
        }
        const bool sampled =
            std::ranges::any_of(samples, [&](const TSample& s) { return s.Of == &tank && s.Filling == tank.Filling; });
        if (tank.Block->AdvSinkState == advMarked) tank.InAdvance = tank.Filling;
        if (!(tank.Block->Ready & rdFixed) && !sampled && tank.Out.Open + tank.In.Open == 0 && tank.Kind != basAgitator)
            samples.push_back({&tank, tank.Filling, tank.Ca, Now() + Any(5, 60) * minute});
    }
    const auto arrived = std::ranges::find_if(samples, [](const TSample& s) { return s.Comes <= Now(); });
    if (arrived == samples.end() || !hands.empty()) return;
    const TSample sample = *arrived;
    samples.erase(arrived);
    TTank& tank = *sample.Of;
    if (sample.Filling != (tank.Block->AdvSinkState == advUsed ? tank.InAdvance : tank.Filling)) return;
    Note(u"    the laboratory has found %1 % in %2"_s.arg(sample.Ca).arg(tank.Name));
    EnterAnalysis(tank, sample.Ca);
}

void TSlurryLife::EnterAnalysis(TTank& tank, double ca) {
    Select(tank);
    hands.push_back([this, &tank, ca] {
        tank.Block->Set<&TRawSilo::Ca>(float(ca));
        tank.Spoilt &= tank.Kind == basHorizontal && complex->DosingInProgress;  // that would refuse it
        Quit(inpFixAnalyses);
    });
}

// Somebody notices after some minutes, and puts it right.
void TSlurryLife::Mistype(TTank& tank) {
    if (!(tank.Block->Ready & rdFixed) || tank.Block->AdvSinkState != advNone || tank.In.Open > 0) return;
    tank.Mistyped = Now();
    EnterAnalysis(tank, tank.Ca + 5);
}

bool TSlurryLife::Dose() {
    TTank* receiver = nullptr;
    for (TTank& tank : tanks)
        if (tank.Kind == basHorizontal && tank.Out.Open == 0 && tank.Room() > 700 && !tank.Block->Repair)
            if (!receiver || tank.Volume > receiver->Volume) receiver = &tank;
    if (!receiver) return false;
    for (TTank& tank : tanks)
        if (tank.Kind == basHorizontal && &tank != receiver && tank.In.Open > 0) return Order(tank, 2), false;
    const bool inAdvance = receiver->Block->Mix.AwaitsAnalyses() || OneIn(3);
    bool any = false;
    for (int slot = 0; TTank & tank : tanks | std::views::take(3)) {
        const bool known = (tank.Block->Ready & rdAllAnalyses) == rdAllAnalyses;
        const bool gives = tank.In.Open == 0 && tank.Live() > 100 && known != inAdvance && !OneIn(4);
        const qint32 item = !gives ? 1 : inAdvance ? 5 : Any(2, 3);
        if (item != 1 || tank.Block->UseMode != umNotUsed) Order(tank, item | rowMenu);
        if (item == 3)
            hands.push_back([this, &tank, slot] {
                tank.Entered = Any(50, 300);
                Enter(cxFirstDose + slot, float(tank.Entered));
            });
        any |= item != 1;
        ++slot;
    }
    if (!any) return false;
    Order(*receiver, 1 | rowMenu);
    hands.push_back([] {});
    hands.push_back([this] { Quit(inpStartDosing); });
    return true;
}

void TSlurryLife::Drain(TTank& tank) {
    if (tank.Block->Locked() || tank.Block->Repair) return;
    if (tank.Out.Open == 1 && tank.Live() < 20) Order(tank, 4);
    const bool known = !tank.Block->Mix.AwaitsAnalyses() && (tank.Block->Ready & rdFixed);
    if (tank.Out.Open > 0 || !known || tank.Live() < 800 || !pumping) return;
    Order(tank, tank.In.Open > 0 ? 2 : 3);
}

// ── The judge ───────────────────────────────────────────────────────────────────────────────────────────────────────

std::optional<QString> TSlurryLife::Judge() {
    if (!ServerRuns() || Now() - servedAt < minute) {
        restsSince = Now();
        return {};
    }
    const auto differs = [](double a, double b, double slack) { return std::abs(a - b) > slack; };
    bool moves = !complex->DosingInProgress;
    const bool isTaken =
        std::ranges::any_of(tanks, [](const TTank& tank) { return tank.Kind == basHorizontal && tank.In.Open > 0; });
    for (TTank& tank : tanks) {
        const TRawSilo& block = *tank.Block;
        moves |= isTaken && tank.Kind == basVertical && tank.Out.Open > 0 && tank.Live() > 0;
        const auto breach = [&](const QString& law, double really, double shown) {
            Note(u"%1: %2 really, %3 by the screen"_s.arg(tank.Name).arg(really).arg(shown));
            return law;
        };
        if (tank.Room() <= 0 && !block.AVHH && !block.AVCHH)
            return breach(u"Law 2: it runs over unannounced"_s, tank.Volume, block.Vnet);
        if (const double ordered = tank.Ordered; tank.Kind == basVertical && EndsWrong(tank))
            return breach(u"Law 5: the dose is not what was ordered"_s, tank.Dosed, ordered);
        const bool known = (block.Ready & rdAllAnalyses) == rdAllAnalyses && !block.Mix.AwaitsAnalyses();
        if (tank.Live() < 50) tank.Spoilt = false;
        if (known && !tank.Spoilt && !tank.Mistyped && !block.Locked() && !block.Repair && tank.Live() > 50 &&
            tank.Kind != basAgitator && tank.In.Open + tank.Out.Open == 0 &&
            Now() >= std::max(tank.MeterFails, tank.EchoEnds) + 5 * minute && differs(block.Ca, tank.Ca, 0.3))
            return breach(u"Law 3: it holds other slurry than is shown"_s, tank.Ca, block.Ca);
        if (tank.Bookings > 20 + Now() / minute)
            return breach(u"Law 4: the books are closed all the time"_s, 0, tank.Bookings);
        const double slack = tank.Ran / 100 + 3 * std::sqrt(tank.Bookings) + 15 * tank.Guesses;
        if (std::exchange(tank.Judged, false) && differs(tank.Booked, tank.Ran, slack))
            return breach(u"Law 4: the books are wrong"_s, tank.Ran, tank.Booked);
    }
    if (moves) restsSince = Now();
    if (Now() - restsSince > 10 * minute) return u"Law 1: the dosing hangs"_s;
    return {};
}

}  // namespace

TEST(Lives, SlurryDepartment) {
    LiveAll<TSlurryLife>({u"Blind 3; V2 183", u"V1 600; 43-3000 G1 is repaired",
                          u"V1 600; 1801-1927 the server is started anew",  // in the cycle of a shift's end
                          u"G1 1750; G2 1750; V1 600; 2650 V1: item 5 of its row",
                          u"G1 1750; G2 1750; V1 600; 2650 V1: its analysis is mistyped; 2920 G1: item 2 of its menu",
                          u"G1 1750; G2 1750; V1 600; 2655-2680 V1: its meter hears a false echo",
                          u"G1 1750; G2 1750; V1 600; 2780-2805 V1: its meter hears a false echo",
                          u"Chance 1; G1 68; G2 1401; V1 221; V2 875; V3 468; 388.1-405.1 the server is started anew; "
                          u"406.1-465.1 V3 is repaired; 553.4 G2: item 2 of its menu; 808.7-1571.7 G2 is repaired; "
                          u"4389 G1: its dead remainder is measured",
                          u"Chance 1; G1 1121; G2 833; V1 72; V2 544; V3 717; 859.5-1034.5 the server is started anew; "
                          u"1006.7-4770.7 V1: its meter fails; 5347-5377 G1: its meter fails"});
}
