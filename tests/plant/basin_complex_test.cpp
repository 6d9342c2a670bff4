// What scenarios cannot do to a basin complex: take its library away, break a meter, remove a block under it.
#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "blocks/cement/mixing_libraries.h"
#include "blocks/operator/inputs.h"
#include "support/basin_plant.h"
#include "support/paths.h"
#include "support/scene.h"

namespace {

struct BasinComplex : testing::Test {
    ~BasinComplex() override { SetMixingLibraryFolder({}); }

    static void ExpectOnlyBasinsServed(TBasinPlant& plant) {
        plant.Run(40);
        plant.AskForDoses();
        plant.Row(1).VDose = 50;
        plant.Complex().Raise(vmStartDosing);
        plant.Run(10);
        EXPECT_EQ(plant.Messages, std::vector<int>{xmCannotWork});
        EXPECT_FALSE(plant.Complex().DosingInProgress);
        EXPECT_NEAR(plant.Row(1).Vnet, 300, 0.01);
    }

    TSteppedClock clock;
    TCollectedMessages faults;
    QTemporaryDir folder;
};

TEST_F(BasinComplex, WithoutItsLibraryOnlyServesTheBasins) {
    SetMixingLibraryFolder(folder.path());
    EXPECT_FALSE(LoadBlendMixing());
    TBasinPlant plant;
    ExpectOnlyBasinsServed(plant);
}

TEST_F(BasinComplex, OfAWrongLayoutOnlyServesTheBasins) {
    TBasinPlant crowded(BasinPlantText() << u"B12 : PRawSilo"_s << u"B13 : PRawSilo"_s << u"B14 : PRawSilo"_s);
    ExpectOnlyBasinsServed(crowded);
    TBasinPlant withoutAgitator(BasinPlantText().replaceInStrings(u".BasType = 3"_s, u".BasType = 2"_s));
    ExpectOnlyBasinsServed(withoutAgitator);
}

TEST_F(BasinComplex, NamesTheEntryThatItsLibraryLacks) {
    ASSERT_TRUE(QFile::copy(ProgramPath(u"../lib/cement/libblend_mixing.so"_s), folder.filePath(u"libmixing.so"_s)));
    SetMixingLibraryFolder(folder.path());
    TBasinPlant plant;
    plant.Run(5);
    EXPECT_FALSE(plant.Complex().Ok);
    EXPECT_TRUE(plant.Messages.empty());
    EXPECT_TRUE(faults.Texts.value(0).contains(u"PutPoolsPtr"));
}

TEST_F(BasinComplex, SkipsReadingsThatAreNoLevel) {
    TBasinPlant plant;
    plant.Run(40);
    for (const float reading : {NAN, INFINITY, -3e38f}) {
        for (const int row : {1, 6}) *const_cast<float*>(plant.Row(row).HI.Get()) = reading;
        plant.Run(150);
        EXPECT_NEAR(plant.Row(1).Vnet, 300, 0.01) << reading;
        EXPECT_NEAR(plant.Row(6).Vnet, 1200, 0.01) << reading;
    }
    EXPECT_EQ(faults.Texts, QStringList());
}

TEST_F(BasinComplex, KeepsItsWiringAndWaitsForALostValve) {
    TBasinPlant plant;
    plant.Run(40);
    plant.Project.InitAllRefs();
    plant.AskForDoses();
    SetFieldFromText(*plant.Complex().Member(cxFirstDose), FieldNo<&TFBInpFP::EdVal, TFBInpFP>(), u"50"_s);
    plant.Run(2);
    EXPECT_EQ(plant.Row(1).VDose, 50);

    plant.Complex().Raise(vmStartDosing);
    const TFBAddr outlet = std::exchange(plant.Row(1).Refs[size_t(RefNo<&TRawSilo::VLVOut>() - 1)], {});
    plant.Project.InitAllRefs();
    plant.Run(60);
    EXPECT_EQ(plant.Row(1).Step, phOpenOutlet);
    plant.Row(1).Refs[size_t(RefNo<&TRawSilo::VLVOut>() - 1)] = outlet;
    plant.Project.InitAllRefs();
    plant.Run(30);
    EXPECT_EQ(plant.Row(1).Step, phAwaitDose);
    EXPECT_EQ(faults.Texts, QStringList());
}

TEST_F(BasinComplex, CheckNamesWhatIsWrong) {
    TBasinPlant plant;
    plant.Row(1).EngName = u"vb1"_s, plant.Row(2).EngName = u" VB1"_s, plant.Row(11).EngName = u"РБ"_s;
    const QString complex = plant.Complex().CheckConfig();
    EXPECT_TRUE(complex.contains(u"Бассейн B1 и бассейн B2") && complex.contains(u"Бассейн B2 и бассейн B1"));
    EXPECT_TRUE(complex.contains(u"Рабочие смены") && !complex.contains(u"технологических карт"));
    EXPECT_EQ(plant.Row(11).CheckConfig(),
              u"K1.Slurry.B11\r\nВ английском названии бассейна присутствуют русские символы"_s);
    for (int n = 0; n <= 22; ++n) EXPECT_EQ(plant.Row(6).MessageInfo(n).has_value(), n >= 1 && n <= 20) << n;
}

}  // namespace
