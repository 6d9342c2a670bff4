// What is on the disk after a save, and after every way of closing with every answer.
#include <QLineEdit>
#include <QListWidget>

#include "frames/small_project.h"
#include "frames/window/frame_window.h"
#include "screenwright/desk.h"

namespace {

struct NothingLost : TDesk {
    // The rights of a folder don't hold for root; a folder in the place of the file that is written first does.
    void BlockWriting(const QString& name) { QDir().mkpath(Path(name)); }
    bool FileHolds(const QString& name, const char* text) { return Read(name).contains(text); }
    QListWidget& FrameList() {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* list = window->findChild<QListWidget*>(u"lb_Kadrs"_s)) return *list;
        throw EAbort();
    }
};

TEST_F(NothingLost, EveryWayOfClosingAsksAndHonoursTheAnswer) {
    const struct {
        const char* Name;
        std::function<void()> Close;
        int AsksAfterNo;
    } ways[] = {
        {"window", [&] { Window().close(); }, 0},
        {"close project", [&] { Run(u"Action_CloseProject"); }, 1},
        {"new project", [&] { Run(u"Action_NewProject"); }, 1},
        {"other project", [&] { Work().OpenProject(Path(u"Other.kpr"_s)); }, 1},
        {"exit", [&] { Run(u"Action_FileExit"); }, 0},
        {"plug-ins",
         [&] {
             InNextDialog(&QDialog::accept);
             Run(u"ActionShowPlugins");
         },
         0},
        {"out of the project",
         [&] {
             Answers.push_front(anYes);
             Work().RemoveFrame(Path(u"A.dk"_s));
         },
         0},
    };
    const struct {
        TAnswer Answer;
        bool IsBlocked, IsSaved, StaysOpen;
    } replies[] = {{anYes, false, true, false},
                   {anNo, false, false, false},
                   {anCancel, false, false, true},
                   {anYes, true, false, true}};
    for (const auto& way : ways)
        for (const auto& reply : replies) {
            SCOPED_TRACE(std::string(way.Name) + ", answer " + std::to_string(reply.Answer));
            Start();
            HasFinished = false;
            Told.clear();
            Open();
            Place(u"TShape"_s, {10, 10});
            if (reply.IsBlocked) BlockWriting(u"A.TMP"_s);
            Answers.assign(size_t(1 + (reply.Answer == anNo ? way.AsksAfterNo : 0)), reply.Answer);
            way.Close();
            EXPECT_TRUE(Answers.empty());
            EXPECT_EQ(FileHolds(u"A.dk"_s, "Shape1"), reply.IsSaved);
            EXPECT_EQ(Told.filter(Path(u"A.dk"_s)).size(), reply.IsBlocked);
            EXPECT_EQ(HasFinished, way.Name == std::string("exit") && !reply.StaysOpen);
            ASSERT_EQ(Work().Current() != nullptr, reply.StaysOpen);
            EXPECT_TRUE(!reply.StaysOpen || Window().Document().IsModified());
            QDir().rmdir(Path(u"A.TMP"_s));
        }
}

TEST_F(NothingLost, AnUnchangedFrameIsClosedWithoutAQuestion) {
    Open();
    Run(u"Action_CloseProject");
    EXPECT_FALSE(Work().Project());
}

TEST_F(NothingLost, AFrameThatATestOpensIsATestToo) {
    Write(u"B.dk"_s, "object F: TForm_TechKadr end");
    Open(u"object B: TFormButton Width = 50 Height = 50 FormName = 'B.dk' end"_s);
    Run(u"Action_RunTime");
    ClickMouse(*OpenFrames().at(0)->Frame().Widget(), {10, 10});
    ASSERT_EQ(OpenFrames().size(), 2u);
    EXPECT_TRUE(OpenFrames().at(1)->windowTitle().startsWith(u"Тест кадра"));
    CloseAllFrames();
}

TEST_F(NothingLost, TheEndAsksAboutAChangedProjectAndItsFirstSaveAboutAnEarlierOne) {
    const QString file = u"Новый проект.kpr"_s;
    Write(file, "[MAIN]\r\nPRJNAME=Earlier\r\n");
    Run(u"Action_NewProject");
    Work().Project()->SetName(u"Later"_s);
    for (const std::deque<TAnswer>& stopping : {std::deque{anCancel}, {anYes, anNo}}) {
        Answers = stopping;
        Run(u"Action_FileExit");
        EXPECT_TRUE(!HasFinished && Work().Project() && FileHolds(file, "Earlier"));
    }
    Answers = {anYes, anYes};
    Run(u"Action_FileExit");
    EXPECT_TRUE(HasFinished && FileHolds(file, "Later"));
}

TEST_F(NothingLost, ABackupThatCannotBeMadeStopsTheSave) {
    Open();
    const QByteArray first = Read(u"A.dk"_s);
    Place(u"TShape"_s, {10, 10});
    Run(u"Action_Save");
    EXPECT_EQ(Read(u"A.bak"_s), first);

    Place(u"TShape"_s, {100, 100});
    QFile::remove(Path(u"A.bak"_s));
    BlockWriting(u"A.bak"_s);
    Run(u"Action_Save");
    EXPECT_TRUE(Told.value(0).startsWith(u"Невозможно сохранить резервную копию файла"));
    EXPECT_FALSE(Work().SaveFrameAs(Window(), Path(u"Nowhere/B.dk"_s)));
    EXPECT_FALSE(FileHolds(u"A.dk"_s, "Shape2"));
    EXPECT_TRUE(Window().Document().IsModified() && Window().Document().FileName() == Path(u"A.dk"_s));
}

TEST_F(NothingLost, AFileThatWentOrWasChangedMeanwhileIsAskedAbout) {
    Open(u"object Mine: TShape end"_s);
    Write(u"A.dk"_s, "object F: TForm_TechKadr end");
    Answers = {anNo, anYes};
    EXPECT_FALSE(Work().SaveFrame(Window()));
    EXPECT_FALSE(FileHolds(u"A.dk"_s, "Mine"));
    EXPECT_TRUE(Work().SaveFrame(Window()) && Work().SaveFrame(Window()));
    EXPECT_TRUE(FileHolds(u"A.dk"_s, "Mine"));

    Write(u"P.kpr"_s, "[KADRS]\r\nKADR1=Theirs.dk\r\n");
    Answers = {anNo, anYes};
    EXPECT_FALSE(Work().SaveProject());
    EXPECT_TRUE(FileHolds(u"P.kpr"_s, "Theirs"));
    EXPECT_TRUE(Work().SaveProject() && Work().SaveProject());

    QFile::remove(Path(u"A.dk"_s));
    Answers = {anYes};
    Window().close();
    EXPECT_TRUE(FileHolds(u"A.dk"_s, "Mine")) << "The window held the only copy";
}

TEST_F(NothingLost, AProtectedFrameIsReplacedOnlyAfterAQuestion) {
    Open(u"object Mine: TShape end"_s);
    const QByteArray approved = Read(u"A.dk"_s);
    QFile::setPermissions(Path(u"A.dk"_s), QFile::ReadOwner);
    Place(u"TShape"_s, {10, 10});
    Answers = {anNo, anYes};
    EXPECT_FALSE(Work().SaveFrame(Window()));
    EXPECT_EQ(Read(u"A.dk"_s), approved);
    EXPECT_TRUE(Work().SaveFrame(Window()) && Work().SaveFrame(Window()));
}

TEST_F(NothingLost, NoFrameIsSavedOverOneThatIsOpen) {
    Open(u"object Mine: TShape end"_s);
    EXPECT_FALSE(Work().SaveFrameAs(*Work().NewFrame(), Path(u"A.dk"_s)));
    EXPECT_TRUE(FileHolds(u"A.dk"_s, "Mine"));

    ASSERT_TRUE(QFile::link(Folder.path(), Path(u"Linked"_s)));
    EXPECT_EQ(Work().OpenFrame(Path(u"Linked/A.dk"_s)), Work().WindowOf(Path(u"A.dk"_s)));
    EXPECT_FALSE(Work().SaveFrameAs(*Work().NewFrame(), Path(u"Linked/A.dk"_s)));
}

TEST_F(NothingLost, WhatCannotBeReadIsToldAndNotOpened) {
    Open();
    Write(u"Cut.dk"_s, "object F: TForm_TechKadr Caption =");
    EXPECT_FALSE(Work().OpenFrame(Path(u"Cut.dk"_s)));
    EXPECT_FALSE(Work().OpenProject(Path(u"A.dk"_s)));
    ASSERT_EQ(Told.size(), 2);
    EXPECT_TRUE(Told[0].startsWith(u"Ошибка загрузки формы "_s + Path(u"Cut.dk"_s)));
    EXPECT_TRUE(Work().Project()->Name() == u"P" && Work().Current());
}

TEST_F(NothingLost, WhatTheDesignerDoesNotUnderstandIsToldAndKept) {
    Open(
        u"object Odd: TStranger Left = 5 Secret = 42 object Inner: TLabel end end "
        u"object S: TShape Shape = stStar Novelty = 7 PopupMenu = Odd end object Source: TTCPShadowData end"_s);
    EXPECT_EQ(Errors.Lines.size(), 3);
    MoveComponent(*Frame().Find(u"S"), {1, 1});
    Run(u"Action_Save");
    for (const char* kept : {"Odd: TStranger", "Secret = 42", "Inner: TLabel", "stStar", "Novelty = 7", "= Odd"})
        EXPECT_TRUE(FileHolds(u"A.dk"_s, kept)) << kept;
    EXPECT_FALSE(FileHolds(u"A.dk"_s, "ShadowData") || Frame().Find(u"Source"));

    DeleteComponent(*Frame().Find(u"Odd"));
    Run(u"Action_Save");
    EXPECT_FALSE(FileHolds(u"A.dk"_s, "Odd")) << "The workstation would refuse the reference that is left";
}

TEST_F(NothingLost, LookingTestingAndANewLinkChangeNoDemoFrameAndSendNothing) {
    const QDir demo(SourcePath(u"demo/Kadrs"_s));
    const auto captions = [](const QByteArray& frame) { return From1251(frame).split(u'\n').filter(u" Caption = "_s); };
    Open();
    for (const QString& name : demo.entryList({u"*.dk"_s})) {
        SCOPED_TRACE(name.toStdString());
        Write(name, ReadWholeFile(demo.filePath(name)));
        ASSERT_TRUE(Work().OpenFrame(Path(name)));
        Frame().ForEach([&](TComponent& c) {
            if (IsOnDesk(c)) Click(DeskBounds(c).center());
            for (int key : {Qt::Key_Space, Qt::Key_Return}) PressKey(Sheet(), key);
        });
        Run(u"Action_RunTime");
        EXPECT_EQ(OpenFrames().size(), 1u);
        EXPECT_TRUE(OpenFrames().at(0)->windowTitle().startsWith(u"Тест кадра"));
        CloseAllFrames();
        for (bool isConnected : {false, true}) NotifyTags(Plant->Connected = isConnected);
        EXPECT_FALSE(Window().Document().IsModified());

        Run(u"Action_Save");
        EXPECT_EQ(captions(Read(name)), captions(ReadWholeFile(demo.filePath(name))));
        Window().close();
        ASSERT_TRUE(Work().OpenFrame(Path(name)));
        Run(u"Action_Save");
        EXPECT_EQ(Read(name), Read(QString(name).replace(u".dk"_s, u".bak"_s)));
    }
    EXPECT_EQ(Plant->Writes + Errors.Lines + Told, QStringList());
}

TEST_F(NothingLost, ANameThatItsNumberReplacedIsToldOnceAndTheSaveMakesItFinal) {
    Plant->Blocks[17] = {.Name = u"K.A.New"_s};
    Plant->Blocks[18] = {.Name = u"K.A.Motor"_s};
    Plant->Set(u"K.A.New.XT"_s, 25);
    Open(
        u"object Bar: TDataBarGraph FbName = 'K.A.Old 17' end "
        "object Other: TDataBarGraph FbName = 'K.A.Level 18' end"_s);
    for (bool isConnected : {false, true}) NotifyTags(Plant->Connected = isConnected);
    EXPECT_EQ(Errors.Lines.filter(u"K.A.Old"_s).size(), 1);
    EXPECT_FALSE(Window().Document().IsModified());
    Run(u"Action_Save");
    EXPECT_TRUE(FileHolds(u"A.dk"_s, "'K.A.Level 18'"))
        << "in this plant the number is of a block that has no such value";
    NotifyTags(Plant->Connected = Plant->Loaded = false);
    Run(u"Action_Save");
    EXPECT_TRUE(FileHolds(u"A.dk"_s, "'K.A.New 17'"));
}

TEST_F(NothingLost, ATrendNamesWhatItCannotShow) {
    const TSmallProject plant;
    Open(
        u"object A: TRTTrend NamesList.Strings = ('K1.Mill.Level.XT K1.Mill.Gone.XT') end "
        "object B: THistTrend NamesList.Strings = ('K1.Mill.Level.XT K1.Mill.Level.XI') end"_s);
    NotifyTags(true);
    EXPECT_EQ(Errors.Lines, QStringList({u"A.dk: A: K1.Mill.Gone.XT: нет в проекте"_s,
                                         u"A.dk: B: K1.Mill.Level.XT: не архивируется"_s}));
    EXPECT_EQ(Told, QStringList());
}

TEST_F(NothingLost, AProjectNumbersItsFramesAnewAndFollowsARenaming) {
    for (const QString& name : {u"Plant/Kadrs/A.dk"_s, u"B.dk"_s}) Write(name, "object F: TForm_TechKadr end");
    Write(u"Plant/P.kpr"_s,
          "[MAIN]\r\nAUTOCREATEDFORM=kadrs\\a.dk\r\n[KADRS]\r\nKADR7=Kadrs\\A.dk\r\nKADR3=..\\B.dk\r\nKADR9=Gone.dk\r\n"
          "KADR10=Q:\\Works\\Far.dk\r\n");
    Work().OpenProject(Path(u"Plant/P.kpr"_s));
    FrameList().setCurrentRow(0);
    PressKey(FrameList(), Qt::Key_Return);
    ASSERT_TRUE(Work().Current());
    EXPECT_EQ(Main->windowTitle(), u"Генератор технологических кадров-Новый проект [A.dk]");
    Work().SaveFrameAs(Window(), Path(u"Plant/Kadrs/C.dk"_s));
    EXPECT_TRUE(Work().Project()->Modified());
    EXPECT_EQ(Main->windowTitle(), u"Генератор технологических кадров-Новый проект [C.dk]");
    Run(u"Action_SavePrj");
    for (const char* line : {"AUTOCREATEDFORM=Kadrs\\C.dk\r\n", "KADR1=Kadrs\\C.dk\r\n", "KADR2=..\\B.dk\r\n",
                             "KADR3=Q:\\Works\\Far.dk\r\n"})
        EXPECT_TRUE(FileHolds(u"Plant/P.kpr"_s, line)) << line;
    EXPECT_EQ(Read(u"Plant/P.kpr"_s).count("\nKADR"), 3);

    Work().SaveFrameAs(Window(), Path(u"Plant/Kadrs/Mühle.dk"_s));
    EXPECT_FALSE(Work().SaveProject());
    EXPECT_TRUE(Told.value(0).contains(u"Mühle.dk") && FileHolds(u"Plant/P.kpr"_s, "C.dk")) << "It would be M?hle.dk";
    Work().SaveFrameAs(Window(), Path(u"Plant/Kadrs/D.dk"_s));
    EXPECT_TRUE(Work().SaveProject());
}

TEST_F(NothingLost, AFrameGetsItsExtensionWhateverItsNameHolds) {
    Open();
    for (const auto& [typed, file] :
         {std::pair("K1.Mill", "K1.Mill.dk"), {"B", "B.dk"}, {"K2.Mill.DK", "K2.Mill.DK"}}) {
        InNextDialog([&, name = Path(QString::fromLatin1(typed))](QDialog& dialog) {
            dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(name);
            dialog.accept();
        });
        Run(u"Action_FileSaveAs");
        EXPECT_EQ(Window().Document().FileName(), Path(QString::fromLatin1(file)));
        QFile::remove(Window().Document().FileName());
    }
}

TEST_F(NothingLost, AProjectNamedAtTheStartShowsItsMainFrameIfThatExists) {
    Write(u"A.dk"_s, "object F: TForm_TechKadr end");
    for (const auto& [frame, shown] : {std::pair("A.dk", true), {"Gone.dk", false}}) {
        Write(u"P.kpr"_s, QByteArray("[MAIN]\r\nAUTOCREATEDFORM=") + frame + "\r\n[KADRS]\r\nKADR1=A.dk\r\n");
        End();
        Main.emplace();
        Main->StartWork(Path(u"P.kpr"_s));
        EXPECT_EQ(Work().Current() != nullptr, shown) << frame;
    }
}

TEST_F(NothingLost, ANewFrameEntersTheProjectFileWithItsFirstSaveOrLeavesTheProject) {
    Open();
    Write(u"Новый кадр 1.dk"_s, "");
    TForm_ProtoTechKadr* kept = Work().NewFrame();
    EXPECT_EQ(Work().NewFrame()->Document().FileName(), Path(u"Новый кадр 3.dk"_s));
    Window().close();
    Run(u"Action_SavePrj");
    Work().SaveFrame(*kept);
    EXPECT_TRUE(Work().Project()->Modified());
    EXPECT_EQ(Work().Project()->Frames(), (QStringList{Path(u"A.dk"_s), Path(u"Новый кадр 2.dk"_s)}));
}

}  // namespace
