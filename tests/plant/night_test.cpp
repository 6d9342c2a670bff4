// A night of the plant in fast motion: two changes of shift, and two restarts of its server. What is told of the hour
// and of the shift afterwards is what really happened in them.
#include <gtest/gtest.h>

#include <QDateTime>
#include <QTemporaryDir>

#include "base/disk_file.h"
#include "blocks/cement/basins/basin_complex.h"
#include "blocks/dosers/driver.h"
#include "support/basin_plant.h"
#include "support/scene.h"

namespace {

const char line[] = R"(
aggregate Line
 Shifts : PShift
  @shift 20:00 8:00
  @shift 8:00 20:00
 Fan : PFBData
  @field On Bool Уставка
  @field Rate Float Уставка
  .On = True
  .Rate = 36
 Hours : POnTime
  >1 = Line.Fan.On
 Work : PSOnTime
  >1 = Line.Fan.On
 F1 : PFeeder
  .MAX_OUTPUT = 50
  .EdVal = 60
 F2 : PFeeder
  .MAX_OUTPUT = 50
  .EdVal = 40
 Doser : PDriver
  .Sim = 1
  .EU = 1
  .AEDISCR = 1
  .TMdl = 200
  >AISP = Line.Fan.Rate
  >Feeders1 = Line.F1
  >Feeders2 = Line.F2
)";

class Night : public testing::Test {
protected:
    Night() {
        RegisterBlocks();
        QStringList text = BasinPlantText() + QString::fromUtf8(line).split(u'\n');
        text.insert(1, u".SaveSettingsPeriod = 6000"_s);
        TProject written;
        BuildPlant(written, text, u"night"_s);
        WriteDiskFile(file, written.Save());
        SetCachedNow(JoinDateTime({2008, 3, 15, 19, 30}));
        Serve();
    }

    void Serve() {
        cycle.reset();
        project = std::make_unique<TProject>();
        project->SimulateOnSU = true;
        project->SimPrj = true;
        project->NodeRole = nrClient;
        project->LoadFromFile(file);
        project->NodeRole = nrServer;
        cycle.emplace(*project);
        volume = 300;
    }
    // The file's time is the machine's, which has not moved while the night went by.
    void Restart(int secondsAway) {
        project->SaveSettings();
        QByteArray settings = ReadDiskFile(project->GetSettingsFileName());
        TByteWriter stamp;
        stamp.U32(UtcSecondsStamp(QDateTime::currentSecsSinceEpoch() - secondsAway));
        settings.replace(5, 4, stamp.Release());
        WriteDiskFile(project->GetSettingsFileName(), settings);
        TSteppedClock::Tick += quint32(secondsAway) * 100;
        Serve();
        StartDoser();
    }
    void StartDoser() {
        RunFor(20);  // it first asks the instrument
        Doser().ADir = true;
    }
    void RunFor(int seconds) {
        for (; seconds > 0; --seconds) {
            TSteppedClock::Tick += 100;
            if (Value(u"K1.Field.Out1"_s, u"SSF") != 0) volume -= 0.1;
            TFB& meters = *project->FindFBByPath(u"K1.Field.Meters");
            SetFieldFromText(meters, meters.FieldNumberByName(u"Low"), QString::number(10 - volume / 200));
            cycle->Step();
            shiftEnds += project->ShiftEnd;
        }
    }
    void RunUntil(int day, int hour, int minute, int second = 0) {
        RunFor(int(std::lround((JoinDateTime({2008, 3, day, hour, minute, second}) - CachedNow()) * 86400)));
    }

    double Value(const QString& block, QStringView field) {
        TFB& fb = *project->FindFBByPath(block);
        const TTarget value = fb.Field(fb.FieldNumberByName(field));
        return NumberValue(value.Value, value.Storage);
    }
    // Of the fan, which runs all night.
    double HoursInHour() { return Value(u"K1.Line.Fan"_s, u"OnTime_On"); }
    double HoursInShift() { return Value(u"K1.Line.Fan"_s, u"SOnTime_On"); }
    TDriver& Doser() { return dynamic_cast<TDriver&>(*project->FindFBByPath(u"K1.Line.Doser")); }
    TBasComplex& Slurry() { return dynamic_cast<TBasComplex&>(*project->FindFBByPath(u"K1.Slurry")); }
    TRawSilo& Basin(int row) { return *Slurry().Basins().at(size_t(row - 1)); }

    const TSteppedClock clock;
    TCollectedMessages messages;
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"Night.QXP"_s);
    std::unique_ptr<TProject> project;
    std::optional<TPlantCycle> cycle;
    double volume = 300;  // in B1
    int shiftEnds = 0;
};

}  // namespace

TEST_F(Night, TheBooksTheMassesAndTheHoursAreThoseOfTheirShiftAndHour) {
    constexpr double minute = 1.0 / 60, rate = 36;
    StartDoser();
    RunUntil(15, 19, 50);
    EXPECT_NEAR(HoursInHour(), 20 * minute, 0.001);  // half past seven is not the beginning of an hour

    // A dose of twenty minutes runs over the change of shift, and each shift books what it has given.
    Basin(1).UseMode = umDosed;
    Basin(1).VDose = 120;
    Basin(6).UseMode = umReceiver;
    Slurry().Raise(vmStartDosing);
    RunUntil(15, 20, 0, 5);
    const float evening = Basin(1).OutVBVolume;
    EXPECT_EQ(Basin(1).DateEnd, u"15.03.2008 20:00:00");
    EXPECT_NEAR(evening, 59, 1.5);
    RunUntil(15, 20, 10);
    EXPECT_NEAR(Doser().FBIntegr, rate / 6, 0.2);
    EXPECT_NEAR(Doser().HourMass, rate / 6, 0.2);
    EXPECT_NEAR(HoursInShift(), 10 * minute, 0.001);
    RunUntil(15, 20, 30);
    EXPECT_FALSE(Slurry().DosingInProgress);
    EXPECT_NEAR(evening + Basin(1).OutVBVolume, 120, 1.5);

    RunUntil(16, 2, 50);
    EXPECT_NEAR(Doser().FBIntegr, rate * (6 + 50 * minute), 2);
    Restart(60);
    RunUntil(16, 2, 59);
    EXPECT_NEAR(HoursInHour(), 58 * minute, 0.001);
    EXPECT_NEAR(HoursInShift(), 6 + 58 * minute, 0.001);
    EXPECT_NEAR(Doser().HourMass, rate * 58 * minute, 1);
    EXPECT_NEAR(Doser().Feeders1->HourMass, 0.6 * rate * 58 * minute, 1);
    RunUntil(16, 3, 10);
    EXPECT_NEAR(HoursInHour(), 10 * minute, 0.001);
    EXPECT_NEAR(Doser().HourMass, rate / 6, 0.2);

    // Nobody serves the plant while the next shift begins.
    RunUntil(16, 7, 59);
    Restart(120);
    RunUntil(16, 8, 11);
    EXPECT_NEAR(HoursInHour(), 10 * minute, 0.001);
    EXPECT_NEAR(HoursInShift(), 10 * minute, 0.001);
    EXPECT_NEAR(Doser().HourMass, rate / 6, 0.5);
    EXPECT_EQ(messages.Texts, QStringList());

    EXPECT_EQ(shiftEnds, 2);
    Restart(13 * 3600);
    EXPECT_EQ(shiftEnds, 3);
}
