// What scenarios cannot do to a basin complex: take its library away, break a meter, remove a block under it.
#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "blocks/cement/laboratory/spectrometer.h"
#include "blocks/cement/mixing_libraries.h"
#include "blocks/operator/inputs.h"
#include "support/basin_plant.h"
#include "support/lying_libraries.h"
#include "support/paths.h"
#include "support/scene.h"
#include "support/served_plant.h"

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

    // B1, and whoever else has been chosen, into B6; returns with B1's outlet open. It drains 0.1 m³ a second.
    static void StartDose(TBasinPlant& plant, float dose) {
        plant.Row(1).UseMode = umDosed;
        plant.Row(1).VDose = dose;
        plant.Row(6).UseMode = umReceiver;
        plant.Complex().Raise(vmStartDosing);
        plant.Run(60);
        ASSERT_EQ(plant.Row(1).Step, phAwaitDose);
    }
    static void Remove(TBasinPlant& plant, int row) {
        plant.Complex().SetMember(plant.Row(row).Index, nullptr);
        plant.Project.InitAllRefs();
    }
    static void FinishCalculation(TBasinPlant& plant) {
        plant.Run(1);
        plant.Complex().AwaitCalculation();
        plant.Run(1);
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

TEST_F(BasinComplex, RefusesADosingThatWouldGoAstray) {
    using T = TBasinPlant;
    const struct {
        void (*Spoil)(T&);
        int Message;
    } cases[] = {
        {[](T& p) { p.Row(1).VDose = 5, p.Row(6).VO = 1200; }, xmTooLittleSlurry},
        {[](T& p) { p.Row(6).VLVOut.Order(true); }, xmReceiverOutletOpen},
        {[](T& p) { p.Row(1).VLVIn.Order(true); }, smInletNotClosed},
        {[](T& p) { p.Row(7).VLVIn.Order(true); }, smOtherInletOpen},
    };
    for (const auto& c : cases) {
        T plant;
        plant.Run(40);
        plant.Row(1).VDose = 50;
        c.Spoil(plant);
        plant.Run(30);
        plant.Messages.clear();
        plant.Row(1).UseMode = umDosed;
        plant.Row(6).UseMode = umReceiver;
        plant.Complex().Raise(vmStartDosing);
        plant.Run(1);
        EXPECT_EQ(plant.Messages, std::vector<int>{c.Message});
        EXPECT_FALSE(plant.Complex().DosingInProgress) << c.Message;
    }
}

TEST_F(BasinComplex, DrainsOneBasinAfterTheOther) {
    TBasinPlant plant;
    plant.Run(40);
    plant.Row(1).UseMode = plant.Row(2).UseMode = umFull;
    plant.Row(6).UseMode = umReceiver;
    plant.Complex().Raise(vmStartDosing);
    plant.Run(60);
    EXPECT_TRUE(plant.Row(1).VLVOut.Passes() && plant.Row(2).VLVOut.Shut());
}

// Not even when another giver drops out meanwhile: its slurry would press against closed valves.
TEST_F(BasinComplex, DrainsNothingBeforeTheReceiverIsOpen) {
    TBasinPlant plant;
    plant.Run(40);
    plant.Row(1).UseMode = plant.Row(2).UseMode = umFull;
    plant.Row(6).UseMode = umReceiver;
    plant.Complex().Raise(vmStartDosing);
    plant.Run(2);
    plant.Row(2).Repair = true;
    for (int cycle = 0; cycle < 60; ++cycle) {
        plant.Run(1);
        ASSERT_TRUE(plant.Row(6).VLVIn.Open() || plant.Row(1).VLVOut.Shut()) << cycle;
    }
    EXPECT_TRUE(plant.Row(1).VLVOut.Open());
}

TEST_F(BasinComplex, TrustsNoSlurryWithoutItsAnalysis) {
    TBasinPlant plant;
    plant.Run(40);
    plant.Row(1).AdvSinkState = advMarked;
    plant.AskForDoses();
    FinishCalculation(plant);
    plant.Row(7).Ready = 0;
    plant.Row(7).VLVOut.Order(true);
    *const_cast<float*>(plant.Row(1).HI.Get()) = 8;  // more slurry has come, for the reading lasts
    plant.Run(60);
    EXPECT_EQ(plant.Messages, (std::vector<int>{xmDrainedInAdvance, smOpenedUnanalysed}));
    EXPECT_EQ(plant.Row(1).UseMode, umNotUsed);
}

// A filtered level goes on rising after a dose has ended.
TEST_F(BasinComplex, KeepsAnAnalysisUntilSlurryComesAfterIt) {
    TBasinPlant plant;
    const auto fixedAt = [&](float emptiness) {
        *const_cast<float*>(plant.Row(6).HI.Get()) = emptiness;
        plant.Run(150);
        return bool(plant.Row(6).Ready & rdFixed);
    };
    fixedAt(3.94f);
    plant.Row(6).MarkAnalysesComplete();
    EXPECT_TRUE(fixedAt(3.88f));
    EXPECT_FALSE(fixedAt(3.80f));
}

// One that cannot open stays the candidate, and the mills get another basin.
TEST_F(BasinComplex, FillsNextTheOperatorsCandidate) {
    for (const bool opens : {true, false}) {
        TBasinPlant plant;
        plant.Run(40);
        plant.Row(4).CandidateFlag = true;
        if (!opens) SetFieldFromText(*plant.Row(4).VLVIn.Unit, FieldNo<&TFBObj::Command>(), u"2"_s);  // by hand
        for (const int cycles : {1, 30}) {
            plant.Complex().Raise(vmChooseNextToFill);
            plant.Run(cycles);
        }
        for (int row = 1; row <= 5; ++row) EXPECT_EQ(plant.Row(row).VLVIn.Open(), row == (opens ? 4 : 1)) << row;
        EXPECT_EQ(plant.Row(4).CandidateFlag, !opens);
        EXPECT_EQ(plant.Messages, opens ? std::vector<int>{} : std::vector<int>{smPassedOver});
    }
}

TEST_F(BasinComplex, EndsADoseByTheRateWhenTheMeterCannotTell) {
    for (const bool inletOpens : {false, true}) {
        SCOPED_TRACE(inletOpens);
        TBasinPlant plant;
        plant.Run(40);
        StartDose(plant, 2);
        if (inletOpens)
            plant.Row(1).VLVIn.Order(true);
        else
            *const_cast<float*>(plant.Row(1).HI.Get()) = NAN;
        plant.Run(150);
        EXPECT_TRUE(plant.Row(1).VLVOut.Open());
        plant.Run(120);
        EXPECT_TRUE(plant.Row(1).VLVOut.Shut());
        EXPECT_FALSE(plant.Complex().DosingInProgress);
        EXPECT_NEAR(plant.Row(1).OutVBVolume, 2, 0.25);
    }
}

TEST_F(BasinComplex, EndsADoseAtTheDeadRemainder) {
    TBasinPlant plant;
    plant.Run(40);
    plant.Row(1).IsLA = false;
    plant.Row(1).VO = 298;
    StartDose(plant, 50);  // left from the dosing before
    plant.Run(300);
    EXPECT_TRUE(plant.Row(1).VLVOut.Shut());
    EXPECT_FALSE(plant.Complex().DosingInProgress);
}

TEST_F(BasinComplex, DoesNotWaitForAHornThatGivesNoPulse) {
    QStringList text = BasinPlantText();
    text.insert(text.indexOf(u"  B1 : PRawSilo"_s) + 1, u"   >PPS = Slurry.HA702"_s);
    TBasinPlant plant(text);
    plant.Run(40);
    ASSERT_TRUE(plant.Row(1).PPS);
    StartDose(plant, 50);
}

TEST_F(BasinComplex, OpensNothingUntilAnEndlessHornIsSwitchedOff) {
    QStringList text = BasinPlantText();
    text.insert(text.indexOf(u"  B1 : PRawSilo"_s) + 1, u"   >PPS = Slurry.HA702"_s);
    TBasinPlant plant(text);
    plant.Run(40);
    TRawSilo& giver = plant.Row(1);
    giver.PPS->Tm0 = giver.PPS->Tm1 = 50;
    giver.UseMode = umFull;
    plant.Row(6).UseMode = umReceiver;
    plant.Complex().Raise(vmStartDosing);
    plant.Run(200);
    EXPECT_TRUE(giver.VLVOut.Shut());
    giver.PPS->ADir = false;
    plant.Run(30);
    EXPECT_EQ(giver.Step, phAwaitDose);
}

TEST_F(BasinComplex, PublishesAgainTheAnalysisOfALinkedSpectrometer) {
    QStringList text = BasinPlantText();
    text.insert(text.indexOf(u"  Meters : PFBData"_s), u"  X : PFBLabX"_s);
    TBasinPlant plant(text);
    plant.Run(40);
    const auto& lab = dynamic_cast<TFBLabX&>(*plant.Project.FindFBByPath(u"K1.Field.X"));
    for (const bool linked : {false, true}) {
        plant.Complex().SpectrometerId = linked ? lab.GlobalId() : 0;
        plant.Complex().InpQuit = 1 << inpSpectrometer;
        plant.Run(1);
        EXPECT_EQ(bool(lab.OnAnalysArrived), linked);
    }
    EXPECT_EQ(faults.Texts, QStringList());
}

TEST_F(BasinComplex, ADosingGoesOnWhenAnotherRowIsRemoved) {
    TBasinPlant plant;
    plant.Run(40);
    TRawSilo &second = plant.Row(3), &receiver = plant.Row(6);
    second.UseMode = umFull;
    StartDose(plant, 50);
    Remove(plant, 2);
    EXPECT_EQ(plant.Complex().GBLoad, receiver.Bit);
    plant.Row(1).Step = phCloseOutlet;
    plant.Run(60);
    EXPECT_EQ(second.Step, phAwaitDose);
    second.Step = phCloseOutlet;
    plant.Run(60);
    EXPECT_EQ(plant.Messages, std::vector<int>{smDosed});
    EXPECT_FALSE(receiver.Locked());
    EXPECT_EQ(faults.Texts, QStringList());
}

TEST_F(BasinComplex, ADosingEndsWhenItLosesAParticipant) {
    const struct {
        int Row;
        std::vector<int> Messages;
    } cases[] = {{1, {smDosedAwaitingAnalyses}}, {6, {}}};
    for (const auto& c : cases) {
        TBasinPlant plant;
        plant.Run(40);
        StartDose(plant, 50);
        Remove(plant, c.Row);
        plant.Run(60);
        EXPECT_FALSE(plant.Complex().DosingInProgress) << c.Row;
        EXPECT_EQ(plant.Messages, c.Messages);
        for (const TRawSilo* basin : plant.Complex().Basins()) EXPECT_FALSE(basin->Locked() || basin->VLVOut.Open());
    }
    EXPECT_EQ(faults.Texts, QStringList());
}

TEST_F(BasinComplex, ASimulatedEmptinessCountsOnlyInSimulation) {
    TBasinPlant plant;
    TRawSilo& basin = plant.Row(1);
    basin.SimEmptiness = 5;
    for (const auto [sim, allowed, volume] : {std::array{1, 0, 300}, {0, 1, 300}, {1, 1, 1000}}) {
        basin.Sim = quint16(sim);
        plant.Project.SimPrj = bool(allowed);
        plant.Run(40);
        EXPECT_NEAR(basin.Vnet, volume, 0.01);
    }
}

TEST_F(BasinComplex, TenCalculationsWaitAndFurtherOnesAreDropped) {
    const TLyingLibraries libraries;
    TBasinPlant plant;
    plant.Run(40);
    TLyingLibraries::Hold(true);
    for (int request = 0; request < 15; ++request) {
        plant.AskForDoses();
        plant.Run(1);
    }
    TLyingLibraries::Hold(false);
    for (int request = 0; request < 15; ++request) FinishCalculation(plant);
    EXPECT_EQ(plant.Messages.size(), 11u);
}

TEST_F(BasinComplex, StoresNothingOfALibraryThatLies) {
    const TLyingLibraries libraries;
    TBasinPlant plant;
    plant.Run(40);
    plant.AskForDoses();
    FinishCalculation(plant);
    plant.Row(1).VDose = 50;
    BuiltInMember<TFBMenuSt>(plant.Complex(), cxOPMenu)->Chs = clctBlend;
    plant.Complex().Raise(vmCalcDoses);
    FinishCalculation(plant);
    EXPECT_EQ(plant.Messages, std::vector<int>(2, xmNoSolution));
    EXPECT_EQ(BuiltInMember<TFBInpFP>(plant.Complex(), cxFirstDose)->EdVal, 0);
}

TEST_F(BasinComplex, TakesACardThatIsChosenInItsMenu) {
    TBasinPlant plant(BasinPlantText() << u"EdTK : PFBMenuDin"_s << u".SelfBit = 8"_s
                                       << u">InpQuits = Slurry.InpQuit"_s);
    plant.Run(40);
    SetFieldFromText(*plant.Complex().Member(cxEdTK), FieldNo<&TFBMenuDin::Chs>(), u"2"_s);
    SetFieldFromText(*plant.Complex().Member(cxEdTK), FieldNo<&TFBObj::Command>(), u"1"_s);
    plant.Run(3);
    EXPECT_EQ(plant.Complex().TechCardIndex, 2);
}

TEST_F(BasinComplex, AShiftOverMidnightHasItsRealDates) {
    TBasinPlant plant(BasinPlantText() << u"aggregate Time"_s << u"Shifts : PShift"_s << u"@shift 8:00 20:00"_s
                                       << u"@shift 20:00 8:00"_s);
    plant.Run(40);
    const auto changeShiftAt = [&](int day, int hour) {
        SetCachedNow(JoinDateTime({2008, 3, day, hour}));
        plant.Project.ShiftEnd = plant.Project.ShiftBegin = true;
        plant.Run(1);
        return QStringList{plant.Complex().ShiftEndDateTime, plant.Complex().ShiftStartDateTime};
    };
    EXPECT_EQ(changeShiftAt(15, 20), QStringList(2, u"15.03.2008 20:00:00"_s));
    EXPECT_EQ(changeShiftAt(16, 1), QStringList(2, u"15.03.2008 20:00:00"_s));  // told late
    EXPECT_EQ(changeShiftAt(16, 8), QStringList(2, u"16.03.2008 08:00:00"_s));
}

// In whichever cycle the shift ends: in that of the drain's end nobody has taken the shift's part yet.
TEST_F(BasinComplex, BooksADrainThatEndsWithItsShift) {
    for (int end = 0; end < 20; ++end) {
        TBasinPlant plant(BasinPlantText() << u"aggregate Time"_s << u"Shifts : PShift"_s << u"@shift 8:00 20:00"_s
                                           << u"@shift 20:00 8:00"_s);
        plant.Run(40);
        TRawSilo& basin = plant.Row(7);
        basin.VLVOut.Order(true);
        plant.Run(40);
        *const_cast<float*>(basin.HI.Get()) += 0.5f;  // 100 m³
        plant.Run(60);
        basin.VLVOut.Order(false);
        double booked = 0;
        for (int cycle = 0; cycle < 20; ++cycle) {
            plant.Project.ShiftEnd = cycle == end;
            plant.Run(1);
            if (std::exchange(basin.GbSinkDone, false)) booked += basin.SunkGBVolume;
        }
        EXPECT_NEAR(booked, 100, 1) << end;
    }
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

TEST_F(BasinComplex, ItsDosesAreATableOfPlainRows) {
    for (const QString& table : {u"Doses"_s, u"Cards"_s}) {
        QStringList text = BasinPlantText()
                           << u"aggregate Doses : PTableAgr"_s << u"Row : PFBTabStr"_s << u"@field B1 Float Статус"_s;
        text.insert(text.indexOf(u"   >TechCards = Cards"_s), u"   >DoseSet = "_s + table);
        const TBasinPlant plant(text);
        EXPECT_EQ(plant.Complex().CheckConfig().contains(u"набор дозировок"), table == u"Cards");
    }
}

TEST_F(BasinComplex, CheckNamesWhatIsWrong) {
    TBasinPlant plant;
    plant.Row(1).EngName = u"vb1"_s, plant.Row(2).EngName = u" VB1"_s, plant.Row(11).EngName = u"РБ"_s;
    const QString complex = plant.Complex().CheckConfig();
    EXPECT_TRUE(complex.contains(u"Бассейн B1 и бассейн B2") && complex.contains(u"Бассейн B2 и бассейн B1"));
    EXPECT_TRUE(complex.contains(u"Рабочие смены") && !complex.contains(u"технологических карт"));
    EXPECT_EQ(plant.Row(11).CheckConfig(),
              u"K1.Slurry.B11\r\nВ английском названии бассейна присутствуют русские символы"_s);
    for (int n = 0; n <= 22; ++n) EXPECT_EQ(plant.Row(6).MessageInfo(n).has_value(), n >= 1 && n <= 23) << n;
}

TEST(ServedBasins, AWorkstationHasTheDosesCalculated) {
    RegisterBlocks();
    const TServedPlant served("project Motor\n" + BasinPlantText().join(u'\n').toUtf8() +
                              "Calculate : PFBBtn upper\n.SelfBit = 128\n>InpQuits = Slurry.InpQuit\n");
    TClientDataCache cache(served.Client());
    cache.Start();
    ASSERT_TRUE(Until([&] { return cache.Session() != nullptr; }));
    const auto tag = [&](const QString& name) { return cache.Session()->Find(u"K1.Slurry."_s + name); };
    const auto reaches = [&](const QString& name, double value) {
        return Until([&] { return std::abs(cache.Session()->Value(tag(name)).Number() - value) < 0.1; });
    };
    ASSERT_TRUE(reaches(u"B6.Vnet"_s, 1200));
    ASSERT_TRUE(reaches(u"B6.Ready"_s, rdLevelSettled));
    cache.WriteData(tag(u"B1.Command"_s), TFieldValue::Of(fdtLong, INT32_MIN + 3));
    cache.WriteData(tag(u"B6.Command"_s), TFieldValue::Of(fdtLong, INT32_MIN + 1));
    cache.WriteData(tag(u"OPMenu.Chs"_s), TFieldValue::Of(fdtWord, clctOptimalBlend));
    cache.WriteData(tag(u"Calculate.Command"_s), TFieldValue::Of(fdtLong, 1));
    cache.Send();
    EXPECT_TRUE(reaches(u"VDose2.EdVal"_s, 140.165));
}

}  // namespace
