#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QElapsedTimer>

#include "base/folders.h"
#include "frames/elements/pictures/discrete_picture.h"
#include "frames/elements/pictures/unit_picture.h"
#include "frames/stage.h"
#include "support/paths.h"

namespace {

QString File(const TMetaFileObj& e) {
    return e.ImageNames[e.State()];
}

struct PictureElements : testing::Test {
    TFakePlant plant;
    void SetUp() override {
        SetDataFolder(SourcePath(u"data"_s));
        plant.Blocks[5] = {.Name = u"K1.A.V"_s, .Commands = {u"Открыть"_s, u"Закрыть"_s}};
        plant.Set(u"K1.A.V.Command"_s, 0, fdtLong);
        plant.Set(u"K1.A.V.MenuMask"_s, 2, fdtWord);
    }
    void Unit(int mode, int state, int alarm) {
        plant.Set(u"K1.A.V.Mode"_s, mode, fdtByte);
        plant.Set(u"K1.A.V.State"_s, state, fdtByte);
        plant.Set(u"K1.A.V.SSF"_s, state / 2, fdtByte);
        plant.Set(u"K1.A.V.GS"_s, state % 2, fdtByte);
        plant.Set(u"K1.A.V.AlarmNo"_s, alarm, fdtByte);
    }
};

TEST_F(PictureElements, UnitsShowTheFileOfTheirState) {
    const struct {
        const char* Element;
        int Mode, State, Alarm;
        const char16_t* File;
    } cases[] = {
        {"TData_Valve", 7, 0, 0, u"valv1_gray_vert.emf"},
        {"TData_Valve", 7, 1, 0, u"valv1_gren_up.emf"},
        {"TData_Valve", 7, 2, 0, u"valv1_gren_vert.emf"},
        {"TData_Valve", 7, 3, 0, u"valv1_gren_down.emf"},
        {"TData_Valve", 7, 5, 1, u"valv1_yell_vert.emf"},
        {"TData_Valve", 0, 2, 0, u"valv1_brau_vert.emf"},
        {"TData_Valve Options.UseAlarmPic = True", 7, 2, 3, u"valv1_red_vert.emf"},
        {"TData_Valve Options.Vertical = False", 7, 2, 0, u"valv1_gren_grzt.emf"},
        {"TData_Valve Options.Vertical = False", 7, 4, 0, u"valv1_blue_grzt.emf"},
        {"TData_Valve Options.Vertical = False", 0, 2, 0, u"valv1_brau_grzt.emf"},
        {"TData_Motor", 7, 0, 0, u"motor_off.emf"},
        {"TData_Motor", 7, 2, 1, u"motor_on.emf"},
        {"TData_Motor Options.UseAlarmPic = True", 7, 2, 1, u"motor1_on.emf"},
    };
    for (const auto& c : cases) {
        Unit(c.Mode, c.State, c.Alarm);
        const auto frame = ReadFrame(QByteArray("object F: TForm_TechKadr object E: ") + c.Element +
                                     " FbIdentity.FbName = 'K1.A.V 5' end end");
        EXPECT_EQ(File(Elem<TMetaFileObj>(*frame, u"E")), QStringView(c.File)) << c.Element << c.Mode << c.State;
    }
}

// Without its state a valve would look closed and a motor stopped.
TEST_F(PictureElements, AFieldThatIsMissingOrOfAnotherKindLeavesThemBlank) {
    plant.Set(u"K1.A.V.Mode"_s, 7, fdtByte);
    for (const QByteArray element :
         {"TData_Valve FbIdentity.FbName = 'K1.A.V'", "TData_Motor FbIdentity.FbName = 'K1.A.V'",
          "TVOLQDVImage FieldName.FieldName = 'K1.A.V.Mode'"}) {
        const auto frame = ReadFrame("object F: TForm_TechKadr object E: " + element + " end end");
        EXPECT_TRUE(frame->Find(u"E")->IsBlank()) << element.data();
    }
}

TEST_F(PictureElements, AUnitThatHasNotFoundItsStateShowsNone) {
    for (const QByteArray element : {"TData_Valve", "TData_Motor"}) {
        const auto shown = [&](int mode, int state) {
            Unit(mode, state, 0);
            const auto frame = ReadFrame("object F: TForm_TechKadr object E: " + element +
                                         " Width = 40 Height = 40 FbIdentity.FbName = 'K1.A.V 5' end end");
            return Picture(*frame);
        };
        EXPECT_NE(shown(7, 0), shown(7, 2)) << element.data();
        EXPECT_EQ(shown(2, 0), shown(2, 2)) << element.data();
    }
}

TEST_F(PictureElements, GroundAndMarksTellModeAndAlarm) {
    const auto at = [&](int mode, int alarm, const QByteArray& options, QPoint where) {
        Unit(mode, 2, alarm);
        const auto frame =
            ReadFrame("object F: TForm_TechKadr Color = clWhite object E: TData_Valve Width = 40 Height = 40 " +
                      options + " FbIdentity.FbName = 'K1.A.V 5' end end");
        return Picture(*frame).pixelColor(where);
    };
    EXPECT_EQ(at(7, 0, "", {38, 20}), QColor(Qt::white));
    EXPECT_EQ(at(1, 0, "", {38, 20}), clInfoBk.Q());
    EXPECT_EQ(at(6, 0, "Options.ManualColor = clNavy", {38, 20}), clNavy.Q());
    EXPECT_EQ(at(5, 0, "", {20, 20}), QColor(Qt::black));
    EXPECT_EQ(at(5, 0, "Options.UseBlockPic = False", {2, 20}), QColor(Qt::black));
    EXPECT_EQ(at(7, 1, "", {2, 20}), QColor(Qt::red));
    plant.Set(u"K1.A.V.EnumOR_AlarmNo"_s, 0, fdtBool);
    EXPECT_EQ(at(7, 1, "Options.UseExtAlarm = True", {2, 20}), QColor(Qt::white));
}

TEST_F(PictureElements, UnitsOfferTheirCommandsWhereTheyAreWanted) {
    Unit(7, 0, 0);
    const auto frame = ReadFrame(
        "object F: TForm_TechKadr object A: TData_Valve FbIdentity.FbName = 'K1.A.V' end "
        "object B: TData_Motor FbIdentity.FbName = 'K1.A.V' Options.ShowMenu = False end "
        "object C: TData_Valve FbIdentity.FbName = 'K1.A.Gone' end end");
    const TMenuRows rows = Elem<TData_Valve>(*frame, u"A").MenuRows();
    ASSERT_EQ(rows.size(), 3u);
    EXPECT_TRUE(rows[0].Visible && !rows[1].Enabled && rows[2].Enabled);
    rows[2].Action();
    EXPECT_EQ(plant.Writes, QStringList{u"K1.A.V.Command = 2"_s});
    EXPECT_EQ(Elem<TData_Motor>(*frame, u"B").MenuRows().size(), 1u);
    auto& lost = Elem<TData_Valve>(*frame, u"C");
    EXPECT_TRUE(lost.MenuRows().empty());
    QStringList problems;
    lost.CheckDesign(problems);
    EXPECT_EQ(problems, QStringList{u"K1.A.Gone - Неверная привязка Функционального блока"_s});
}

TEST_F(PictureElements, DiscretePicturesFollowTheirFieldAndBlink) {
    plant.Set(u"K1.A.V.On"_s, 1, fdtBool);
    const auto frame = ReadFrame(
        "object F: TForm_TechKadr Color = clWhite "
        "object A: TVOLQDVImage FieldName.FieldName = 'K1.A.V.On 5' BlinkPeriod = 30 end "
        "object B: TVOLQBoolImg FieldName.FieldName = 'K1.A.V.On 5' end end");
    auto& image = Elem<TVOLQDVImage>(*frame, u"A");
    EXPECT_EQ(image.State(), 1);
    EXPECT_TRUE(Elem<TVOLQBoolImg>(*frame, u"B").Value);
    int shown = 0, hidden = 0;
    QElapsedTimer time;
    time.start();
    while ((shown == 0 || hidden == 0) && time.elapsed() < 5000) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        (Picture(*frame).pixelColor(25, 20) == QColor(Qt::white) ? hidden : shown)++;
    }
    EXPECT_TRUE(shown && hidden);
    plant.Set(u"K1.A.V.On"_s, 0, fdtBool);
    RefreshAll(*frame);
    EXPECT_EQ(image.State(), 0);
    EXPECT_FALSE(Elem<TVOLQBoolImg>(*frame, u"B").Value);
    EXPECT_FALSE(StoreTree(*frame).Kids[1].Find(u"Transparent"));
}

}  // namespace
