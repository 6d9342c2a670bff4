#include <thread>

#include <QLineEdit>

#include "frames/rules.h"
#include "trends/trend_stage.h"

namespace {

using LiveTrend = TTrendStage;
constexpr TDateTime second = 1.0 / 86400;

}  // namespace

TEST_F(LiveTrend, NamesAreRegroupedIntoCharts) {
    const auto regrouped = [&](QString names) {
        const QStringList entries = names.replace(u'~', u"K.A."_s).split(u'|');
        return RegroupNames(&session->Project(), entries).join(u'|').replace(u"K.A."_s, u"~"_s);
    };
    const std::pair<QString, QString> cases[] = {
        {"~L1.XT;~L2.xt,~L3.XBH\t~L4.XT ~L5.XT ~L6.XT|~D.On", "~L1.XT ~L2.xt ~L3.XBH ~L4.XT ~L5.XT|~L6.XT|~D.On"},
        {"~L1.XT ~D.On ~D.Code ~D.On ~L2.XT ~D.Code ~L1.XBmax", "~L1.XT ~L2.XT|~D.On|~D.Code ~D.Code|~D.On|~L1.XBmax"},
        {"~D.Text ~D.Sum||~D.Text", "~D.Sum||~D.Text"},
        // What the project lacks keeps its place.
        {"~L1.XT ~Gone.XT ~L2.XT|.XT ~L1.|~D.On ~L1.Gone", "~L1.XT ~Gone.XT ~L2.XT|.XT ~L1.|~D.On|~L1.Gone"},
    };
    for (const auto& [names, expected] : cases) EXPECT_EQ(regrouped(names), expected);
}

TEST_F(LiveTrend, ANameWithoutACurveIsToldInTheLegendAndOnceInTheLog) {
    QStringList log;
    const TLogScope logging([&log](const QString& text, quint8) { log << text; });
    auto& trend = Show<TRTTrend>({"K.A.Gone.XT K.A.L1.XT K.A.L2.XT", "K.A.D.Text", "K.A.L1.XBmax"},
                                 "CaptionsList.Strings = ('' 'first')");
    for (int connection = 0; connection < 3; ++connection) {
        ASSERT_EQ(trend.Charts().size(), 3u);
        TTrendChart& chart = *trend.Charts()[0];
        // A caption could stand at another curve while nobody knows the kind of the missing field.
        EXPECT_EQ(Titles(chart), "K.A.Gone.XT: нет в проекте|Бункер 1(XT) = 0.00 т|Бункер 2(XT) = 0.00 т");
        chart.SelectSeries(0);
        EXPECT_EQ(Axis(chart), "-5 105");
        EXPECT_EQ(Titles(*trend.Charts()[1]), "K.A.D.Text: поле такого типа нельзя показать на графике");
        UnbindAll(*frame);
        BindAll(*frame);
    }
    EXPECT_EQ(Told(), "");
    EXPECT_EQ(log.filter("K.A.Gone.XT").size(), 1);
    QStringList problems;
    trend.CheckDesign(problems);
    EXPECT_EQ(problems.value(0), "K.A.Gone.XT: нет в проекте");
}

TEST_F(LiveTrend, AfterABlipOfTheLinkTheCurvesGoOn) {
    auto& trend = Show<TRTTrend>({"K.A.D.Count", "K.A.D.Sum"}, "BandWidth = 1");
    const auto tick = [&](int atSecond) {
        ServerTime = ArcTime(10, 0, atSecond);
        trend.TimerTick();
    };
    Put(u"K.A.D.Count", 5, ArcTime(10));
    tick(0), tick(10);
    EXPECT_EQ(Axis(*trend.Charts()[0]), "-10 110");
    Choose(trend, trend.Charts()[0].get(), "Задать границы диапазона");
    const auto edits = OpenDialog(trend)->findChildren<QLineEdit*>();
    edits[0]->setText(u"20"_s), edits[1]->setText(u"0"_s);
    Press(*OpenDialog(trend), "Применить");
    EXPECT_EQ(Axis(*trend.Charts()[0]), "-1 21");
    UnbindAll(*frame);
    EXPECT_EQ(PointsText(trend.Charts().at(0)->Channels[0], u"s"), "0 5, 10 5");

    session = std::make_shared<TTagSession>(NewProject());
    Put(u"K.A.D.Count", 7, ArcTime(10, 0, 20));
    BindAll(*frame);
    EXPECT_EQ(PointsText(trend.Charts().at(0)->Channels[0], u"s"), "0 5, 10 5, 10 -, 20 -, 20 7");
    EXPECT_EQ(trend.Charts()[0]->View.Content.Time.From, ArcTime(10));
    EXPECT_EQ(Axis(*trend.Charts()[0]), "-1 21") << "a range that was typed outlives the link";
    tick(59), tick(70);
    EXPECT_NEAR(trend.Window.From, ArcTime(10, 0, 10), second / 100);
}

TEST_F(LiveTrend, ALargeFontOfTheDesktopLeavesTheNewestValuesInView) {
    const QFont before = QApplication::font();
    QApplication::setFont(QFont(before.family(), 40));
    auto& trend = Show<TRTTrend>({"K.A.D.Count"});
    QApplication::setFont(before);
    EXPECT_LE(trend.Charts()[0]->minimumWidth(), trend.Width);
}

TEST_F(LiveTrend, AClosedChartTakesItsEntryAndItsCaptions) {
    auto& trend = Show<TRTTrend>({"", "K.A.D.On", "K.A.L1.XT K.A.L2.XT", "K.A.D.Sum", "K.A.D.Count"},
                                 "CaptionsList.Strings = ('on' 'first' '' 'sum' 'count')");
    EXPECT_EQ(Titles(*trend.Charts()[1]), "first = 0.00 т|Бункер 2(XT) = 0.00 т");
    Choose(trend, trend.Charts()[1].get(), "Закрыть график");
    Choose(trend, trend.Charts()[1].get(), "Закрыть график");
    EXPECT_EQ(trend.NamesList, QStringList({"", "K.A.D.On", "K.A.D.Count"}));
    BindAll(*frame);
    ASSERT_EQ(trend.Charts().size(), 2u);
    EXPECT_EQ(Titles(*trend.Charts()[0]) + Titles(*trend.Charts()[1]), "on = Falsecount = 0.00 ");
}

TEST_F(LiveTrend, ChartsShareTheHeight) {
    const int line = ChartLegendLine();
    const auto heights = [&](const QStringList& names, const char* properties) {
        auto& trend = Show<TRTTrend>(names, properties);
        QCoreApplication::processEvents();
        std::vector<int> all;
        for (const auto& chart : trend.Charts()) all.push_back(chart->View.height());
        return all;
    };
    EXPECT_EQ(heights({"K.A.L1.XT K.A.L2.XT", "K.A.D.On"}, ""), std::vector({150 + 2 * line, 150 + line}));
    const std::vector<int> shared = heights({"K.A.D.On", "K.A.D.On", "K.A.D.On"}, "Hig = 900 Height = 1100");
    EXPECT_EQ(shared[0], 300 + line);
    EXPECT_NEAR(shared[2], 1100 - 2 * (300 + line), 20);
    EXPECT_NEAR(heights({"K.A.D.On"}, "")[0], 460, 10);
}

TEST_F(LiveTrend, SamplesMakeAStaircaseInAWindowThatFollowsThem) {
    auto& trend = Show<TRTTrend>({"K.A.D.Count"}, "BandWidth = 1");
    const TGraphDataList& channel = trend.Charts()[0]->Channels[0];
    const auto tick = [&](int atSecond) {
        ServerTime = ArcTime(10, atSecond / 60, atSecond % 60);
        trend.TimerTick();
    };
    Put(u"K.A.D.Count", 5, ArcTime(10));  // far behind the window, which starts anew
    tick(0), tick(1), tick(1);
    Put(u"K.A.D.Count", -7, ArcTime(10, 0, 2));
    tick(3), tick(4);
    EXPECT_EQ(PointsText(channel, u"s"), "0 5, 1 5, 2 5, 2 -7, 4 -7");
    EXPECT_EQ(Titles(*trend.Charts()[0]), "Узел(Count) = -7.00 ");
    EXPECT_EQ(Axis(*trend.Charts()[0]), "-10 110");

    Put(u"K.A.D.Count", 8, ArcTime(10, 0, 3));  // the clock is put back within the window
    tick(3);
    EXPECT_EQ(PointsText(channel, u"s"), "0 5, 1 5, 2 5, 2 -7, 4 -7, 4 8");
    EXPECT_EQ(trend.Window.From, ArcTime(10));

    Put(u"K.A.D.Count", 900, ArcTime(10, 0, 5));
    tick(5);
    EXPECT_EQ(Axis(*trend.Charts()[0]), "-55.5 945.5") << "it holds what it shows";
    Put(u"K.A.D.Count", 8, ArcTime(10, 0, 6));
    for (int i = 6; i <= 600; ++i) tick(i);
    EXPECT_NEAR(trend.Charts()[0]->View.Content.Time.From, ArcTime(10, 9), second / 100);
    EXPECT_LE(channel.Points->Count(), 63u);
    EXPECT_LT(channel.Points->Time(0), trend.Window.From);

    tick(570);  // the clock is put back by more than a sample
    EXPECT_NEAR(channel.Points->LastTime(), ServerTime, second / 100);
    tick(600);

    tick(1800);  // the clock is put forward
    EXPECT_EQ(PointsText(channel), "10:10 8, 10:10 -, 10:30 -, 10:30 8");
}

TEST_F(LiveTrend, TheTimerSamplesUntilTheLinkIsLost) {
    auto& trend = Show<TRTTrend>({"K.A.D.Fault"}, "TimerResolution = 5");
    Put(u"K.A.D.Fault", 1, Now() + second);
    EXPECT_TRUE(Until([&] { return Titles(*trend.Charts()[0]) == "Узел(Fault) = Авария"; }));

    TChart& view = trend.Charts()[0]->View;
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {50, 50}, view.mapToGlobal(QPoint(50, 50)));
    QCoreApplication::sendEvent(view.childAt(50, 50), &rightClick);
    const QPointer menu = trend.Widget()->findChild<QMenu*>();
    ASSERT_TRUE(menu && menu->isVisible() && menu->actions().last()->isEnabled());
    menu->actions().last()->trigger();
    BindAll(*frame);  // the chart for which it was meant is gone
    EXPECT_FALSE(menu && menu->isVisible());
    QCoreApplication::processEvents();
    EXPECT_EQ(trend.NamesList.size(), 1);

    LoseLink();
    const size_t points = trend.Charts().at(0)->Channels[0].Points->Count();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    QCoreApplication::processEvents();
    EXPECT_EQ(trend.Charts()[0]->Channels[0].Points->Count(), points);
}

TEST_F(LiveTrend, TheLegendChoosesTheScaleAndHidesALine) {
    auto& trend = Show<TRTTrend>({"K.A.L1.XT K.A.L4.XT", "K.A.D.On"});
    QCoreApplication::processEvents();
    TTrendChart &chart = *trend.Charts()[0], &other = *trend.Charts()[1];
    const std::vector<TChartSeries>& series = chart.View.Content.Series;
    EXPECT_EQ(Axis(chart), "-5 105");
    EXPECT_EQ(series[1].Scale, 0.25);
    QString axisAtPress;
    trend.OnMouseDown = [&](TTrend&, const TMouse&) { axisAtPress = Axis(chart); };
    ClickMouse(chart.View, chart.View.LegendEntryRect(1).center());
    EXPECT_EQ(axisAtPress, "-5 105");
    EXPECT_EQ(Axis(chart), "-20 420");
    EXPECT_EQ(std::pair(series[0].Scale, series[1].Scale), std::pair(4.0, 1.0));
    EXPECT_EQ(chart.View.Content.ValueLabelColor, series[1].Color);
    for (const bool hidden : {true, false}) {
        ClickMouse(chart.View, chart.View.LegendEntryRect(0).center(), Qt::ControlModifier);
        EXPECT_EQ(series[0].Hidden, hidden);
    }

    const QPoint middle = chart.View.PlotRect().center();
    DragMouse(chart.View, middle, middle + QPoint(60, 20), Qt::ShiftModifier);
    EXPECT_GT(other.View.Content.Time.From, trend.Window.From);
    EXPECT_EQ(Axis(other), "-0.2 1.2");
    Choose(trend, &other, "К исходному масштабу");
    EXPECT_EQ(chart.View.Content.Time.From, trend.Window.From);
    EXPECT_EQ(Axis(chart), "-20 420");
}

TEST_F(LiveTrend, NewLimitsRescaleAtOnce) {
    auto& trend = Show<TRTTrend>({"K.A.L1.XT K.A.L2.XT"});
    TTrendChart& chart = *trend.Charts()[0];
    const auto apply = [&](const QStringList& texts) {
        if (!OpenDialog(trend)) Choose(trend, &chart, "Задать границы диапазона");
        const auto edits = OpenDialog(trend)->findChildren<QLineEdit*>();
        for (int i = 0; i < texts.size(); ++i) edits[i]->setText(texts[i]);
        Press(*OpenDialog(trend), "Применить");
    };
    apply({"60", "20", "x", "30"});
    EXPECT_EQ(Told(), "«x» не является числом.");
    EXPECT_EQ(Axis(chart), "-5 105");
    apply({"60", "20", "10", "30"});
    EXPECT_EQ(Axis(chart), "18 62");
    const TChartSeries& other = chart.View.Content.Series[1];
    EXPECT_EQ(std::pair(other.Scale, other.Offset), std::pair(2.0, 0.0));
    apply({"7", "7", "3", "3"});
    EXPECT_EQ(Axis(chart), "6 8");
    EXPECT_EQ(std::pair(other.Scale, other.Offset), std::pair(1.0, 0.0));

    Choose(trend, &chart, "Задать границы диапазона");
    BindAll(*frame);
    EXPECT_FALSE(OpenDialog(trend));
}

TEST_F(LiveTrend, InTheDesignerItsNamesStayAsTheyWereDrawn) {
    const QByteArray text =
        "object F: TForm_TechKadr object T: TRTTrend TimerResolution = 10000 "
        "NamesList.Strings = ('K.A.L1.XT;K.A.D.On') end end";
    frame = ReadFrame(text, {.IsDesigning = true});
    EXPECT_EQ(Elem<TRTTrend>(*frame, u"T").Charts().size(), 2u);
    const QByteArray stored = WriteTextForm(StoreTree(*frame));
    EXPECT_TRUE(stored.contains("'K.A.L1.XT;K.A.D.On'") && stored.contains("TimerResolution = 10000"));
}

TEST(Trends, KeepTheRulesOfAllElements) {
    RegisterTrends();
    ForEachElementClass(Rules::All, TTrend::Info);
}
