#include "frames/elements/indicators/data_label.h"

#include <gtest/gtest.h>

#include "frames/stage.h"

namespace {

QColor Paper(TControl& c) {
    return Picture(c).pixelColor(c.Width - 2, c.Height - 2);
}

TEST(DataLabel, ColorTellsWhereTheValueLies) {
    auto label = New<TQvDrawLabel>();  // alarms beyond 0 and 100, warnings beyond 10 and 90
    label->SetBounds({0, 0, 60, 20});
    const std::pair<double, TColor> cases[] = {
        {-0.01, clRed},  {0, clYellow},   {9.99, clYellow}, {10, clBtnFace},
        {90, clBtnFace}, {100, clYellow}, {100.01, clRed},
    };
    for (const auto& [value, color] : cases) {
        label->SetCurrentValue(value);
        EXPECT_EQ(Paper(*label), color.Q()) << value;
    }
}

TEST(DataLabel, ShowsThePointWithItsUnitAndAlarms) {
    TFakePlant plant;
    plant.Blocks[17] = {u"K1.A.P1"_s, {u"XI"_s}, {}, u"т/ч"_s};
    plant.Set(u"K1.A.P1.XI"_s, 12.34);
    for (const QString& alarm : {u".XAHH"_s, u".XALL"_s, u".XAH"_s, u".XAL"_s})
        plant.Set(u"K1.A.P1"_s + alarm, 0, fdtBool);
    auto frame = ReadFrame(
        "object F: TForm_TechKadr\n"
        "object L: TDataLabel Width = 60 Height = 20 FbName = 'K1.A.P1 17' ValueFormat = '0.0' ShowEU = True "
        "HideIfNoAlarm = True end end");
    auto& label = Elem<TDataLabel>(*frame, u"L");
    EXPECT_EQ(label.Caption, u"12.3 т/ч");
    EXPECT_FALSE(label.Visible);

    const auto show = [&](const QString& alarm, bool on) {
        plant.Set(u"K1.A.P1"_s + alarm, on, fdtBool);
        RefreshAll(*frame);
        return label.Visible ? Paper(label) : QColor();
    };
    EXPECT_EQ(show(u".XAL"_s, true), clYellow.Q());
    EXPECT_EQ(show(u".XAHH"_s, true), clRed.Q());
    EXPECT_EQ(show(u".XAL"_s, false), clRed.Q());
    EXPECT_EQ(show(u".XAHH"_s, false), QColor());
}

TEST(DataLabel, InTheDesignerItDropsTheNumberOfABlockThatIsGone) {
    std::optional<TFakePlant> plant(std::in_place);
    plant->Set(u"K1.A.P1.XI"_s, 12);
    auto frame =
        ReadFrame("object F: TForm_TechKadr object L: TDataLabel FbName = 'K1.A.P1' ValueFormat = '0' end end", {true});
    auto& label = Elem<TDataLabel>(*frame, u"L");
    EXPECT_EQ(label.Caption, u"12");
    plant.emplace();
    plant->Connect(*frame, true);
    EXPECT_EQ(label.Caption, u"50");
}

// The plant tells of changes in the order value, high-high, low-low, high, low; the label looks no further than the
// first that the block has not.
TEST(DataLabel, AlarmsBehindAMissingOneComeWithTheValue) {
    TFakePlant plant;
    plant.Set(u"K1.A.P1.XI"_s, 1);
    plant.Set(u"K1.A.P1.XAL"_s, 0, fdtBool);
    auto frame =
        ReadFrame("object F: TForm_TechKadr object L: TDataLabel Width = 60 Height = 20 FbName = 'K1.A.P1' end end");
    auto& label = Elem<TDataLabel>(*frame, u"L");
    plant.Set(u"K1.A.P1.XAL"_s, 1, fdtBool);
    RefreshAll(*frame);
    EXPECT_EQ(Paper(label), clBtnFace.Q());
    plant.Set(u"K1.A.P1.XI"_s, 2);
    RefreshAll(*frame);
    EXPECT_EQ(Paper(label), clYellow.Q());
}

TEST(DataLabel, FollowsOneFieldThroughARename) {
    TFakePlant plant;
    plant.Blocks[17] = {u"K1.A.New"_s, {u"Level"_s, u"Count"_s}};
    plant.Set(u"K1.A.New.Level"_s, 7);
    plant.Set(u"K1.A.New.Count"_s, 3, fdtInt);
    auto frame = ReadFrame(
        "object F: TForm_TechKadr\n"
        "object L: TDataLabel FbName = 'K1.A.Old.Level 17' BindToField = True end\n"
        "object C: TDataLabel FbName = 'K1.A.New.Count 17' BindToField = True end end");
    auto& label = Elem<TDataLabel>(*frame, u"L");
    EXPECT_EQ(label.CurrentValue, 7);
    EXPECT_EQ(StoreFile(*frame).Kids[0].Find(u"FbName")->Text(), u"K1.A.New.Level 17");
    auto& count = Elem<TDataLabel>(*frame, u"C");
    EXPECT_EQ(count.CurrentValue, 50);  // only floats can be followed
    QStringList problems;
    label.CheckDesign(problems);
    EXPECT_EQ(problems, QStringList());
    count.CheckDesign(problems);
    EXPECT_EQ(problems.size(), 1);
}

TEST(DataLabel, ShowsAFirstValueThatEqualsTheStoredOne) {
    TFakePlant plant;
    plant.Set(u"K1.A.P1.XI"_s, 50);
    auto frame =
        ReadFrame("object F: TForm_TechKadr object L: TDataLabel Caption = 'DataLabel1' FbName = 'K1.A.P1' end end");
    EXPECT_EQ(Elem<TDataLabel>(*frame, u"L").Caption, u"50");
    for (const QString& shown : {u"13.2"_s, u"12345678"_s}) {  // by a label without a format
        plant.Set(u"K1.A.P1.XI"_s, shown.toDouble());
        RefreshAll(*frame);
        EXPECT_EQ(Elem<TDataLabel>(*frame, u"L").Caption, shown);
    }
}

TEST(DataLabel, ATextThatDoesNotFitStandsInTheHint) {
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object L: TQvDrawLabel Width = 40 Hint = 'Level' ValueFormat = '0.00' end end");
    auto& label = Elem<TQvDrawLabel>(*frame, u"L");
    EXPECT_EQ(label.ShownHint(), u"Level");
    label.SetCurrentValue(123456789);
    EXPECT_EQ(label.ShownHint(), u"123456789.00");
    label.SetCurrentValue(1);
    EXPECT_EQ(label.ShownHint(), u"Level");
    EXPECT_THROW(label.Set(u"ValueFormat", u"0.0 \"t\""_s), EError);
    EXPECT_EQ(label.ValueFormat, u"0.00");
}

TEST(DataLabel, ANumberStandsWholeOrNotAtAll) {
    TFakePlant plant;
    plant.Blocks[1] = {.Name = u"K1.A.P1"_s, .Unit = u"kg/m3"_s};
    plant.Set(u"K1.A.P1.XI"_s, 1150.3);
    const struct {
        int Width;
        const char* Label;
        const char* LooksLike;
    } cases[] = {{27, "", "taLeftJustify Caption = '###'"},
                 {27, "Alignment = taRightJustify", "taRightJustify Caption = '###'"},
                 {40, "Alignment = taRightJustify", "taRightJustify Caption = '1150.3'"},
                 {27, "Alignment = taCenter ShowEU = True", "taCenter Caption = '###'"},
                 {55, "Alignment = taRightJustify ShowEU = True", "taLeftJustify Caption = '1150.3 kg/m3'"}};
    for (const auto& c : cases) {
        const QByteArray size = "AutoSize = False Width = " + QByteArray::number(c.Width);
        auto frame = ReadFrame("object F: TForm_TechKadr object L: TDataLabel ValueFormat = '0.0' FbName = 'K1.A.P1' " +
                               QByteArray(size).replace("AutoSize = False", "") + ' ' + c.Label +
                               " end object Like: TLabel " + size + " Alignment = " + c.LooksLike + " end end");
        EXPECT_TRUE(Picture(Elem<TControl>(*frame, u"L")) == Picture(Elem<TControl>(*frame, u"Like"))) << c.LooksLike;
    }
}

// The frame gives a label no clip. A picture of the label alone cuts off whatever sticks out.
TEST(DataLabel, PaintsNothingOutsideItself) {
    TFakePlant plant;
    plant.Set(u"K1.A.P1.XI"_s, -4870.5);
    for (const char* look : {"", "Alignment = taRightJustify Font.Style = [fsItalic]",
                             "Alignment = taCenter DrawFrame = True", "Font.Style = [fsUnderline] Enabled = False"}) {
        auto frame = ReadFrame(QByteArray("object F: TForm_TechKadr ClientWidth = 90 ClientHeight = 50 object L: "
                                          "TDataLabel FbName = 'K1.A.P1' NormalColor = clLime ") +
                               look + " end end");
        auto& label = Elem<TDataLabel>(*frame, u"L");
        for (int size = 1; size < 50; ++size) {
            label.SetBounds({20, 20, size, size % 7 + 8 + size / 10});
            const QImage shown = Picture(*frame).convertToFormat(QImage::Format_RGB32);
            QImage expected = shown;
            expected.fill(frame->Color.Q());
            QPainter(&expected).drawImage(20, 20, Picture(label));
            ASSERT_TRUE(shown == expected) << look << ", width " << size;
        }
    }
}

}  // namespace
