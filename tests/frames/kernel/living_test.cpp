// A frame while it lives: components come, go and fail, properties change, and the plant is replaced under it.
#include <gtest/gtest.h>

#include <QApplication>

#include "frames/elements/equipment/motor.h"
#include "frames/elements/indicators/bar_graph.h"
#include "frames/elements/indicators/data_label.h"
#include "frames/elements/library/panel.h"
#include "frames/kernel/registry.h"
#include "frames/stage.h"

namespace {

QByteArray Framed(const QByteArray& elements) {
    return "object F: TForm_TechKadr " + elements + " end";
}

TEST(Living, ConstraintsHoldAgainstTheFileAndTheLayout) {
    auto frame =
        ReadFrame(Framed("object P: TPanel Width = 10 Constraints.MinWidth = 50 Constraints.MaxWidth = 300 end"));
    auto& panel = Elem<TControl>(*frame, u"P");
    EXPECT_EQ(panel.Width, 50);
    panel.Set(u"Align", TIdent{u"alTop"_s});
    EXPECT_EQ(panel.Width, 300);
}

// Frees its neighbour "Victim" and replaces its own children at the step that Tag names, then fails.
struct TUnruly : TPanel {
    static const TClassInfo Info;
    enum { usLoaded = 1, usBind, usRefresh };

    void Loaded() override { Act(usLoaded); }
    void Bind() override { Act(usBind); }
    void Refresh() override { Act(usRefresh); }
    void Paint(QPainter&) override { throw std::runtime_error("paint"); }

    void Act(int step) {
        if (step != Tag) return;
        if (TComponent* victim = Root().Find(u"Victim")) Root().Take(*victim);
        while (!Children().empty()) Take(*Children().back());
        ReadInto(*this, ReadTextForm("object Made: TDataBarGraph FbName = 'K1.A.P' end"));
        for (int i = 0; i < 40; ++i) ::Add<TLabel>(*Parent());
        throw std::out_of_range("unruly");
    }
};
const TClassInfo TUnruly::Info = Published<TUnruly>("TUnruly", TPanel::Info, {});

TEST(Living, ComponentsMayFreeMakeAndFailAtEveryStep) {
    RegisterClass(TUnruly::Info);
    for (const int step : {TUnruly::usLoaded, TUnruly::usBind, TUnruly::usRefresh}) {
        TFakePlant plant;
        plant.Set(u"K1.A.P.XT"_s, 30);
        auto frame = ReadFrame(Framed("object U: TUnruly Tag = " + QByteArray::number(step) +
                                      " object Old: TLabel end end object Victim: TDataBarGraph FbName = 'K1.A.P' end "
                                      "object Last: TDataBarGraph FbName = 'K1.A.P' end"));
        plant.Set(u"K1.A.P.XT"_s, 40);
        RefreshAll(*frame);
        RefreshAll(*frame);
        Picture(*frame);
        EXPECT_EQ(Elem<TDataBarGraph>(*frame, u"Made").Value, 40) << step;
        EXPECT_EQ(Elem<TDataBarGraph>(*frame, u"Last").Value, 40) << step;
        EXPECT_EQ(plant.Log.filter(u"unruly"_s).size(), 1) << step;
        EXPECT_EQ(plant.Log.filter(u"U: paint"_s).size(), 1) << step;
    }
    UnregisterClass(TUnruly::Info);
}

TEST(Living, ARowOfFrameButtonsKeepsWhatElseStandsOnIt) {
    auto frame =
        ReadFrame(Framed("object R: TQvDrawFrameButtons Buttons = (object TQvDrawFrameButton end) "
                         "object L: TLabel Left = 70 Caption = 'x' end end"));
    EXPECT_EQ(Elem<TLabel>(*frame, u"L").Left, 70);
    EXPECT_EQ(frame->Find(u"R")->Children().size(), 2u);
}

TEST(Living, AChangeReachesChildrenAndWidgets) {
    auto frame =
        ReadFrame(Framed("object P: TPanel Width = 100 Height = 100 BevelOuter = bvNone "
                         "object Fill: TPanel Align = alClient end object L: TLabel Caption = 'Level' end end"));
    frame->Open(nullptr);
    frame->Widget()->show();
    auto& panel = Elem<TPanel>(*frame, u"P");
    panel.Set(u"Width", 200);
    panel.Set(u"BorderWidth", 5);
    EXPECT_EQ(Elem<TPanel>(*frame, u"Fill").Widget()->geometry(), QRect(5, 5, 190, 90));
    const int width = Elem<TLabel>(*frame, u"L").Width;
    frame->Set(u"Font.Height", -33);
    EXPECT_GT(Elem<TLabel>(*frame, u"L").Width, 2 * width);
    EXPECT_EQ(Elem<TPanel>(*frame, u"Fill").Widget()->font().pixelSize(), 33);

    const QPointer<QWidget> pasted = As<TPanel>(&ReadInto(panel, ReadTextForm("object New: TPanel end")))->Widget();
    ASSERT_TRUE(pasted && pasted->isVisible());
    const auto cut = panel.Take(*frame->Find(u"New"));
    EXPECT_FALSE(pasted);
}

TEST(Living, TheDesignerShowsThePlantAndKeepsTheEngineersValues) {
    TFakePlant plant;
    plant.Blocks[17] = {u"K1.A.P"_s, {}, {}, u"т/ч"_s};
    plant.Set(u"K1.A.P.XT"_s, 30);
    plant.Set(u"K1.A.P.XI"_s, 30);
    plant.Set(u"K1.A.P.XBmax"_s, 60);
    auto frame = ReadFrame(Framed("object B: TDataBarGraph FbName = 'K1.A.P' Max = 250 end "
                                  "object L: TDataLabel FbName = 'K1.A.P' ShowEU = True end"),
                           {.IsDesigning = true});
    auto& bar = Elem<TDataBarGraph>(*frame, u"B");
    EXPECT_EQ(bar.Max, 60);
    EXPECT_EQ(bar.Get(u"Max").Real(), 250);
    bar.Set(u"Max", 60.0);  // by chance what the plant says
    EXPECT_THROW(bar.Set(u"Value", u"x"_s), EValue);
    EXPECT_EQ(bar.Value, 30);
    EXPECT_EQ(StoreTree(bar).Find(u"Max")->Real(), 60);
    EXPECT_FALSE(StoreTree(bar).Find(u"Value"));

    auto& label = Elem<TDataLabel>(*frame, u"L");
    label.Set(u"ValueFormat", u"0.00"_s);
    EXPECT_EQ(label.Caption, u"30.00 т/ч");
    EXPECT_EQ(StoreTree(label).Find(u"Caption")->Text(), u"50.00");
}

TEST(Living, ANumberIsNeverLearntFromAnotherProject) {
    TFakePlant plant;
    const auto serve = [&](TFrame& frame, const QStringList& blocks) {
        plant.Connect(frame, false);
        plant.Blocks.clear();
        for (const QString& name : blocks) {
            plant.Blocks[int(plant.Blocks.size()) + 1] = {name, {}, {u"Стоп"_s}};
            for (const QString& field : {u".Mode"_s, u".MenuMask"_s, u".Command"_s})
                plant.Set(name + field, 1, fdtLong);
        }
        plant.Log.clear();
        plant.Connect(frame, true);
        for (const auto& motor : frame.Children())
            for (const TMenuRow& row : motor->MenuRows())
                if (row.Caption == u"Стоп") row.Action();
        return std::exchange(plant.Writes, {}).join(u' ').remove(u".Command = 1"_s);
    };
    auto frame =
        ReadFrame(Framed("object A: TDataMotor FbName = 'Fan' end object B: TDataMotor FbName = 'Pump 3' end"));
    EXPECT_EQ(serve(*frame, {u"Elevator"_s, u"Fan"_s, u"Pump"_s}), u"Fan Pump");
    EXPECT_EQ(serve(*frame, {u"New"_s, u"Elevator"_s, u"Pump2"_s, u"Fan2"_s}), u"Pump2");
    EXPECT_EQ(plant.Log.size(), 2) << plant.Log.join(u'\n');  // the fan is missing, the pump was replaced
    EXPECT_EQ(serve(*frame, {u"Pump"_s, u"Fan"_s, u"Pump2"_s}), u"Fan Pump");
}

TEST(Living, AnOrderGoesWholeOrNotAtAll) {
    TFakePlant plant;
    plant.Set(u"A"_s, 0, fdtByte);
    plant.Set(u"Fixed"_s, 0, fdtByte);
    plant.ReadOnly << u"Fixed"_s;
    auto button = New<TPanel>();
    for (const QString& second : {u"Missing"_s, u"Fixed"_s}) {
        EXPECT_FALSE(TPlantOrder(*button).Set(u"A"_s, 1).Set(second, 1).Send());
        EXPECT_TRUE(plant.Log.takeLast().contains(second));
    }
    EXPECT_THROW(TPlantOrder(*button).Set(u"A"_s, 1).Set(u"A"_s, 300).Send(), ERangeError);
    TPlantOrder locked(*button), closed(*button);
    button->SetEnabled(false);
    EXPECT_FALSE(locked.Set(u"A"_s, 1).Send());
    button.reset();
    EXPECT_FALSE(closed.Set(u"A"_s, 1).Send());
    EXPECT_EQ(plant.Log.size(), 2);
    EXPECT_EQ(plant.Writes, QStringList());
}

TEST(Living, TabFollowsTheEngineersOrder) {
    auto frame =
        ReadFrame(Framed("object A: TQvDrawInpStr TabOrder = 2 end "
                         "object P: TPanel TabOrder = 1 object B: TQvDrawBtn end end "
                         "object C: TQvDrawMenuSt TabOrder = 0 end"));
    frame->Open(nullptr);
    frame->Widget()->show();
    const auto walk = [&] {
        QString names;
        frame->Widget()->setFocus();
        for (int i = 0; i < 3; ++i) {
            QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, {});
            QApplication::sendEvent(frame->Widget()->focusWidget(), &tab);
            frame->ForEach([&](TComponent& c) {
                if (auto* w = As<TWindowElem>(&c); w && w->Widget() == frame->Widget()->focusWidget()) names += c.Name;
            });
        }
        return names;
    };
    EXPECT_EQ(walk(), u"CBA");
    frame->Find(u"C")->Set(u"TabOrder", 5);
    EXPECT_EQ(walk(), u"BAC");
}

TEST(Living, AClassFromOutsideBringsItsButton) {
    const size_t own = Palette().size();
    RegisterClass({TUnruly::Info, u"Мои", u"Непоседа"});
    const TClasses palette = Palette();
    ASSERT_EQ(palette.size(), own + 1);
    EXPECT_EQ(palette[0].Caption, u"Непоседа");
    EXPECT_STREQ(palette[1].Info->Name, "TTimer");
    UnregisterClass(TUnruly::Info);
    EXPECT_FALSE(FindClass(u"TUnruly"));
}

TEST(Living, ANameThatNoFileCanHoldIsRefused) {
    auto frame = ReadFrame(Framed("object A: TLabel end object B: TLabel end"));
    TComponent& a = *frame->Find(u"A");
    for (const QString& bad : {u"Мельница"_s, u"1a"_s, u"a b"_s, u"a.b"_s, u"b"_s, u""_s})
        EXPECT_THROW(a.Rename(bad), EValue) << bad;
    a.Rename(u"a"_s);
    EXPECT_EQ(a.Name, u"a");

    const TNode damaged[] = {
        {.Class = u"T"_s, .Name = u"Мельница"_s},         {.Class = u"T?"_s},
        {.Class = u"T"_s, .Props = {{u"A B"_s, 1}}},      {.Class = u"T"_s, .Props = {{u"end"_s, 1}}},
        {.Class = u"T"_s, .Props = {{u"A"_s, TIdent{}}}}, {.Class = u"T"_s, .Props = {{u"A"_s, TIdentSet{{u"x]"_s}}}}}};
    for (const TNode& tree : damaged) EXPECT_THROW(WriteTextForm(tree), EForm) << &tree - damaged;
}

}  // namespace
