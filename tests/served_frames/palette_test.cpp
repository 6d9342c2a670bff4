// One frame with the whole palette, in its window, against a master server in a process of its own.
#include <gtest/gtest.h>

#include <QMenu>

#include "base/disk_file.h"
#include "base/folders.h"
#include "blocks/register.h"
#include "frames/elements/cells/tuned_grid.h"
#include "frames/plant_source.h"
#include "frames/rules.h"
#include "frames/window/frame_window.h"
#include "support/served_plant.h"

namespace {

QString DataFile(const QString& name) {
    return SourcePath(u"tests/served_frames/"_s + name);
}

struct ServedPalette : testing::Test {
    ServedPalette() {
        RegisterBlocks();
        SetDataFolder(SourcePath(u"data"_s));
        cache.Start();
        Assert(Until(IsConnected));
        window = std::make_unique<TForm_TechKadr>(Designed(), DataFile(u"palette.dk"_s));
        window->show();
        window->activateWindow();
        QApplication::processEvents();
    }

    // Every control gets a place of its own.
    static std::unique_ptr<TFrame> Designed() {
        constexpr int columns = 8, width = 420, height = 160;
        QByteArray text = ReadWholeFile(DataFile(u"palette.dk"_s));
        text.replace("wheel.avi", SourcePath(u"tests/frames/data/wheel.avi"_s).toUtf8());
        auto frame = New<TFrame>();
        ReadTree(*frame, ReadTextForm(text));
        int n = 0;
        for (const TNode& node : ReadTextForm(text).Kids)
            if (auto* c = As<TControl>(frame->Find(node.Name))) {
                c->SetBounds({n % columns * width, n / columns * height, c->Width, c->Height});
                ++n;
            }
        frame->SetBounds({0, 0, columns * width, (n / columns + 1) * height});
        return frame;
    }

    template <class T = TControl>
    T& E(QStringView name) {
        return Elem<T>(window->Frame(), name);
    }
    QWidget& Widget(QStringView name) { return *E<TWindowElem>(name).Widget(); }
    QImage Shot(QStringView name) { return window->Frame().Widget()->grab(E(name).Bounds()).toImage(); }

    static double Plant(const QString& field) { return ReadTag(u"K1.A."_s + field).Number(); }
    static bool Becomes(const QString& field, double value) {
        return Until([&] { return IsConnected() && Plant(field) == value; });
    }
    // As another workstation would.
    void Write(const QString& field, const std::variant<double, QString>& value) {
        const int tag = source.Find(QString(u"K1.A."_s + field));
        ASSERT_TRUE(tag >= 0 && source.IsWritable(tag)) << field.toStdString();
        const auto* text = std::get_if<QString>(&value);
        cache.WriteData(tag, text ? TFieldValue::Of(*text) : TFieldValue::Of(source.Kind(tag), std::get<0>(value)));
        cache.Send();
    }
    // When this returns, whatever was sent before it has been carried out and told back.
    void Settle() {
        for (int round = 0; round < 2; ++round) {
            Write(u"Io.Mark"_s, double(++mark));
            EXPECT_TRUE(Becomes(u"Io.Mark"_s, mark));
        }
        window->RefreshTimer();
    }

    void LoseLink() {
        cache.Stop();
        EXPECT_TRUE(Until([] { return !IsConnected(); }));
    }
    void RegainLink() {
        cache.Start();
        EXPECT_TRUE(Until(IsConnected));
    }
    // The server dies, and comes back with a project in which every tag has another number.
    void ReplaceProject() {
        served.Server.kill();
        served.Server.waitForFinished();
        EXPECT_TRUE(Until([] { return !IsConnected(); }));
        QByteArray other = ReadWholeFile(DataFile(u"palette.plant"_s));
        WriteWholeFile(served.Server.arguments()[1], other.replace("    Io :", "    New : PMotor (900)\n    Io :"));
        served.Server.start();
        EXPECT_TRUE(Until(IsConnected));
    }

    void Mouse(QStringView name, QEvent::Type type) { Send(Widget(name), type, {5, 5}); }
    void Click(QStringView name) { Mouse(name, QEvent::MouseButtonPress), Mouse(name, QEvent::MouseButtonRelease); }
    static void Type(const QString& keys) {
        for (const QChar c : keys)
            Rules::TScene::Key(*QApplication::focusWidget(), c == u'\r' ? int(Qt::Key_Return) : c.unicode(), c);
    }
    void TypeInto(QStringView name, const QString& keys) {
        QLineEdit* inner = Widget(name).findChild<QLineEdit*>();
        (inner ? *inner : Widget(name)).setFocus();
        Type(keys);
    }
    QAction& MenuLine(QStringView name, const QString& caption) {
        const QMenu* menu = window->BuildPopupMenu(E(name).Bounds().center());
        Assert(menu, name.toString());
        for (QAction* line : menu->findChildren<QAction*>())
            if (line->text().startsWith(caption) && line->isEnabled()) return *line;
        throw EError(u"No line "_s + caption);
    }

    QStringList told;
    std::function<void()> whileAsking;
    TAskScope asks{[this](TAskKind, const QString& text, int buttons) {
        if (!(buttons & anYes)) return told << text, anOk;
        if (whileAsking) whileAsking();
        return anYes;
    }};
    TServedPlant served{ReadWholeFile(DataFile(u"palette.plant"_s))};
    TClientDataCache cache{served.Client()};
    TPlantSource source{cache};
    TDataSourceScope scope{&source};
    std::unique_ptr<TForm_TechKadr> window;
    int mark = 0;
};

TEST_F(ServedPalette, EveryClassOpensAndFollowsThePlant) {
    QStringList missing, unbound;
    for (const TClassRow& row : Palette()) missing << QString::fromLatin1(row.Info->Name);
    for (const TNode& node : StoreTree(window->Frame()).Kids) {
        missing.removeAll(node.Class);
        if (E<TComponent>(node.Name).IsUnbound()) unbound << node.Name;
    }
    missing.removeAll(u"TTCPShadowData"_s);  // is read and never written
    EXPECT_EQ(missing, QStringList());
    EXPECT_EQ(unbound, QStringList());

    std::map<QString, QImage> before;
    for (const QString& name :
         u"Bar Point Pipe State Alarm Analog Words Field Pool Wheel LibValve LibMotor ByNumber StatMotor Motor Valve "
         "PidValve Lamp WordServo Servo Step Driver Feeder Twin Pump Edit Banded Combo Check OldCheck Slider Real "
         "Whole Line FixedList Marks Switch Table Mean Pid Meter"_s.split(u' '))
        before[name] = Shot(name);
    const std::pair<const char16_t*, double> changes[] = {
        {u"Io.On", 1},         {u"Io.XT", 42},       {u"Io.Choice", 2},      {u"Word.Status", 3},
        {u"Word.XT", 1},       {u"Word.Mode", 1},    {u"Io.Code", 20000},    {u"Servo.SP", 50},
        {u"Motor.Command", 3}, {u"Gate.Command", 3}, {u"Driver.Command", 6}, {u"Feeder.EdVal", 30},
        {u"Mean.VisHist", 1},  {u"Pid.Command", 2},  {u"Real.EdVal", 7},     {u"Whole.EdVal", 7},
        {u"Menu.Chs", 2},      {u"Marks.Chs", 2}};
    for (const auto& [field, value] : changes) Write(QString::fromUtf16(field), value);
    for (const QString& field : {u"Io.Text"_s, u"Line.EdVal"_s}) Write(field, u"M500"_s);
    Until([&] {
        std::erase_if(before, [&](const auto& was) { return Shot(was.first) != was.second; });
        return before.empty();
    });
    for (const auto& [name, look] : before) ADD_FAILURE() << name.toStdString() << " stands still";
}

TEST_F(ServedPalette, ReadForDesigningAndBoundItIsWrittenBackToTheSameBytes) {
    const QByteArray drawn = WriteTextForm(StoreGiven(*Designed()));  // it has never met the plant
    const QByteArray file = WriteTextForm(StoreFile(*ReadFrame(drawn, {.IsDesigning = true})));
    for (const QString& field : {u"Io.On"_s, u"Io.XT"_s, u"Io.Count"_s, u"Real.EdVal"_s, u"Word.Status"_s})
        Write(field, 1.0);
    Settle();
    QStringList problems;
    const auto frame = ReadFrame(file, {true, [&](const QString& p) { problems << p; }});
    Picture(*frame);
    EXPECT_EQ(problems, QStringList());
    EXPECT_EQ(WriteTextForm(StoreFile(*frame)), file);
    EXPECT_EQ(WriteTextForm(StoreGiven(*ReadFrame(drawn, {.IsDesigning = true}))), drawn);
}

TEST_F(ServedPalette, OrdersArriveInTheirBlocks) {
    Click(u"Asking");
    EXPECT_TRUE(Becomes(u"Io.On"_s, 1));
    Settle();
    Click(u"Check");
    EXPECT_TRUE(Becomes(u"Io.On"_s, 0));
    TypeInto(u"Edit", u"12.5\r"_s);
    EXPECT_TRUE(Becomes(u"Io.XT"_s, 12.5));
    TypeInto(u"Banded", u"14\r"_s);
    EXPECT_TRUE(Becomes(u"Io.XT"_s, 14));
    TypeInto(u"Feeder", u"35\r"_s);
    EXPECT_TRUE(Becomes(u"Feeder.EdVal"_s, 35));
    MenuLine(u"Pid", u"Ручной режим и уставка"_s).trigger();
    Type(u"20\r"_s);
    EXPECT_TRUE(Becomes(u"Pid.EdVal"_s, 20));
    MenuLine(u"Driver", source.Commands(source.FbNumber(u"K1.A.Driver"))[0]).trigger();
    EXPECT_TRUE(Becomes(u"Driver.ADir"_s, 1));

    auto& table = E<TCustomTunedGrid>(u"Table");
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        Send(*table.Widget(), type, table.CellRect({2, 1}).center());
    EXPECT_TRUE(Becomes(u"Io.Col"_s, 2));
    EXPECT_EQ(Plant(u"Io.Row"_s), 1);
    MenuLine(u"Field", u"Пуск"_s).trigger();
    EXPECT_TRUE(Becomes(u"Io.Row"_s, 0));
    EXPECT_EQ(told, QStringList());
}

TEST_F(ServedPalette, AHeldButtonIsReleasedHoweverThePressEnds) {
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"let go", [&] { Mouse(u"Hold", QEvent::MouseButtonRelease); }},
        {"let go without a link", [&] { LoseLink(), Mouse(u"Hold", QEvent::MouseButtonRelease), RegainLink(); }},
        {"let go under the next link", [&] { LoseLink(), RegainLink(), Mouse(u"Hold", QEvent::MouseButtonRelease); }},
        {"hidden", [&] { E(u"Hold").SetVisible(false), E(u"Hold").SetVisible(true); }},
        {"its frame closes", [&] { window.reset(); }}};
    for (const auto& [how, end] : ends) {
        Mouse(u"Hold", QEvent::MouseButtonPress);
        ASSERT_TRUE(Becomes(u"Io.Held"_s, 1)) << how;
        end();
        ASSERT_TRUE(Becomes(u"Io.Held"_s, 0)) << how;
    }
}

// A new connection takes seconds, so several orders stand open under each break.
TEST_F(ServedPalette, OrdersBegunBeforeTheLinkOrTheProjectChangedAreDroppedAndTold) {
    const std::pair<const char*, std::function<void()>> breaks[] = {{"link", [&] { LoseLink(), RegainLink(); }},
                                                                    {"project", [&] { ReplaceProject(); }}};
    const auto refusals = [&] {
        Settle();
        return std::exchange(told, {}).filter(u"Команда не отправлена"_s).size();
    };
    for (const auto& [what, meanwhile] : breaks) {
        SCOPED_TRACE(what);
        whileAsking = [&] {
            Mouse(u"Slider", QEvent::MouseButtonPress);
            QAction& stop = MenuLine(u"Field", u"Стоп"_s);
            TypeInto(u"Feeder", u"3"_s);
            meanwhile();
            Type(u"5\r"_s);
            stop.trigger();
            Mouse(u"Slider", QEvent::MouseButtonRelease);
        };
        Click(u"Asking");
        EXPECT_EQ(refusals(), 4) << "the question, the slider, the menu and the set point";

        QAction& start = MenuLine(u"Driver", source.Commands(source.FbNumber(u"K1.A.Driver"))[0]);
        whileAsking = meanwhile;
        TypeInto(u"Feeder", u"120\r"_s);  // beyond its limit
        start.trigger();
        EXPECT_EQ(refusals(), 2) << "the set point's question and the block's menu";

        for (const QString& field : {u"Io.On"_s, u"Io.Row"_s, u"Io.XT"_s, u"Driver.ADir"_s})
            EXPECT_EQ(Plant(field), 0) << field.toStdString();
        EXPECT_EQ(Plant(u"Feeder.EdVal"_s), 50);
    }
    TypeInto(u"Feeder", u"35\r"_s);
    EXPECT_TRUE(Becomes(u"Feeder.EdVal"_s, 35)) << "the next order finds its field in the new project";
}

}  // namespace
