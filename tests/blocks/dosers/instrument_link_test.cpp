// The dialogue with a doser's instrument, and what a bad line does to it.
#include "blocks/dosers/instrument_link.h"

#include <gtest/gtest.h>

#include "support/doser_stand_ins.h"

namespace {

using namespace std::chrono_literals;

struct InstrumentLink : testing::Test, TInstrumentLine {
    bool Write(char c) override {
        written += c;
        answers += instrument.Hear(c);
        return true;
    }
    std::optional<char> Read() override {
        if (answers.isEmpty()) return {};
        const char c = answers.at(0);
        answers.remove(0, 1);
        return c;
    }
    // The answer to the last character of a text that begins so and is so long is replaced, so many times.
    void Spoil(const QByteArray& start, qsizetype length, const QByteArray& by, int times) {
        instrument.Meddle = [=](const QByteArray& spelt, QByteArray& answer) mutable {
            if (spelt.startsWith(start) && spelt.size() == length && times-- > 0) answer = by;
        };
    }

    TStandInInstrument instrument;
    QByteArray written, answers;
    std::stop_source abort;
    TVantorLink link{*this, {0ms, 0ms, 0ms}, abort.get_token()};
};

}  // namespace

TEST_F(InstrumentLink, ValuesAreWrittenInTheirRangeOrNotAtAll) {
    answers = "late";
    EXPECT_TRUE(link.SetValue(2, 50));
    EXPECT_EQ(written, "p022710k\x06");
    const std::pair<double, QByteArray> loads[] = {{8191, "1fff"},  {8192, "2333"},   {81910, "3fff"},
                                                   {81911, "4333"}, {819101, "6333"}, {8191499, "7fff"},
                                                   {-1, "0000"}};
    for (const auto& [load, digits] : loads) {
        EXPECT_TRUE(link.SetLoad(load, false));
        EXPECT_EQ(instrument.Taken.last(), "l00" + digits + 'k');
    }
    EXPECT_TRUE(link.SetLoad(1, true));
    EXPECT_EQ(instrument.Taken.last(), "l008001k");

    written.clear();
    EXPECT_FALSE(link.SetLoad(8191500, false) || link.SetValue(1, 327.68) || link.SetValue(1, -1));
    EXPECT_EQ(written, "");
}

TEST_F(InstrumentLink, AStartIsRepeatedOnlyAfterAWrongEcho) {
    struct TCase {
        int At;
        QByteArray Answer;
        bool Confirmed;
        int Taken;
    };
    for (const TCase& c : {TCase{2, "?", true, 1}, {2, "", false, 0}, {4, "", false, 1}, {4, "?", false, 1}}) {
        instrument.Taken.clear();
        instrument.Runs = false;
        Spoil("f", c.At, c.Answer, 1);
        TVantorLink once(*this, {0ms, 0ms, 0ms}, abort.get_token());
        EXPECT_EQ(once.Switch(1, true), c.Confirmed) << c.At;
        EXPECT_EQ(instrument.Taken.size(), c.Taken) << c.At;
        EXPECT_EQ(once.HasSwitched(), c.Taken > 0) << c.At;
    }
}

TEST_F(InstrumentLink, SwitchesOnlyWhatIsOtherwise) {
    EXPECT_TRUE(link.Switch(1, false));
    instrument.Runs = true;
    EXPECT_TRUE(link.Switch(1, true));
    EXPECT_TRUE(instrument.Taken.isEmpty());
    EXPECT_TRUE(link.Switch(1, false));
    EXPECT_FALSE(instrument.Runs);

    // After a silence a stop is still wanted, a start no more.
    Spoil("d", 1, "", 1);
    EXPECT_FALSE(link.Switch(1, true) || instrument.Runs);
    instrument.Runs = true;
    EXPECT_TRUE(link.Switch(1, false));
    EXPECT_FALSE(instrument.Runs);
}

TEST_F(InstrumentLink, ThreeFailedAttemptsOrAnAbortAreAFailure) {
    Spoil("e", 2, "?", 2);
    EXPECT_TRUE(link.ResetFault());
    Spoil("e", 2, "?", 3);
    EXPECT_FALSE(link.ResetFault());
    abort.request_stop();
    EXPECT_FALSE(link.Sync() || link.ResetMass() || link.ReadState(1));
    EXPECT_EQ(instrument.Taken, QByteArrayList{"e0k"});
}

TEST_F(InstrumentLink, AStateCountsOnlyWhenItIsWhole) {
    instrument.Runs = true;
    instrument.Masses[1] = -2;
    instrument.Shares[1] = 5100;
    const std::pair<int, QByteArray> faults[] = {{9, "F"}, {15, ""}, {23, "0"}};
    for (const auto& [at, answer] : faults) {
        Spoil("d", at, answer, 3);
        EXPECT_FALSE(link.ReadState(2)) << at;
    }
    Spoil("d", 9, "F", 2);
    const std::optional<TFeederState> state = link.ReadState(2);
    ASSERT_TRUE(state);
    EXPECT_EQ(std::tuple(state->Status, state->Mass, state->CompPercent, state->LoadPercent),
              std::tuple(0x18, -2, 25.5f, 63.f));
}
