#include "screenwright/dialogs/menu_editor.h"

#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>

#include "frames/window/menu_codes.h"
#include "screenwright/inspector_desk.h"

namespace {

struct MenuEditor : TDesk {
    void SetUp() override {
        TDesk::SetUp();
        Write(u"M.mnu"_s,
              "object TMenuItem object TStoredItem Caption = 'A' object TStoredItem Caption = 'A1' end end "
              "object TStoredItem Caption = 'B' ProcIndex = 77 end object TStoredItem Caption = 'C' end end");
        editor.show();
        ASSERT_TRUE(editor.LoadFrom(Path(u"M.mnu"_s)));
    }

    static QString Outline(const TComponent& parent) {
        QStringList lines;
        for (const auto& c : parent.Children())
            lines << As<TMenuItem>(c.get())->Caption + (c->Children().empty() ? u""_s : u'(' + Outline(*c) + u')');
        return lines.join(u' ');
    }
    QPoint Node(const QString& caption) {
        return tree.visualItemRect(tree.findItems(caption, Qt::MatchExactly | Qt::MatchRecursive).value(0)).center();
    }
    void Choose(QStringView command) {
        for (QAction* action : tree.actions())
            if (action->text() == command) action->trigger();
    }
    void Type(const QString& field, const QString& text) {
        auto& edit = *editor.findChild<QLineEdit*>(field);
        edit.selectAll();
        for (QChar c : text) PressKey(edit, 0, {}, c);
    }
    TStoredItem& Line(size_t i) { return *As<TStoredItem>(menu.Items().Children().at(i).get()); }

    TFileMainMenu menu;
    TFormMenuEditor editor{nullptr, menu};
    QTreeWidget& tree = *editor.findChild<QTreeWidget*>();
};

TEST_F(MenuEditor, TypingAndDeletingHitTheMarkedLineAlsoAfterAnArrowKey) {
    ClickMouse(*tree.viewport(), Node(u"B"_s));
    PressKey(tree, Qt::Key_Down);
    Type(u"EdtCaption"_s, u"Печь"_s);
    Type(u"EdtImageIndex"_s, u"1x2"_s);
    PushButton(editor, u"Кнопка");
    emit editor.findChild<QComboBox*>()->activated(UserActionIndex(muArchive));
    EXPECT_EQ(tree.currentItem()->text(0), u"Печь");
    EXPECT_TRUE(Line(2).ImageIndex == 12 && Line(2).HasButton && Line(2).ProcIndex == 800);
    Type(u"EdtImageIndex"_s, u"1-"_s);
    EXPECT_EQ(Line(2).ImageIndex, -1);
    PressKey(tree, Qt::Key_Up);
    Choose(u"Удалить пункт");
    EXPECT_EQ(Outline(menu.Items()), u"A(A1) Печь");
}

TEST_F(MenuEditor, NewLinesTakeTheSmallestFreeNumber) {
    Choose(u"Очистить");
    for (QStringView command : {u"Добавить пункт", u"Добавить пункт"}) Choose(command);
    Choose(u"Добавить подпункт");
    EXPECT_EQ(tree.currentItem()->text(0), u"Item3");
    ClickMouse(*tree.viewport(), Node(u"Item1"_s));
    Choose(u"Удалить пункт");
    Choose(u"Добавить пункт");
    EXPECT_EQ(Outline(menu.Items()), u"Item2(Item3) Item1");
}

TEST_F(MenuEditor, ADraggedLineTakesThePlaceOfItsTarget) {
    const QString steps[][3] = {{u"A"_s, u"A1"_s, u"A(A1) B C"_s},
                                {u"A"_s, u"B"_s, u"B A(A1) C"_s},
                                {u"C"_s, u"B"_s, u"C B A(A1)"_s},
                                {u"B"_s, u"A1"_s, u"C A(B A1)"_s}};
    for (const auto& [dragged, target, then] : steps) {
        DragMouse(*tree.viewport(), Node(dragged), Node(target));
        EXPECT_EQ(Outline(menu.Items()), then);
        EXPECT_EQ(tree.currentItem()->text(0), dragged);
    }
}

TEST_F(MenuEditor, AChosenFrameIsNamedSoThatTheWorkstationFindsIt) {
    ClickMouse(*tree.viewport(), Node(u"C"_s));
    for (const auto& [file, stored] : {std::pair(u"Near.dk"_s, u"Near.dk"_s), {u"Mill/Far.dk"_s, u"Mill\\Far.dk"_s}}) {
        Write(file, "");
        AnswerFileDialog(Path(file));
        editor.findChild<QAbstractButton*>(u"BtnKadr"_s)->click();
        EXPECT_EQ(Line(2).KadrName, stored);
    }
}

TEST_F(MenuEditor, ThePictureChooserGivesANumberOrNone) {
    ClickMouse(*tree.viewport(), Node(u"A"_s));
    for (const int picture : {5, -1}) {
        InNextDialog([&](QDialog& dialog) {
            dialog.findChild<QListWidget*>()->setCurrentRow(5);
            if (picture < 0) PushButton(dialog, u"Не выбирать");
            dialog.accept();
        });
        editor.findChild<QAbstractButton*>(u"BtnPicture"_s)->click();
        EXPECT_EQ(Line(0).ImageIndex, picture);
    }
}

TEST_F(MenuEditor, LookingIsNoChangeAndKeepsACodeThatTheListLacks) {
    for (const QString& caption : {u"A"_s, u"B"_s, u"C"_s}) ClickMouse(*tree.viewport(), Node(caption));
    EXPECT_TRUE(editor.close());
    EXPECT_TRUE(Line(0).ProcIndex == 0 && Line(1).ProcIndex == 77);
}

TEST_F(MenuEditor, AChangedMenuIsNeverDroppedUnasked) {
    ClickMouse(*tree.viewport(), Node(u"C"_s));
    Type(u"EdtKadrName"_s, u"Kiln.dk"_s);
    Write(u"Cut.mnu"_s, "object TMenuItem object");
    QDir().mkpath(Path(u"M.TMP"_s));
    Answers = {anCancel, anYes, anCancel, anNo};
    EXPECT_FALSE(editor.close() || editor.close());
    EXPECT_FALSE(editor.LoadFrom(Path(u"M.mnu"_s)) || editor.LoadFrom(Path(u"Cut.mnu"_s)));
    EXPECT_FALSE(editor.LoadFrom(Path(u"Gone.mnu"_s)));
    EXPECT_EQ(Told.size(), 3);

    QDir().rmdir(Path(u"M.TMP"_s));
    Answers = {anYes};
    EXPECT_TRUE(editor.close());
    EXPECT_TRUE(Read(u"M.mnu"_s).contains("KadrName = 'Kiln.dk'"));
}

TEST_F(MenuEditor, SavingAsksBeforeItReplacesAFile) {
    Write(u"K1.Mill.mnu"_s, "old");
    for (const TAnswer answer : {anCancel, anOk}) {
        Answers = {answer};
        InNextDialog([&](QDialog& dialog) {
            dialog.focusWidget()->clearFocus();  // Qt leaves a name alone that is being typed
            static_cast<QFileDialog&>(dialog).selectFile(u"K1.Mill"_s);
            dialog.accept();
        });
        PushButton(editor, u"Сохранить");
        EXPECT_EQ(Read(u"K1.Mill.mnu"_s) == "old", answer == anCancel);
    }
}

}  // namespace
