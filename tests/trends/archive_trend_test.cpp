#include <random>

#include <QComboBox>
#include <QLineEdit>

#include "plant/cycle.h"
#include "plant/plant_archive.h"
#include "trends/dialogs/archive_dates_dialog.h"
#include "trends/trend_stage.h"

namespace {

class ArchiveTrend : public TTrendStage {
protected:
    // An hour in which the field has this value at first, and then these.
    TMadeHour Hour(int hour, QStringView path, double first, std::initializer_list<std::pair<int, double>> byMinute) {
        const TTagInfo& info = session->Info(session->Find(path));
        TMadeHour made{ArcTime(hour), ArcTime(hour, 59, 59)};
        AddToSlice(made, path, first);
        for (const auto& [minute, value] : byMinute)
            made.Mark(ArcTime(hour, minute)).Record(info.FB, info.Field, TFieldValue::Of(info.Kind, value).ToBytes());
        return made;
    }
    void AddToSlice(TMadeHour& hour, QStringView path, double value) {
        const int tag = session->Find(path);
        hour.Slice.AddField(session->Addr(tag), TFieldValue::Of(session->Info(tag).Kind, value), 0);
    }
    THistTrend& Read(const QStringList& names, TDateRange window) {
        auto& trend = Show<THistTrend>(names);
        trend.Window = window;
        trend.ReadArchive();
        EXPECT_TRUE(Until([&] { return !trend.IsBusy(); }));
        return trend;
    }
    // What the archive tells of a field that has had these values in a running plant.
    const TGraphDataList& Followed(const QString& name, TDateTime start, TDateTime step, int steps, auto valueAt) {
        TServedProject served(NewProject(), start);
        TPlantArchive history(archive.Root(), served);
        void* const field = served.Tags().Info(served.Tags().Find(name)).Address;
        for (int i = 0; i <= steps; ++i) {
            const TDateTime now = start + i * step;
            TFieldValue::Of(fdtFloat, valueAt(i)).Write(field);
            history.Enter(now);
            served.Tags().Refresh(now, [&](int tag) { history.Note(tag, now); });
        }
        EXPECT_TRUE(history.Save(start + steps * step));
        return Read({name}, {start, start + 1}).Charts().at(0)->Channels[0];
    }
    QString Curve(TDateRange window) {
        const THistTrend& trend = Read({"K.A.D.Sum"}, window);
        return trend.Charts().empty() ? Told() : PointsText(trend.Charts()[0]->Channels[0]);
    }
};

}  // namespace

TEST_F(ArchiveTrend, TheCurveHoldsEachValueUntilTheNext) {
    TMadeHour hour = Hour(10, u"K.A.D.Sum", 5, {{20, 7}, {40, 6}});
    const TTagInfo& sum = session->Info(session->Find(u"K.A.D.Sum"));
    archive.Put(hour.Record(sum.FB, sum.Field, "xy"));
    archive.Put(Hour(11, u"K.A.D.Sum", 6, {{10, 1}, {10, 2}, {20, NAN}, {30, 3}}));
    EXPECT_EQ(Curve({ArcTime(10), ArcTime(11)}), "10:00 5, 10:20 5, 10:20 7, 10:40 7, 10:40 6, 11:00 6");
    EXPECT_EQ(Curve({ArcTime(10, 30), ArcTime(10, 40)}), "10:30 7, 10:40 7, 10:40 6");
    EXPECT_EQ(Curve({ArcTime(10, 45), ArcTime(10, 50)}), "10:45 6, 10:50 6");
    EXPECT_EQ(Curve({ArcTime(11, 7), ArcTime(11, 40)}),
              "11:07 6, 11:10 6, 11:10 1, 11:10 2, 11:20 2, 11:20 -, 11:30 -, 11:30 3, 11:40 3");
}

TEST_F(ArchiveTrend, AfterTheClockWasPutBackTheLaterValuesCountWhereTheyReach) {
    // Ten minutes under a clock that was 40 minutes ahead.
    archive.Put(Hour(10, u"K.A.D.Sum", 1, {{10, 2}, {50, 8}, {55, 9}, {20, 3}, {40, 4}, {59, 5}}));
    EXPECT_EQ(Curve({ArcTime(10), ArcTime(11)}),
              "10:00 1, 10:10 1, 10:10 2, 10:20 2, 10:20 -, 10:20 3, 10:40 3, 10:40 4, 10:59 4, 10:59 5, 11:00 5");
    // Ten minutes under one that was half an hour behind.
    archive.Put(Hour(10, u"K.A.D.Sum", 1, {{10, 2}, {50, 3}, {20, 4}, {30, 5}}));
    EXPECT_EQ(Curve({ArcTime(10), ArcTime(10, 55)}),
              "10:00 1, 10:10 1, 10:10 2, 10:20 2, 10:20 -, 10:20 4, 10:30 4, 10:30 5, 10:30 2, 10:50 2, 10:50 3");
    // The hour was begun by one that was 45 minutes ahead.
    archive.Put(Hour(10, u"K.A.D.Sum", 1, {{50, 8}, {55, 9}, {5, 3}, {20, 4}}));
    EXPECT_EQ(Curve({ArcTime(10), ArcTime(11)}),
              "10:05 3, 10:20 3, 10:20 4, 10:20 -, 10:50 -, 10:50 8, 10:55 8, 10:55 9");
    // What changed last has stayed so since the clock was put back, though its time is still to come.
    TMadeHour quiet = Hour(10, u"K.A.D.Sum", 1, {{10, 2}, {50, 8}});
    archive.Put(quiet.Mark(ArcTime(10, 20)).Record(1, 200, "else").Mark(ArcTime(10, 25)));
    EXPECT_EQ(Curve({ArcTime(10), ArcTime(10, 25)}), "10:00 1, 10:10 1, 10:10 2, 10:20 2, 10:20 -, 10:20 8, 10:25 8");
}

TEST_F(ArchiveTrend, WhereTheArchiveHasNothingTheLineHasAGap) {
    archive.Put(Hour(8, u"K.A.D.Sum", 0, {}));
    archive.Put(Hour(10, u"K.A.D.Sum", 1, {}));
    archive.Put(ArcTime(11), "damaged");
    TMadeHour restarted{ArcTime(12, 15), ArcTime(12, 45)};
    for (int i = 0; i < 70'000; ++i) restarted.Slice.Add({});
    AddToSlice(restarted, u"K.A.D.Sum", 4);
    archive.Put(restarted);
    EXPECT_EQ(Curve({ArcTime(9, 30), ArcTime(14)}), "10:00 1, 10:59 1, 10:59 -, 12:15 -, 12:15 4, 12:45 4");

    auto& trend = Elem<THistTrend>(*frame, u"Trend");
    trend.MoveCursor(*trend.Charts()[0], ArcTime(11, 30));
    EXPECT_TRUE(Titles(*trend.Charts()[0]).startsWith("Узел(Sum)|15 "));
    EXPECT_TRUE(std::isnan(trend.Charts()[0]->Channels[0].NearestValue(ArcTime(9, 45)))) << "before the first value";
}

TEST_F(ArchiveTrend, AServerThatWasAwayOrHungLeavesAGapInItsHour) {
    std::optional<TServedProject> served;
    std::optional<TPlantArchive> history;
    const auto start = [&] {
        history.reset();
        served.emplace(NewProject(), ArcTime(10));
        history.emplace(archive.Root(), *served);
    };
    const auto run = [&](int firstMinute, int lastMinute, double value) {
        TFieldValue::Of(fdtFloat, value).Write(served->Tags().Info(served->Tags().Find(u"K.A.D.Sum")).Address);
        for (int second = firstMinute * 60; second <= lastMinute * 60; second += 30) {
            const TDateTime now = ArcTime(10, second / 60, second % 60);
            history->Enter(now);
            served->Tags().Refresh(now, [&](int tag) { history->Note(tag, now); });
        }
        ASSERT_TRUE(history->Save(ArcTime(10, lastMinute)));
    };
    start();
    run(5, 10, 5);
    start();
    run(20, 21, 5);
    run(40, 41, 8);
    start();
    run(50, 55, 8);
    EXPECT_EQ(Curve({ArcTime(10), ArcTime(11)}),
              "10:05 5, 10:10 5, 10:10 -, 10:20 -, 10:20 5, 10:21 5, 10:21 -, 10:40 -, 10:40 8, 10:41 8, 10:41 -, "
              "10:50 -, 10:50 8, 10:55 8");
    EXPECT_EQ(Curve({ArcTime(10, 52), ArcTime(10, 54)}), "10:52 8, 10:54 8");
}

TEST_F(ArchiveTrend, ShowsWhatTheServerWroteAcrossTheEndOfAYear) {
    const TDateTime start = JoinDateTime({2007, 12, 31, 22, 30}), step = 10.0 / 86400;
    constexpr int steps = 1000;
    const TGraphDataList& channel = Followed(u"K.A.L1.XI"_s, start, step, steps, [](int i) { return i * 0.25; });
    for (int i = 0; i < steps; ++i)
        for (const double part : {0.0, 0.05, 0.95})
            ASSERT_EQ(channel.NearestValue(start + (i + part) * step), i * 0.25) << i;
}

// It creeps on in every cycle, and a program may begin it anew in the midst of a minute.
TEST_F(ArchiveTrend, OfASumFewRecordsTellTheCourseAndTheEnd) {
    const TDateTime start = ArcTime(10, 20), second = 1.0 / 86400;
    constexpr int batch = 2440, seconds = 4800;
    const TGraphDataList& sum = Followed(u"K.A.D.Sum"_s, start, second, seconds, [](int i) { return i % batch; });
    EXPECT_LT(sum.Points->Count(), 1000u);
    for (int i = 0; i < seconds; ++i) {
        ASSERT_NEAR(sum.NearestValue(start + (i + 0.5) * second), i % batch, 60) << i;
    }
    EXPECT_EQ(sum.NearestValue(ArcTime(11) - second / 2), 2399) << "of the hour";
    EXPECT_EQ(sum.Points->Span(0, sum.Points->Count()).Max, batch - 1) << "of a batch";
    EXPECT_EQ(sum.NearestValue(start + seconds * second), seconds - batch) << "when the server ends";
}

// As of a sensor that trembles while its machine stands.
TEST_F(ArchiveTrend, AMeanAroundZeroFillsNoArchive) {
    std::minstd_rand noise;
    double sum = 0;
    const auto meanAt = [&](int i) {
        sum += int(noise() % 201) - 100;
        return sum / (i + 1);
    };
    EXPECT_LT(Followed(u"K.A.D.Sum"_s, ArcTime(10), 0.1 / 86400, 10'000, meanAt).Points->Count(), 500u);
}

TEST_F(ArchiveTrend, WhatCannotBeReadIsTold) {
    EXPECT_EQ(Curve({ArcTime(10), ArcTime(11)}),
              "Архив по указанному пути (" + archive.Root() + ") отсутствует, либо к нему нет доступа.");
    TMadeHour bare = Hour(10, u"K.A.D.Sum", 5, {});
    bare.Project.clear();
    archive.Put(bare);
    archive.Put(Hour(14, u"K.A.D.Sum", 5, {}));
    const std::pair<TDateRange, QString> cases[] = {
        {{0, 0}, "Неверные границы архива"},
        {{ArcTime(11), ArcTime(10)}, "Неверные границы архива"},
        {{0, ArcTime(10)}, "Неверная нижняя граница архива."},
        {{ArcTime(12), ArcTime(13)}, "В архиве нет записей за это время."},
        {{ArcTime(10), ArcTime(11)}, "В часовом архиве отсутствует заголовок секции инициализации."},
    };
    for (const auto& [window, text] : cases) EXPECT_EQ(Curve(window).left(text.size()), text);
}

TEST_F(ArchiveTrend, TheCursorTellsTheValuesAlsoWithoutTheProject) {
    TMadeHour hour = Hour(10, u"K.A.D.Code", 3, {{40, 255}});
    AddToSlice(hour, u"K.A.D.Sum", 8);
    AddToSlice(hour, u"K.A.D.Fault", 1);
    archive.Put(hour);
    auto& trend = Read({"K.A.D.Code K.A.D.Sum K.A.D.Fault"}, {ArcTime(10), ArcTime(11)});
    LoseLink();
    ASSERT_EQ(trend.Charts().size(), 3u);
    EXPECT_EQ(trend.EventCount(), 1u);
    TTrendChart &code = *trend.Charts()[0], &sum = *trend.Charts()[1];
    const QString day = FormatDateTime(u"'|'dd mmm yyyy ", ArcTime(10));
    EXPECT_EQ(Titles(code), "Узел(Code) = 3" + day + "10:30:00.000");
    EXPECT_EQ(Axis(sum), "-0.4 8.4");

    QCoreApplication::processEvents();
    const QRect plot = code.View.PlotRect();
    ClickMouse(code.View, {plot.left() + plot.width() * 9 / 10, plot.center().y()});
    EXPECT_TRUE(Titles(code).startsWith("Узел(Code) = 255" + day + "10:5"));
    Choose(trend, &code, "Синхронизация");
    EXPECT_TRUE(Titles(sum).startsWith("Узел(Sum) = 8.00 " + day + "10:5"));
    EXPECT_TRUE(Titles(*trend.Charts()[2]).startsWith("Узел(Fault) = Авария" + day + "10:5"));
    trend.MoveCursor(sum, ArcTime(12));
    EXPECT_EQ(Titles(sum), "Узел(Sum)| ");

    trend.Window = {ArcTime(10, 30), ArcTime(10, 50)};  // another time, while the link is still away
    trend.ReadArchive();
    ASSERT_TRUE(Until([&] { return !trend.IsBusy(); }));
    ASSERT_EQ(trend.Charts().size(), 3u);
    EXPECT_EQ(PointsText(trend.Charts()[0]->Channels[0]), "10:30 3, 10:40 3, 10:40 255, 10:50 255");
    EXPECT_EQ(Told(), "");
}

TEST_F(ArchiveTrend, TheMenuLoadsAWindowAndAClosedFrameDropsItsRead) {
    archive.Put(Hour(10, u"K.A.D.Sum", 5, {{20, 7}}));
    auto& trend = Show<THistTrend>({"K.A.D.Sum"});
    int changes = 0;
    trend.OnChangeTime = [&] { ++changes; };
    Choose(trend, nullptr, "Загрузить архив");
    ASSERT_TRUE(Until([&] { return OpenDialog(trend); }));
    Press(*OpenDialog(trend), "OK");
    ASSERT_TRUE(Until([&] { return changes == 1; }));
    EXPECT_EQ(PointsText(trend.Charts().at(0)->Channels[0]), "10:00 5, 10:20 5, 10:20 7, 11:00 7");

    trend.AutoCreate = true;
    trend.SetNamesList({"K.A.D.On"});
    trend.SetNamesList({"K.A.D.Sum K.A.D.On"});
    ASSERT_TRUE(Until([&] { return !trend.IsBusy(); }));
    EXPECT_EQ(std::pair(changes, trend.Charts().size()), std::pair(2, size_t(2)));
    trend.ReadArchive();
    frame.reset();
    EXPECT_EQ(Told(), "");
}

TEST_F(ArchiveTrend, OnAFrameItOpensWithTheLastTwelveHours) {
    const TDateTime before = Now();
    const auto& trend = Show<THistTrend>({"K.A.D.Sum"}, "AutoCreate = True");
    EXPECT_TRUE(trend.IsBusy());
    EXPECT_NEAR(trend.Window.To, before, 0.05);
    EXPECT_NEAR(trend.Window.To - trend.Window.From, 0.5, 1e-6);
}

TEST_F(ArchiveTrend, AFrameThatIsCalledUpAgainShowsThePresent) {
    archive.Put(TMadeHour{HourStart(Now()), Now()});
    auto& trend = Show<THistTrend>({"K.A.D.Sum"}, "AutoCreate = True");
    const TSteppedClock clock;
    const auto readsAfter = [&trend](double minutes) {
        EXPECT_TRUE(Until([&] { return !trend.IsBusy(); }));
        QEvent left(QEvent::WindowDeactivate), cameBack(QEvent::WindowActivate);
        QCoreApplication::sendEvent(trend.Widget(), &left);
        TSteppedClock::Tick += quint32(minutes * 6000);
        QCoreApplication::sendEvent(trend.Widget(), &cameBack);
        return trend.IsBusy();
    };
    EXPECT_FALSE(readsAfter(0.5));
    EXPECT_TRUE(readsAfter(2));
    ASSERT_TRUE(Until([&] { return !trend.IsBusy(); }));
    ClickMouse(trend.Charts()[0]->View, trend.Charts()[0]->View.PlotRect().center());
    EXPECT_FALSE(readsAfter(30));
    EXPECT_TRUE(readsAfter(90));
    EXPECT_EQ(Told(), "");
}

TEST_F(ArchiveTrend, AFailedReadLeavesTheCurvesAndTheNextVisitTriesAgain) {
    archive.Put(TMadeHour{HourStart(Now()), Now()});
    const QString folder = archive.Root() + u"Archive"_s, away = archive.Root() + u"away"_s;
    auto& trend = Show<THistTrend>({"K.A.D.Sum"}, "AutoCreate = True");
    ASSERT_TRUE(Until([&] { return !trend.IsBusy(); }));
    const TSteppedClock clock;
    const auto visit = [&] {
        QEvent left(QEvent::WindowDeactivate), cameBack(QEvent::WindowActivate);
        QCoreApplication::sendEvent(trend.Widget(), &left);
        TSteppedClock::Tick += 12'000;
        QCoreApplication::sendEvent(trend.Widget(), &cameBack);
        EXPECT_TRUE(trend.IsBusy());
        EXPECT_TRUE(Until([&] { return !trend.IsBusy(); }));
        return Told().section(u" ("_s, 0, 0);
    };
    const TDateTime shown = trend.Window.To;
    ASSERT_TRUE(QFile::rename(folder, away));
    EXPECT_EQ(visit(), "Архив по указанному пути");
    EXPECT_EQ(visit(), "") << "a second box would lie on the first";
    EXPECT_EQ(trend.Charts().size(), 1u);
    EXPECT_EQ(trend.Window.To, shown);
    ASSERT_TRUE(QFile::rename(away, folder));
    ServerTime = shown + 1.0 / 24;  // the present is the plant's
    visit();
    EXPECT_NEAR(trend.Window.To, ServerTime, 1e-6);
}

TEST_F(ArchiveTrend, AFieldThatWasNotArchivedHasNoCurve) {
    for (const int hour : {9, 10, 11}) {
        const auto project = NewProject();
        const TProjectScope bound(project.get());
        TFB& fb = *project->FindFBByPath(u"K.A.D");
        TFieldState& state = fb.States[size_t(fb.FieldNumberByName(u"Count") - 1)];
        state.Archive = hour != 10;
        state.StateFlags |= 1;
        TMadeHour made = Hour(hour, u"K.A.D.Count", hour, {});
        made.Project = project->Save();
        archive.Put(made);
    }
    const auto curve = [this](TDateRange window) {
        const TTrendChart& chart = *Read({"K.A.D.Count"}, window).Charts().at(0);
        return PointsText(chart.Channels[0]) + u'|' + Titles(chart).section(u'|', 0, 0);
    };
    EXPECT_EQ(curve({ArcTime(9), ArcTime(12)}), "09:00 9, 09:59 9, 09:59 -, 11:00 -, 11:00 11, 12:00 11|Узел(Count)");
    EXPECT_EQ(curve({ArcTime(10), ArcTime(10, 50)}), "|Узел(Count): не архивируется");
}

// A field more moves the numbers of all behind it, and a block has another name since.
TEST_F(ArchiveTrend, AfterTheWorksWereChangedEachCurveIsItsOwnFields) {
    const auto former = NewProject({{u"      @field On Bool\n"_s, {}}, {u"    D : "_s, u"    Old : "_s}});
    const TTagSession before(former);
    TMadeHour hour{ArcTime(9), ArcTime(9, 59, 59)};
    hour.Project = former->Save();
    for (const auto& [name, value] : {std::pair(u"Count", 3), {u"Sum", 5}}) {
        const int tag = before.Find(u"K.A.Old."_s + QString::fromUtf16(name));
        hour.Slice.AddField(before.Addr(tag), TFieldValue::Of(before.Info(tag).Kind, value), 0);
        hour.Mark(ArcTime(9, 20))
            .Record(before.Info(tag).FB, before.Info(tag).Field,
                    TFieldValue::Of(before.Info(tag).Kind, value + 1).ToBytes());
    }
    archive.Put(hour);
    TMadeHour present = Hour(10, u"K.A.D.Sum", 6, {{30, 8}});
    present.Project = NewProject()->Save();
    archive.Put(present);
    EXPECT_EQ(Curve({ArcTime(9), ArcTime(11)}), "09:00 5, 09:20 5, 09:20 6, 10:30 6, 10:30 8, 11:00 8");
    const auto& charts = Read({"K.A.D.Count", "K.A.D.On"}, {ArcTime(9), ArcTime(9, 50)}).Charts();
    EXPECT_EQ(PointsText(charts.at(0)->Channels[0]), "09:00 3, 09:20 3, 09:20 4, 09:50 4");
    EXPECT_EQ(PointsText(charts.at(1)->Channels[0]), "") << "it did not exist";
}

TEST_F(ArchiveTrend, TheDateDialogKeepsToTheArchiveAndRemembers) {
    QString chosen;
    std::unique_ptr<QDialog> dialog;
    const auto open = [&] {
        dialog.reset(ChooseArchiveWindow(nullptr, {}, {ArcTime(1), ArcTime(23)}, [&](TDateRange span) {
            chosen = FormatDateTime(u"hh:nn:ss-", span.From) + FormatDateTime(u"hh:nn:ss", span.To);
        }));
        dialog->setAttribute(Qt::WA_DeleteOnClose, false);
    };
    // A step presses a button, or types the time of the start ("<") or of the end (">").
    const auto run = [&](const QStringList& steps) {
        open();
        for (const QString& step : steps) {
            if (step[0] != u'<' && step[0] != u'>') {
                Press(*dialog, step);
                continue;
            }
            auto* time = dialog->findChild<QLineEdit*>(step[0] == u'<' ? "TimeFrom" : "TimeTo");
            EXPECT_TRUE(time->isEnabled());
            time->setText(step.mid(1));
            emit time->textEdited({});
        }
        Press(*dialog, "OK");
        return dialog->isVisible() ? Told() : chosen;
    };
    const std::pair<QStringList, QString> cases[] = {
        {{}, "22:00:00-23:00:01"},
        {{"3 часа"}, "20:00:00-23:00:01"},
        {{"24 часа"}, "01:00:00-23:00:01"},
        {{"от", "В начало архива", "6 часов"}, "01:00:00-07:00:01"},
        {{"Любой", "<10:00:00", ">10:00:00"}, "10:00:00-10:00:02"},
        {{"Любой", ">10:00:00"}, "Дата ДО меньше, чем дата ОТ"},
        {{">00:30:00"}, "Дата ДО меньше, чем начало архива"},
        {{"от", "<23:30:00"}, "Дата ОТ больше, чем конец архива"},
    };
    for (const auto& [steps, expected] : cases) EXPECT_EQ(run(steps), expected);

    UserSettings(u"Software\\Brindex\\ArchiveDatesForm").SetStr(u"Item_0", QString(31, u'4') + u'G');
    open();
    auto* history = dialog->findChild<QComboBox*>();
    ASSERT_EQ(history->count(), 4);
    EXPECT_TRUE(history->itemText(0).startsWith("От  01:00:00  15 ") && history->itemText(0).endsWith("(06:00:00)"));
    emit history->activated(0);
    Press(*dialog, "OK");
    EXPECT_EQ(chosen, "01:00:00-07:00:01");

    EXPECT_EQ(SpanLengthText({ArcTime(1), ArcTime(27, 5)}), "1 суток  02:05:00");
    EXPECT_THROW(ChooseArchiveWindow(nullptr, {}, {}, {}), EError);
}
