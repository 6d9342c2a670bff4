#include <gtest/gtest.h>

#include <QCheckBox>
#include <QDeadlineTimer>
#include <QMenu>

#include "base/ticks.h"
#include "frames/elements/fields/banded_input.h"
#include "frames/elements/fields/check_box.h"
#include "frames/elements/fields/data_slider.h"
#include "frames/elements/fields/field_buttons.h"
#include "frames/elements/fields/field_combo.h"
#include "frames/rules.h"
#include "frames/window/frame_window.h"

namespace {

quint32 now = 0;

// A frame with the element E, an operator who answers, and the block K.A.B behind it.
struct FieldControl : testing::Test {
    TFakePlant plant;
    TAnswer answer = anYes;
    QStringList asked;
    TAskScope ask{[this](TAskKind, const QString& text, int) { return asked << text, answer; }};
    TScoped<TTickSource> clock{TickSource, +[] { return now; }};
    std::unique_ptr<TFrame> frame;
    QWidget* widget = nullptr;

    template <class T = TWindowElem>
    T& Open(QByteArray element) {
        frame = ReadFrame("object F: TForm_TechKadr object E: " + element.replace("@", "K.A.B") + " end end");
        frame->Open(nullptr);
        frame->Widget()->show();
        widget = Elem<TWindowElem>(*frame, u"E").Widget();
        return Elem<T>(*frame, u"E");
    }
    void Set(QStringView field, double v, TStorage kind = fdtBool) {
        plant.Set(u"K.A.B."_s + field.toString(), v, kind);
        if (frame) RefreshAll(*frame);
    }
    // What went to the plant since last time, and behind it what the operator was told.
    QString Said() {
        return (std::exchange(plant.Writes, {}) + std::exchange(asked, {})).join(u"; "_s).remove(u"K.A.B."_s);
    }
    QString Press(QPoint at = {5, 5}) { return Send(*widget, QEvent::MouseButtonPress, at), Said(); }
    QString Release(QPoint at = {5, 5}) { return Send(*widget, QEvent::MouseButtonRelease, at), Said(); }
    QString Click(QPoint at = {5, 5}) { return Send(*widget, QEvent::MouseButtonPress, at), Release(at); }
    QString Enter(const QString& text) {
        widget->setFocus();
        static_cast<QLineEdit*>(widget)->selectAll();
        for (const QChar c : text) Rules::TScene::Key(*widget, 0, QString(c));
        Rules::TScene::Key(*widget, Qt::Key_Return, u"\r"_s);
        return Said();
    }
    QColor Ink() const { return widget->palette().color(QPalette::Text); }
};

const QByteArray buttons[] = {"TDataButton DataLink.FieldName = '@.S' ",
                              "TDataInputButton Links.XTLink.FieldName = '@.S' "};

TEST_F(FieldControl, ButtonsWriteAtAClickOrWhileHeld) {
    Set(u"S", 0);
    const struct {
        const char* Settings;
        TAnswer Answer;
        QStringView AtPress, AtRelease;
    } cases[] = {
        {"", anNo, u"", u"S = True"},
        {"SentValue = False UserMessage = 'Go?'", anYes, u"", u"S = False; Go?"},
        {"UserMessage = 'Go?'", anNo, u"", u"Go?"},
        {"BtnType = btPotential", anNo, u"S = True", u"S = False"},
        {"BtnType = btPotential SentValue = False", anNo, u"S = False", u"S = True"},
        {"BtnType = btPotential UserMessage = 'Go?'", anYes, u"S = True; Go?", u"S = False"},
        {"BtnType = btPotential UserMessage = 'Go?'", anNo, u"S = False; Go?", u""},
    };
    for (const QByteArray& button : buttons)
        for (const auto& c : cases) {
            SCOPED_TRACE((button + c.Settings).constData());
            answer = c.Answer;
            Open(button + c.Settings);
            EXPECT_EQ(Press(), c.AtPress);
            now += 100;
            const QString atRelease = Release();
            frame.reset();
            EXPECT_EQ(atRelease + Said(), c.AtRelease);
        }
}

// Somebody else may hold the field by then.
TEST_F(FieldControl, APressThatIsRefusedAfterItsQuestionReleasesNothing) {
    Set(u"S", 1);
    for (const QByteArray& button : buttons) {
        Open(button + "BtnType = btPotential UserMessage = 'Go?'");
        const TAskScope locking{[this](TAskKind, const QString& text, int) {
            Elem<TControl>(*frame, u"E").SetEnabled(false);
            return asked << text, anYes;
        }};
        EXPECT_EQ(Press(), u"Go?; Команда не отправлена: ввод заблокирован.");
    }
}

// The plant's programs look once in a cycle, and the release of a button that asks follows at once.
TEST_F(FieldControl, AQuickPressLastsUntilThePlantHasSeenIt) {
    const auto saidSoon = [this] {
        for (const QDeadlineTimer limit(200); !limit.hasExpired();) QCoreApplication::processEvents();
        return Said();
    };
    for (const QByteArray& button : buttons)
        for (const bool isTold : {true, false}) {
            SCOPED_TRACE(isTold);
            Set(u"S", !isTold);  // as another workstation has left it, which tells nothing of this press
            Open(button + "BtnType = btPotential UserMessage = 'Go?'");
            EXPECT_EQ(Press(), u"S = True; Go?");
            if (isTold) Set(u"S", 1);
            now += isTold ? 29 : 99;
            EXPECT_EQ(saidSoon(), u"");
            ++now;
            EXPECT_EQ(saidSoon(), u"S = False");
        }
}

TEST_F(FieldControl, AHeldButtonIsReleasedHoweverThePressEnds) {
    Set(u"S", 0);
    const auto element = [this]() -> TControl& { return Elem<TControl>(*frame, u"E"); };
    const std::function<void()> ends[] = {
        [&] { element().SetEnabled(false); },
        [&] { element().SetVisible(false); },
        [&] {
            frame->IsClosed = true;
            frame->Widget()->hide();
        },
        [&] { frame->Close(); },
        [&] { frame.reset(); },
        [&] {
            QEvent boxComes(QEvent::WindowDeactivate);
            QApplication::sendEvent(widget, &boxComes);
        },
        [&] {
            plant.Connect(*frame, false);
            EXPECT_EQ(Release(), u"");
            plant.Connect(*frame, true);
        },
        [&] {
            plant.Connect(*frame, false);
            frame.reset();
            EXPECT_EQ(Said(), u"");
            plant.Connected = true;
            NotifyTags(true);
        },
    };
    for (const QByteArray& button : buttons)
        for (const auto& end : ends) {
            SCOPED_TRACE(&end - ends);
            Open(button + "BtnType = btPotential");
            EXPECT_EQ(Press(), u"S = True");
            now += 100;
            end();
            EXPECT_EQ(Said(), u"S = False");
            frame.reset();
            EXPECT_EQ(Said(), u"");
        }
}

TEST_F(FieldControl, FieldsLockAndHideAButtonAndAnotherOpensItsBlock) {
    Set(u"S", 0), Set(u"On", 0);
    EXPECT_FALSE(Open(buttons[0] + "EnableLink.FieldName = '@.Gone'").Enabled);
    TControl& button = Open(buttons[0] + "EnableLink.FieldName = '@.On' VisibleLink.FieldName = '@.On'");
    EXPECT_FALSE(button.Enabled || button.Visible);
    Set(u"On", 1);
    EXPECT_TRUE(button.Enabled && button.Visible);

    for (const char* name : {"''", "'@'"}) Open(QByteArray("TDetailInfoBtn FbName = ") + name), Click();
    EXPECT_EQ(plant.Details, QStringList{u"K.A.B"_s});
}

TEST_F(FieldControl, AnEditWritesWhatItsKindCanHold) {
    const TScoped comma(ScreenLocale.Decimal, QChar(u','));
    const struct {
        const char* Type;
        TStorage Kind;
        QStringView Shown, Typed, Said;
    } cases[] = {
        {"fdtFloat", fdtFloat, u"1,00", u"12.5", u"V = 12.5"},
        {"fdtFloat", fdtFloat, u"1,00", u"4e38", u"4e38 - несовместимое значение"},
        {"fdtFloat", fdtFloat, u"1,00", u"x", u"'x' не является числом"},
        {"fdtByte", fdtByte, u"1", u"255", u"V = 255"},
        {"fdtByte", fdtByte, u"1", u"256", u"256 - несовместимое значение"},
        {"fdtInt", fdtInt, u"1", u"-32768", u"V = -32768"},
        {"fdtBool", fdtBool, u"True", u"fALSE", u"V = False"},
        {"fdtBool", fdtBool, u"True", u"1", u"1 - несовместимое значение"},
    };
    for (const auto& c : cases) {
        Set(u"V", 1, c.Kind);
        auto& edit = Open<TEdit>(QByteArray("TInputEdit Links.XTLink.FieldName = '@.V' Links.DataType = ") + c.Type);
        EXPECT_EQ(edit.Text, c.Shown);
        EXPECT_EQ(Enter(c.Typed.toString()), c.Said);
        EXPECT_EQ(Ink(), c.Said.startsWith(u"V =") ? Qt::black : clGray.Q()) << c.Said;
        now += 101;  // the block has kept its value
        RefreshAll(*frame);
        EXPECT_EQ(edit.Text, c.Said.startsWith(u"V =") ? c.Shown : c.Typed);
    }
}

TEST_F(FieldControl, AnEditTakesOnlyAWritableFieldOfItsKind) {
    Set(u"V", 1, fdtFloat);
    plant.ReadOnly << u"K.A.B.V"_s;
    auto& edit = Open<TInputEdit>("TInputEdit Links.XTLink.FieldName = '@.V'");
    QStringList problems;
    edit.CheckDesign(problems);
    EXPECT_EQ(problems, QStringList{u"Неверная привязка поля XTLink - K.A.B.V"_s});
    EXPECT_TRUE(edit.IsBlank());
    EXPECT_THROW(edit.Set(u"Links.FltFormat", u"0.0 т"_s), EValue);
    edit.Set(u"Links.DataType", TIdent{u"fdtWord"_s});
    EXPECT_TRUE(edit.Fields.XTLink.FieldName.IsEmpty());
}

TEST_F(FieldControl, ATypedInputFiltersKeysAndARefusedEntryWritesNothing) {
    const struct {
        TStorage Kind;
        QStringView Good, Written, Bad, Told;
    } cases[] = {
        {fdtWord, u"6-55x35", u"XT = 65535", u"65536", u"Значение должно лежать в пределах 0..65535"},
        {fdtInt, u"-7", u"XT = -7", u"-", u"Недопустимое значение: -"},
        {fdtLong, u"7", u"XT = 7", u"07", u"Значение должно лежать в пределах -2147483648..2147483647"},
        {fdtFloat, u"1,5e1", u"XT = 15", u"1e99", u"Недопустимое значение: 1e99"},
        {fdtBool, u"012", u"XT = True", {}, {}},
    };
    for (const auto& c : cases) {
        Set(u"XT", 0, c.Kind);
        Open("TQvDataInp QVProperty.FbName = '@'");
        EXPECT_EQ(Enter(c.Good.toString()), c.Written);
        if (c.Bad.isEmpty()) continue;
        EXPECT_EQ(Enter(c.Bad.toString()), c.Told);
    }
}

TEST_F(FieldControl, BandsColourTheFirstValueAndEntries) {
    Set(u"XT", 10, fdtFloat), Set(u"Visible", 1);  // it has no Enabled
    QByteArray bands = "; Value1 = 10s; Value2 = 20s; Color2 = 255; Color10 = 16711680";
    auto& input =
        Open<TEdit>("TQvDataInp QVProperty.FbName = '@' " + bands.replace("; ", " QVProperty.TextColorBounds."));
    EXPECT_EQ(Ink(), Qt::black);
    Enter(u"15"_s);
    EXPECT_EQ(Ink(), Qt::red);
    Set(u"XT", 25, fdtFloat);
    EXPECT_EQ(input.Text, u"25.0");
    EXPECT_EQ(Ink(), Qt::red);
    plant.Connect(*frame, true);
    EXPECT_EQ(Ink(), Qt::blue);
    Set(u"Visible", 0);
    EXPECT_FALSE(input.Visible);
    EXPECT_TRUE(WriteTextForm(StoreFile(*frame)).contains("QVProperty.FillColorBounds.Color10 = 16777215"));
}

TEST_F(FieldControl, AListWritesOnlyAPick) {
    Set(u"V", 7, fdtWord);
    auto& list = Open<TComboBox>(
        "TDataComboBox Items.Strings = ('a' 'b' 'c') Links.XTLink.FieldName = '@.V' Links.IndexType = fdtWord");
    auto& box = *static_cast<QComboBox*>(widget);
    EXPECT_EQ(list.ItemIndex, -1);
    box.showPopup();
    Set(u"V", 1, fdtWord);
    EXPECT_EQ(list.ItemIndex, -1);
    box.hidePopup();
    RefreshAll(*frame);
    EXPECT_EQ(list.ItemIndex, 1);
    EXPECT_EQ(Said(), u"");
    emit box.activated(2);
    EXPECT_EQ(Said(), u"V = 2");
    RefreshAll(*frame);
    EXPECT_EQ(list.ItemIndex, 2);
    now += 101;  // the block has kept its value
    RefreshAll(*frame);
    EXPECT_EQ(list.ItemIndex, 1);
}

TEST_F(FieldControl, ACheckBoxWritesTheOppositeAndShowsThePlant) {
    const QByteArray box = "TDataCheckBox DataLink.FieldName = '@.S' ";
    const auto isMarked = [this] { return static_cast<QCheckBox*>(widget)->isChecked(); };
    Set(u"S", 0);
    Open(box);
    EXPECT_EQ(Click(), u"S = True");
    EXPECT_FALSE(isMarked());
    Set(u"S", 1);
    EXPECT_TRUE(isMarked());
    Open(box + "InvertData = True");
    EXPECT_FALSE(isMarked());
    EXPECT_EQ(Click(), u"S = False");
    for (const char* lock : {"ReadOnly = True", "EnableLink.FieldName = '@.Gone'",
                             "EnableLink.FieldName = '@.S' InvertEnable = True", "Access = smAdmin"}) {
        plant.Set(AccessLevelPath, smTuning, fdtByte);
        Open(box + lock);
        EXPECT_EQ(Click(), u"") << lock;
    }
    plant.Set(AccessLevelPath, smAdmin, fdtByte);
    RefreshAll(*frame);
    EXPECT_EQ(Click(), u"S = False");
}

// What a hand does by mistake: it holds a key, or clicks twice.
TEST_F(FieldControl, ASlipOrdersOnce) {
    quint64 time = 0;
    const auto key = [&](QEvent::Type type, quint64 later) {
        QKeyEvent e(type, Qt::Key_Space, Qt::NoModifier, u" "_s);
        e.setTimestamp(time += later);
        QApplication::sendEvent(widget, &e);
    };
    const auto click = [&](QWidget& on, quint64 later) {
        time += later;
        for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent e(type, QPointF(5, 5), QPointF(5, 5), Qt::LeftButton, {}, {});
            e.setTimestamp(time);
            QApplication::sendEvent(&on, &e);
        }
    };
    Set(u"S", 0);
    for (const QByteArray& element : {QByteArray("TDataCheckBox DataLink.FieldName = '@.S'"), buttons[0]}) {
        Open(element);
        key(QEvent::KeyPress, 1000);
        for (const quint64 later : {600, 40, 40}) {  // repeats that Qt did not recognise
            key(QEvent::KeyRelease, later);
            key(QEvent::KeyPress, 0);
        }
        key(QEvent::KeyRelease, 20);
        EXPECT_EQ(Said(), u"S = True");
    }
    Open("TDataCheckBox DataLink.FieldName = '@.S'");
    click(*widget, 1000);
    Set(u"S", 1);
    click(*widget, 400);
    EXPECT_EQ(Said(), u"S = True") << "the second click would take the order back";
    click(*widget, 500);
    EXPECT_EQ(Said(), u"S = False");

    // A stop button takes the place of the start button.
    Open(buttons[0] + "end object Stop: " + buttons[0] + "SentValue = False Visible = False");
    QWidget& stop = *Elem<TWindowElem>(*frame, u"Stop").Widget();
    for (const quint64 pause : {300, 500}) {
        click(*widget, 1000);
        click(stop, pause);
        EXPECT_EQ(Said(), pause < 500 ? u"S = True" : u"S = True; S = False");
    }
}

TEST_F(FieldControl, AnEditSendsWhatItShowsOnlyRounded) {
    Set(u"V", 33.75, fdtFloat);
    Open("TInputEdit Links.XTLink.FieldName = '@.V' Links.FltFormat = '0'");
    const auto enter = [this] {
        Rules::TScene::Key(*widget, Qt::Key_Return, u"\r"_s);
        return Said();
    };
    EXPECT_EQ(enter(), u"V = 33.75");
    EXPECT_EQ(Enter(u"35"_s), u"V = 35");
    EXPECT_EQ(enter(), u"V = 35") << "the plant has not told it back yet";

    Set(u"V", std::nan(""), fdtFloat);
    Open("TInputEdit Links.XTLink.FieldName = '@.V'");
    EXPECT_EQ(static_cast<QLineEdit*>(widget)->placeholderText(), NoValueText);
    EXPECT_EQ(enter(), u"'' не является числом");
    EXPECT_EQ(Enter(u"31"_s), u"V = 31");
}

const QByteArray slider =
    "TVolqSlider Width = 130 Height = 20 Orientation = soHorizontal PrecisionStep = 5 "
    "FieldIdentity.FieldName = '@.V' LockIdentity.FieldName = '@.On' ";

TEST_F(FieldControl, ASliderWritesWhenItIsLetGoAndThenReturnsToThePlant) {
    Set(u"V", 50, fdtFloat), Set(u"On", 1);
    auto& s = Open<TVolqSlider>(slider);
    EXPECT_EQ(Press({52, 5}), u"");
    Set(u"V", 80, fdtFloat);
    EXPECT_EQ(s.AValue, 37);
    EXPECT_EQ(Release({52, 5}), u"V = 35");
    now += 100;
    RefreshAll(*frame);
    EXPECT_EQ(s.AValue, 35);
    ++now;
    RefreshAll(*frame);
    EXPECT_EQ(s.AValue, 80);
    EXPECT_EQ(Click({125, 5}), u"V = 85");
    EXPECT_EQ(Click({5, 5}), u"V = 80");

    Press({30, 5});
    Set(u"On", 0);
    EXPECT_EQ(s.AValue, 80);
    EXPECT_EQ(Release(), u"");
    Set(u"On", 1);
    Press({30, 5});
    plant.Connect(*frame, false), plant.Connect(*frame, true);
    EXPECT_TRUE(Release().startsWith(u"Команда не отправлена"));

    Rules::TScene::Key(*widget, Qt::Key_Right);
    EXPECT_EQ(s.AValue, 85);
    QFocusEvent leaves(QEvent::FocusOut);
    QApplication::sendEvent(widget, &leaves);
    EXPECT_EQ(s.AValue, 80);
    EXPECT_EQ(Said(), u"");
    Set(u"V", 13.5, fdtFloat);
    EXPECT_EQ(s.AValue, 13.5) << "the plant's value keeps to no step";
}

TEST_F(FieldControl, ASliderKeepsItsLimits) {
    Set(u"V", 0, fdtFloat);
    EXPECT_EQ(Open<TVolqSlider>(slider).HairLines(), std::vector{65});
    EXPECT_EQ(Click({5, 5}), u"V = 0");
    auto& s = Open<TVolqSlider>(slider +
                                "PrecisionStep = 60 Attributes.HairLinesRate = 0 Attributes.ChangeMouseInterval = 1");
    EXPECT_TRUE(s.HairLines().empty());
    Press({125, 5});
    EXPECT_EQ(s.AValue, 60);
    for (QDeadlineTimer limit(30'000); s.AValue == 60 && !limit.hasExpired();) QApplication::processEvents();
    EXPECT_EQ(Release(), u"V = 100");
    EXPECT_EQ(Open<TProtoSlider>("TTestedSlider AValue = 2.5 PrecisionStep = 0.5").AValue, 2.5);
    auto& crossed = Open<TProtoSlider>("TTestedSlider Min = 200 Max = 150 PrecisionStep = 0");
    EXPECT_EQ(std::tuple(crossed.AValue, crossed.Max, crossed.PrecisionStep), std::tuple(200, 200, 1));
}

TEST_F(FieldControl, AMenuHasThePlantsLinesAndClosesWhenTheyChange) {
    plant.Set(u"K.A.B.Items"_s, u"a;;c;"_s + u"x;"_s.repeated(62));
    Set(u"Cmd", 0, fdtByte), Set(u"On", 5.0 - 0x80000000u, fdtLong), Set(u"Mark", 2, fdtByte);
    TForm_TechKadr window(
        ReadFrame(
            QByteArray(
                "object F: TForm_TechKadr object TPanel object TShape PopupMenu = M end end object M: TCommonDataMenu "
                "MenuItems.FieldName = '@.Items' CommandIdent.FieldName = '@.Cmd' EnabledMask.FieldName = '@.On' "
                "CheckedMask.FieldName = '@.Mark' end end")
                .replace("@", "K.A.B")),
        {});
    QMenu* menu = window.BuildPopupMenu({5, 5});
    ASSERT_TRUE(menu);
    const QList<QAction*> lines = menu->actions();
    std::vector<int> enabled, checked;
    for (int i = 0; i < lines.size(); ++i) {
        if (lines[i]->isEnabled()) enabled.push_back(i);
        if (lines[i]->isChecked()) checked.push_back(i);
    }
    ASSERT_EQ(lines.size(), 65);
    EXPECT_EQ(enabled, (std::vector{0, 2, 31, 32, 34, 63}));
    EXPECT_EQ(checked, (std::vector{1, 33}));
    lines[2]->trigger();
    EXPECT_EQ(Said(), u"Cmd = 2");

    menu->popup({});
    plant.Set(u"K.A.B.Items"_s, u"c;b;a"_s);
    lines[2]->trigger();
    EXPECT_EQ(Said(), u"Команда не отправлена: меню изменилось.");
    window.RefreshTimer();
    EXPECT_FALSE(menu->isVisible());
}

}  // namespace
