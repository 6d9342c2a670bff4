// The dialogs behind the inspector's rows, and the verbs of the elements.
#include <QClipboard>
#include <QFontDialog>
#include <QMenu>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QWindow>

#include "frames/elements/equipment/motor.h"
#include "frames/elements/indicators/broken_line.h"
#include "frames/elements/pictures/meta_image.h"
#include "frames/kernel/registry.h"
#include "frames/pictures/image_list.h"
#include "frames/plant_source.h"
#include "plant/plant_text.h"
#include "screenwright/inspector_desk.h"

namespace {

class Editors : public TInspectorDesk {
protected:
    void Verb(QStringView caption) {
        for (QAction* action : Main->BuildFrameMenu(Window()).actions())
            if (action->text() == caption) return action->trigger();
        ADD_FAILURE() << caption.toString();
    }
};

TEST_F(Editors, TheFontDialogSetsOnlyWhatWasChangedInIt) {
    Open(u"object L: TLabel Font.Name = 'No Such Font' Font.Height = -14 Font.Style = [fsBold] end"_s);
    Inspect(u"L");
    InDialogOf(u"Font"_s, [](QDialog& dialog) {
        QFont font = static_cast<QFontDialog&>(dialog).currentFont();
        font.setUnderline(true);
        static_cast<QFontDialog&>(dialog).setCurrentFont(font);
        dialog.accept();
    });
    EXPECT_EQ(Shown(u"Font/Name"_s), u"No Such Font"_s);
    EXPECT_EQ(Shown(u"Font/Height"_s), u"-14"_s);
    EXPECT_EQ(Shown(u"Font/Style"_s), u"[fsBold, fsUnderline]"_s);
}

TEST_F(Editors, AnEmptyClipboardPastesNothing) {
    Open(u"object T: TRTTrend NamesList.Strings = ('K.A.B') end"_s);
    Inspect(u"T");
    InDialogOf(u"NamesList"_s, [](QDialog& dialog) {
        QGuiApplication::clipboard()->setMimeData(new QMimeData);
        dialog.findChild<QPlainTextEdit*>()->paste();
        dialog.accept();
    });
    EXPECT_FALSE(Window().Document().IsModified());
}

TEST_F(Editors, NoToolThatStaysOnTopCanCoverADialog) {
    Open(u"object L: TDataLabel end"_s);
    Inspect(u"L");
    for (const QString& row : {u"Font"_s, u"AlarmColor"_s, u"FbName"_s})
        InDialogOf(row, [&](QDialog& dialog) {
            EXPECT_TRUE(dialog.windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint)) << row;
            dialog.reject();
        });
}

TEST_F(Editors, TheListOfCursorsShowsEachWithItsPicture) {
    Open();
    const TQvPropertyEditor& cursors = Row(u"Cursor"_s);
    ASSERT_TRUE(cursors.GetValues().contains(u"crHandPoint"));
    for (const QString& name : cursors.GetValues()) {
        const int height = cursors.ListMeasureHeight(16);
        QImage empty(height, height, QImage::Format_RGB32);
        empty.fill(Qt::gray);
        QImage corner = empty;
        QPainter p(&corner);
        cursors.ListDrawValue(name, p, {0, 0, 200, height}, false);
        EXPECT_EQ(corner == empty, name == u"crNone") << name;
    }
}

TEST_F(Editors, AReferenceStaysWithItsPictureWhileTheListIsEdited) {
    Open(
        u"object Pics: TEMFPictureList Pix = <item PicName = 'On' end item PicName = 'Off' end> end "
        u"object I: TMetaImage end object D: TDataDPoint PicList = Pics OnPicName = 'Gone' end"_s);
    Inspect(u"D");
    EXPECT_EQ(Row(u"OnPicName"_s).GetValues(), (QStringList{u"On"_s, u"Off"_s, u"Gone"_s}));
    const TPicRef& ref = Elem<TMetaImage>(Frame(), u"I").Picture;
    Inspect(u"I");
    EXPECT_EQ(Row(u"Picture"_s).GetValues(), (QStringList{u"Pics.On"_s, u"Pics.Off"_s}));
    Enter(u"Picture"_s, u"Pics.None"_s);
    Enter(u"Picture"_s, u"pics.off"_s);
    EXPECT_EQ(std::exchange(Told, {}), QStringList{u"Pics.None - неверное значение свойства."_s});

    Inspect(u"Pics");
    InDialogOf(u"Pix"_s, [](QDialog& dialog) {
        dialog.findChild<QListWidget*>()->setCurrentRow(1);
        for (int twice = 0; twice < 2; ++twice) PushButton(dialog, u"Переместить вверх");
        dialog.accept();
    });
    Enter(u"Pix/PicName"_s, u"On"_s);
    EXPECT_EQ(Told.size(), 1) << "The name is taken";
    Enter(u"Pix/PicName"_s, u"Stopped"_s);
    InDialogOf(u"Pix/Picture"_s, [&](QDialog& dialog) { LoadPicture(dialog, PictureFile(u"p.emf"_s)); });
    EXPECT_EQ(Rows(1).join(u','), u",Stopped,PicName,Picture,,On,PicName,Picture,"_s);
    EXPECT_EQ(ref.PictureName(), u"Stopped"_s);
    EXPECT_FALSE(ref.Picture()->IsEmpty());
    Enter(u"Pix/Picture"_s, {});
    EXPECT_EQ(EditLine().text(), u"[None]"_s);

    Inspect(u"I");
    InDialogOf(u"Picture"_s, [](QDialog& dialog) {
        dialog.findChild<QListWidget*>()->setCurrentRow(0);
        dialog.accept();
    });
    EXPECT_TRUE(!ref.Component() && !ref.Picture() && ref.PictureName().isEmpty());
}

TEST_F(Editors, SignalFramesAreListedByTheirComments) {
    Open(
        u"object S: TDataSignalForms InvokedItems = "
        u"<item FormName = 'a.dk' Comment = 'Fire' end item FormName = 'b.dk' end> end"_s);
    Inspect(u"S");
    InDialogOf(u"InvokedItems"_s, [](QDialog& dialog) {
        const auto& list = *dialog.findChild<QListWidget*>();
        EXPECT_EQ(list.item(0)->text() + u'|' + list.item(1)->text(), u"Fire|FormItem1");
        dialog.accept();
    });
}

TEST_F(Editors, APictureOfAnotherClassIsRefused) {
    Open();
    InDialogOf(u"BGPicture"_s, [&](QDialog& dialog) { LoadPicture(dialog, PictureFile(u"p.bmp"_s)); });
    EXPECT_EQ(Told.size(), 1);
    EXPECT_FALSE(Window().Document().IsModified());
}

TEST_F(Editors, ImagesAreSplitFittedAndMaskedAndOnlyAppliedOnesStay) {
    Open(u"object Images: TQvImageList end"_s);
    Inspect(u"Images");
    Answers = {anYes, anNo};
    InDialogOf(u"ImageListItems"_s, [&](QDialog& dialog) {
        for (const QSize size : {QSize(64, 16), QSize(64, 16), QSize(10, 10)}) {
            AnswerFileDialog(PictureFile(u"p.bmp"_s, size));
            PushButton(dialog, u"&Add...");
        }
        PushButton(dialog, u"A&pply");
        dialog.findChild<QListWidget*>()->clearSelection();
        AnswerFileDialog(Path(u"strip.bmp"_s));
        PushButton(dialog, u"E&xport...");
        PushButton(dialog, u"&Clear");
        dialog.reject();
    });
    const auto& list = Elem<TImageList>(Frame(), u"Images");
    ASSERT_EQ(list.Count(), 4 + 1 + 1);
    const QImage centred = list.Image(5).toImage();
    EXPECT_EQ(centred.pixelColor(2, 2).alpha(), 0);
    EXPECT_EQ(centred.pixelColor(3, 3), QColor(Qt::red));
    EXPECT_EQ(centred.pixelColor(3, 12).alpha(), 0);
    const QImage strip(Path(u"strip.bmp"_s));
    ASSERT_EQ(strip.size(), QSize(6 * 16, 16));
    EXPECT_EQ(strip.pixelColor(5 * 16 + 2, 2), QColor(Qt::magenta));
}

TEST_F(Editors, AStateIsGivenAFileOfTheFolderLib) {
    Open(u"object V: TVOLQDVImage end"_s);
    Inspect(u"V");
    InDialogOf(u"ImageNames"_s, [&](QDialog& dialog) {
        dialog.findChild<QListWidget*>()->setCurrentRow(1);
        AnswerFileDialog(PictureFile(u"Lib/p.emf"_s));
        PushButton(dialog, u"Изменить изображение");
        dialog.accept();
    });
    EXPECT_EQ(Frame().Find(u"V")->Get(u"ImageNames").Texts().value(1), u"p.emf"_s);
}

TEST_F(Editors, APictureThatIsTooLargeIsToldFromADamagedOne) {
    Open(u"object Images: TQvImageList end"_s);
    const QString file = PictureFile(u"p.jpg"_s);
    const auto told = [&] {
        InDialogOf(u"BGPicture"_s, [&](QDialog& dialog) { LoadPicture(dialog, file); });
        return std::exchange(Told, {}).join(u'|');
    };
    QByteArray bytes = Read(u"p.jpg"_s);
    const qsizetype size = bytes.indexOf("\xFF\xC0") + 5;  // after the marker, the length and the depth
    Write(u"p.jpg"_s, bytes.replace(size, 4, "\x70\x00\x70\x00"_ba));
    EXPECT_EQ(told(), u"Рисунок 28672 на 28672 точек слишком велик"_s);
    Write(u"p.jpg"_s, bytes.first(30));
    EXPECT_EQ(told(), u"Рисунок повреждён"_s);

    Inspect(u"Images");
    Answers = {anYes};
    InDialogOf(u"ImageListItems"_s, [&](QDialog& dialog) {
        AnswerFileDialog(PictureFile(u"p.bmp"_s, {16, 16 * 8192}));
        PushButton(dialog, u"&Add...");
        dialog.accept();
    });
    EXPECT_EQ(Told, QStringList{u"В список входит не больше 8188 рисунков"_s});
}

TEST_F(Editors, AFrameIsNamedFromTheFolderOfFrames) {
    Write(u"Kadrs/One.DK"_s, "");
    Write(u"Kadrs/Mill/Two.dk"_s, "");
    Open(u"object M: TDataMotor end"_s);
    Inspect(u"M");
    EXPECT_TRUE(Row(u"DetailFramePath"_s).GetValues().contains(u"One.DK"));
    for (const QString& file : {u"Kadrs/Mill/Two.dk"_s, u"A.dk"_s}) {
        AnswerFileDialog(Path(file));
        DoubleClick();
        EXPECT_EQ(EditLine().text(), u"Mill\\Two.dk"_s);
    }
}

TEST_F(Editors, AMotorGetsAPictureOfItsOwnAndTheDefaultsBack) {
    Open(u"object M: TDataMotor end"_s);
    Inspect(u"M");
    InNextDialog([&](QDialog& dialog) {
        QStringList offered;
        for (const QAction* action : dialog.actions())
            if (action->isVisible()) offered << action->text();
        EXPECT_EQ(offered.join(u','), u"Загрузить из файла,Восстановить по умолчанию,Закрыть"_s);
        dialog.findChild<QListWidget*>()->setCurrentRow(1);
        AnswerFileDialog(PictureFile(u"p.bmp"_s));
        PushButton(dialog, u"Загрузить из файла");
        dialog.accept();
    });
    Verb(u"Редактор мотора");
    const auto copy = Window().Document().RunTimeCopy();
    EXPECT_EQ(Elem<TDataMotor>(*copy, u"M").PictureFile(1), Read(u"p.bmp"_s));
    EXPECT_FALSE(Elem<TDataMotor>(*copy, u"M").GetPicture(0).isNull());

    InNextDialog([](QDialog& dialog) {
        PushButton(dialog, u"Восстановить по умолчанию");
        dialog.accept();
    });
    Verb(u"Редактор мотора");
    EXPECT_FALSE(Window().Document().IsModified());
}

// No standard element lets its list of pictures be changed, but that of a plug-in may.
struct TOpenMotor : TDrawMotor {
    static const TClassInfo Info;
    quint16 EditorOptions() const override { return 0x07FF; }
};
const TClassInfo TOpenMotor::Info = Published<TOpenMotor>("TOpenMotor", TDrawMotor::Info, {});

TEST_F(Editors, AnElementThatAllowsItHasItsPicturesAddedOrderedRenamedAndSaved) {
    const auto motor = New<TOpenMotor>();
    while (motor->PictureCount() > 2) motor->DeletePicture(2);
    InNextDialog([&](QDialog& dialog) {
        auto& list = *dialog.findChild<QListWidget*>();
        const auto after = [&](QStringView command) {
            PushButton(dialog, command);
            QStringList names;
            for (int i = 0; i < motor->PictureCount(); ++i) names << motor->PictureName(i).left(4);
            return Format(u"%s at %d", names.join(u' '), list.currentRow());
        };
        EXPECT_EQ(after(u"Добавить"), u"Base Stop Изоб at 2");
        EXPECT_EQ(after(u"В начало списка"), u"Изоб Stop Base at 0");
        EXPECT_EQ(after(u"На позицию вверх"), u"Изоб Stop Base at 0");
        EXPECT_EQ(after(u"На позицию вниз"), u"Stop Изоб Base at 1");
        auto& name = *dialog.findChild<QLineEdit*>();
        name.selectAll();
        PressKey(name, Qt::Key_A, {}, u"Mine"_s);
        EXPECT_EQ(after(u"В конец списка"), u"Stop Base Mine at 2");
        EXPECT_EQ(after(u"Удалить"), u"Stop Base at 0");
        AnswerFileDialog(Path(u"stop.bmp"_s));
        PushButton(dialog, u"Сохранить в файл");
        dialog.accept();
    });
    motor->DesignRows().at(0).Action();
    EXPECT_EQ(QImage(Path(u"stop.bmp"_s)).size(), QSize(60, 50));
}

TEST_F(Editors, TheNodesOfALineAreDraggedAddedAndDeleted) {
    Open(u"object L: TDataBrokenLine Left = 20 Top = 20 end"_s);
    const auto& line = Elem<TBrokenLine>(Frame(), u"L");
    const QPoint origin(20, 20);
    Inspect(u"L");
    Verb(u"Редактировать узлы");
    DragMouse(Sheet(), origin + QPoint(95, 95), {0, 0});
    DragMouse(Sheet(), origin + QPoint(120, 120), origin + QPoint(185, 50));
    Verb(u"Добавить узел");
    EXPECT_EQ(line.Points, (std::vector<QPoint>{{0, 0}, {110, 110}, {185, 50}, {175, 60}}));
    EXPECT_EQ(line.Bounds().topLeft(), origin);

    Send(Sheet(), QEvent::MouseButtonPress, origin + QPoint(110, 110));
    Send(Sheet(), QEvent::MouseMove, origin + QPoint(130, 130));
    PressKey(Sheet(), Qt::Key_Escape);
    EXPECT_EQ(line.Points[1], QPoint(110, 110));
    for (int more = 0; more < 5; ++more) Verb(u"Удалить узел");
    EXPECT_EQ(line.Points, std::vector<QPoint>{QPoint(175, 60)});
    Click(origin + QPoint(175, 66));
    EXPECT_FALSE(line.WantsDesignMouse());
}

// ── The pickers, on a real project ──────────────────────────────────────────────────────────────────────────────────

class Pickers : public TInspectorDesk {
protected:
    void SetUp() override {
        TInspectorDesk::SetUp();
        Connect();
        scope.emplace(&source);
        Open(u"object M: TData_Motor end object I: TVOLQBoolImg FieldName.FieldName = 'K.A.D.On' end"_s);
    }
    void TearDown() override {
        Work().DiscardAll();
        scope.reset();
        TInspectorDesk::TearDown();
    }
    void Connect() {
        const QString text =
            u"project Works\ncontroller K upper\n  aggregate A\n    M : PMotor\n    D : PFBData\n"
            u"      @field On Bool\n      @field Hidden Bool\n      @field Sum Float\n  aggregate B\n"_s;
        auto project = std::make_shared<TProject>();
        const TProjectScope bound(project.get());
        LoadPlantText(*project, text.split(u'\n'), u"works"_s);
        TFB& data = *project->FindFBByPath(u"K.A.D");
        data.States.at(size_t(data.FieldNumberByName(u"On") - 1)).Transfer = true;
        data.States.at(size_t(data.FieldNumberByName(u"Hidden") - 1)).Transfer = false;
        session = std::make_shared<TTagSession>(project);
    }

    static QTreeWidgetItem* Node(QDialog& dialog, const QString& path) {
        QTreeWidgetItem* item = dialog.findChild<QTreeWidget*>()->invisibleRootItem();
        for (const QString& text : path.split(u'/')) {
            item->setExpanded(true);
            int i = 0;
            while (i < item->childCount() && item->child(i)->text(0) != text) ++i;
            if (!(item = item->child(i))) return nullptr;
        }
        return item;
    }
    static QString Choose(QDialog& dialog, const QString& path) {
        dialog.findChild<QTreeWidget*>()->setCurrentItem(Node(dialog, path));
        return dialog.findChild<QLineEdit*>()->text();
    }
    QString LinkRow(QStringView component) {
        Inspect(component);
        for (int row = 0;; ++row)
            if (const QString name = Surface().EditorAt(row).GetName(); name == u"FbIdentity" || name == u"FieldName")
                return Surface().EditorAt(row).GetDisplayName();
    }

    std::shared_ptr<TTagSession> session;
    TPlantSource source{session};
    std::optional<TDataSourceScope> scope;
};

TEST_F(Pickers, OnlyBlocksOfTheAllowedKindsCanBePicked) {
    EXPECT_EQ(Row(LinkRow(u"M")).GetValues(), QStringList{u"K.A.M"_s});
    InDialogOf(LinkRow(u"M"), [](QDialog& dialog) {
        EXPECT_FALSE(Node(dialog, u"K/A/K.A.D"_s));
        EXPECT_TRUE(Node(dialog, u"K/B"_s));
        EXPECT_EQ(Choose(dialog, u"K/A"_s), QString());
        Choose(dialog, u"K/A/K.A.M"_s);
        dialog.accept();
    });
    EXPECT_EQ(EditLine().text(), u"K.A.M"_s);
    EXPECT_FALSE(Frame().Find(u"M")->IsUnbound());
}

TEST_F(Pickers, AFieldThatIsNotTransferredIsInTheListButNotInTheTree) {
    const QStringList listed = Row(LinkRow(u"I")).GetValues();
    EXPECT_TRUE(listed.contains(u"K.A.D.Hidden") && !listed.contains(u"K.A.D.Sum"));
    InDialogOf(u"DVSignal"_s, [](QDialog& dialog) {
        EXPECT_EQ(dialog.findChild<QLineEdit*>()->text(), u"K.A.D.On"_s);
        EXPECT_FALSE(Node(dialog, u"Проект/K/A/D/Hidden"_s) || Node(dialog, u"Проект/K/A/D/Sum"_s));
        Choose(dialog, u"Проект/K/A/M/GS"_s);
        dialog.accept();
    });
    EXPECT_EQ(EditLine().text(), u"K.A.M.GS"_s);
}

TEST_F(Pickers, TagsAreOfferedByTheTypeOfTheLink) {
    PlaceComponent(Frame(), *FindClass(u"TDataEdit"), {});
    Enter(u"DataLink/DataType"_s, u"fdtUnknown"_s);
    EXPECT_EQ(Told, QStringList{u"Недопустимое значение свойства."_s});
    InDialogOf(u"DataLink/DataPath"_s, [](QDialog& dialog) {
        EXPECT_TRUE(Node(dialog, u"Проект/K/A/D/On"_s) && !Node(dialog, u"Проект/K/A/D/Sum"_s));
        Choose(dialog, u"Проект/SYSTEM/SimPrj"_s);
        dialog.accept();
    });
    EXPECT_EQ(EditLine().text(), u"SYSTEM.SimPrj"_s);
}

TEST_F(Pickers, NeitherALostLinkNorANameThatIsGoneEmptiesTheBinding) {
    Enter(LinkRow(u"I"), u"K.A.Gone.On"_s);
    InDialogOf(u"DVSignal"_s, [&](QDialog& dialog) {
        Choose(dialog, u"Проект/K/A/D/On"_s);
        session.reset();
        NotifyTags(false);
        EXPECT_FALSE(Node(dialog, u"Проект"_s));
        EXPECT_FALSE(dialog.findChild<QPushButton*>()->isEnabled());
        Connect();
        NotifyTags(true);
        EXPECT_TRUE(Node(dialog, u"Проект/K/A"_s)->isExpanded());
        dialog.accept();
    });
    EXPECT_EQ(EditLine().text(), u"K.A.Gone.On"_s);
}

TEST_F(Pickers, AnOkWithoutAChoiceKeepsTheNameThatAnotherProjectBroughtMeanwhile) {
    PlaceComponent(Frame(), *FindClass(u"TDataMotor"), {});
    Enter(u"FbName"_s, u"K.A.Old"_s);
    InDialogOf(u"FbName"_s, [](QDialog& dialog) {
        Designer::Selected()->Set(u"FbName", u"K.A.M"_s);
        dialog.accept();
    });
    EXPECT_EQ(EditLine().text(), u"K.A.M"_s);
}

}  // namespace
