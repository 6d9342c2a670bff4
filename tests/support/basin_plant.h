// A whole slurry department in plant text: five vertical basins, four horizontal ones, the agitator and the calculated
// basin, with level meters and valves that move by their travel time.
#pragma once

#include "base/format.h"
#include "blocks/cement/basins/basin_complex.h"
#include "blocks/cement/built_in_members.h"
#include "blocks/operator/menus.h"
#include "blocks/register.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"

// A basin is a cylinder of 200 m², 10 m high. B1 holds 300 m³ rich in lime, B6 1200 m³ poor in it.
inline QStringList BasinPlantText() {
    QString field =
        u"controller K1 upper\n aggregate Field\n  Meters : PFBData\n"
        u"   @field Low Float Уставка\n   @field High Float Уставка\n   .Low = 8.5\n   .High = 4\n"_s;
    QString complex =
        u" aggregate Cards : PTableAgr\n  Card : PBCTechCard\n   .prKH = 0.98\n   .DevKH = 0.02\n"
        u" aggregate Slurry : PBasComplex\n   >TechCards = Cards\n"_s;
    const QString rich = u"   .Dens = 1.68\n   .Wet = 36\n   .Ca = 46\n   .Si = 10.5\n   .Al = 2.4\n   .Fe = 1.9\n"_s,
                  poor = u"   .Dens = 1.62\n   .Wet = 39\n   .Ca = 42.5\n   .Si = 13.9\n   .Al = 3.1\n   .Fe = 2.4\n"_s;
    for (int row = 1; row <= 11; ++row) {
        const TBasType kind = row <= 5    ? basVertical
                              : row <= 9  ? basHorizontal
                              : row == 10 ? basAgitator
                                          : basCalculated;
        complex += Format(u"  B%d : PRawSilo\n   .BasType = %d\n", row, int(kind));
        if (kind == basCalculated) continue;
        field += Format(
            u"  In%d : PVLV2\n   .CTm = 100\n   .TOff = 20\n  Out%d : PVLV2\n   .CTm = 100\n   .TOff = 20\n", row, row);
        complex += Format(u"   >VLVIn = Field.In%d\n   >VLVOut = Field.Out%d\n   >HI = Field.Meters.%s\n", row, row,
                          kind == basVertical ? u"Low" : u"High");
        complex +=
            u"   .D = 15.957691\n   .Hbas = 10\n   .Ltube = 10\n   .IsLA = True\n   .StableMeasureZone = 10\n   .DL_OK "
            u"= 1\n"
            u"   .CLF = 0.5\n   .TCLF = 1\n   .DLLB = 0.1\n   .DLcntHB = 3\n   .DVSink = 360\n   .MinSinkVolume = 12\n"_s;
        complex += kind == basVertical ? rich : poor;
    }
    return (field + complex).split(u'\n');
}

// Whoever uses it brings a TSteppedClock.
class TBasinPlant {
public:
    explicit TBasinPlant(const QStringList& text = BasinPlantText()) {
        RegisterBlocks();
        Project.SimulateOnSU = true;
        LoadPlantText(Project, text, u"basins"_s);
        Project.NodeRole = nrRunner;
        Project.OnFieldChange = [this](int, int message) { Messages.push_back(message); };
        cycle.emplace(Project);
    }

    TBasComplex& Complex() const { return dynamic_cast<TBasComplex&>(*Project.FindFBByPath(u"K1.Slurry")); }
    TRawSilo& Row(int row) const { return *Complex().Basins().at(size_t(row - 1)); }

    void Run(int cycles) {
        for (; cycles > 0; --cycles) {
            TSteppedClock::Tick += 10;
            cycle->Step();
        }
    }
    // For B1 into B6. The calculation starts in the next cycle.
    void AskForDoses() const {
        Row(1).UseMode = umDosed;
        Row(6).UseMode = umReceiver;
        BuiltInMember<TFBMenuSt>(Complex(), cxOPMenu)->Chs = clctOptimalBlend;
        Complex().Raise(vmCalcDoses);
    }

    std::vector<int> Messages;
    TProject Project;

private:
    std::optional<TPlantCycle> cycle;
};
