// A line of three feeders against the stand-ins of its instrument and of a concentrator.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/folders.h"
#include "base/format.h"
#include "base/socket.h"
#include "ports/port_settings.h"
#include "support/doser_plant.h"
#include "support/served_plant.h"

namespace {

using namespace std::chrono_literals;

struct DoserLine : testing::Test, TDoserPlant {
    qsizetype Toggles() const { return Instrument.Taken.count("f0k"); }
    void StartIt() {
        ASSERT_TRUE(Settle());
        Order(dcStart);
        ASSERT_TRUE(Await([&] { return Driver.S1; }) && Settle());
    }
    // An instrument that answers is waited for however slow the machine is; one that is known to be silent is not.
    void FallSilent() {
        ASSERT_TRUE(Settle());
        Driver.Limits.Answer = 100ms;
        ASSERT_TRUE(Settle());
        Instrument.Silent = true;
        ASSERT_TRUE(Await([&] { return Driver.AL_IOFAIL; }));
    }
    void ComeBack() {
        Driver.Limits.Answer = 30s;
        Instrument.Silent = false;
        ASSERT_TRUE(Settle() && Settle());
    }
};

struct DoserLineBehindManager : testing::Test, TDoserPlant {
    DoserLineBehindManager() : TDoserPlant(true) {}
    void Run(int cycles) {
        Await([&] { return cycles-- == 0; });
    }
    // Set point and shares go out with each start.
    QByteArray StartsAndStops() const {
        QByteArray codes = Concentrator.Taken;
        codes.removeIf([](char c) { return c != '1' && c != '2'; });
        return codes;
    }
};

}  // namespace

TEST_F(DoserLine, IsStartedGivenSharesStoppedByItsInterlockAndRestarted) {
    ASSERT_TRUE(Settle());
    EXPECT_EQ(Driver.Mass_old, 6001);
    EXPECT_EQ(Driver.Feeders2->Mass_old, 2000);
    Order(dcStart);
    ASSERT_TRUE(Await([&] { return Driver.S1 && Driver.S2; }));
    EnterShares({50, 30, 20});
    ASSERT_TRUE(Await([&] { return !Driver.FSP && Driver.Feeders3->CmpPercent == 20; }));

    Interlock(true);  // for one cycle, most likely in the middle of a request
    Step();
    EXPECT_TRUE(Driver.AL_IL);
    Interlock(false);
    ASSERT_TRUE(Await([&] { return !Driver.S1; }));
    Order(dcStart);
    ASSERT_TRUE(Await([&] { return Driver.S1; }));
    Order(dcResetMass);
    ASSERT_TRUE(Await([&] { return Driver.FBIntegr == 0; }));
    EXPECT_EQ(Toggles(), 3);
    EXPECT_EQ(Instrument.Taken.count("r0k"), 1);
    EXPECT_EQ(Instrument.Load, 0x8000 + 5000);
    EXPECT_EQ(Instrument.Shares, (std::array{10000, 6000, 4000}));
}

// It loses its set point and its shares too: the driver has told it not to keep them.
TEST_F(DoserLine, StandsAfterAPowerCutUntilSomebodyStartsIt) {
    StartIt();
    EnterShares({50, 30, 20});
    ASSERT_TRUE(Await([&] { return !Driver.FSP; }));
    FallSilent();
    Instrument.LosePower();
    Order(dcStart);  // nobody knows when that would come
    ComeBack();
    EXPECT_FALSE(Instrument.Runs || Driver.ADir);
    EXPECT_TRUE(Driver.AL_STOP);
    Order(dcStart);
    ASSERT_TRUE(Await([&] { return Instrument.Runs; }));
    EXPECT_EQ(Instrument.Load, 0x8000 + 5000);
    EXPECT_EQ(Instrument.Shares, (std::array{10000, 6000, 4000}));
    EXPECT_TRUE(Await([&] { return !Driver.AL_STOP; }));
}

TEST_F(DoserLine, AStartThatMeetsAFailureIsDropped) {
    ASSERT_TRUE(Settle());
    Driver.Limits.Answer = 100ms;
    ASSERT_TRUE(Settle());
    Order(dcStart);
    Instrument.Silent = true;
    ASSERT_TRUE(Await([&] { return Driver.AL_IOFAIL; }));
    ComeBack();
    EXPECT_FALSE(Instrument.Runs || Driver.ADir);
}

TEST_F(DoserLine, StandsWhenItIsStoppedAtItsPanelWhateverAProgramGoesOnWriting) {
    StartIt();
    Instrument.Runs = false;
    for (int cycles = 0; cycles < 300; ++cycles) {
        Set(u"Driver"_s, u"ADir"_s, u"1"_s);
        int once = 1;
        Await([&] { return once-- == 0; });
    }
    EXPECT_FALSE(Instrument.Runs);
    EXPECT_TRUE(Driver.AL_STOP);
}

// The mill trips: its relay stops the doser, and the server hears of it too.
TEST_F(DoserLine, IsNotStartedByAStopThatItNoLongerNeeds) {
    StartIt();
    Instrument.Runs = false;
    Interlock(true);
    bool ran = false;
    EXPECT_TRUE(Await([&] { return (ran |= Instrument.Runs) || !Driver.S1; }) && Settle());
    EXPECT_FALSE(ran || Instrument.Runs);
}

TEST_F(DoserLine, KeepsTheHourWhenTheCountersBeginAnew) {
    ASSERT_TRUE(Settle());
    for (int& mass : Instrument.Masses) mass += 3000;
    ASSERT_TRUE(Settle());
    Instrument.Masses = {5, 5, 5};  // cleared at the panel, or lost with the power
    ASSERT_TRUE(Settle());
    EXPECT_EQ(Driver.Feeders1->HourMass, 3000);
    EXPECT_NEAR(Driver.HourMass, 9000, 5);
}

TEST_F(DoserLine, WhatWasOrderedInASilenceGoesOutOnceAfterIt) {
    Instrument.Runs = true;  // as after a restart of the server
    FallSilent();
    EXPECT_TRUE(Driver.ADir && Driver.S1);
    EnterShares({10, 20, 70});
    Set(u"Plant"_s, u"SetPoint"_s, u"6000"_s);
    Order(dcStop);
    Step();
    Driver.Feeders1->EdVal = 99;  // entered, but not ordered
    int cycles = 300;
    ASSERT_TRUE(Await([&] { return !Driver.AL_IOFAIL || --cycles == 0; }));
    EXPECT_TRUE(Driver.AL_IOFAIL && Driver.S1 && Driver.FSP);

    Instrument.Runs = false;  // it has lost its power, so the stop would start it
    ComeBack();
    EXPECT_FALSE(Driver.AL_IOFAIL || Driver.S1 || Driver.FSP);
    EXPECT_EQ(Toggles(), 0);
    EXPECT_EQ(Instrument.Shares, (std::array{2000, 4000, 14000}));
    EXPECT_EQ(Instrument.Load, 0x8000 + 6000);
}

TEST_F(DoserLine, ASilenceThatARequestOutlastsVoidsTheStateToo) {
    Instrument.Runs = true;
    ASSERT_TRUE(Settle());
    Driver.Limits.Answer = 100ms;
    ASSERT_TRUE(Settle());
    Instrument.Meddle = [this](const QByteArray& spelt, QByteArray& answer) {
        if (spelt != "l" || !std::exchange(Instrument.Runs, false)) return;
        answer.clear();  // a short loss of power, between the poll and the stop
        Order(dcStop);
    };
    Set(u"Plant"_s, u"SetPoint"_s, u"6000"_s);
    ASSERT_TRUE(Await([&] { return !Driver.S1 || Toggles() > 0; }));
    EXPECT_EQ(Toggles(), 0);
}

TEST_F(DoserLine, AStartWhoseConfirmationIsSpoiltIsNotSentAgain) {
    ASSERT_TRUE(Settle());
    Instrument.Meddle = [](const QByteArray& spelt, QByteArray& answer) {
        if (spelt == "f0k\x06") answer = "?";
    };
    Order(dcStart);
    ASSERT_TRUE(Await([&] { return Driver.AL_IOFAIL; }));
    ASSERT_TRUE(Settle());
    EXPECT_TRUE(Driver.S1 && !Driver.AL_IOFAIL);
    EXPECT_EQ(Toggles(), 1);
}

TEST_F(DoserLine, ARequestThatAlwaysFailsDoesNotHoldUpAStop) {
    Instrument.Runs = true;
    Instrument.Meddle = [](const QByteArray& spelt, QByteArray& answer) {
        if (spelt == "l") answer = "?";
    };
    ASSERT_TRUE(Settle());
    Interlock(true);
    EXPECT_TRUE(Await([&] { return !Driver.S1; }));
}

TEST_F(DoserLine, AStopThatAlwaysFailsDoesNotHideTheRest) {
    Instrument.Runs = true;
    ASSERT_TRUE(Settle());
    Instrument.Meddle = [](const QByteArray& spelt, QByteArray& answer) {
        if (spelt == "f") answer = "?";
    };
    Order(dcStop);
    EXPECT_TRUE(Settle());
}

TEST_F(DoserLine, ValuesThatDoNotFitAreAnAlarmAndNotSent) {
    Set(u"Plant"_s, u"SetPoint"_s, u"8191500"_s);
    ASSERT_TRUE(Settle());
    EXPECT_TRUE(Driver.AL_IOFAIL);
    Set(u"Plant"_s, u"SetPoint"_s, u"0"_s);
    ASSERT_TRUE(Await([&] { return !Driver.AL_IOFAIL; }));
    EnterShares({50, 400, 20});
    ASSERT_TRUE(Settle());
    EXPECT_TRUE(Driver.AL_IOFAIL && Driver.FSP);
    EXPECT_EQ(Instrument.Taken.join(' '), "l008000k");
}

TEST_F(DoserLine, ThePortIsLeftAtOnceInTheMiddleOfARequest) {
    TCrossPort& spare = Block<TCrossPort>(u"Spare"_s);
    spare.FarEnd.emplace();
    Instrument.Runs = true;
    ASSERT_TRUE(Settle());
    Order(dcManual);
    Step();
    EXPECT_EQ(Line.Connected, psClosed);
    Instrument.Runs = false;  // by hand, at the instrument
    Order(dcComputer);
    ASSERT_TRUE(Settle());
    EXPECT_FALSE(Driver.ADir);
    EXPECT_EQ(Toggles(), 0);
    {
        const TProjectDataLock locked(Project);
        Driver.Refs[size_t(RefNo<&TDriver::Port>() - 1)] = {1, spare.Index};
        Project.InitAllRefs();
        Line.FarEnd->Sent.clear();
        Line.FarEnd->Incoming = {"0"};
    }
    ASSERT_TRUE(Until([&] {
        const TProjectDataLock locked(Project);
        return !spare.FarEnd->Sent.empty();
    }));
    EXPECT_TRUE(Line.FarEnd->Sent.empty() && Line.FarEnd->Incoming.size() == 1);
}

TEST_F(DoserLineBehindManager, IsStartedGivenSharesStoppedByItsInterlockAndRestarted) {
    ASSERT_TRUE(Settle());
    EXPECT_EQ(Concentrator.Load, 50);
    EnterShares({50, 30, 20});
    Order(dcStart);
    ASSERT_TRUE(Await([&] { return Driver.S1 && !Driver.FSP && Driver.Feeders3->CmpPercent == 20; }));
    Interlock(true);
    ASSERT_TRUE(Await([&] { return !Driver.S1; }));
    Order(dcStart);
    Run(100);
    Interlock(false);
    Run(100);
    EXPECT_EQ(StartsAndStops(), "12");
    Order(dcStart);
    ASSERT_TRUE(Await([&] { return Driver.S1; }));

    // The table goes on showing a line that runs.
    Concentrator.Silent = true;
    Interlock(true);
    Run(200);
    EXPECT_EQ(StartsAndStops(), "1212");
    Concentrator.Silent = false;
    ASSERT_TRUE(Await([&] { return !Driver.S1; }));
    Concentrator.Runs = true;  // somebody starts it at the instrument
    ASSERT_TRUE(Await([&] { return !Concentrator.Runs; }));
    Run(100);
    EXPECT_EQ(StartsAndStops(), "12122");
}

TEST_F(DoserLineBehindManager, AnEmptyTableIsNoState) {
    Concentrator.Silent = Concentrator.Runs = true;
    Run(100);
    Concentrator.Silent = false;
    ASSERT_TRUE(Await([&] { return Driver.FBIntegr == 6000; }));
    EXPECT_TRUE(Driver.ADir && Driver.S1);
    EXPECT_EQ(Driver.Mass_old, 6000);
}

TEST_F(DoserLineBehindManager, TheInterlockTakesBackAStartThatWaitsForThePort) {
    ASSERT_TRUE(Settle());
    Line.Close();
    Line.FarEnd.reset();
    Order(dcStart);
    Step();
    Interlock(true);
    Step();
    Line.FarEnd.emplace();
    ASSERT_TRUE(Settle());
    EXPECT_EQ(StartsAndStops(), "2");
}

TEST_F(DoserLineBehindManager, ALongSilenceOnAnOpenPortIsAnAlarm) {
    ASSERT_TRUE(Settle());
    Concentrator.Silent = true;
    Run(500);
    EXPECT_FALSE(Driver.AL_IOFAIL);
    Run(200);
    EXPECT_TRUE(Driver.AL_IOFAIL);
    Concentrator.Silent = false;
    EXPECT_TRUE(Await([&] { return !Driver.AL_IOFAIL; }));
}

TEST_F(DoserLineBehindManager, AFeederThatIsNeverReportedIsAnAlarmAndDoesNotHoldUpAStop) {
    Concentrator.ReportedFeeders = 2;
    Concentrator.Runs = true;
    Interlock(true);
    Run(100);
    EXPECT_FALSE(Concentrator.Runs || Driver.AL_IOFAIL);
    Run(600);
    EXPECT_TRUE(Driver.AL_IOFAIL);
}

TEST(DoserLineOverTcp, AStartWhoseLinkDropsBeforeItsConfirmationIsNotSentAgain) {
    const TSocket listener = ListenTcp({LoopbackIp});
    TLinePlant plant(
        Format(uR"(
    Line : PTCPPort
      .IPAddr = "127.0.0.1"
      .COMPort = %d
      .ConPause = 10%s
      >Port = A.Line)",
               LocalPort(listener), DoserLineText));
    TDriver& driver = plant.Block<TDriver>(u"Driver"_s);
    driver.Limits = {.Answer = 30s, .RetryPause = 1ms, .Look = 1ms};
    TStandInInstrument instrument;
    TSocket socket;
    int connections = 0;
    instrument.Meddle = [&](const QByteArray& spelt, QByteArray& answer) {
        if (spelt != "f0k\x06") return;
        answer.clear();
        socket.Close();
    };
    const auto await = [&](const std::function<bool()>& holds) {
        const auto answered = [&] {
            if (auto accepted = AcceptTcp(listener)) {
                socket = std::move(accepted->first);
                ++connections;
            }
            if (char c = 0; recv(socket.Fd(), &c, 1, MSG_DONTWAIT) == 1) {
                const QByteArray answer = instrument.Hear(c);
                send(socket.Fd(), answer.data(), size_t(answer.size()), MSG_NOSIGNAL);
            }
            return holds();
        };
        return plant.Until(answered, 1);
    };
    ASSERT_TRUE(await([&] { return driver.FBIntegr == 6000; }));
    driver.ADir = true;
    ASSERT_TRUE(await([&] { return driver.S1 && !driver.AL_IOFAIL; }));
    EXPECT_EQ(instrument.Taken.count("f0k"), 1);
    EXPECT_GE(connections, 2);
}

TEST(DoserLineWithoutPort, IsAnAlarmDirectlyAndBehindAManager) {
    for (const bool behindManager : {false, true}) {
        TDoserPlant plant(behindManager);
        plant.Line.FarEnd.reset();
        for (int cycles = 0; cycles < 30; ++cycles) plant.Step();
        EXPECT_TRUE(plant.Driver.AL_IOFAIL) << behindManager;
    }
}

TEST(ServedDoserLine, TalksOverASerialLineAndEndsInTheMiddleOfARequest) {
    const int terminal = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    ASSERT_TRUE(terminal >= 0 && unlockpt(terminal) == 0);
    const QTemporaryDir settings;
    const QString before = SettingsFolder();
    SetSettingsFolder(settings.path());
    PortSettings().SetStr(u"COM2", QString::fromLocal8Bit(ptsname(terminal)));
    SetSettingsFolder(before);

    const QString text =
        u"controller K1\n  aggregate A\n    Line : PComPort"_s + DoserLineText + u"\n      >Port = A.Line\n"_s;
    TServedPlant plant(text.toUtf8(), u"Line.plant"_s, {u"--settings"_s, settings.path()});
    TStandInInstrument instrument;
    EXPECT_TRUE(Until([&] {
        char c = 0;
        if (read(terminal, &c, 1) == 1) {
            const QByteArray answer = instrument.Hear(c);
            EXPECT_EQ(write(terminal, answer.data(), size_t(answer.size())), answer.size());
        }
        return instrument.Load == 0x8000 + 5000;
    }));
    plant.Server.terminate();
    EXPECT_TRUE(plant.Server.waitForFinished(20'000) && plant.Server.exitStatus() == QProcess::NormalExit);
    close(terminal);
}
