#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>

#include "base/ask.h"
#include "base/scoped.h"
#include "base/ticks.h"
#include "frames/elements/operator/inputs.h"
#include "frames/stage.h"

namespace {

void Press(QWidget& w, int key, const QString& text = {}) {
    QKeyEvent e(QEvent::KeyPress, key, Qt::NoModifier, text);
    QApplication::sendEvent(&w, &e);
}

// A frame with one input, an operator who types and answers, and the plant behind it.
class OperatorInput : public testing::Test {
protected:
    TFakePlant plant;
    std::unique_ptr<TFrame> frame;
    TAnswer answer = anYes;
    QStringList asked;
    TAskScope ask{[this](TAskKind, const QString& text, int) {
        asked << text;
        RefreshAll(*frame);  // the plant goes on while a question stands open
        return answer;
    }};

    void Set(const QStringList& fields, double v, TStorage kind) {
        for (const QString& f : fields) plant.Set(u"K1.A.I."_s + f, v, kind);
    }
    // Limits 0..100, bounds 10..90.
    void SetNumbers(TStorage kind, double value) {
        Set({u"EdVal"_s}, value, kind);
        Set({u"XBmin"_s}, 0, kind);
        Set({u"XBL"_s}, 10, kind);
        Set({u"XBH"_s}, 90, kind);
        Set({u"XBmax"_s}, 100, kind);
        Set({u"Ilock"_s, u"XAL"_s, u"XAH"_s}, 0, fdtBool);
        Set({u"Command"_s}, 0, fdtLong);
    }
    TEdit& Open(const QByteArray& element) {
        frame = ReadFrame("object F: TForm_TechKadr object I: " + element + " FbName = 'K1.A.I' end end");
        frame->Open(nullptr);
        frame->Widget()->show();
        return Elem<TEdit>(*frame, u"I");
    }
    // What goes to the plant and what the field shows then.
    QString Enter(TEdit& input, const QString& text) {
        plant.Writes.clear();
        asked.clear();
        input.Widget()->setFocus();
        input.SetText({});
        for (const QChar c : text) Press(*input.Widget(), 0, QString(c));
        Press(*input.Widget(), Qt::Key_Return, u"\r"_s);
        QString said = plant.Writes.join(u"; "_s).remove(u"K1.A.I."_s);
        return said + u" | "_s + input.Text + u' ' + input.Get(u"Font.Color").Ident().sliced(2);
    }
};

TEST_F(OperatorInput, RealNumbersAreJudgedByTheirLimits) {
    SetNumbers(fdtFloat, 50);
    auto& input = Open("TDataInpFP ValueFormat = '0.0'");
    EXPECT_EQ(input.Text, u"50.0");
    EXPECT_EQ(Enter(input, u"60,5"_s), u"EdVal = 60.5 …; Command = 1 | 60.5 Black");
    EXPECT_TRUE(asked.isEmpty());

    EXPECT_EQ(Enter(input, u"95"_s), u"EdVal = 95 …; Command = 1 | 95 Red");
    EXPECT_EQ(asked, QStringList{u"Нижняя граница = 10 !\nВерхняя граница = 90 !\nПодтверждаете ввод?"_s});
    answer = anNo;
    EXPECT_EQ(Enter(input, u"5"_s), u"EdVal = 95 …; Command = 0 | 5 Gray");
    EXPECT_EQ(Enter(input, u"150"_s), u"EdVal = 95 …; Command = 0 | 95.0 Red");
    EXPECT_EQ(Enter(input, u"-5"_s), u"EdVal = 95 …; Command = 0 | 95.0 Red");
    EXPECT_EQ(asked, QStringList{u"Минимум диапазона = 0 !\nМаксимум диапазона = 100 !"_s});

    EXPECT_EQ(Enter(input, u"1-2"_s), u" | 1-2 Gray");
    EXPECT_EQ(asked.size(), 1);
    plant.Set(u"K1.A.I.XBmax"_s, 200);  // counts at once
    plant.Set(u"K1.A.I.XBH"_s, 180);
    EXPECT_EQ(Enter(input, u"1x50"_s), u"EdVal = 150 …; Command = 1 | 150 Black");
}

TEST_F(OperatorInput, EnterInAnUntouchedFieldSendsTheValueItself) {
    SetNumbers(fdtFloat, 33.75);
    TEdit* input = &Open("TDataInpFP ValueFormat = '0'");
    EXPECT_EQ(input->Text, u"34");
    Press(*input->Widget(), Qt::Key_Return, u"\r"_s);
    EXPECT_EQ(plant.Writes.join(u' '), u"K1.A.I.EdVal = 33.75 … K1.A.I.Command = 1");

    plant.Set(u"K1.A.I.EdVal"_s, std::nan(""));
    input = &Open("TDataInpFP");
    plant.Writes.clear();
    Press(*input->Widget(), Qt::Key_Return, u"\r"_s);
    EXPECT_EQ(plant.Writes, QStringList()) << "there is nothing to send";
    EXPECT_EQ(Enter(*input, u"31"_s), u"EdVal = 31 …; Command = 1 | 31 Black");
}

TEST_F(OperatorInput, WhatFollowsARefusedEntryIsANewOne) {
    SetNumbers(fdtFloat, 50);
    auto& input = Open("TDataInpFP");
    answer = anNo;
    Enter(input, u"2"_s);
    EXPECT_EQ(input.Text, u"2");
    for (const QChar c : u"25"_s) Press(*input.Widget(), 0, QString(c));
    EXPECT_EQ(input.Text, u"25");
    Enter(input, u"1e"_s);  // no number yet
    Press(*input.Widget(), 0, u"1"_s);
    EXPECT_EQ(input.Text, u"1");
}

TEST_F(OperatorInput, AHeldEnterIsOneOrder) {
    SetNumbers(fdtFloat, 50);
    TEdit& input = Open("TDataInpFP");
    Enter(input, u"60"_s);
    plant.Writes.clear();
    QKeyEvent repeat(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, u"\r"_s, true);
    QApplication::sendEvent(input.Widget(), &repeat);
    EXPECT_TRUE(plant.Writes.isEmpty());
    Press(*Open("TDataInpFP ReadOnly = True").Widget(), Qt::Key_Return, u"\r"_s);
    EXPECT_TRUE(plant.Writes.isEmpty()) << "nobody can have typed anything";
}

TEST_F(OperatorInput, WholeNumbersMayBeHeldNearTheLastOne) {
    SetNumbers(fdtInt, 20);
    plant.Set(u"K1.A.I.XDI"_s, 5, fdtInt);
    auto& input = Open("TDataInpInt");
    const std::pair<const char16_t*, const char16_t*> cases[] = {
        {u"25", u"EdVal = 25 …; Command = 1 | 25 Black"},
        {u"20", u"EdVal = 20 …; Command = 1 | 20 Black"},
        {u"26", u"EdVal = 26 …; Command = 5 | 26 Red"},
        {u"20", u"EdVal = 20 …; Command = 3 | 20 Red"},
    };
    for (const auto& [text, wanted] : cases) EXPECT_EQ(Enter(input, QString::fromUtf16(text)), QStringView(wanted));
}

TEST_F(OperatorInput, TextsGoAsTheyAre) {
    plant.Set(u"K1.A.I.EdVal"_s, u"ПЦ-500"_s);
    plant.Set(u"K1.A.I.Command"_s, 0, fdtLong);
    EXPECT_FALSE(Open("TDataInpStr").Enabled);  // no block that can lock it
    plant.Set(u"K1.A.I.Ilock"_s, 0, fdtBool);
    auto& input = Open("TDataInpStr");
    EXPECT_TRUE(input.Enabled);
    EXPECT_EQ(input.Text, u"ПЦ-500");
    EXPECT_EQ(Enter(input, u"M 400"_s), u"EdVal = M 400 …; Command = 1 | M 400 Black");
}

TEST_F(OperatorInput, FollowsThePlantExceptUnderTheOperatorsHands) {
    SetNumbers(fdtFloat, 50);
    auto& input = Open("TDataInpFP ValueFormat = '0'");
    frame->Widget()->activateWindow();
    input.Widget()->setFocus();
    QApplication::processEvents();
    ASSERT_TRUE(input.HasFocus());
    plant.Set(u"K1.A.I.EdVal"_s, 55);
    RefreshAll(*frame);
    EXPECT_EQ(input.Text, u"55") << "nobody has typed yet";
    Press(*input.Widget(), 0, u"7"_s);
    const QString typed = input.Text;
    plant.Set(u"K1.A.I.EdVal"_s, 60);
    plant.Set(u"K1.A.I.XAH"_s, 1, fdtBool);
    RefreshAll(*frame);
    EXPECT_EQ(input.Text, typed);
    Press(*input.Widget(), Qt::Key_Escape, u"\x1B"_s);
    RefreshAll(*frame);
    EXPECT_EQ(input.Text, u"60");
    EXPECT_EQ(input.Font.Color, clRed);

    plant.Set(u"K1.A.I.Ilock"_s, 1, fdtBool);
    RefreshAll(*frame);
    EXPECT_FALSE(input.Widget()->isEnabled());
}

TEST_F(OperatorInput, AFieldThatHadTheKeyboardFirstShowsThePlantAndIsTypedOver) {
    SetNumbers(fdtFloat, 50);
    plant.Connected = false;
    auto& input = Open("TDataInpFP ValueFormat = '0.0'");
    frame->Widget()->activateWindow();
    input.Widget()->setFocus();
    QApplication::processEvents();
    ASSERT_TRUE(input.HasFocus());
    plant.Connected = true;
    BindAll(*frame);
    EXPECT_EQ(input.Text, u"50.0");
    for (const QChar c : u"60"_s) Press(*input.Widget(), 0, QString(c));
    EXPECT_EQ(input.Text, u"60");
    Press(*input.Widget(), Qt::Key_Return, u"\r"_s);
    plant.Set(u"K1.A.I.EdVal"_s, 70);  // somebody else's
    RefreshAll(*frame);
    EXPECT_EQ(input.Text, u"70.0");

    const QPoint end(input.Width - 8, input.Height / 2);
    const auto click = [&] {
        input.Widget()->setFocus(Qt::MouseFocusReason);
        Send(*input.Widget(), QEvent::MouseButtonPress, end);
        Send(*input.Widget(), QEvent::MouseButtonRelease, end);
    };
    click();
    Press(*input.Widget(), 0, u"8"_s);
    EXPECT_EQ(input.Text, u"8") << "clicked and typed: a new value, not one more digit";
    input.Widget()->clearFocus();
    click();
    Press(*input.Widget(), 0, u"9"_s);
    EXPECT_EQ(input.Text, u"9") << "what was left without Enter is over";
    input.Widget()->clearFocus();
    click();
    click();
    Press(*input.Widget(), 0, u"5"_s);
    EXPECT_EQ(input.Text, u"70.05") << "the second click sets the caret";
    Send(*input.Widget(), QEvent::MouseButtonDblClick, end);
    Send(*input.Widget(), QEvent::MouseButtonRelease, end);
    Press(*input.Widget(), 0, u"4"_s);
    EXPECT_EQ(input.Text, u"4") << "a double click takes the digits on both sides of the point";
}

TEST_F(OperatorInput, AnEntryThatCannotGoIsToldAndDropped) {
    SetNumbers(fdtFloat, 50);
    auto& input = Open("TDataInpFP");
    Enter(input, u"60"_s);
    plant.Connect(*frame, false);
    EXPECT_EQ(input.Text, u"50") << "the plant never told of the 60";
    EXPECT_EQ(Enter(input, u"40"_s), u" | 50 Black");
    EXPECT_EQ(asked, QStringList{u"Команда не отправлена: нет связи с сервером."_s});

    plant.HasTold = false;
    plant.Connect(*frame, true);
    Enter(input, u"40"_s);
    EXPECT_TRUE(asked.last().contains(u"сервер не передал значения"));
    plant.HasTold = true;
    plant.Connect(*frame, true);
    const TAskScope away([this](TAskKind, const QString&, int) {
        plant.Set(u"K1.A.I.EdVal"_s, 55);
        plant.Connect(*frame, true);
        return anYes;
    });
    EXPECT_EQ(Enter(input, u"95"_s), u" | 55 Black");
}

TEST_F(OperatorInput, AnEntryEndsAlsoWhileItsWindowIsNotActive) {
    SetNumbers(fdtFloat, 50);
    auto& input = Open("TDataInpFP");
    QWidget other;
    other.show();
    other.activateWindow();
    QApplication::processEvents();
    input.Widget()->setFocus();
    Press(*input.Widget(), 0, u"7"_s);
    RefreshAll(*frame);
    EXPECT_EQ(input.Font.Color, clGray);
    frame->Widget()->setFocus();
    RefreshAll(*frame);
    EXPECT_EQ(input.Text, u"50");

    static quint32 now = 0;
    const TScoped<TTickSource> clock(
        TickSource, +[] { return now; });
    input.Widget()->setFocus();
    Press(*input.Widget(), 0, u"7"_s);
    for (const bool isLong : {false, true}) {
        RefreshAll(*frame);
        EXPECT_EQ(input.Font.Color, clGray);
        now += isLong ? 1 : 300;
    }
    RefreshAll(*frame);
    EXPECT_EQ(input.Text, u"50") << "the keyboard stays with the other window";
    Press(*frame->Widget()->window()->focusWidget(), 0, u"0"_s);
    EXPECT_EQ(input.Text, u"50") << "the rest of the number";
}

TEST_F(OperatorInput, LimitsAreToldWithTheDigitsThatThePlantHas) {
    SetNumbers(fdtFloat, 5);
    plant.Set(u"K1.A.I.XBmax"_s, 13.2);
    Enter(Open("TDataInpFP"), u"50"_s);
    EXPECT_EQ(asked, QStringList{u"Минимум диапазона = 0 !\nМаксимум диапазона = 13.2 !"_s});
}

TEST_F(OperatorInput, BoundsHaveTwoNames) {
    Set({u"EdVal"_s, u"LB"_s, u"XBmin"_s, u"XBmax"_s}, 1, fdtFloat);
    Set({u"HB"_s}, 7, fdtFloat);
    Set({u"Ilock"_s, u"OLB"_s, u"OHB"_s}, 0, fdtBool);
    Set({u"Command"_s}, 0, fdtLong);
    EXPECT_EQ(static_cast<TDataInpFP&>(Open("TDataInpFP")).HighBound, 7);
}

}  // namespace
