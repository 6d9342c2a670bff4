// What the forms of points, drives and regulators do beyond their rows.
#include <set>

#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>

#include "blocks/analog/analog_input.h"
#include "blocks/drives/motor.h"
#include "blocks/drives/transfer_switch.h"
#include "blocks/regulation/pid.h"
#include "blocks/regulation/regulating_valve.h"
#include "blocks/regulation/valve_simulator.h"
#include "forms/core/marked_slider.h"
#include "forms/fields/field_cells.h"
#include "forms/regulation/live_chart.h"
#include "forms/support.h"

namespace {

const char* const gas = R"(
controller K1
  aggregate Gas
    V1 : PIVC
      .TM = 2000
      .Gap = 30
      .kToff = 5.25
      .LockMode = 0
      >DO0 = Gas.Drive.Close
      >DO1 = Gas.Drive.Open
      >S0 = Gas.Drive.S0
      >S100 = Gas.Drive.S1
      >FB = Gas.Drive.FB
    Drive : PIvcI
      .TM = 2000
      .Gap = 20
      .FB0 = 6554
      .FB100 = 58982
      .SW = 262
      .Dev = 0
    Spare : PIvcI
      .FB0 = 1000
      .FB100 = 3000
      .WSC = 1500
      .WSO = 2500
      .SafePos = 1000
      .KBOff = 40
    Level : PIAPoint
      .XdBH = 10
      .Sim = True
      >1 = Gas.Drive.FB
    Pid : PPID
      .TimeBand = 20
      .TimeBase = 7
      .TOL = 4
      .KP = 3.14159
    Pair : PABP
      .TCircle = 100000
      >LU2 = Gas.Pump
    Pump : PMotor
    Fan : PMotor
      >LS = Gas.Spare.S0
      >RS = Gas.Pid.FHiLimOP
)";

class Families : public testing::Test {
protected:
    template <class T>
    T& Open(const QString& name) {
        stand.Open(u"K1.Gas."_s + name);
        return stand.Block<T>(u"K1.Gas."_s + name);
    }
    QPushButton& Button(const QString& caption) {
        for (QPushButton* button : stand.Tabs().currentWidget()->findChildren<QPushButton*>())
            if (button->text() == caption) return *button;
        throw EAssert(caption);
    }
    QString LineText(const QString& field) { return stand.Control<QLineEdit>(field).text().replace(u',', u'.'); }
    void RunFor(int ticks) {
        for (int i = 0; i < ticks; i += 10) {
            TSteppedClock::Tick += 10;
            stand.Cycle->Step();
            stand.Form->Tick();
        }
    }
    TIVC& OpenValveByHand() {
        auto& valve = Open<TIVC>(u"V1"_s);
        RunFor(100);
        stand.Access->Command(valve, ucManual);
        RunFor(100);
        return valve;
    }

    TSteppedClock clock;
    TFormStand stand{nrServer, gas};
};

}  // namespace

TEST_F(Families, ASimulatedValueIsKeptInsideTheRange) {
    stand.SetLevel(smSimulate);
    auto& point = Open<TIAPoint>(u"Level"_s);
    stand.Type(u"TArj"_s, u"1.25"_s);
    for (const auto& [typed, stored, end] : {std::tuple(u"150"_s, 100.f, u"верхней"_s), {u"-5"_s, 0.f, u"нижней"_s}}) {
        stand.Type(u"XSim"_s, typed);
        stand.Apply();
        EXPECT_EQ(stand.TakeTold(), u"Имитационное значение за "_s + end + u" границей диапазона."_s);
        EXPECT_EQ(point.XSim, stored);
    }
    EXPECT_EQ(point.TArj, 125);

    point.XSim = 30;
    stand.Form->Tick();
    EXPECT_EQ(LineText(u"XSim"_s), u"30.00"_s);
    stand.Type(u"XSim"_s, u"4"_s);
    point.XSim = 35;
    stand.Form->Tick();
    EXPECT_EQ(LineText(u"XSim"_s), u"4"_s);
}

TEST_F(Families, AFindingOfTheCheckStopsTheApplyOfAnAnalogPoint) {
    auto& point = Open<TIAPoint>(u"Level"_s);
    TFindingsCloser findings;
    stand.Type(u"TimH"_s, u"1"_s);
    stand.Apply(true);
    EXPECT_EQ(findings.Count, 1);
    EXPECT_EQ(point.TimH, 100);
    EXPECT_TRUE(stand.Form->isVisible());
}

TEST_F(Families, ThePeriodOfATransferIsTypedInHours) {
    auto& pair = Open<TABP>(u"Pair"_s);
    EXPECT_EQ(LineText(u"TCircle"_s), u"0"_s);
    for (const auto& [hours, ticks] : {std::pair(u"00"_s, 100000), {u"2"_s, 720000}, {u"9000"_s, 720000}}) {
        stand.Type(u"TCircle"_s, hours);
        stand.Apply();
        EXPECT_EQ(pair.TCircle, ticks);
    }
    EXPECT_NE(stand.TakeTold(), QString());
}

TEST_F(Families, AMemberOfATransferHasItsOwnCommands) {
    Open<TABP>(u"Pair"_s);
    RunFor(20);
    QWidget* member = nullptr;
    for (QGroupBox* group : stand.GoTo(u"Состояние"_s).findChildren<QGroupBox*>())
        if (group->title() == u"K1.Gas.Pump") member = group;
    ASSERT_TRUE(member);
    QTimer::singleShot(0, [] {
        auto& menu = dynamic_cast<QMenu&>(*QApplication::activePopupWidget());
        for (QAction* item : menu.actions())
            if (item->text().startsWith(u"Ручн")) item->trigger();
        menu.close();
    });
    QContextMenuEvent click(QContextMenuEvent::Mouse, {5, 5}, member->mapToGlobal(QPoint(5, 5)));
    QApplication::sendEvent(member, &click);
    RunFor(20);
    EXPECT_EQ(stand.Text(u"K1.Gas.Pump"_s, u"Mode"_s), u"Ручной"_s);
}

TEST_F(Families, AModeAndAnAlarmWithoutANameAreNumbers) {
    auto& fan = Open<TMotor>(u"Fan"_s);
    fan.Mode = 77;
    fan.AlarmNo = 200;
    stand.Form->Tick();
    const QWidget& page = stand.GoTo(u"Состояние"_s);
    QStringList texts;
    for (const QLabel* label : page.findChildren<QLabel*>()) texts << label->text();
    EXPECT_TRUE(texts.contains(u"77"));
    EXPECT_EQ(page.findChild<QPlainTextEdit*>()->toPlainText(), u"Предупреждение: 200"_s);
}

TEST_F(Families, TheChartsOfARegulatorGrowAndThenSlide) {
    auto& pid = Open<TPid>(u"Pid"_s);
    EXPECT_EQ(LineText(u"KP"_s), u"3.1416"_s);
    EXPECT_EQ(stand.Control<QComboBox>(u"TimeBase"_s).currentText(), u"7"_s);
    std::vector<TChart*> charts;
    for (QWidget* widget : stand.GoTo(u"Состояние"_s).findChildren<QWidget*>())
        if (auto* chart = dynamic_cast<TChart*>(widget)) charts.push_back(chart);
    ASSERT_EQ(charts.size(), 2u);
    const auto watchFor = [&](int seconds) {
        for (int i = 0; i < seconds; ++i) TSteppedClock::Tick += 100, pid.PV += 1, stand.Form->Tick();
    };
    const auto seconds = [](TDateTime span) { return std::lround(span * 86400); };
    const TChartContent& shown = charts[0]->Content;
    const TSeriesPoints& points = *shown.Series[0].Points;
    const TDateTime start = points.Time(0);
    watchFor(5);
    EXPECT_EQ(shown.Time.From, start);
    EXPECT_EQ(seconds(shown.Time.To - start), 10);
    watchFor(35);
    EXPECT_EQ(seconds(shown.Time.From - start), 30);
    EXPECT_LE(points.Count(), 21u);
    EXPECT_EQ(points.LastValue(), 40);

    charts[0]->OnZoomOrPan();
    pid.TimeBand = 30;
    watchFor(2);
    EXPECT_EQ(seconds(shown.Time.From - start), 30);
    charts[1]->OnDoubleClick();
    EXPECT_EQ(seconds(shown.Time.From - start), 27);
}

TEST_F(Families, TheTestsSwingAValveAndFillWhatItMeasures) {
    TIVC& valve = OpenValveByHand();
    Button(u"Тест 0-100"_s).click();
    EXPECT_EQ(valve.SP, 100);
    EXPECT_FALSE(Button(u"Тест 20-80"_s).isEnabled());
    RunFor(12000);
    EXPECT_GE(valve.Learnt.TM.Count, 3);
    Button(u"Стоп"_s).click();
    RunFor(2500);
    Button(u"Тест 20-80"_s).click();
    std::set<float> setPoints;
    for (int i = 0; i < 80; ++i) RunFor(100), setPoints.insert(std::round(valve.SP));
    EXPECT_EQ(setPoints, (std::set{20.f, 80.f}));
    EXPECT_GT(valve.Learnt.SW.Count, 0);
    EXPECT_EQ(valve.AlarmNo, 0);

    stand.Access->Command(valve, ucAuto);
    RunFor(20);
    stand.Access->Command(valve, ucManual);
    RunFor(20);
    EXPECT_FALSE(Button(u"Стоп"_s).isEnabled());
    stand.Type(u"DB"_s, u"4"_s);
    stand.Apply();
    EXPECT_EQ(valve.kToff, 5.25f);
    EXPECT_FALSE(Button(u"Тест 20-80"_s).isEnabled());
    EXPECT_TRUE(Button(u"Тест 40-50"_s).isEnabled());
}

TEST_F(Families, ASetPointByHandSurvivesTheRefreshAndMovesTheValve) {
    stand.SetLevel(smSimulate);
    TIVC& valve = OpenValveByHand();
    stand.Type(u"SP"_s, u"40"_s);
    valve.SP = 10;
    RunFor(20);
    Button(u"Задать"_s).click();
    RunFor(1500);
    EXPECT_NEAR(valve.FBProc, 40, 1.5);
    valve.FB100 = valve.FB0;
    EXPECT_NO_THROW(stand.Form->Tick());
}

TEST_F(Families, ThePercentsOfASimulatorFollowItsEnds) {
    auto& drive = Open<TIvcI>(u"Spare"_s);
    EXPECT_EQ(LineText(u"WSC"_s), u"25.000"_s);
    const int gap = drive.Gap;
    stand.Type(u"FB100"_s, u"5000"_s);
    stand.Type(u"WSO"_s, u"120"_s);
    stand.Apply();
    EXPECT_EQ(drive.WSC, 2000);
    EXPECT_EQ(drive.WSO, 5000);
    EXPECT_EQ(drive.Gap, gap);

    stand.Type(u"FB100"_s, u"1000"_s);
    stand.Apply();
    EXPECT_EQ(LineText(u"WSC"_s), QString());
    EXPECT_EQ(drive.WSC, 2000);
    stand.SetLevel(smSimulate);
    stand.Form->Tick();
    stand.GoTo(u"Имитатор"_s);
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST_F(Families, ASimulatorTakesOnlyDigitsThatFitAWord) {
    auto& drive = Open<TIvcI>(u"Spare"_s);
    stand.Type(u"MaxTemp"_s, u"65536"_s);
    stand.Apply();
    EXPECT_TRUE(stand.TakeTold().contains(u"поля MaxTemp, (65536) должно быть в диапазоне 0-65535"));
    stand.Type(u"MaxTemp"_s, u"6-5,535"_s);
    stand.Apply();
    EXPECT_EQ(drive.MaxTemp, 65535);
}

TEST_F(Families, AStrayKeyOnAClosedListOrdersNothing) {
    stand.SetLevel(smSimulate);
    Open<TIvcI>(u"Spare"_s);
    auto& mode = stand.Control<QComboBox>(u"S0Mode"_s);
    const QString before = stand.Text(u"K1.Gas.Spare"_s, u"S0Mode"_s);
    for (const int key : {0, int(Qt::Key_End), int(Qt::Key_PageDown)}) {
        QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier,
                        key ? QString() : mode.itemText(mode.count() - 1).left(1));
        QApplication::sendEvent(&mode, &press);
        EXPECT_EQ(stand.Text(u"K1.Gas.Spare"_s, u"S0Mode"_s), before) << key;
    }
}

TEST_F(Families, ADoubleClickLaysAStoneOrTakesItAway) {
    stand.SetLevel(smSimulate);
    auto& drive = Open<TIvcI>(u"Spare"_s);
    auto& slider = dynamic_cast<TMarkedSlider&>(*stand.Form->findChild<QSlider*>()->parentWidget());
    for (const auto& [ticks, stone] : {std::pair(3150, 2000), {3200, 0}, {630, 1200}, {3150, 2000}, {6300, 0}}) {
        slider.OnDoubleClick(ticks);
        EXPECT_EQ(drive.Stone, stone) << ticks;
    }
}

TEST_F(Families, OnlyAHaltedRunnerLetsTheFormServeTheSimulator) {
    stand.SetLevel(smSimulate);
    for (const auto& [role, online, moves] :
         {std::tuple(nrServer, false, false), {nrRunner, true, false}, {nrRunner, false, true}}) {
        stand.Project().NodeRole = role;
        stand.Project().OnlineMode = online;
        auto& drive = Open<TIvcI>(u"Spare"_s);
        drive.Open = true;
        const int before = drive.SimPos;
        for (int i = 0; i < 30; ++i) TSteppedClock::Tick += 10, stand.Form->Tick();
        EXPECT_EQ(drive.SimPos > before, moves);
    }
}

TEST(FamiliesInAWorkstation, ShowWhatTheServerTellsAndNothingElse) {
    TFormStand stand(nrClient, gas);
    const auto shown = [&stand](const QString& page) {
        stand.Form->Tick();
        QStringList texts;
        for (const QLabel* label : stand.GoTo(page).findChildren<QLabel*>())
            if (label->isVisible()) texts << label->text();
        return texts.join(u'|').replace(u',', u'.');
    };
    // A computed field and one of the designer have no tag; the second stands in the project.
    const TFB &pid = stand.Block(u"K1.Gas.Pid"_s), &fan = stand.Block(u"K1.Gas.Fan"_s);
    const auto cell = [](const TFB& fb, const QString& field) {
        return FieldValueToCell({const_cast<TFB*>(&fb), fb.FieldNumberByName(field)}).Text();
    };
    EXPECT_EQ(cell(pid, u"OP"_s), UnknownValue);
    EXPECT_EQ(cell(pid, u"Mode"_s), stand.Text(u"K1.Gas.Pid"_s, u"Mode"_s));
    EXPECT_EQ(cell(fan, u"BaseSt"_s), u"Выкл."_s);

    stand.Open(u"K1.Gas.Pid"_s);
    const QString state = shown(u"Состояние"_s);
    EXPECT_TRUE(state.contains(u"(OP)|"_s + UnknownValue) && state.contains(u"(PV)|0.0000"_s)) << state.toStdString();
    for (QWidget* widget : stand.Tabs().currentWidget()->findChildren<QWidget*>()) {
        auto* chart = dynamic_cast<TChart*>(widget);
        for (const auto& series : chart ? chart->Content.Series : decltype(chart->Content.Series)()) {
            const bool isOutput = series.Color == Qt::blue;
            EXPECT_EQ(std::isnan(series.Points->LastValue()), isOutput);
        }
    }

    stand.Open(u"K1.Gas.Fan"_s);
    const QString signalled = shown(u"Имитатор"_s);
    EXPECT_TRUE(signalled.contains(u"Ключ МПУ|On"_s) && !signalled.contains(u"Готовность"_s))
        << signalled.toStdString();
    EXPECT_FALSE(stand.Form->findChild<QSlider*>()->isVisible());
}

TEST(FamiliesInAWorkstation, TuningsAreSent) {
    TFormStand stand(nrClient, gas);
    stand.SetLevel(smSimulate);
    for (const auto& [block, field] : {std::pair(u"Pid"_s, u"KP"_s), {u"V1"_s, u"DB"_s}, {u"Level"_s, u"XSim"_s}}) {
        const TFB& fb = stand.Block(u"K1.Gas."_s + block);
        stand.Open(u"K1.Gas."_s + block);
        stand.Type(field, u"2,5"_s);
        stand.Apply();
        EXPECT_TRUE(Until([&, name = field] {
            const auto locked = stand.Access->Lock();
            return fb.FieldValue(fb.FieldNumberByName(name)).Number() == 2.5;
        }));
    }
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST(FamiliesInAWorkstation, AValveIsTestedAndItsSimulatorWorkedFromThere) {
    TFormStand stand(nrClient, gas);
    stand.SetLevel(smSimulate);
    const TFB& valve = stand.Block(u"K1.Gas.V1"_s);
    stand.Access->Command(stand.Block(u"K1.Gas.V1"_s), ucManual);
    ASSERT_TRUE(Until([&] { return stand.Text(u"K1.Gas.V1"_s, u"Mode"_s) == u"Ручной"; }));
    const auto comes = [&stand](const QString& block, const QString& field, const QString& text) {
        return Until([&] { return stand.Form->Tick(), stand.Text(u"K1.Gas."_s + block, field) == text; });
    };
    const auto button = [&stand](const QString& caption) -> QPushButton& {
        for (QPushButton* each : stand.GoTo(u"Имитатор"_s).findChildren<QPushButton*>())
            if (each->text() == caption) return *each;
        throw EAssert(caption);
    };
    stand.Open(u"K1.Gas.V1"_s);
    EXPECT_FALSE(button(u"Тормоз"_s).isEnabled() || stand.Form->findChild<QSlider*>()->isEnabled());
    stand.Type(u"SP"_s, u"50"_s);
    button(u"Задать"_s).click();
    EXPECT_EQ(stand.Control<QLineEdit>(u"SP"_s).text(), u"50"_s);  // while the plant has not answered
    EXPECT_TRUE(comes(u"V1"_s, u"SP"_s, u"50"_s));
    button(u"Тест 0-100"_s).click();
    EXPECT_TRUE(Until([&] { return stand.Form->Tick(), stand.Text(u"K1.Gas.V1"_s, u"SP"_s) != u"50"; })) << "0 or 100";
    EXPECT_TRUE(button(u"Стоп"_s).isEnabled());
    emit stand.Access->NotWritten(&valve, valve.FieldNumberByName(u"SP"));
    stand.Form->Tick();
    EXPECT_FALSE(button(u"Стоп"_s).isEnabled());

    stand.Open(u"K1.Gas.Spare"_s);
    stand.GoTo(u"Имитатор"_s);
    stand.Choose(stand.Control<QComboBox>(u"S1Mode"_s), 1);
    EXPECT_TRUE(Until([&] {
        const TFB& spare = stand.Block(u"K1.Gas.Spare"_s);
        return stand.Form->Tick(), spare.FieldValue(spare.FieldNumberByName(u"S1Mode")).Raw == 1;
    }));
    dynamic_cast<TMarkedSlider&>(*stand.Form->findChild<QSlider*>()->parentWidget()).OnDoubleClick(3150);
    EXPECT_TRUE(comes(u"Spare"_s, u"Stone"_s, u"2000"_s));
    EXPECT_EQ(stand.TakeTold(), QString());
}
