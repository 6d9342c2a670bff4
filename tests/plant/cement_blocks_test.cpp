// What scenarios cannot do to mills, servos and the spectrometer: remove a block, check a project, be a workstation.
#include <gtest/gtest.h>

#include "blocks/cement/laboratory/spectrometer.h"
#include "blocks/cement/laboratory/time_cut_offs.h"
#include "blocks/cement/machines/servo.h"
#include "blocks/cement/mills/cement_complex.h"
#include "ports/line_plant.h"
#include "ports/null_modem.h"

namespace {

TEST(CementComplex, ForgetsAMillThatIsRemoved) {
    TLinePlant plant(
        uR"(
    M1 : PCemMillDemo
    M2 : PCemMillDemo
  aggregate Cem : 6/10
    S : PCemSilsDemo)"_s);
    for (int cycle = 0; cycle < 3; ++cycle) plant.Step();
    auto& second = plant.Block<TCemMillDemo>(u"M2"_s);
    second.Aggregate()->SetMember(1, nullptr);
    plant.Project.InitAllRefs();
    plant.Step();
    const auto& complex = dynamic_cast<TCemComplexDemo&>(*plant.Project.FindFBByPath(u"K1.Cem"));
    EXPECT_EQ(complex.Mills(), std::vector{&second});
    EXPECT_EQ(plant.Messages, QStringList());
}

TEST(Servo, IsCheckedAgainstThePollOfItsModule) {
    TLinePlant plant(
        uR"(
    Adc : PFBIOFltInp
      .Channels = 1
      .MaxNoServe = 20
    S : PIServo
      .DB = 1
      >AIXT = A.Adc.AI1)"_s);
    auto& servo = plant.Block<TIServo>(u"S"_s);
    const QString finding = servo.CheckConfig();
    EXPECT_TRUE(finding.endsWith(
        u"DB (655) должно быть больше пробега за A.Adc.AI1 (1311). Увеличьте DB или установите UseShim"))
        << finding.toStdString();
    servo.UseShim = true;
    EXPECT_EQ(servo.CheckConfig(), QString());
    servo.TZH = 20;
    EXPECT_TRUE(servo.CheckConfig().endsWith(u"TZH (20) должно быть больше A.Adc.AI1 (20)"));
}

TEST(Servo, KeepsItsRestoredSetPointWhenTheDeadBandIsTuned) {
    TLinePlant plant(u"\n    S : PIServo"_s);
    auto& servo = plant.Block<TIServo>(u"S"_s);
    servo.ISP = 16384;  // as the settings file leaves it
    for (int cycle = 0; cycle < 3; ++cycle) plant.Step();
    SetFieldFromText(servo, TIServo::FieldNo<&TIServo::DB>(), u"2"_s);
    EXPECT_EQ(servo.ISP, 16384);
}

TEST(TimeCutOffs, ComeAgainWhenAClockThatWasWrongIsSetRight) {
    TLinePlant plant(u"\n    Due : PFbTimeCutOffs\n      @time 06:00"_s);
    SetCachedNow(JoinDateTime({2099, 1, 1, 12}));
    plant.Step();
    SetCachedNow(JoinDateTime({2008, 3, 15, 5}));
    plant.Step();
    EXPECT_EQ(plant.Block<TFbTimeCutOffs>(u"Due"_s).NextTime, u"15.03.2008 06:00:00"_s);
}

TEST(Spectrometer, WritesNoLogInAWorkstation) {
    TLinePlant plant(u"\n    Log : PCrossPort\n    X : PFBLabX\n      >Log = A.Log"_s);
    auto& log = plant.Block<TCrossPort>(u"Log"_s);
    log.FarEnd.emplace();
    plant.Project.NodeRole = nrClient;
    plant.Block<TFBLabX>(u"X"_s).Start();
    EXPECT_TRUE(log.FarEnd->Sent.empty());
}

}  // namespace
