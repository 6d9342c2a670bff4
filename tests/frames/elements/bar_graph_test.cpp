#include "frames/elements/indicators/bar_graph.h"

#include <gtest/gtest.h>

#include "frames/stage.h"

namespace {

TEST(BarGraph, FillsTheShareOfItsScale) {
    struct {
        TOrientation Orientation;
        TShowType ShowType;
        double Value, Min, Max;
        QRect Bar;  // of a bar 100 by 200
    } const cases[] = {
        {bgVertical, stFilling, 25, 0, 100, {0, 150, 100, 50}},
        {bgVertical, stFilling, 100, 50, 150, {0, 100, 100, 100}},
        {bgVertical, stEmptiness, 25, 0, 100, {0, 50, 100, 150}},
        {bgHorizontal, stFilling, 25, 0, 100, {0, 0, 25, 200}},
        {bgHorizontal, stEmptiness, 25, 0, 100, {0, 0, 75, 200}},
        {bgVertical, stFilling, 500, 0, 100, {0, 0, 100, 200}},
        {bgVertical, stFilling, -5, 0, 100, {}},
        {bgVertical, stFilling, 25, 10, 10, {}},
    };
    for (const auto& c : cases) {
        auto bar = New<TBarGraph>();
        bar->SetBounds({0, 0, 100, 200});
        bar->Orientation = c.Orientation, bar->ShowType = c.ShowType;
        bar->Value = c.Value, bar->Min = c.Min, bar->Max = c.Max, bar->AlarmValue = 1000;
        const QImage image = Picture(*bar);
        QRect blue;
        for (int y = 1; y < 199; ++y)
            for (int x = 1; x < 99; ++x)
                if (image.pixelColor(x, y) == Qt::blue) blue |= QRect(x, y, 1, 1);
        EXPECT_EQ(blue, c.Bar & QRect(1, 1, 98, 198)) << c.Value << " of " << c.Min << ".." << c.Max;
    }
}

TEST(BarGraph, FollowsItsBlockOrItsField) {
    TFakePlant plant;
    plant.Set(u"K1.A.P1.XT"_s, 30);
    plant.Set(u"K1.A.P1.XBmax"_s, 60);
    plant.Set(u"K1.A.P2.Level"_s, 7);
    auto frame = ReadFrame(
        "object TForm_TechKadr\n"
        "object B: TDataBarGraph FbName = 'K1.A.P1 17' Min = 5 end\n"
        "object F: TDataBarGraph FieldName.FieldName = 'K1.A.P2.Level 3' FbName = 'K1.A.P1' end end");
    auto &block = Elem<TDataBarGraph>(*frame, u"B"), &field = Elem<TDataBarGraph>(*frame, u"F");
    EXPECT_EQ(block.Value, 30);
    EXPECT_EQ(block.Min, 5);  // the block has no lower end: the stored one stays
    EXPECT_EQ(block.Max, 60);
    EXPECT_EQ(field.Value, 7);
    EXPECT_EQ(field.Max, 100);

    plant.Set(u"K1.A.P1.XT"_s, 80);
    plant.Connected = false;
    RefreshAll(*frame);
    EXPECT_EQ(block.Value, 30);  // the link is lost: it keeps its look
    plant.Connected = true;
    RefreshAll(*frame);
    EXPECT_EQ(block.Value, 80);
    EXPECT_EQ(Picture(block).pixelColor(12, 100), QColor(Qt::red));
}

TEST(BarGraph, RefusesAFormatThatIsNoNumber) {
    auto frame = ReadFrame("object TForm_TechKadr object B: TDataBarGraph ValueFormat = '0.0' end end");
    auto& bar = Elem<TDataBarGraph>(*frame, u"B");
    EXPECT_THROW(bar.Set(u"ValueFormat", u"0.0 \"т/ч\""_s), EError);
    EXPECT_EQ(bar.ValueFormat, u"0.0");
}

TEST(BarGraph, OffersThePropertyFormWhereItMayBeSeen) {
    TFakePlant plant;
    auto frame = ReadFrame("object TForm_TechKadr object B: TDataBarGraph FbName = 'K1.A.P1' end end");
    auto& bar = Elem<TDataBarGraph>(*frame, u"B");
    EXPECT_FALSE(bar.MenuRows()[0].Visible);
    plant.Simulation = true;
    const TMenuRow row = bar.MenuRows()[0];
    EXPECT_TRUE(row.Visible && row.Enabled && row.IsDetail);
    row.Action();
    EXPECT_EQ(plant.Details, QStringList{u"K1.A.P1"_s});
}

}  // namespace
