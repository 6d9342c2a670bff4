#include <gtest/gtest.h>

#include "base/folders.h"
#include "engine/declare.h"
#include "frames/elements/equipment/air_meter.h"
#include "frames/elements/equipment/belt_feeder.h"
#include "frames/elements/equipment/chamber_pump.h"
#include "frames/elements/equipment/discrete_point.h"
#include "frames/pictures/image_storage.h"
#include "frames/rules.h"
#include "support/bench.h"
#include "support/paths.h"

namespace {

// Stands for a step whose second condition leads to step 9, and for a meter with its sensor.
struct TPlateBlock final : TFBType<TPlateBlock, TFB> {
    quint16 Next = 9;

    static TTypeDesc Describe() {
        return {{251, 7},
                fbUpperOnly,
                {F<&TPlateBlock::Next>(u"Cond002.Step"_s, u"Шаг"_s, dtEditor)},
                {Ref(rkFB, u"APdP"_s, u"Датчик"_s, acOptional)}};
    }
};

struct TPlantWithProject : TFakePlant {
    TProject* Own = nullptr;
    TProject* Project() const override { return Own; }
};

// A frame with the element E, an operator who answers, and the block K.Mill.B behind it.
struct Plate : testing::Test {
    TBench bench;
    TPlantWithProject plant;
    TAnswer answer = anYes;
    QStringList asked;
    TAskScope ask{[this](TAskKind, const QString& text, int) { return asked << text, answer; }};
    std::unique_ptr<TFrame> frame;
    TPlateBlock& sensor = bench.Add<TPlateBlock>(u"DP"_s);
    TPlateBlock& block = bench.Add<TPlateBlock>(u"B"_s);

    Plate() {
        bench.Dev.SetName(u"K"_s);
        plant.Own = &bench.Project;
        plant.Blocks[5] = {.Name = u"K.Mill.B"_s, .Commands = {u"Ручной"_s, u"Авто"_s}};
        plant.Set(u"K.Mill.B.Command"_s, 0, fdtLong);
    }
    ~Plate() override {
        if (frame) frame->Close();
    }

    template <class T = TControl>
    T& Open(const QByteArray& element) {
        if (frame) frame->Close();
        frame = ReadFrame("object F: TForm_TechKadr object E: " + element + " FbName = 'K.Mill.B 5' end end");
        frame->Open(nullptr);
        frame->Widget()->show();
        frame->Widget()->activateWindow();
        QApplication::processEvents();
        return Elem<T>(*frame, u"E");
    }
    void Set(QStringView values, const QString& fb = u"K.Mill.B."_s) {  // "Mode=1 RS=0"
        for (const QString& v : SplitWords(values, u" "))
            plant.Set(fb + v.section(u'=', 0, 0), v.section(u'=', 1).toDouble());
        if (frame) RefreshAll(*frame);
    }
    // What went to the plant since last time, and behind it what the operator was told.
    QString Said() {
        return (std::exchange(plant.Writes, {}) + std::exchange(asked, {})).join(u"; "_s).remove(u"K.Mill.B."_s);
    }
    QString Choose(const TMenuRow& row) { return Operate(row.Action), Said(); }

    QLineEdit& Line() const { return *frame->Widget()->findChild<QLineEdit*>(); }
    void Type(const QString& text) {
        Line().setFocus();
        Line().selectAll();
        for (const QChar c : text) Rules::TScene::Key(Line(), 0, QString(c));
    }
    QString Enter(const QString& text) {
        Type(text);
        Rules::TScene::Key(Line(), Qt::Key_Return, u"\r"_s);
        return Said();
    }
    QColor At(int x, int y) { return Picture(*frame).pixelColor(x, y); }
};

// The visible lines; a grey one stands in brackets.
QString Lines(const TMenuRows& rows) {
    QStringList lines;
    for (const TMenuRow& row : rows)
        if (row.Visible) lines << (row.Enabled ? row.Caption : u'(' + row.Caption + u')');
    return lines.join(u'|');
}

const QString beyondLimits = u"Нижняя граница = 0.1 !\nВерхняя граница = 100 !\nПодтверждаете ввод?"_s;

TEST_F(Plate, ABeltFeederSendsItsSetPointAndThenHowItLies) {
    Set(u"St=0 EdVal=55 XBMin=0.1 XBMax=100");
    Open("TDataBeltFeeder ValueFormat = '0.0'");
    EXPECT_EQ(Line().text(), u"55.0");
    EXPECT_EQ(Enter(u"1x,5"_s), u"EdVal = 1.5 …; Command = 1");
    EXPECT_EQ(QApplication::focusWidget(), frame->Widget());
    EXPECT_EQ(Enter(u"100"_s), u"EdVal = 100 …; Command = 1");
    EXPECT_FALSE(Enter(u"0.1"_s).contains(beyondLimits));
    EXPECT_EQ(Enter(u"120"_s), u"EdVal = 120 …; Command = 5; "_s + beyondLimits);
    Line().clear();
    emit Line().textEdited({});
    EXPECT_EQ(Enter({}), u"EdVal = 0 …; Command = 3; "_s + beyondLimits);

    answer = anNo;
    EXPECT_EQ(Enter(u"120"_s), beyondLimits);
    EXPECT_EQ(Line().text(), u"55.0");
    EXPECT_EQ(Enter(u"1-e"_s), u"\" 1-e \" не является дробным числом");
    EXPECT_EQ(Line().text(), u"55.0");
    EXPECT_THROW(frame->Find(u"E")->Set(u"ValueFormat", u"0 т"_s), EValue);
}

TEST_F(Plate, AnEntryThatTheLinkBrokeIntoIsDroppedAndTold) {
    Set(u"St=0 EdVal=55 XBMin=0 XBMax=100");
    Open("TDataBeltFeeder");
    Type(u"4"_s);
    plant.Connect(*frame, false);
    plant.Connect(*frame, true);
    QApplication::processEvents();
    EXPECT_TRUE(Said().startsWith(u"Команда не отправлена"));
    EXPECT_EQ(Line().text(), u"55");
    EXPECT_FALSE(Line().hasFocus());
}

TEST_F(Plate, ABeltFeederShowsItsBeltAndItsLoad) {
    Set(u"St=9 LoadPercent=50 FB=3");
    block.Comment = u"Гипс"_s;
    auto& feeder = Open<TDataBeltFeeder>("TDataBeltFeeder");
    EXPECT_EQ(feeder.Comment, u"Гипс");
    EXPECT_EQ(feeder.Shown(), (std::vector{4, 0, 5}));
    EXPECT_EQ(At(39, 55), QColor(Qt::blue));
    EXPECT_EQ(At(40, 55), clBtnFace.Q());
    Set(u"St=34");
    EXPECT_EQ(feeder.Shown(), (std::vector{3, 2, 1, 5}));
    for (const QStringView load : {u"LoadPercent=45", u"LoadPercent=60", u"LoadPercent=1e30"}) {
        Set(load);
        EXPECT_EQ(At(10, 55), QColor(Qt::red));
    }
}

TEST_F(Plate, ARegulatorGoesToManualModeWithItsSetPoint) {
    Set(u"Mode=2 EdVal=7 XBMin=0.1 XBMax=100 MenuMask=5");
    TControl& pid = Open("TDataPID Left = 10 Top = 20");
    const TMenuRows rows = pid.MenuRows();
    EXPECT_EQ(Lines(rows), u"Ручной режим и уставка...|(Ручной)|Авто");
    EXPECT_EQ(Choose(rows[3]), u"Command = 2");

    EXPECT_EQ(Choose(rows[1]), u"");
    EXPECT_EQ(Line().geometry(), QRect(10, 120, 60, 20));
    EXPECT_EQ(Line().selectedText(), u"7.00");
    answer = anNo;
    EXPECT_EQ(Enter(u"120"_s), beyondLimits);
    EXPECT_TRUE(Line().isVisible());
    EXPECT_EQ(Enter(u"5"_s), u"Command = 1 …; EdVal = 5");
    EXPECT_FALSE(Line().isVisible());

    Choose(rows[1]);
    Set(u"MenuMask=4");
    EXPECT_TRUE(Enter(u"5"_s).startsWith(u"Команда не отправлена"_s)) << "the set point is no longer allowed";
    EXPECT_TRUE(Choose(rows[2]).startsWith(u"Команда не отправлена"_s)) << "nor was this line";
    Set(u"MenuMask=5");

    Choose(rows[1]);
    Type(u"4"_s);
    Set(u"EdVal=8 Mode=0");
    EXPECT_EQ(Line().text(), u"4");
    frame->Widget()->setFocus();
    EXPECT_FALSE(Line().isVisible());
    EXPECT_EQ(Said(), u"");

    Choose(Open("TDataPID Top = 400 HideEdit = False").MenuRows()[1]);
    EXPECT_EQ(Line().geometry().bottom(), frame->Widget()->rect().bottom()) << "it can be seen";
    Enter(u"5"_s);
    EXPECT_TRUE(Line().isVisible());
}

TEST_F(Plate, AStepNamesItselfAndTheConditionInEachOrder) {
    Set(u"Active=0 AL_IL=1 AL_Timer=0 Cond001.WaitMan=0 Cond002.WaitMan=1 Cond002.GoOn=2 Cond003.WaitMan=1 "
        "Cond003.GoOn=3");
    plant.Set(u"K.Mill.B.Cond002.Name"_s, u"Полон"_s);
    plant.Set(u"K.Mill.B.Cond003.Name"_s, u"Пуст"_s);
    TControl& step = Open("TDataSFCStep Width = 20 CondNames.Strings = ('' 'Full')");
    EXPECT_EQ(step.Bounds().size(), QSize(50, 56));
    const TMenuRows rows = step.MenuRows();
    ASSERT_EQ(Lines(rows), u"Снять паузу|Установить паузу|Продолжить с...");
    EXPECT_FALSE(rows[0].IsDetail || rows[1].IsDetail);
    EXPECT_EQ(Lines(rows[2].Rows), u"Full|(Пуст)");
    EXPECT_EQ(Lines(rows[3].Rows), u"(Full)|Пуст");
    EXPECT_EQ(Lines(rows[4].Rows), u"Full|(Пуст)");  // where the last one leads is not known
    const auto word = [](quint32 w) { return Format(u"Command = %d", qint32(w)); };
    EXPECT_EQ(Choose(rows[2].Rows[0]), word(0xC002'0002));
    EXPECT_EQ(Choose(rows[3].Rows[1]), word(0x8003'0002));
    EXPECT_EQ(Choose(rows[4].Rows[0]), word(0x0009'0002));

    for (const QStringView fixed : {u"Cond002.GoOn=0 Cond003.GoOn=1", u"Cond002.GoOn=1 Cond003.GoOn=0"}) {
        Set(fixed);
        for (const int menu : {2, 3}) EXPECT_EQ(Lines(step.MenuRows()[size_t(menu)].Rows), u"(Full)|(Пуст)");
        EXPECT_EQ(Lines(step.MenuRows()[4].Rows), u"Full|(Пуст)") << "it waits, whatever its pause";
    }

    EXPECT_EQ(At(5, 5), clRed.Q());
    Set(u"AL_Timer=1");
    EXPECT_EQ(At(5, 5), clYellow.Q());
    Set(u"Active=1");
    EXPECT_EQ(At(5, 5), clGreen.Q());

    plant.Own = nullptr;
    plant.Connect(*frame, true);
    EXPECT_EQ(Lines(step.MenuRows()), u"");
}

TEST_F(Plate, ADriveShowsItsAlarmsAndTakesCommands) {
    Set(u"FB=1 AL_STOP=1 AL_IL=1 AL_IOFAIL=1 AL_ESC=1 MenuMask=2");
    TControl& drive = Open("TDataAEDriver Width = 150 Height = 90 DetailFrameName = 'a.dk'");
    EXPECT_EQ(drive.Bounds().size(), QSize(180, 40));
    EXPECT_EQ(std::pair(At(162, 2), At(162, 22)), std::pair(clRed.Q(), clYellow.Q()));
    Set(u"AL_STOP=0 AL_IOFAIL=0");
    EXPECT_EQ(std::pair(At(162, 2), At(162, 22)), std::pair(QColor(0xFF, 0x80, 0x40), clRed.Q()));
    drive.MouseMove({{120, 5}});
    EXPECT_EQ(drive.ShownHint(), u"Производительность");
    EXPECT_EQ(Lines(drive.MenuRows()), u"Форма детализации |(Ручной)|Авто");
    EXPECT_EQ(Choose(drive.MenuRows()[3]), u"Command = 2");

    plant.Blocks.clear();
    plant.Connect(*frame, true);
    EXPECT_TRUE(drive.IsBlank());
    EXPECT_TRUE(plant.Log.last().endsWith(u"Функциональный блок K.Mill.B не найден в проекте"));
}

TEST_F(Plate, OnlyTheServoWithAStatusWordTakesCommands) {
    Set(u"Status=0 MenuMask=1 GS=0 ADir=0 AL_NOUP=0 AL_NODOWN=0 AL_TMO=0");
    EXPECT_EQ(Choose(Open("TDataServo").MenuRows()[2]), u"Command = 1");
    EXPECT_TRUE(Open("TDataIServo").IsBlank());  // its block has no SP
    Set(u"SP=40 XBmin=0.1 XBmax=100");
    TControl& other = Open("TDataIServo Left = 10 Top = 20");
    EXPECT_EQ(Lines(other.MenuRows()), u"Изменить уставку");
    Choose(other.MenuRows().back());
    EXPECT_EQ(Line().geometry(), QRect(10, 50, 60, 20));
    EXPECT_EQ(Line().selectedText(), u"40.00");
    EXPECT_EQ(Enter(u"120"_s), u"SP = 120; "_s + beyondLimits);
}

TEST_F(Plate, AnAirMeterFindsItsSensorAndItsBounds) {
    plant.Blocks[5].Type = {fkFlowMeter, 2};
    plant.Blocks[6] = {.Name = u"K.Mill.DP"_s, .Unit = u"кПа"_s};
    plant.Set(u"K.Mill.B.EU"_s, u"м3/ч"_s);
    Set(u"XT=1.5 XTep=20 XLHAlarms=3");
    Set(u"XI=7 XAL=1 XALL=1", u"K.Mill.DP."_s);
    Set(u"XI=8", u"K.Mill.Other."_s);
    const QByteArray element =
        "TDataAirMeter ColCount = 1 Options = [] Height = 60 ShowEU = True FbDPName = 'K.Mill.Other'";
    EXPECT_EQ(Open<TDataAirMeter>(element).LineText(TDataAirMeter::amPressure), u"  PD   =  8.000 ");
    EXPECT_EQ(plant.Log.filter(u"нет свойства"_s), QStringList());
    EXPECT_EQ(At(1, 39), clYellow.Q());

    block.Refs = {{1, sensor.Index}};
    Set(u"XAlBounds=4");
    auto& meter = Open<TDataAirMeter>(element);
    EXPECT_EQ(meter.LineText(meter.amFlow), u"  F    =  1.500 м3/ч");
    EXPECT_EQ(meter.LineText(meter.amTotal), u"  Ftep =  20.000 м3");
    EXPECT_EQ(meter.LineText(meter.amPressure), u"  PD   =  7.000 кПа");
    EXPECT_EQ(At(1, 39), clRed.Q());
    Set(u"XAlBounds=5");
    EXPECT_EQ(std::pair(At(1, 39), At(1, 40)), std::pair(clBtnFace.Q(), clRed.Q()));
    Choose(meter.MenuRows()[1]);
    EXPECT_EQ(plant.Details, QStringList{u"K.Mill.DP"_s});
    EXPECT_EQ(meter.Get(u"FbDPName").Text(), u"K.Mill.Other");
}

TEST_F(Plate, ATwinPumpShowsEachSignalInItsPlace) {
    const QColor ground = clBtnFace.Q(), off = clGray.Q(), full = clYellow.Q();
    Set(u"LSH10=0 PSL10=0 LSH11=0 PSL11=1 HV101=0 HV102=0 HV103=0 HV111=0 HV112=0 HV113=0");
    Open("TDataPKN");
    const struct {
        QStringView Signal;
        QPoint At;
        QColor Before, After;
    } cases[] = {{u"", {29, 60}, ground, ground},         {u"", {30, 8}, Qt::black, Qt::black},
                 {u"", {129, 127}, Qt::black, Qt::black}, {u"", {130, 60}, ground, ground},
                 {u"PSL10=1", {40, 100}, full, off},      {u"LSH10=1", {40, 40}, off, full},
                 {u"LSH11=1", {290, 100}, off, full},     {u"HV101=1", {68, 8}, off, clGreen},
                 {u"HV111=1", {341, 8}, off, clGreen},    {u"HV102=1", {133, 112}, off, clGreen},
                 {u"HV112=1", {318, 128}, off, clGreen},  {u"HV103=1", {3, 24}, off, clBlue},
                 {u"HV113=1", {406, 24}, off, clBlue}};
    for (const auto& c : cases) {  // it has no PKNOk, and follows the others all the same
        EXPECT_EQ(At(c.At.x(), c.At.y()), c.Before) << c.Signal.toString().toStdString();
        Set(c.Signal);
        EXPECT_EQ(At(c.At.x(), c.At.y()), c.After) << c.Signal.toString().toStdString();
    }
    Set(u"PKNOk=0");
    plant.Connect(*frame, true);
    EXPECT_EQ(std::tuple(At(32, 18), At(377, 18), At(32, 20)), std::tuple(clRed.Q(), clRed.Q(), full));
}

TEST_F(Plate, AChamberPumpIsStartedAndStopped) {
    const QByteArray element = "TDataPKN1 Width = 100 Height = 300";
    Set(u"CementInValve=1 CementOutValve=0");
    Open<TDataPKN1>(element);
    EXPECT_EQ(At(20, 150), clSilver.Q()) << "nobody has told whether it is full";
    Set(u"LSH=0");
    auto& pump = Open<TDataPKN1>(element);
    EXPECT_EQ(At(20, 150), clBtnFace.Q());
    EXPECT_EQ(pump.Vessel(), QRect(10, 30, 80, 240));
    EXPECT_EQ(std::tuple(At(50, 3), At(50, 296), At(2, 85)), std::tuple(clYellow.Q(), clGreen.Q(), clBtnFace.Q()));
    EXPECT_EQ(Choose(pump.MenuRows()[0]), u"Command = 1");
    EXPECT_EQ(Choose(pump.MenuRows()[1]), u"Command = 2");
    pump.Set(u"FbName", QString());
    EXPECT_EQ(Lines(pump.MenuRows()), u"(Запуск ПКН)|(Останов ПКН)");
}

TEST_F(Plate, APointOfAnOlderFrameIsStoredInTheNewForm) {
    plant.Loaded = false;
    const std::pair<const char*, QString> cases[] = {
        {"FbName = 'K.A.B.F 5' FieldName = 'G'", u"K.A.B.F 5"_s},
        {"FbName = 'K.A.B 5' FieldName = 'G'", u"K.A.B.G 5"_s},
        {"FbName = 'K.A.B' FieldIdentity.FieldName = 'K.A.C.H 6'", u"K.A.C.H 6"_s},
        {"FieldName = 'G'", {}}};
    for (const auto& [old, field] : cases) {
        frame = ReadFrame("object F: TForm_TechKadr object E: TDataDPoint " + QByteArray(old) + " end end");
        const TNode stored = StoreFile(*frame->Find(u"E"));
        EXPECT_EQ(stored.Find(u"FieldIdentity.FieldName")->Text(), field);
        EXPECT_FALSE(stored.Find(u"FbName") || stored.Find(u"FieldName"));
    }
}

TEST_F(Plate, APointTakesItsPicturesFromAListWhileThereIsOne) {
    SetDataFolder(SourcePath(u"data"_s));
    Set(u"XI=0");
    auto& point = Open<TDataDPoint>("TDataDPoint OffPicName = ' off' OnPicName = 'Gone'");
    const QImage own = Picture(point);
    auto& list = Add<TEMFPictureList>(*frame);
    list.SetPicName(list.AddItem(), u"Off"_s);
    list.SetPicture(0, *ImageStorage.GetImage(u"motor_off.emf"_s));
    point.PicList = &list;
    const QImage listed = Picture(point);
    Set(u"XI=1");
    const QImage nothing = Picture(point);
    EXPECT_TRUE(nothing.allGray() && nothing.pixelColor(30, 30) == Qt::white);
    EXPECT_TRUE(listed != own && listed != nothing);
    Set(u"XI=0");
    frame->Take(list);
    EXPECT_TRUE(Picture(point) == own);
}

}  // namespace
