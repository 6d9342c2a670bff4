#include "frames/elements/indicators/broken_line.h"

#include <gtest/gtest.h>

#include "frames/stage.h"

namespace {

// Color, width 3, a run along y = 10, in the block that files hold.
constexpr char run[] = "{008000000300000002000000050000000A0000005A0000000A000000}";

TEST(BrokenLine, TheStoredBlockCountsAndSurvives) {
    auto frame = ReadFrame(QByteArray("object F: TForm_TechKadr object L: TDataBrokenLine Width = 100 Height = 50 "
                                      "LineColor = clYellow LineWidth = 9 Points = ") +
                           run + " end object Bad: TBrokenLine Points = {0000FF0005000000FFFFFF7F64000000} end end");
    auto& line = Elem<TDataBrokenLine>(*frame, u"L");
    const QImage image = Picture(line);
    const QColor green = clGreen;
    for (const auto& [y, color] : {std::pair(8, Qt::white), {12, Qt::white}})
        EXPECT_EQ(image.pixelColor(50, y), QColor(color));
    for (int y : {9, 10, 11}) EXPECT_EQ(image.pixelColor(50, y), green) << y;
    EXPECT_EQ(Elem<TBrokenLine>(*frame, u"Bad").Points.size(), 3);

    const TNode stored = StoreFile(*frame);
    EXPECT_EQ(stored.Kids[0].Find(u"Points")->Bytes().toHex().toUpper(), QByteArray(run).sliced(1).chopped(1));
    EXPECT_EQ(StoreFile(*ReadFrame(WriteTextForm(stored))), stored);
}

TEST(BrokenLine, OnlyAClosedLineIsFilled) {
    auto line = New<TBrokenLine>();
    const auto set = [&](QStringView name, bool on) {
        line->Set(name, on);
        return line->Filled;
    };
    EXPECT_FALSE(set(u"Filled", true));
    EXPECT_FALSE(set(u"LockedIn", true));
    EXPECT_TRUE(set(u"Filled", true));
    EXPECT_FALSE(set(u"LockedIn", false));
}

TEST(BrokenLine, TakesTheColorOfItsBlockOrField) {
    TFakePlant plant;
    plant.Set(u"K1.A.M1.XT"_s, 1, fdtBool);
    plant.Set(u"K1.A.M1.SSF"_s, 0, fdtBool);
    plant.Set(u"K1.A.M1.Speed"_s, 1, fdtInt);
    auto frame =
        ReadFrame("object F: TForm_TechKadr object L: TDataBrokenLine FbName = 'K1.A.M1' OnColor = clLime end end");
    auto& line = Elem<TDataBrokenLine>(*frame, u"L");
    EXPECT_EQ(line.LineColor, clLime);
    plant.Set(u"K1.A.M1.XT"_s, 0, fdtBool);
    RefreshAll(*frame);
    EXPECT_EQ(line.LineColor, clBlack);

    line.Set(u"FieldName", u"K1.A.M1.SSF"_s);
    EXPECT_TRUE(line.BindToField && line.FbName.IsEmpty());
    plant.Set(u"K1.A.M1.SSF"_s, 1, fdtBool);
    BindAll(*frame);
    EXPECT_EQ(line.LineColor, clLime);
    EXPECT_EQ(StoreFile(*frame).Kids[0].Find(u"FieldName")->Text(), u"K1.A.M1.SSF");  // without a number

    plant.Log.clear();
    line.Set(u"FieldName", u"K1.A.M1.Speed"_s);
    BindAll(*frame);
    const QString problem = u"Поле K1.A.M1.Speed не является дискретным"_s;
    EXPECT_EQ(plant.Log, QStringList{u"L: "_s + problem});
    EXPECT_EQ(line.LostBindings(), QStringList{problem});
    EXPECT_EQ(line.LineColor, clLime);
}

}  // namespace
