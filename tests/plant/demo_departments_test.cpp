// The slurry department and the chamber pump of the demo: they obey their operator, and they do without him.
#include <gtest/gtest.h>

#include "base/log.h"
#include "blocks/register.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "support/paths.h"

namespace {

constexpr quint32 servedCycle = 10, historyCycle = 100;  // ticks

class DemoDepartments : public testing::Test {
protected:
    DemoDepartments() {
        RegisterBlocks();
        LoadPlantToServe(project, SourcePath(u"demo/demo.plant"_s), true);
        cycle.emplace(project);
        for (const int controller : {2, 3}) NoteAlarmFields(*project.Dev(controller));
    }

    void Run(int seconds, quint32 period = servedCycle) {
        for (const quint32 end = TSteppedClock::Tick + quint32(seconds) * 100; TSteppedClock::Tick < end;) {
            TSteppedClock::Tick += period;
            cycle->Step();
            for (const auto& [fb, n] : alarmFields)
                if (!fb->IsFieldZero(n)) Alarms << fb->Name() + u'.' + fb->FldInfoByIndex(n)->Name;
        }
        Alarms.removeDuplicates();
    }
    void Write(const QString& path, const QString& value) {
        const auto [fb, n] = Find(path);
        SetFieldFromText(*fb, n, value);
        Run(1);
    }
    double Number(const QString& path) {
        const auto [fb, n] = Find(path);
        return NumberValue(fb->FieldAddr(n), fb->FieldStorageKind(n));
    }

    QStringList Alarms;

private:
    using TField = std::pair<TFB*, int>;

    TField Find(const QString& path) {
        TFB* fb = project.FindFBByPath(path.section(u'.', 0, -2));
        const int n = fb ? fb->FieldNumberByName(path.section(u'.', -1)) : 0;
        Assert(n != 0, path);
        return {fb, n};
    }
    void NoteAlarmFields(const TFB& controller) {
        project.ForEachFB([&](TFB& fb) {
            if (!project.GetFullFBName(&fb).startsWith(controller.Name() + u'.')) return;
            for (int n = 1; n <= fb.OwnFieldCount; ++n)
                if (HasProperty(fb.FieldDataType(n), dpAlarm)) alarmFields.emplace_back(&fb, n);
        });
    }

    const TLogScope quietLog{[](const QString&, quint8) {}};
    const TSteppedClock clock;
    TProject project;
    const TProjectScope bound{&project};
    std::optional<TPlantCycle> cycle;
    std::vector<TField> alarmFields;
};

TEST_F(DemoDepartments, TheOperatorsBlendBringsTheBasinToHisCard) {
    Run(10);
    EXPECT_NEAR(Number(u"K2.Basins.G2.KH"_s), 0.88, 0.005) << "the first analysis";
    Write(u"K2.Desk.Card.Chs"_s, u"2"_s);
    Write(u"K2.Desk.Card.Command"_s, u"1"_s);
    Write(u"K2.Desk.Calc.Command"_s, u"1"_s);
    ASSERT_TRUE(Number(u"K2.Desk.Batch.Offered"_s));
    const double lime = Number(u"K2.Basins.V1.Vnet"_s) - Number(u"K2.Doses.Blend.V1"_s);
    Run(30);
    EXPECT_NEAR(Number(u"K2.Basins.G2.Vnet"_s), 550, 1) << "nothing runs before the order";

    Write(u"K2.Basins.Blend.Command"_s, u"0x80000001"_s);
    for (int second = 0; second < 300 && Number(u"K2.Desk.Batch.Stage"_s) == 3; ++second) Run(1);
    EXPECT_NEAR(Number(u"K2.Basins.V1.Vnet"_s), lime, 2);
    Run(10);
    EXPECT_NEAR(Number(u"K2.Basins.G2.Vnet"_s), Number(u"K2.Basins.Blend.Vnet"_s), 5);
    EXPECT_NEAR(Number(u"K2.Basins.G2.KH"_s), 0.95, 0.005) << "the second analysis";
    EXPECT_NEAR(Number(u"K2.Basins.G2.N"_s), 2.2, 0.05);
    EXPECT_EQ(Alarms, QStringList());
}

TEST_F(DemoDepartments, ThePumpFillsTheChosenSiloAndItsHopperWarnsWhenItStands) {
    Run(120);
    EXPECT_GT(Number(u"K3.Pump.Unit.CementQty"_s), 15);
    EXPECT_NEAR(Number(u"K3.Pump.Silo2.XT"_s), 420 + Number(u"K3.Pump.Unit.CementQty"_s), 5);

    Write(u"K3.Pump.Route.Silo"_s, u"3"_s);
    Run(20);
    const double second = Number(u"K3.Pump.Silo2.XT"_s), third = Number(u"K3.Pump.Silo3.XT"_s);
    Run(120);
    EXPECT_EQ(Number(u"K3.Pump.Silo2.XT"_s), second);
    EXPECT_NEAR(Number(u"K3.Pump.Silo3.XT"_s), third + 20 - 30, 5) << "the pump brings 20 t, lorries take 30";
    EXPECT_EQ(Alarms, QStringList());

    Write(u"K3.Pump.Unit.Command"_s, u"2"_s);
    Run(180);
    EXPECT_EQ(Alarms, QStringList{u"Hopper.XAH"_s});
    Write(u"K3.Pump.Unit.Command"_s, u"1"_s);
    Run(120);
    EXPECT_FALSE(Number(u"K3.Pump.Hopper.XAH"_s));
}

TEST_F(DemoDepartments, LeftAloneTheyFeedTheKilnByTheCardAndRaiseNoAlarm) {
    constexpr int minutes = 180;
    for (int minute = 0; minute < minutes; ++minute) {
        Run(60, historyCycle);
        const QString feeding = Number(u"K2.Desk.Batch.Second"_s) ? u"K2.Basins.G1."_s : u"K2.Basins.G2."_s;
        ASSERT_NEAR(Number(feeding + u"KH"_s), 0.92, 0.01) << minute;
        ASSERT_GT(Number(feeding + u"Vnet"_s), 90) << minute;
    }
    EXPECT_GE(Number(u"K2.Basins.CalcId"_s), minutes / 30);
    EXPECT_EQ(Alarms, QStringList());
}

}  // namespace
