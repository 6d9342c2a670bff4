// Small plants against the stand-ins for devices that are not here.
#include "ports/stand_ins.h"

#include "blocks/drives/control_unit.h"
#include "ports/real_lines.h"

namespace {

const QString millOnModules =
    uR"(
    Bus : PFBDisp7188
      >Port = A.Port
      .UseCheckSum = True
    In : PFBIOBoolInp
      >Disp = A.Bus
      @model 7053
      .UnitNo = 1
    Out : PFBIOBoolOut
      >Disp = A.Bus
      @model 7043
      .UnitNo = 2
    Adc : PFBIOFltInp
      >Disp = A.Bus
      @model 7017
      .UnitNo = 3
      .Prop1 = "wHEX"
    Level : PIAPoint
      .ADMin = 0
      .ADMax = 50000
      >AIACP = A.Adc.AI1
    Pump : PMotor
      .CTm = 30000
      >DO0 = A.Out.DO3
      >S1 = A.In.DI3)"_s;

TTarget FieldOf(TProject& project, const QString& path) {
    return project.Dev(1)->Resolve(project.Dev(1)->ParseFieldRef(u"A."_s + path));
}

double ValueOf(TProject& project, const QString& path) {
    const TTarget field = FieldOf(project, path);
    return NumberValue(field.Value, field.Storage);
}

void Write(TProject& project, const QString& path, qint32 value) {
    const TTarget field = FieldOf(project, path);
    field.FB->SetFieldValue(field.Info->Number, TFieldValue::Of(field.Storage, value));
}

constexpr qint32 switchOn = 3;

// Runs a plant and the devices at its lines until a field has a value.
struct TRig {
    TLinePlant& Plant;
    std::function<void()> Devices;

    bool Until(const std::function<bool()>& holds) const {
        return Plant.Until([&] { return Devices(), holds(); }, 1);
    }
    bool Reaches(const QString& path, double value) const {
        return Until([&] { return std::abs(ValueOf(Plant.Project, path) - value) < 0.01; });
    }
};

void RunThePump(const TRig& rig, TDconRack& rack) {
    rack.Analog = 12500;
    ASSERT_TRUE(rig.Reaches(u"Level.XT"_s, 25));
    ASSERT_TRUE(rig.Reaches(u"Bus.NoDatas"_s, 0));
    // A start is dropped until the pump has heard its modules.
    ASSERT_TRUE(rig.Until([&] { return ValueOf(rig.Plant.Project, u"Pump.Mode"_s) > int(umStart); }));
    Write(rig.Plant.Project, u"Pump.Command"_s, switchOn);
    ASSERT_TRUE(rig.Reaches(u"Pump.SSF"_s, 1));
    EXPECT_EQ(rack.Outputs, 0b100);
}

}  // namespace

TEST_F(RealLines, ModulesOnATerminalFeedAPointAndRunAMotorAndOneIsPulled) {
    TDeviceEnd line = TDeviceEnd::Terminal(terminal);
    TDconRack rack;
    TLinePlant plant(u"\n    Port : PCOMPort\n      .COMPort = 5"_s + millOnModules);
    const TRig rig{plant, [&] { rack.Work(line); }};
    RunThePump(rig, rack);

    // The others are polled meanwhile. An output that changed is written when its module is back.
    rack.PullOutputs();
    *static_cast<TBool*>(FieldOf(plant.Project, u"Out.DO16"_s).Value) = true;
    ASSERT_TRUE(rig.Reaches(u"Out.Al_NoData"_s, 1));
    rack.Analog = 25000;
    EXPECT_TRUE(rig.Reaches(u"Level.XT"_s, 50));
    rack.OutputsPlugged = true;
    EXPECT_TRUE(rig.Reaches(u"In.DI16"_s, 1));
    EXPECT_TRUE(rig.Reaches(u"Bus.NoDatas"_s, 0));

    // The adapter itself goes and comes.
    line = {};
    ASSERT_TRUE(rig.Reaches(u"Bus.NoDatas"_s, 3));
    line = TDeviceEnd::Terminal(terminal);
    rack.Analog = 5000;
    EXPECT_TRUE(rig.Reaches(u"Level.XT"_s, 10));
}

TEST_F(RealLines, ModulesBehindAGatewayAreFoundAgainAfterItsRestart) {
    std::optional<TStandInGateway> gateway(At(1, 0));
    TDconRack rack;
    TLinePlant plant(
        Format(u"\n    Port : PTCP7188Port\n      .IPAddr = \"%s\"\n      .COMPort = 1\n      .Speed = 9600", Host(1)) +
        millOnModules);
    const TRig rig{plant, [&] { gateway->Work(), rack.Work(gateway->Serial); }};
    RunThePump(rig, rack);

    gateway.emplace(At(1, 0));
    rack.Analog = 25000;
    EXPECT_TRUE(rig.Reaches(u"Level.XT"_s, 50));
    EXPECT_EQ(gateway->Told.mid(0, 2), (QByteArrayList{"0619600", "0718N1"}));
}

TEST_F(RealLines, ModulesBehindAGatewayAreAskedAtTheirOwnSpeed) {
    // The port begins at 115200. With a pause the change comes late; without one each command waits for its speed.
    for (const auto& [pause, converterSpeed] : {std::pair(300, 9600), std::pair(0, 19200)}) {
        SCOPED_TRACE(pause);
        const int host = pause ? 1 : 2;
        QString members = Format(u"\n    Port : PTCP7188Port\n      .IPAddr = \"%s\"\n      .COMPort = 1", Host(host)) +
                          Format(u"\n      .ConPause = %d", pause) + millOnModules;
        const std::map<int, int> speeds{{1, 9600}, {2, 9600}, {3, converterSpeed}};
        for (const auto& [address, speed] : speeds)
            members.replace(Format(u".UnitNo = %d", address),
                            Format(u".UnitNo = %d\n      .Speed = %d", address, speed));

        TStandInGateway gateway(At(host, 0));
        TDconRack rack;
        TLinePlant plant(members);
        int garbled = 0;
        const auto devices = [&] {
            gateway.Work();
            gateway.Serial.Listen();
            const auto asked = speeds.find(gateway.Serial.Heard.mid(1, 2).toInt());
            if (asked == speeds.end() || asked->second == gateway.Speed) return rack.Work(gateway.Serial);
            gateway.Serial.Heard.clear();
            ++garbled;
        };
        RunThePump({plant, devices}, rack);
        EXPECT_EQ(garbled > 0, pause > 0);
    }
}

TEST_F(RealLines, AControllerMirrorsTheProjectUntilItLiesOrFallsSilent) {
    const QString members = Format(
        uR"(
    Port : PTCPPort upper
      .IPAddr = "%s"
      .ConPause = 20
    Link : PFBWLink
      >Port = A.Port
    Io : PFBData lower
      @field Coil Bool
    Pump : PMotor lower
      .CTm = 200
      >DO0 = A.Io.Coil
      >S1 = A.Io.Coil)",
        Host(1));
    TLinePlant plant(members, true);
    TStandInController controller(At(1, 21090), members);
    const TRig rig{plant, [&] { controller.Work(); }};
    const auto told = [&](const QString& text) {
        return rig.Until([&] { return !plant.Messages.filter(text).isEmpty(); });
    };

    // What was tuned before the link stood goes down in the first pass; orders go down and states come up.
    Write(plant.Project, u"Pump.CTm"_s, 345);
    ASSERT_TRUE(rig.Reaches(u"Link.IsConnected"_s, 1));
    ASSERT_TRUE(rig.Until([&] { return controller.FirstPasses > 0; }));
    EXPECT_EQ(ValueOf(controller.Mirror, u"Pump.CTm"_s), 345);
    Write(plant.Project, u"Pump.Command"_s, switchOn);
    EXPECT_TRUE(rig.Reaches(u"Pump.SSF"_s, 1));
    EXPECT_TRUE(rig.Reaches(u"Io.Coil"_s, 1));

    ++controller.Checksum;
    EXPECT_TRUE(told(u"WLink QxCrc32 NOT Equal. Disconnect."_s));
    --controller.Checksum;
    ASSERT_TRUE(rig.Reaches(u"Link.IsConnected"_s, 0));
    ASSERT_TRUE(rig.Reaches(u"Link.IsConnected"_s, 1));

    plant.Messages.clear();
    controller.Silent = true;
    EXPECT_TRUE(told(u"WLink Timeout. Hard disconnect."_s));
    Write(plant.Project, u"Pump.CTm"_s, 456);
    controller.Silent = false;
    EXPECT_TRUE(rig.Until([&] { return ValueOf(controller.Mirror, u"Pump.CTm"_s) == 456; }));
}
