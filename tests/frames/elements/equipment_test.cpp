#include <gtest/gtest.h>

#include "frames/elements/equipment/valve.h"
#include "frames/stage.h"

namespace {

QString Shown(const TProtoMnemoElem& e) {
    QStringList names;
    for (const int i : e.Shown()) names << e.PictureName(i);
    return names.join(u' ');
}

struct TCase {
    const char16_t* Values;  // of the fields below, in their order
    const char16_t* Pictures;
};

template <size_t N>
void Check(const QByteArray& element, const QStringList& fields, const TCase (&cases)[N]) {
    for (const TCase& c : cases) {
        TFakePlant plant;
        plant.Blocks[5] = {u"K1.A.B"_s};
        const QStringList values = QString::fromUtf16(c.Values).split(u' ');
        for (qsizetype i = 0; i < fields.size(); ++i)
            plant.Set(u"K1.A.B."_s + fields[i], values[i].toDouble(), fdtByte);
        const auto frame = ReadFrame("object F: TForm_TechKadr object E: " + element + " FbName = 'K1.A.B 5' end end");
        EXPECT_EQ(Shown(Elem<TProtoMnemoElem>(*frame, u"E")), QString::fromUtf16(c.Pictures))
            << element.constData() << ": " << values.join(u' ');
    }
}

TEST(Equipment, PicturesTellTheStateOfTheBlock) {
    const QStringList unit{u"Mode"_s, u"SSF"_s, u"GS"_s};
    Check("TDataStatMotor", {u"XT"_s}, {{u"1", u"MotorStarted"}, {u"0", u"MotorStopped"}});
    Check("TDataStatMotor Inverse = True", {u"XT"_s}, {{u"1", u"MotorStopped"}, {u"0", u"MotorStarted"}});
    Check("TDataMotor", unit,
          {{u"7 1 0", u"StartPic"},
           {u"4 0 1", u"StopPic SwitchPic"},
           {u"0 0 0", u"StopPic NotReadyPic"},
           {u"1 1 0", u"StartPic LocalPic"},
           {u"3 1 1", u"StartPic SwitchPic AlarmPic"},
           {u"5 0 0", u"StopPic BlockPic"},
           {u"6 1 0", u"StartPic ManualPic"}});
    Check("TDataValve", unit,
          {{u"0 1 1", u"BasePicVert"},
           {u"3 1 1", u"StartPicVert SwitchPicVert AlarmPicVert"},
           {u"7 0 0", u"StopPicVert"}});
    Check("TDataValve Vertical = True", unit,
          {{u"0 1 1", u"BasePicHor"}, {u"1 0 0", u"StopPicHor LocalPicHor"}, {u"5 1 0", u"StartPicHor BlockPicHor"}});
    Check("TDataPIDVLV", {u"Mode"_s, u"FHiLimOp"_s, u"LLimOp"_s, u"HighDZ"_s, u"LowDZ"_s, u"F_Man"_s, u"LS"_s},
          {{u"2 0 0 0 0 0 0", u"GreenPic"},
           {u"2 0 1 1 0 0 1", u"YellowPic BlackBGPic"},
           {u"2 0 0 0 1 1 1", u"RedPic YellowBGPic"},
           {u"1 0 0 0 0 1 1", u"GreenPic WhiteBGPic"}});
    Check("TDataServo", {u"Status"_s, u"AL_NOUP"_s, u"AL_NODOWN"_s},
          {{u"3 0 0", u"StartPic"}, {u"1 0 1", u"StopPic NoStopPic"}, {u"2 1 1", u"DBPic NoStartPic NoStopPic"}});
    Check("TDataIServo", {u"GS"_s, u"ADir"_s, u"AL_NOUP"_s, u"AL_NODOWN"_s, u"AL_TMO"_s, u"SP"_s},
          {{u"1 1 1 0 0 0", u"StartPic NoStartPic"},
           {u"1 0 0 1 0 0", u"StopPic NoStopPic"},
           {u"0 1 0 0 1 0", u"DBPic NOWRKALRM"}});
    Check("TDataPID", {u"Mode"_s, u"HighAbs"_s, u"LowDZ"_s, u"RS"_s, u"F_Man"_s},
          {{u"1 0 0 0 1", u"GreenPic"},
           {u"2 0 1 0 0", u"YellowPic"},
           {u"0 1 0 0 0", u"BluePic"},
           {u"4 0 0 0 0", u"BluePic"},
           {u"0 1 0 1 0", u"GreenPic"}});
    // These frames are older ones, which name the block.
    Check("TDataDPoint", {u"XI"_s}, {{u"1", u"OnState_Point"}, {u"0", u"OffState_Point"}});
    Check("TDataDPoint DPShowType = dpstInvDPoint", {u"XI"_s}, {{u"1", u"OffState_Point"}, {u"0", u"OnState_Point"}});
    Check("TDataDPoint DPShowType = dpstMegafon FieldName = 'Horn'", {u"Horn"_s},
          {{u"1", u"OnState_Megafon"}, {u"0", u"OffState_Megafon"}});
}

TEST(Equipment, AMachineThatHasNotFoundItsStateShowsNone) {
    for (const QByteArray element : {"TDataMotor", "TDataValve"}) {
        TFakePlant plant;
        const auto shown = [&](quint8 mode, bool state) {
            plant.Set(u"K1.A.B.Mode"_s, mode, fdtByte);
            plant.Set(u"K1.A.B.SSF"_s, state, fdtBool);
            const auto frame =
                ReadFrame("object F: TForm_TechKadr object E: " + element + " FbName = 'K1.A.B' end end");
            return Picture(Elem<TControl>(*frame, u"E"));
        };
        EXPECT_EQ(shown(uvStart, true), shown(uvStart, false)) << element.constData();
        for (const bool state : {false, true}) EXPECT_NE(shown(uvStart, state), shown(uvAuto, state));
    }
}

TEST(Equipment, CommandsStandBehindTheDetails) {
    TFakePlant plant;
    plant.Blocks[5] = {.Name = u"K1.A.M1"_s, .Commands = {u"Пуск"_s, u"Стоп"_s, u"Сброс"_s}};
    plant.Set(u"K1.A.M1.Mode"_s, uvManual, fdtByte);
    plant.Set(u"K1.A.M1.MenuMask"_s, 5, fdtWord);
    plant.Set(u"K1.A.M1.Command"_s, 0, fdtLong);
    const auto frame = ReadFrame(
        "object F: TForm_TechKadr object M: TDataMotor FbName = 'K1.A.M1 5' end "
        "object V: TDataValve FbName = 'K1.A.M1 5' end end");
    const TMenuRows rows = Elem<TDataMotor>(*frame, u"M").MenuRows();
    ASSERT_EQ(rows.size(), 5u);
    EXPECT_FALSE(rows[1].Enabled);  // there is no detail frame
    EXPECT_TRUE(rows[2].Enabled && !rows[3].Enabled && rows[4].Enabled);
    rows[4].Action();
    EXPECT_EQ(plant.Writes, QStringList{u"K1.A.M1.Command = 3"_s});
    EXPECT_FALSE(Elem<TDataValve>(*frame, u"V").MenuRows()[1].Visible);
}

// Bitmaps of 2 by 2 pixels, whose lower left one is left out.
QByteArray Bitmap(const char* color) {
    const QByteArray file =
        "424d46000000000000003600000028000000020000000200000001001800000000001000000000000000000000000000000000000000";
    return QByteArray::fromHex(file + "ff00ff" + color + "0000" + color + color + "0000");
}

TEST(Equipment, AFrameMayBringItsOwnPictures) {
    const auto stored = [](const QByteArray& element) {
        auto frame = ReadFrame("object F: TForm_TechKadr object E: " + element + " end end");
        return StoreTree(Elem<TComponent>(*frame, u"E"));
    };
    // Those of the program take no room in the file, but for their names.
    TNode node = stored("TDataMotor");
    EXPECT_TRUE(node.Find(u"DefultPictures")->Bool());
    EXPECT_TRUE(node.Find(u"BitMaps")->Bytes().isEmpty());
    EXPECT_EQ(node.Find(u"BitMapNames")->Texts().size(), 10);

    const QByteArray red = Bitmap("0000ff"),
                     block = QByteArray::fromHex("0200000046000000") + red + QByteArray::fromHex("00000000");
    const QByteArray own = "TDataStatMotor Inverse = True DefultPictures = False BitMaps = {" + block.toHex() +
                           "} BitMapNames = ('On' 'Off')";
    node = stored(own);
    EXPECT_EQ(node.Find(u"BitMaps")->Bytes(), block);
    EXPECT_EQ(node.Find(u"BitMapNames")->Texts(), (QStringList{u"On"_s, u"Off"_s}));
    TFakePlant plant;
    plant.Set(u"K1.A.B.XT"_s, 0, fdtBool);
    auto frame = ReadFrame("object F: TForm_TechKadr object E: " + own + " FbName = 'K1.A.B' end end");
    auto& motor = Elem<TDataStatMotor>(*frame, u"E");
    EXPECT_EQ(Picture(motor).pixelColor(1, 1), QColor(Qt::red));
    EXPECT_EQ(Picture(motor).pixelColor(0, 1), QColor(Qt::white));
    motor.RestoreDefaults();
    EXPECT_TRUE(StoreTree(motor).Find(u"DefultPictures")->Bool());

    EXPECT_EQ(
        stored("TQvDrawFeeder DefultPictures = False BitMaps = {" + block.toHex() + "}").Find(u"BitMaps")->Bytes(),
        block);

    // A regulator's valve takes its pictures with it, and they look the same afterwards.
    auto valve = ReadFrame("object F: TForm_TechKadr Color = clBtnFace object E: TDataPIDVLV end end", {true});
    const TNode first = StoreTree(*valve);
    auto again = ReadFrame(WriteTextForm(first), {true});
    EXPECT_EQ(StoreTree(*again), first);
    EXPECT_EQ(Picture(*again).pixelColor(10, 40), Picture(*valve).pixelColor(10, 40));
    EXPECT_EQ(Picture(*again).pixelColor(1, 48), clBtnFace.Q());
}

TEST(Equipment, DamagedPicturesAreTold) {
    const char* const cases[] = {"FFFFFF7F", "01000000 FFFFFFFF", "01000000 05000000 0102", "0100"};
    for (const char* block : cases) {
        QStringList problems;
        auto frame = New<TFrame>();
        ReadTree(*frame,
                 ReadTextForm("object F: TForm_TechKadr object E: TDataMotor DefultPictures = False BitMaps = {" +
                              QByteArray(block) + "} end end"),
                 {.Problem = [&](const QString& p) { problems << p; }});
        EXPECT_EQ(problems.size(), 1) << block;
        Picture(*frame);
    }
}

}  // namespace
