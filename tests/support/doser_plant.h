// A line of three feeders whose driver talks over a null modem to a stand-in, and the hands of its operator.
#pragma once

#include "blocks/dosers/driver.h"
#include "ports/line_plant.h"
#include "ports/null_modem.h"
#include "support/doser_stand_ins.h"

inline const QString DoserLineText =
    uR"(
    Plant : PFBData
      @field SetPoint Float Уставка
      @field Interlock Bool Уставка
      .SetPoint = 5000
    F1 : PFeeder
    F2 : PFeeder
    F3 : PFeeder
    Driver : PDriver
      .AEDISCR = 1
      .Tgr = 6000
      >IL0 = A.Plant.Interlock
      >AISP = A.Plant.SetPoint
      >Feeders1 = A.F1
      >Feeders2 = A.F2
      >Feeders3 = A.F3)"_s;

class TDoserPlant : public TLinePlant {
public:
    explicit TDoserPlant(bool behindManager = false)
        : TLinePlant(u"\n    Line : PCrossPort\n    Spare : PCrossPort"_s + DoserLineText +
                     (behindManager ? uR"(
      >LLManager = A.Manager
      >TrCmd = A.Manager.Command2
    Manager : PLLDriver
      >Port = A.Line)"_s
                                    : u"\n      >Port = A.Line"_s)),
          behindManager(behindManager) {
        using namespace std::chrono_literals;
        Line.FarEnd.emplace();
        Driver.Limits = {.Answer = 30s, .RetryPause = 1ms, .Look = 0ms};
    }

    void Set(const QString& block, const QString& field, const QString& value) {
        const TProjectDataLock locked(Project);
        TFB& fb = Block<TFB>(block);
        SetFieldFromText(fb, fb.FieldNumberByName(field), value);
    }
    void Order(TDoserCommand command) { Set(u"Driver"_s, u"Command"_s, QString::number(command)); }
    void Interlock(bool on) { Set(u"Plant"_s, u"Interlock"_s, QString::number(on)); }
    void EnterShares(const std::array<float, 3>& shares) {
        for (int k = 1; k <= 3; ++k) Driver.Feeder(k)->EdVal = shares[size_t(k - 1)];
        Order(dcNewShares);
    }

    // The cycles run and the stand-in answers until the condition holds.
    bool Await(const std::function<bool()>& holds) {
        return Until(
            [&] {
                const TProjectDataLock locked(Project);
                Answer();
                return holds();
            },
            10);
    }
    // Until the driver has read the state twice more, and so gone round all its steps.
    bool Settle() {
        TStandInLine& line = behindManager ? static_cast<TStandInLine&>(Concentrator) : Instrument;
        const auto polled = [&] { return Driver.Feeders3->Mass == float(line.Masses[2]); };
        return (++line.Masses[2], Await(polled)) && (++line.Masses[2], Await(polled));
    }

    TDriver& Driver = Block<TDriver>(u"Driver"_s);
    TCrossPort& Line = Block<TCrossPort>(u"Line"_s);
    TStandInInstrument Instrument;
    TStandInConcentrator Concentrator;

private:
    void Answer() {
        const auto give = [this](const QByteArray& bytes) {
            if (!bytes.isEmpty()) Line.FarEnd->Incoming.push_back(bytes);
        };
        // The concentrator's report is on its way before it hears the command.
        if (behindManager) give(Concentrator.Report());
        for (const QByteArray& piece : std::exchange(Line.FarEnd->Sent, {}))
            behindManager ? Concentrator.Hear(piece) : give(Instrument.Hear(piece.at(0)));
    }

    const bool behindManager;
};
