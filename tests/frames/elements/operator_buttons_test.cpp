#include <gtest/gtest.h>

#include <QPushButton>

#include "base/ask.h"
#include "base/scoped.h"
#include "base/ticks.h"
#include "engine/fb.h"
#include "frames/elements/operator/buttons.h"
#include "frames/stage.h"

namespace {

quint32 buttonClock = 0;

struct OperatorButton : testing::Test {
    const TScoped<TTickSource> clock{TickSource, +[] { return buttonClock += 100; }};  // every press is a long one
    TFakePlant plant;
    std::unique_ptr<TFrame> frame;
    TAnswer answer = anYes;
    QStringList asked;
    std::function<void()> whileAsking = [] {};
    TAskScope ask{[this](TAskKind, const QString& text, int) {
        asked << text;
        whileAsking();
        return answer;
    }};

    template <class T>
    T& Open(const QByteArray& element) {
        frame = ReadFrame("object F: TForm_TechKadr object B: " + element + " end end");
        frame->Open(nullptr);
        return Elem<T>(*frame, u"B");
    }
    QString Written() { return std::exchange(plant.Writes, {}).join(u"; "_s).remove(u"K1.A."_s); }
    QString Click(TButton& button) {
        static_cast<QPushButton*>(button.Widget())->click();
        return Written();
    }
};

TEST_F(OperatorButton, OrdersItsBlockAfterTheQuestion) {
    plant.Set(u"K1.A.B.Ilock"_s, 0, fdtBool);
    plant.Set(u"K1.A.B.Command"_s, 0, fdtLong);
    auto& button = Open<TDataBtn>("TDataBtn FbName = 'K1.A.B' OKmode = True UserMessage = '  '");
    EXPECT_EQ(Click(button), u"B.Command = 1");
    EXPECT_EQ(asked, QStringList{u"Подтверждаете ввод?"_s});
    answer = anNo;
    EXPECT_EQ(Click(button), u"");
    answer = anYes;
    plant.Set(u"K1.A.B.Ilock"_s, 1, fdtBool);
    RefreshAll(*frame);
    EXPECT_EQ(Click(button), u"");

    plant.Set(u"K1.A.Motor.Command"_s, 0, fdtLong);  // no button block: it has no lock
    EXPECT_EQ(Click(Open<TDataBtn>("TDataBtn FbName = 'K1.A.Motor' Caption = '&Stop'")), u"");
    EXPECT_TRUE(static_cast<QPushButton*>(Elem<TButton>(*frame, u"B").Widget())->shortcut().isEmpty());
}

TEST_F(OperatorButton, SendsItsNumberWhereAnIntegerWaitsForIt) {
    plant.Set(u"K1.A.N"_s, 0, fdtLong);
    plant.Set(u"K1.A.Real"_s, 0);
    plant.Set(u"K1.A.On"_s, 1, fdtBool);
    // An old frame names the field as a plain text.
    auto& button =
        Open<TDataCommander>("TDataCommander FieldName = 'K1.A.N' FieldValue = 7 EnableLink.FieldName = 'K1.A.On'");
    EXPECT_EQ(Click(button), u"N = 7");
    EXPECT_EQ(StoreFile(*frame).Kids[0].Find(u"DataLink.FieldName")->Text(), u"K1.A.N 65535");
    plant.Set(u"K1.A.On"_s, 0, fdtBool);
    RefreshAll(*frame);
    EXPECT_EQ(Click(button), u"");
    EXPECT_EQ(Click(Open<TDataCommander>("TDataCommander DataLink.FieldName = 'K1.A.N' FieldName = ''")), u"N = 0");
    EXPECT_EQ(Click(Open<TDataCommander>("TDataCommander DataLink.FieldName = 'K1.A.Real'")), u"");
}

// The other value must never stay in the controller.
TEST_F(OperatorButton, ABellRingsOnlyWhileItIsHeld) {
    plant.Set(u"K1.A.Bell"_s, 0, fdtBool);
    auto& bell = Open<TDataRingButton>("TDataRingButton DataField.FieldName = 'K1.A.Bell'");
    const TMouse press{{5, 5}, Qt::LeftButton}, cut{{-1, -1}, Qt::LeftButton};
    bell.MouseDown(press);
    EXPECT_EQ(Written(), u"Bell = True");
    bell.MouseUp(cut);
    EXPECT_EQ(Written(), u"Bell = False");

    bell.MouseDown(press);
    plant.Connected = false;
    UnbindAll(*frame);
    bell.MouseUp(press);
    EXPECT_EQ(Written(), u"Bell = True");
    plant.Connected = true;
    BindAll(*frame);
    EXPECT_EQ(Written(), u"Bell = False");

    plant.Confirms = false;  // the link is dead, and nobody knows it yet
    bell.MouseDown(press);
    bell.MouseUp(press);
    plant.Confirms = true;
    plant.Connect(*frame, true);
    plant.Connect(*frame, true);
    EXPECT_EQ(Written(), u"Bell = True; Bell = False; Bell = False");

    bell.MouseDown(press);
    frame.reset();
    EXPECT_EQ(Written(), u"Bell = True; Bell = False");

    Open<TDataRingButton>("TDataRingButton DataField.FieldName = 'K1.A.Bell'");
    frame.reset();
    EXPECT_EQ(Written(), u"") << "nobody has pressed it here";
}

TEST_F(OperatorButton, ASwitchTurnsWhenThePlantHasTurned) {
    plant.Set(u"SYSTEM.SecureMode"_s, smTuning, fdtByte);
    plant.Set(u"K1.A.S"_s, 0, fdtBool);
    plant.Set(u"K1.A.May"_s, 0, fdtBool);
    auto& toggle = Open<TDataSwitchButton>(
        "TDataSwitchButton DataField.FieldName = 'K1.A.S' DataEnabled.FieldName = 'K1.A.May' AcessLevel = 1 OkMode = "
        "True");
    const auto press = [&] {
        toggle.MouseDown({{5, 5}, Qt::LeftButton});
        return Written();
    };
    EXPECT_EQ(press(), u"");
    plant.Set(u"K1.A.May"_s, 1, fdtBool);
    EXPECT_EQ(press(), u"S = True");
    EXPECT_EQ(asked, QStringList{u"Вы уверены?"_s});
    EXPECT_FALSE(toggle.StateOn);
    plant.Set(u"K1.A.S"_s, 1, fdtBool);
    RefreshAll(*frame);
    EXPECT_TRUE(toggle.StateOn);
    EXPECT_EQ(press(), u"S = False");
    whileAsking = [&] { plant.Set(u"K1.A.May"_s, 0, fdtBool); };
    EXPECT_EQ(press(), u"");
    plant.Set(u"K1.A.May"_s, 1, fdtBool);
    whileAsking = [&] { plant.Set(u"SYSTEM.SecureMode"_s, smOper, fdtByte); };
    EXPECT_EQ(press(), u"");
    EXPECT_EQ(asked.last(), u"Команда не отправлена: ввод заблокирован.");
    EXPECT_EQ(press(), u"");

    whileAsking = [] {};
    plant.Set(u"SYSTEM.SecureMode"_s, smTuning, fdtByte);
    plant.Untold << u"K1.A.May"_s;
    BindAll(*frame);
    EXPECT_EQ(press(), u"") << "nobody has told whether it is free";
}

}  // namespace
