#include "archive/arc_reader.h"

#include <gtest/gtest.h>
#include <mutex>
#include <semaphore>

#include <QCoreApplication>
#include <QFile>

#include "archive/background_work.h"
#include "archive/hour_writer.h"
#include "base/log.h"
#include "base/pattern.h"
#include "support/made_archive.h"

namespace {

class ArcReader : public testing::Test {
protected:
    // The events as "10:20 a", or the reader's failure.
    QString Read(TDateTime start, TDateTime end, const TArcReadFilter* filter = nullptr) {
        data.Done();
        if (!reader.ReadData(data, filter, start, end, initTime)) return u"failed: "_s + reader.ErrorText;
        QStringList events;
        for (const TArcEvent& e : data.Events)
            events << FormatDateTime(u"hh:nn ", e.Time) + QString::fromLatin1(data.Value(e));
        return events.join(u", "_s);
    }
    static TMadeHour Hour(int hour, const char* value) {
        return TMadeHour{ArcTime(hour), ArcTime(hour, 59, 59)}.Mark(ArcTime(hour, 20)).Record(1, 5, value);
    }

    TMadeArchive archive;
    TArcReader reader{archive.Root()};
    TArcReadData data;
    TDateTime initTime = 0;
    std::mutex logLock;
    QString log;
    TLogScope logging{[this](const QString& line, quint8) {
        const std::scoped_lock lock(logLock);
        log += line + u'\n';
    }};
};

}  // namespace

TEST_F(ArcReader, ReadsFromTheStartOfTheHourToTheFirstMarkBehindTheEnd) {
    EXPECT_EQ(Read(ArcTime(10), ArcTime(11)), u"failed: ");
    archive.Put(Hour(9, "early"));
    archive.Put(Hour(10, "a").Record(1, 5, "hidden", HiddenEventType).Record(1, 5, "b", 200));
    archive.Put(TMadeHour{ArcTime(11), ArcTime(12)}.Record(1, 5, "without a mark"));
    archive.Put(TMadeHour{ArcTime(12), ArcTime(12, 30)}
                    .Mark(ArcTime(12))
                    .Record(1, 5, "c")
                    .Mark(ArcTime(12, 0, 0, 1))
                    .Record(1, 5, "d"));

    EXPECT_EQ(Read(ArcTime(10, 30), ArcTime(12)), u"10:20 a, 10:20 b, 10:20 without a mark, 12:00 c");
    EXPECT_EQ(initTime, ArcTime(10));
    EXPECT_EQ(TInitSection::Read(data.InitSection).Project, QByteArray("project"));
    EXPECT_EQ(data.Stretches.size(), 1u);
    EXPECT_EQ(Read(ArcTime(12), ArcTime(12) + 1e6), u"12:00 c, 12:00 d");
    EXPECT_EQ(Read(1, ArcTime(9, 30)), u"09:20 early");
    EXPECT_EQ(Read(ArcTime(7), ArcTime(8)), u"failed: ");
    EXPECT_EQ(Read(ArcTime(13), ArcTime(14)), u"failed: ");
    EXPECT_NE(Read(ArcTime(11), ArcTime(10)), u"failed: ");
}

TEST_F(ArcReader, FiltersByFieldAndEventType) {
    archive.Put(Hour(10, "a").Record(1, 4, "b").Record(1, 5, "c", 14).Record(2, 5, "d").Record(1, 5, "e", 16));
    TArcReadFilter filter;
    EXPECT_EQ(Read(ArcTime(10), ArcTime(11), &filter), u"10:20 a, 10:20 b, 10:20 d");
    filter.Add(1, 5);
    EXPECT_EQ(Read(ArcTime(10), ArcTime(11), &filter), u"10:20 a");
    filter.EventTypes = 0xFFFE;
    EXPECT_EQ(Read(ArcTime(10), ArcTime(11), &filter), u"10:20 c");
}

TEST_F(ArcReader, ABadHourIsNamedAndLeavesAGap) {
    const QByteArray good = Hour(11, "lost").Bytes();
    const QByteArray bad[] = {good.first(100), good.chopped(1), good + "x", Hour(60, "of another day").Bytes()};
    TMadeHour later = Hour(12, "b"), restarted = Hour(13, "c");
    later.Slice.Add({{1, 5, 0}, 0, 77});
    later.Slice.Add({{1, 6, 1}, 0, 78});
    restarted.FirstTime = ArcTime(13, 10);
    archive.Put(Hour(10, "a"));
    archive.Put(later);
    archive.Put(restarted);
    TArcReadFilter filter;
    filter.Add(1, 5);
    for (const QByteArray& bytes : bad) {
        log.clear();
        archive.Put(ArcTime(11), bytes);
        EXPECT_EQ(Read(ArcTime(10), ArcTime(14), &filter), u"10:20 a, 12:20 b, 13:20 c");
        EXPECT_TRUE(log.contains(archive.FileName(ArcTime(11))));
        ASSERT_EQ(data.Stretches.size(), 3u);
        const TArcStretch& second = data.Stretches[1];
        EXPECT_EQ(std::tuple(second.From, second.To, second.FirstEvent),
                  std::tuple(ArcTime(12), ArcTime(12, 59, 59), 1u));
        ASSERT_EQ(second.Slice.size(), 1u);
        EXPECT_EQ(second.Slice[0].Value, 77u);
    }
    EXPECT_EQ(Read(ArcTime(11), ArcTime(11, 30)), u"");
    EXPECT_EQ(initTime, 0);
}

TEST_F(ArcReader, AnHourThatEndedEarlyIsNotContinuedByTheNext) {
    TMadeHour stopped = Hour(10, "a"), next = Hour(11, "b");
    stopped.LastTime = ArcTime(10, 40);
    next.Slice.Add({{1, 5, 0}, 0, 77});
    archive.Put(stopped);
    archive.Put(next);
    TArcReadFilter filter;
    filter.Add(1, 5);
    Read(ArcTime(10), ArcTime(12), &filter);
    ASSERT_EQ(data.Stretches.size(), 2u);
    EXPECT_EQ(data.Stretches[0].To, ArcTime(10, 40));
    EXPECT_EQ(data.Stretches[1].Slice.size(), 1u);
}

TEST_F(ArcReader, AClockThatWasPutBackHidesNothing) {
    archive.Put(TMadeHour{ArcTime(10), ArcTime(10, 55)}
                    .Mark(ArcTime(10, 5))
                    .Record(1, 5, "a")
                    .Mark(ArcTime(10, 50))
                    .Record(1, 5, "b")
                    .Mark(ArcTime(10, 10))
                    .Record(1, 5, "c")
                    .Mark(ArcTime(10, 55))
                    .Record(1, 5, "d"));
    EXPECT_EQ(Read(ArcTime(10), ArcTime(10, 30)), u"10:05 a, 10:10 c");
}

// Else a trend would draw a line from ten to ten to eleven, where nobody has been yet.
TEST_F(ArcReader, AnHourThatAWrongClockBeganKnowsNothingOfTheTimeBefore) {
    archive.Put(Hour(9, "a"));
    archive.Put(TMadeHour{ArcTime(10), ArcTime(10, 52)}
                    .Mark(ArcTime(10, 50))
                    .Record(1, 5, "b")
                    .Mark(ArcTime(10, 52))
                    .Record(1, 5, "c")
                    .Mark(ArcTime(10))
                    .Record(1, 5, "d")
                    .Mark(ArcTime(10, 2))
                    .Record(1, 5, "e"));
    Read(ArcTime(9), ArcTime(11));
    QStringList spans;
    for (const TArcStretch& stretch : data.Stretches)
        spans << FormatDateTime(u"hh:nn"_s, stretch.From) + u'-' + FormatDateTime(u"hh:nn"_s, stretch.To);
    EXPECT_EQ(spans.join(u' '), u"09:00-09:59 10:50-10:52 10:00-10:02");
}

TEST_F(ArcReader, OnlyTheFirstFileGivesTheInitSection) {
    TMadeHour bare = Hour(10, "a");
    bare.Project.clear();
    archive.Put(bare);
    archive.Put(Hour(11, "b"));
    EXPECT_EQ(Read(ArcTime(10), ArcTime(12)), u"10:20 a, 11:20 b");
    EXPECT_TRUE(data.InitSection.isEmpty());
    EXPECT_EQ(initTime, 0);
}

TEST_F(ArcReader, AFailedReadKeepsNothing) {
    archive.Put(Hour(10, "a"));
    archive.Put(Hour(11, "b"));
    TMadeHour broken = Hour(12, "c");
    broken.Records.Cut(broken.Records.Pos() - 1);
    archive.Put(broken);
    EXPECT_NE(Read(ArcTime(10), ArcTime(13)), u"failed: ");
    EXPECT_TRUE(data.Events.empty() && data.InitSection.isEmpty() && !reader.ErrorText.isEmpty());

    reader.MaxEvents = 1;
    EXPECT_EQ(Read(ArcTime(10), ArcTime(10, 50)), u"10:20 a");
    EXPECT_TRUE(Read(ArcTime(10), ArcTime(11, 50)).startsWith(u"failed: недостаточно памяти."));
}

TEST_F(ArcReader, BoundsPassOverBadOutermostFiles) {
    archive.Put(ArcTime(8), Hour(80, "of another day").Bytes());
    archive.Put(ArcTime(9), "short");
    archive.Put(Hour(10, "a"));
    archive.Put(Hour(11, "b"));
    archive.Put(ArcTime(12), TMadeHour{ArcTime(12), std::nan("")}.Bytes());
    ASSERT_TRUE(QFile::link(u"/nowhere"_s, archive.FileName(ArcTime(13))));
    WriteWholeFile(GetArcPath(archive.Root(), false, ArcTime(10)) + u"copy.HAR"_s, Hour(20, "copy").Bytes());
    GetArcPath(archive.Root(), true, ArcTime(10) + 400);
    reader.OpenRetryDelay = {};
    const TDateRange bounds = reader.GetArcBounds();
    EXPECT_EQ(std::pair(bounds.From, bounds.To), std::pair(ArcTime(10), ArcTime(11, 59, 59)));
    EXPECT_TRUE(log.contains(u"TArcReader.GetHourArc: Ошибка открытия "_s + archive.FileName(ArcTime(13))));
    EXPECT_TRUE(log.contains(u"TArcReader.GetHourArc: Ошибка чтения "_s + archive.FileName(ArcTime(9))));
}

TEST_F(ArcReader, WindowsOpenAtThePresentAlsoBehindHoursOfAClockThatWasAhead) {
    const TDateTime now = Now();
    EXPECT_EQ(EndOfPast({now - 9, now - 3}, now, false), now - 3);
    EXPECT_EQ(EndOfPast({now - 9, now + 0.1}, now, false), now + 0.1);
    EXPECT_EQ(EndOfPast({now - 9, now + 0.1}, now, true), now);
    EXPECT_EQ(EndOfPast({now - 9, now + 0.04}, now, true), now + 0.04);  // put back by an hour in autumn
    EXPECT_EQ(EndOfPast({now - 9, now + 200}, now, false), now);
    EXPECT_EQ(EndOfPast({now + 100, now + 200}, now, false),
              now + 200);  // here it is this machine's clock that is wrong
}

TEST_F(ArcReader, GivesBackWhatWasWrittenAcrossTheEndsOfHourDayMonthAndYear) {
    const TDateTime start = JoinDateTime({2007, 12, 31, 21, 30}), step = 7.001 / 86400;
    constexpr int count = 3000;
    THourWriter writer(archive.Root(), [] { return TInitSection{"project", ""}.Write(); });
    for (int i = 0; i < count; ++i) writer.Add(start + i * step, 1, 5, 0, QByteArray::number(i * 17));
    writer.Save(start + count * step);
    ASSERT_TRUE(reader.ReadData(data, nullptr, start, start + 1, initTime));
    ASSERT_EQ(data.Events.size(), size_t(count));
    for (int i = 0; i < count; ++i) {
        ASSERT_EQ(data.Events[i].Time, start + i * step);
        ASSERT_EQ(data.Value(data.Events[i]), QByteArray::number(i * 17));
    }
    EXPECT_EQ(data.Stretches.size(), 1u);
}

TEST(BackgroundRead, ANewerReadSupersedesOneThatHangs) {
    const auto release = std::make_shared<std::binary_semaphore>(0);
    const auto stopped = std::make_shared<std::promise<bool>>();
    std::vector<int> results;
    const auto take = [&](std::future<int> result) { results.push_back(result.get()); };
    TBackgroundWork read;
    const auto finish = [&] {
        while (read.Busy()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    };
    read.Start(
        [=](std::stop_token stop) {
            release->acquire();
            stopped->set_value(stop.stop_requested());
            return 1;
        },
        take);
    read.Start([](std::stop_token) { return 2; }, take);
    finish();
    release->release();
    EXPECT_TRUE(stopped->get_future().get());
    read.Start([](std::stop_token) -> int { throw EArcError(u"failed"_s); },
               [&](std::future<int> result) { EXPECT_THROW(result.get(), EArcError); });
    finish();
    EXPECT_EQ(results, std::vector{2});
}
