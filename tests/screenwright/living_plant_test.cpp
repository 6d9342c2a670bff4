// The designer on the demo plant, which a real master server runs: from an empty desk to a motor that the operator
// starts, and the demo's own frames.
#include <QListWidget>
#include <QMenu>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTreeWidget>

#include "frames/elements/cells/tuned_grid.h"
#include "frames/window/frame_window.h"
#include "runner/main_window.h"
#include "screenwright/dialogs/menu_editor.h"
#include "screenwright/grid_desk.h"
#include "screenwright/windows/frame_check.h"
#include "support/served_plant.h"

namespace {

class LivingPlant : public TGridDesk {
protected:
    void SetUp() override {
        TGridDesk::SetUp();
        End();
        server.emplace(ReadWholeFile(SourcePath(u"demo/demo.plant"_s)), u"demo.plant"_s);
        Write(u"machine.conf"_s,
              "[SOFTWARE\\Velkor\\QMV\\Demo]\nDefaultPrj=1\nSearchAddress=127.0.0.1\nMenuPath=Menu.mnu\n"
              "MainKadr=Empty.dk\nPartnerPort=" +
                  QByteArray::number(server->Client().BasePort) + '\n');
        Write(u"Empty.dk"_s, "object F: TForm_TechKadr end");
        SetSettingsFolder(Folder.path());
        Main.emplace();
        Main->StartWork();
        ASSERT_TRUE(WaitFor(MillIsReady));
    }
    void TearDown() override {
        CloseAllFrames();
        TGridDesk::TearDown();
    }

    static double Number(QStringView path) { return ReadTag(path.toString()).Number(); }
    static bool MillIsReady() {
        // A value that has not come yet is 0 too.
        const TFieldValue notReady = ReadTag(u"K1.Mill.NotReady.XT"_s);
        return notReady.Kind != fdtUnknown && notReady.Number() == 0 && Number(u"K1.Mill.Lube.SSF") == 1;
    }

    void PlaceAs(const QString& name, const QString& className, QPoint at) {
        Place(className, at);
        Enter(u"Name"_s, name);
    }

    // Opens the picker of a row, and walks down its tree.
    void Pick(const QString& row, const QString& path) {
        InDialogOf(row, [&](QDialog& dialog) {
            auto& tree = *dialog.findChild<QTreeWidget*>(row == u"FbName" ? u"tvFbTree"_s : QString());
            QTreeWidgetItem* item = tree.topLevelItem(0);
            for (const QString& text : path.split(u'.')) {
                int i = 0;
                while (i < item->childCount() && item->child(i)->text(0) != text) ++i;
                EXPECT_LT(i, item->childCount()) << text;
                if (i == item->childCount()) return dialog.reject();
                item = item->child(i);
                item->setExpanded(true);
            }
            tree.setCurrentItem(item);
            PushButton(dialog, u"OK");
        });
    }

    void DrawAndBind() {
        PlaceAs(u"Level"_s, u"TDataLabel"_s, {10, 10});
        Pick(u"FbName"_s, u"K1.Feed.ClkLevel"_s);
        PlaceAs(u"Bar"_s, u"TDataBarGraph"_s, {20, 60});
        Pick(u"FbName"_s, u"K1.Feed.ClkLevel"_s);
        PlaceAs(u"Drive"_s, u"TDataMotor"_s, {200, 10});
        Pick(u"FbName"_s, u"K1.Mill.Main"_s);
        PlaceAs(u"Rate"_s, u"TDataInpFP"_s, {300, 10});
        Pick(u"FbName"_s, u"K1.Feed.LoadSP"_s);
        PlaceAs(u"Cells"_s, u"TVOLQGridInfos"_s, {500, 10});
        PlaceAs(u"Table"_s, u"TVOLQCommonDataGrid"_s, {200, 70});
        Enter(u"Infos"_s, u"Cells"_s);
        EditGrid(u"Cells");
        ChooseCellClass({1, 1}, u"Поле данных"_s);
        Pick(u"Field"_s, u"K1.Mill.Main.SSF"_s);
        Editor().close();
        PlaceAs(u"Trend"_s, u"TRTTrend"_s, {200, 200});
        InDialogOf(u"NamesList"_s, [](QDialog& dialog) {
            dialog.findChild<QPlainTextEdit*>()->setPlainText(u"K1.Mill.Power.XT"_s);
            dialog.accept();
        });
    }

    void Arrange() {
        const QPoint motor = BoundsOf(u"Drive").topLeft() + QPoint(5, 5);
        DragMouse(Sheet(), motor, motor + QPoint(12, 4));
        const QSize size = BoundsOf(u"Drive").size();
        PressKey(Sheet(), Qt::Key_Right, Qt::ShiftModifier);
        EXPECT_EQ(BoundsOf(u"Drive"), QRect(QPoint(212, 14), size + QSize(1, 0)));
        Run(u"Action_BringToFront");
        Click(BoundsOf(u"Level").center());
        Click(BoundsOf(u"Bar").center(), Qt::ControlModifier);
        Sheet().Align(aoLeft);
        EXPECT_EQ(BoundsOf(u"Bar").left(), 10);

        Inspect(u"Level");
        Enter(u"NormalColor"_s, u"clYellow"_s);
        Enter(u"Font/Height"_s, u"-18"_s);
        Run(u"Action_EditCopy");
        Sheet().Paste(Sheet().mapToGlobal(QPoint(10, 350)));
        Enter(u"Name"_s, u"Copy"_s);
        EXPECT_EQ(Shown(u"NormalColor"_s), u"clYellow"_s);
        Designer::ShowOnFrame(Frame());
        InDialogOf(u"BGPicture"_s, [&](QDialog& dialog) { LoadPicture(dialog, PictureFile(u"p.jpg"_s)); });
    }

    void PutIntoMenu(const QString& frame) {
        TFileMainMenu menu;
        TFormMenuEditor editor(nullptr, menu);
        editor.show();
        for (QAction* action : editor.findChild<QTreeWidget*>()->actions())
            if (action->text() == u"Добавить пункт") action->trigger();
        for (const auto& [field, text] : {std::pair(u"EdtCaption"_s, u"Помол"_s), {u"EdtKadrName"_s, frame}}) {
            editor.findChild<QLineEdit*>(field)->selectAll();
            PressKey(*editor.findChild<QLineEdit*>(field), Qt::Key_A, {}, text);
        }
        EXPECT_TRUE(editor.SaveTo(Path(u"Menu.mnu"_s)));
    }

    static void ExpectAllBound(TFrame& frame) {
        for (const auto* name : {u"Level", u"Copy", u"Bar", u"Drive", u"Rate"}) {
            const TComponent& c = *frame.Find(name);
            EXPECT_TRUE(WaitFor([&] { return c.IsFollowing() && !c.IsUnbound() && !c.IsBlank(); })) << c.Name;
        }
    }
    static void Trigger(const QList<QAction*>& lines, QStringView caption) {
        const auto line = std::ranges::find(lines, caption, &QAction::text);
        ASSERT_TRUE(line != lines.end() && (*line)->isEnabled()) << caption.toString();
        (*line)->trigger();
    }

    void ExpectDemoFramesToBeSavedAsTheyAre() {
        const auto butScreen = [](const QByteArray& text) {
            return From1251(text).remove(QRegularExpression(u"DesignScreen(Width|Height) = \\d+"_s));
        };
        const QFileInfoList files = QDir(SourcePath(u"demo/Kadrs"_s)).entryInfoList({u"*.dk"_s});
        ASSERT_FALSE(files.isEmpty());
        for (const QFileInfo& file : files) {
            const QByteArray committed = ReadWholeFile(file.filePath());
            Write(file.fileName(), committed);
            ASSERT_TRUE(Work().OpenFrame(Path(file.fileName())));
            ASSERT_TRUE(Work().SaveFrame(Window()));
            EXPECT_TRUE(butScreen(Read(file.fileName())) == butScreen(committed))
                << file.fileName() << " must be saved by the designer, on the running demo plant";
            Window().close();
        }
    }

    std::optional<TServedPlant> server;
};

TEST_F(LivingPlant, ANewFrameIsDrawnAndTheOperatorStartsTheMillFromIt) {
    Run(u"Action_NewProject");
    ASSERT_TRUE(Work().NewFrame());
    DrawAndBind();
    Arrange();
    ExpectAllBound(Frame());
    Run(u"Action_RunTime");
    ExpectAllBound(TopWindow<TForm_TechKadr>().Frame());
    CloseAllFrames();
    ASSERT_TRUE(Work().SaveFrameAs(Window(), Path(u"Grinding.dk"_s)) && Work().SaveProject());
    PutIntoMenu(u"Grinding.dk"_s);
    EXPECT_EQ(Number(u"K1.Mill.Main.SSF"), 0);
    End();

    TProto_RunTime strip;
    strip.show();
    ASSERT_TRUE(WaitFor(MillIsReady));
    QList<QAction*> lines;
    for (const QWidget* part : strip.findChildren<QWidget*>()) lines << part->actions();
    Trigger(lines, u"Помол");
    const auto frames = OpenFrames();
    const auto drawn = std::ranges::find_if(frames, [](auto& form) { return form->Frame().Find(u"Drive"); });
    ASSERT_NE(drawn, frames.end());
    TForm_TechKadr& form = **drawn;
    ExpectAllBound(form.Frame());
    EXPECT_FALSE(form.Frame().BGPicture.IsEmpty());
    const auto table = [&] { return Elem<TCustomTunedGrid>(form.Frame(), u"Table").Widget()->grab().toImage(); };
    const QImage standing = table();
    Trigger(form.BuildPopupMenu(Elem<TControl>(form.Frame(), u"Drive").Bounds().center())->actions(), u"Включить");
    EXPECT_TRUE(WaitFor([] { return Number(u"K1.Mill.Main.SSF") == 1; }));
    EXPECT_TRUE(WaitFor([&] { return table() != standing; })) << "The cell follows the drive";
    Told.removeAll(u"Не задан файл системной базы данных."_s);  // this plant keeps no paperwork
    EXPECT_EQ(Errors.Lines + Told, QStringList());
    CloseAllFrames();
}

TEST_F(LivingPlant, TheProjectAndTheFrameAreChecked) {
    QString told;
    InNextDialog([&](QDialog& dialog) {
        told = dialog.findChild<QPlainTextEdit*>()->toPlainText();
        dialog.reject();
    });
    Run(u"Action_CheckPlant");
    EXPECT_EQ(told, u"Как ни удивительно, но в этом проекте ошибок пока не найдено.");

    Open(u"object Drive: TDataMotor FbName = 'K1.Mill.Main' end"_s);
    TFrmCheckMessages check;
    const auto findings = [&] {
        check.Check(Frame());
        QStringList lines;
        const auto& list = *check.findChild<QListWidget*>();
        for (int i = 0; i < list.count(); ++i) lines << list.item(i)->text();
        return lines;
    };
    EXPECT_EQ(findings(), QStringList(u"Замечаний нет"_s));
    Frame().Find(u"Drive")->Set(u"FbName", u"K1.Mill.Gone"_s);
    for (int again = 0; again < 2; ++again)  // the log tells it only once
        EXPECT_EQ(findings(), QStringList(u"[F.Drive]  Привязка K1.Mill.Gone не найдена в проекте"_s));

    server.reset();
    EXPECT_TRUE(WaitFor([&] { return !Main->Action(u"Action_CheckPlant").isEnabled(); }));
}

TEST_F(LivingPlant, TheDemoFramesAreSavedUnchangedWithItAndWithout) {
    Open();
    ExpectDemoFramesToBeSavedAsTheyAre();
    server.reset();
    ASSERT_TRUE(WaitFor([] { return !IsConnected(); }));
    ExpectDemoFramesToBeSavedAsTheyAre();
    EXPECT_EQ(Errors.Lines + Told, QStringList());
}

}  // namespace
