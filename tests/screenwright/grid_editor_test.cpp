// The window in which a cell grid is put together.
#include <QComboBox>
#include <QLabel>
#include <QPlainTextEdit>

#include "frames/elements/cell_table.h"
#include "frames/elements/cells/text_cells.h"
#include "frames/pictures/image_list.h"
#include "screenwright/grid_desk.h"

namespace {

class GridEditor : public TGridDesk {
protected:
    // Four columns and three rows. The labels of row 1 read "abcd", those of row 2 "efgh".
    void OpenTable() {
        TTableText table{{40, 50, 60, 70}, {20, 20, 20}};
        for (int i = 0; i < 8; ++i)
            table.Cell(1 + i / 4, i % 4, Format(u"TLabelCellInfo Caption = '%s'", QString(QChar(u'a' + i))));
        Open(table.InfosText(u"G"_s));
        EditGrid(u"G");
    }
    TCustomGridInfos& Infos() { return Elem<TCustomGridInfos>(Frame(), u"G"); }
    QString Labels() {
        QString text;
        for (int row = 0; row < Infos().RowCount(); ++row, text += u' ')
            for (int col = 0; col < Infos().ColCount(); ++col) {
                auto* label = As<TLabelCellInfo>(Infos().GetCellInfo(row, col));
                text += label ? label->Get(u"Caption").Text() : u"."_s;
            }
        return text.trimmed();
    }
    static void Store(QPoint cell, const QString& name) {
        InNextDialog([name](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            dialog.accept();
        });
        Send(*Picture().viewport(), QEvent::MouseButtonDblClick, Middle(cell));
    }
    static void Repeat(int times, QStringView button) {
        while (times--) PushButton(Editor(), button);
    }
};

TEST_F(GridEditor, AnEmptyGridGetsTwoLinesEachWayAndKeepsThem) {
    Open(u"object G: TVOLQGridInfos end"_s);
    EditGrid(u"G");
    EXPECT_FALSE(Rows().contains(u"EditorDesignInfo"));
    EXPECT_EQ(Labels(), u".. .."_s);
    Repeat(1, u"Добавить колонку");
    Repeat(1, u"Удалить последнюю строку");
    ChooseCellClass({2, 1}, u"Надпись"_s);
    Enter(u"Name"_s, u"Head"_s);
    EXPECT_EQ(Editor().findChild<QLabel*>(u"StatusBar"_s)->text(),
              u"G : TVOLQGridInfos  колонок-3,строк-2,ячейка  Head : TLabelCellInfo[Надпись](колонка: 2, строка: 1)"_s);

    Repeat(2, u"Удалить последнюю колонку");
    EXPECT_EQ(Labels(), u".. .."_s);
    EXPECT_EQ(Surface().RowCount(), 0) << "The inspected cell is gone";
    EXPECT_FALSE(List(u"LBStorage"_s).isEnabled());
}

TEST_F(GridEditor, TheInspectorsBoxFollowsTypedCounts) {
    OpenTable();
    const auto& box = *TopWindow<TQvObjectInspector>().findChild<QComboBox*>(u"CB1"_s);
    Enter(u"ColCount"_s, u"2"_s);
    const int before = box.count();
    Enter(u"RowCount"_s, u"4"_s);
    EXPECT_EQ(box.count(), before + 3) << "A row and its two cells";
    Enter(u"RowCount"_s, u"3"_s);
    EXPECT_EQ(box.count(), before);
}

TEST_F(GridEditor, TheImagesOfASetAreHeadedByTheirBits) {
    OpenTable();
    ChooseCellClass({1, 1}, u"Поле - множество"_s);
    InDialogOf(u"ImageIndexes"_s, [](QDialog& dialog) {
        for (int twice = 0; twice < 2; ++twice) PushButton(dialog, u"Добавить элемент");
        dialog.accept();
    });
    Row(u"ImageIndexes/BitNo 1"_s);
    EXPECT_EQ(Rows(1).join(u','), u",BitNo 0,ImageIndex,,BitNo 1,ImageIndex,"_s);
}

TEST_F(GridEditor, ACellsImageIsChosenFromItsList) {
    OpenTable();
    auto& images = Frame().Add(New<TImageList>());
    images.Name = u"Images"_s;
    images.Set(u"Bitmap", TImageList::Pack({2, QImage(PictureFile(u"p.bmp"_s, {16, 16}))}));
    ChooseCellClass({1, 1}, u"Поле \"стрелка\""_s);
    EXPECT_EQ(Row(u"Params/ImageIndex"_s).GetValues(), QStringList());
    Enter(u"ImageList"_s, u"Images"_s);
    EXPECT_EQ(Row(u"Params/ImageIndex"_s).GetValues(), (QStringList{u"0"_s, u"1"_s}));
}

TEST_F(GridEditor, OnlyAPressWithShiftStartsASwap) {
    OpenTable();
    DragCell({1, 1}, {3, 2}, Qt::ShiftModifier);
    EXPECT_EQ(Labels(), u".... ahcd efgb"_s);
    EXPECT_EQ(Designer::Selected(), Infos().GetCellInfo(2, 3));

    Send(*Picture().viewport(), QEvent::MouseButtonPress, Middle({2, 1}));
    QMouseEvent release(QEvent::MouseButtonRelease, Middle({2, 2}), QPoint(), Qt::LeftButton, {}, Qt::ShiftModifier);
    QCoreApplication::sendEvent(Picture().viewport(), &release);
    EXPECT_EQ(Labels(), u".... ahcd efgb"_s);
}

TEST_F(GridEditor, HeadingsSizeMoveAndSelectTheirLines) {
    OpenTable();
    const QPoint rule = Picture().CellRect({1, 0}).topRight() + QPoint(1, 5);
    DragMouse(*Picture().viewport(), rule, rule + QPoint(33, 0));
    DragCell({1, 0}, {3, 0});
    EXPECT_EQ(Labels(), u".... acdb eghf"_s);
    ClickCell({3, 0}, Qt::ControlModifier);
    EXPECT_EQ(Shown(u"Width"_s), u"83"_s);
    ClickCell({0, 2}, Qt::AltModifier);
    EXPECT_EQ(Designer::Selected(), Infos().GetRowInfo(2));

    ClickCell({1, 2});
    Repeat(3, u"Передвинуть строку вверх");
    Repeat(1, u"Передвинуть колонку вправо");
    EXPECT_EQ(Labels(), u"ehgf .... adcb"_s);
    EXPECT_EQ(Picture().Selection(), QRect(2, 0, 1, 1));
    EXPECT_EQ(Told, QStringList());
}

TEST_F(GridEditor, AStoredCellIsStampedIntoTheSelectionAndSavedWithTheFrame) {
    OpenTable();
    Store({0, 1}, u"First"_s);
    Store({1, 1}, u"Second"_s);
    Answers = {anNo, anYes};
    Store({2, 1}, u"First"_s);
    Store({3, 1}, u"Second"_s);
    QListWidget& list = List(u"LBStorage"_s);
    DragMouse(*list.viewport(), list.visualItemRect(list.item(0)).center(), list.visualItemRect(list.item(1)).center());
    Editor().findChild<QPlainTextEdit*>()->setPlainText(u"Бункеры"_s);
    Run(u"Action_Save");
    Window().close();

    ASSERT_TRUE(Work().OpenFrame(Path(u"A.dk"_s)));
    EditGrid(u"G");
    EXPECT_EQ(Editor().findChild<QPlainTextEdit*>()->toPlainText(), u"Бункеры"_s);
    EXPECT_EQ(List(u"LBStorage"_s).item(0)->text(), u"Second"_s);
    DragCell({3, 2}, {1, 1});
    DoubleClickLine(List(u"LBStorage"_s), u"First"_s);
    EXPECT_EQ(Designer::Selected(), Infos().GetCellInfo(1, 1));
    ClickCell({2, 0});
    DoubleClickLine(List(u"LBStorage"_s), u"Second"_s);
    EXPECT_EQ(Labels(), u"..d. aaaa eaaa"_s);
}

TEST_F(GridEditor, LookingChangesNothingAndTheWindowGoesWithItsGrid) {
    OpenTable();
    ClickCell({1, 1});
    EditGrid(u"G");
    Editor().close();
    EXPECT_THROW(Editor(), EError) << "There were two";
    EXPECT_FALSE(Window().Document().IsModified());

    EditGrid(u"G");
    ClickCell({1, 1});
    PressKey(Window().Sheet(), Qt::Key_Delete);
    ASSERT_TRUE(Frame().Find(u"G")) << "The inspector showed a cell, not the grid";
    DeleteComponent(Infos());
    EXPECT_THROW(Editor(), EError);
}

TEST_F(GridEditor, AnInspectedCellIsCutAndPastedAndALineIsDeletedWithItsCells) {
    OpenTable();
    ClickCell({1, 1});
    Run(u"Action_EditCut");
    Run(u"Action_EditPaste");
    EXPECT_EQ(Told.size(), 1) << "No cell is selected";
    EXPECT_EQ(Frame().Children().size(), 1);
    ClickCell({3, 2});
    Run(u"Action_EditPaste");
    EXPECT_EQ(Labels(), u".... a.cd efgb"_s);
    EXPECT_TRUE(List(u"LBStorage"_s).isEnabled()) << "The pasted cell is the current one";

    ClickCell({2, 0}, Qt::ControlModifier);
    Run(u"Action_EditDelete");
    EXPECT_EQ(Labels(), u"... a.d efb"_s);
    for (int twice = 0; twice < 2; ++twice) {  // the editor keeps two rows
        ClickCell({0, 1}, Qt::AltModifier);
        Run(u"Action_EditDelete");
    }
    EXPECT_EQ(Labels(), u"... ..."_s);
}

TEST_F(GridEditor, OnlyWhatTheEngineerDoesToItsWindowIsStored) {
    Open(u"object G: TVOLQGridInfos EditorDesignInfo.ALeft = 5000 end"_s);
    EditGrid(u"G");
    EXPECT_LT(Editor().x(), 5000);
    QTimer hand;  // pulls again and again, since nothing counts before the window has stood
    QObject::connect(&hand, &QTimer::timeout, [] { Editor().resize(Editor().size() - QSize(0, 1)); });
    hand.start(300);
    const TCustomDesignInfo& kept = Infos().EditorDesignInfo;
    EXPECT_TRUE(WaitFor([&] { return kept.AHeight < TCustomDesignInfo().AHeight; }));
    EXPECT_EQ(kept.ALeft, 5000);
}

}  // namespace
