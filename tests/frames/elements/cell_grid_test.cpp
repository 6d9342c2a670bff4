#include <gtest/gtest.h>

#include <QMenu>
#include <QWheelEvent>

#include "frames/elements/cell_table.h"
#include "frames/elements/cells/image_cells.h"
#include "frames/elements/cells/text_cells.h"
#include "frames/elements/cells/tuned_grid.h"
#include "frames/rules.h"
#include "frames/window/frame_window.h"

namespace {

const QString bothIndexes = u"RowIndexField.FieldName = 'K.A.B.Row' ColIndexField.FieldName = 'K.A.B.Col'"_s;
const QString ofField = u" Field.FieldName = 'K.A.B.F'"_s;

struct CellGrid : testing::Test {
    CellGrid() {
        plant.Set(u"K.A.B.Row"_s, 0, fdtByte);
        plant.Set(u"K.A.B.Col"_s, 0, fdtByte);
        plant.Set(u"K.A.B.F"_s, 0, fdtLong);
    }
    ~CellGrid() override { frame.reset(); }

    void Open(const QString& others = {}, bool isDesigning = false) {
        frame = ReadFrame(table.Frame({}, others), {isDesigning});
        grid = &Elem<TCustomTunedGrid>(*frame, u"E");
        frame->Open(&window);
        window.show();
    }
    void Click(int row, int col) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            Send(*grid->Widget(), type, grid->CellRect({col, row}).center());
    }
    void Key(int key, Qt::KeyboardModifiers keys = {}) { Rules::TScene::Key(*grid->Widget(), key, {}, keys); }
    QString Writes() { return std::exchange(plant.Writes, {}).join(u' ').remove(u"K.A.B."_s); }
    QImage Shot(int row, int col) { return grid->Widget()->grab(grid->CellRect({col, row})).toImage(); }

    TFakePlant plant;
    QStringList told;
    TAskScope listener{[this](TAskKind, const QString& text, int) { return told << text, anOk; }};
    TTableText table{{40, 40, 40, 40}, {20, 20, 20, 20, 20}, {}, bothIndexes};
    QWidget window;
    std::unique_ptr<TFrame> frame;
    TCustomTunedGrid* grid = nullptr;
};

TEST_F(CellGrid, ASelectionWritesItsRowAndColumnInOneSendAndThenTheSelectorsNumber) {
    table.Cell(1, 3, u"TSelectorCellInfo SelectionNumber = 77"_s + ofField);
    Open();
    grid->Widget()->setFocus();
    Click(0, 2), Click(2, 0), Key(Qt::Key_Up), Key(Qt::Key_Return);
    EXPECT_EQ(Writes(), u"") << "opening, focus, headings, a key that moves nothing";
    Click(3, 2);
    EXPECT_EQ(Writes(), u"Row = 3 … Col = 2");
    Click(1, 3);
    EXPECT_EQ(Writes(), u"Row = 1 … Col = 3 F = 77");
    Key(Qt::Key_Down), Key(Qt::Key_Home), Key(Qt::Key_End, Qt::ControlModifier);
    EXPECT_EQ(Writes(), u"Row = 2 … Col = 3 Row = 2 … Col = 1 Row = 4 … Col = 3");

    grid->Infos->Set(u"ColIndexField.FieldName", u"K.A.B.Lost"_s);
    Click(3, 2);
    EXPECT_EQ(Writes(), u"Row = 3");
    EXPECT_EQ(told, QStringList());

    plant.Connect(*frame, false);
    Click(1, 3);
    EXPECT_EQ(Writes(), u"");
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(grid->Current(), QPoint(2, 3));
}

TEST_F(CellGrid, AHeldArrowRunsOnOnlyWhereItOrdersNothing) {
    const auto hold = [&] {
        for (const bool isRepeat : {false, true, true}) {
            QKeyEvent press(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier, {}, isRepeat);
            QCoreApplication::sendEvent(grid->Widget(), &press);
        }
    };
    Open();
    hold();
    EXPECT_EQ(Writes(), u"Row = 2 … Col = 1");

    table.Infos.clear();
    Open();
    hold();
    EXPECT_EQ(grid->Current(), QPoint(1, 4));

    table.Cell(4, 3, u"TSelectorCellInfo"_s + ofField);
    Open();
    hold();
    EXPECT_EQ(grid->Current(), QPoint(1, 2));
}

TEST_F(CellGrid, TheWheelOnlyScrollsAndANumberThatDoesNotFitIsTold) {
    table.Heights.assign(300, 20);
    table.Cell(299, 3, u"TSelectorCellInfo"_s + ofField);
    Open();
    QWheelEvent wheel({50, 50}, {50, 50}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(grid->Widget(), &wheel);
    EXPECT_EQ(Writes(), u"");
    EXPECT_EQ(grid->CellAt({50, 10}), QPoint(1, 0));
    EXPECT_EQ(grid->CellAt({50, 30}), QPoint(1, 4));

    Key(Qt::Key_PageDown), Key(Qt::Key_PageDown);
    EXPECT_EQ(Writes(), u"Row = 5 … Col = 1 Row = 9 … Col = 1");
    EXPECT_EQ(grid->CellRect({1, 9}), QRect(43, 86, 40, 20)) << "the last whole row in view";

    Key(Qt::Key_End, Qt::ControlModifier);
    EXPECT_EQ(Writes(), u"");
    EXPECT_EQ(told.size(), 1);
}

TEST_F(CellGrid, ADataCellShowsItsFieldAsItsTypeSays) {
    const struct {
        const char16_t* Settings;
        TStorage Kind;
        double Value;
        const char16_t* Text;
    } cases[] = {
        {u"DataType = fdtFloat", fdtFloat, 3.14159, u"3.14"},
        {u"DataType = fdtFloat Interpretor.ZeroAsEmpty = True", fdtFloat, 0, u""},
        {u"BoolTrue = 'Вкл'", fdtBool, 1, u"Вкл"},
        {u"ZeroAsEmpty = True", fdtBool, 0, u"False"},
        {u"DataType = fdtByte", fdtLong, 513, u"1"},
        {u"DataType = fdtWord", fdtInt, -1, u"65535"},
        {u"DataType = fdtInt", fdtWord, 65535, u"-1"},
        {u"DataType = fdtLong", fdtFloat, 1e30, u""},
        {u"DataType = fdtStr", fdtLong, -7, u"-7"},
    };
    for (const auto& c : cases) {
        const QString settings = QString::fromUtf16(c.Settings);
        table.Cells.clear();
        table.Cell(1, 1, u"TSimpleVOLQCellInfo Interpretor."_s + settings + ofField, u"C"_s);
        Open();
        plant.Set(u"K.A.B.F"_s, c.Value, c.Kind);
        RefreshAll(*frame);
        EXPECT_EQ(Elem<TSimpleVOLQCellInfo>(*frame, u"C").ShownText().replace(ScreenLocale.Decimal, u'.'),
                  QString::fromUtf16(c.Text))
            << settings;
    }
    plant.Connect(*frame, false);
    EXPECT_EQ(Elem<TSimpleVOLQCellInfo>(*frame, u"C").ShownText(), u"");
}

// Without a grab, which would paint everything whether it was asked for or not.
TEST_F(CellGrid, AChangedValueRepaintsItsCellAlone) {
    struct TPaintLog : QObject {
        bool eventFilter(QObject*, QEvent* e) override {
            if (e->type() == QEvent::Paint) Painted |= static_cast<QPaintEvent*>(e)->rect();
            return false;
        }
        QRect Painted;
    } log;
    table.Cell(2, 3, u"TSimpleVOLQCellInfo"_s + ofField);
    Open();
    QCoreApplication::processEvents();
    QCoreApplication::processEvents();
    grid->Widget()->installEventFilter(&log);
    plant.Set(u"K.A.B.F"_s, 1, fdtLong);
    RefreshAll(*frame);
    QCoreApplication::processEvents();
    EXPECT_EQ(log.Painted, grid->CellRect({3, 2}));
}

TEST_F(CellGrid, TheEngineerIsToldOfBadSettings) {
    table.Cell(1, 1, u"TSimpleVOLQCellInfo Field.FieldName = 'K.A.B.Lost' Interpretor.DataType = fdtLong"_s, u"C"_s);
    Open({}, true);
    auto& cell = Elem<TSimpleVOLQCellInfo>(*frame, u"C");
    QStringList problems;
    cell.CheckDesign(problems);
    EXPECT_EQ(problems, QStringList{u"K.A.B.Lost - неверная привязка."_s});
    EXPECT_EQ(cell.ShownText(), u"<Нет данных>");

    EXPECT_THROW(cell.Set(u"Interpretor.Format", u"0 т"_s), EValue);
    EXPECT_THROW(cell.Set(u"Interpretor.DataType", TIdent{u"fdtFB"_s}), EValue);
    EXPECT_EQ(cell.Interpretor.Format, u"0.00");
    cell.Set(u"Interpretor.DataType", TIdent{u"fdtFloat"_s});
    EXPECT_TRUE(cell.Field.FieldName.IsEmpty());
    EXPECT_EQ(cell.Field.Kinds, 1 << fdtFloat);
}

TEST_F(CellGrid, AnArrowStandsInTheRowThatTheFieldNames) {
    for (int row = 0; row < 5; ++row) table.Cell(row, 0, u"TArrowVOLQCellInfo"_s + ofField);
    const auto marked = [&] {
        QString rows;
        for (int row = 0; row < 5; ++row)
            if (Shot(row, 0).pixelColor(30, 10) != clSilver.Q()) rows += QString::number(row);
        return rows;
    };
    Open();
    for (const auto& [value, rows] : {std::pair{3, u"3"}, {7, u""}, {0, u"0"}}) {
        plant.Set(u"K.A.B.F"_s, value, fdtByte);
        RefreshAll(*frame);
        EXPECT_EQ(marked(), QStringView(rows));
    }
    plant.Connected = false;
    Open();
    EXPECT_EQ(marked(), u"") << "no value is not row 0";
    Open({}, true);
    EXPECT_EQ(marked(), u"01234");
}

TEST_F(CellGrid, ASetShowsTheImagesOfItsBitsInTheirPlaces) {
    std::vector<QImage> images;
    for (const QColor color : {Qt::red, Qt::green, Qt::blue}) {
        images.emplace_back(10, 10, QImage::Format_RGB32).fill(color);
        images.back().setPixelColor(0, 0, Qt::magenta);
    }
    const QString list = Format(u"object L: TImageList Width = 10 Height = 10 Bitmap = {%s} end",
                                QString::fromLatin1(TImageList::Pack(images).toHex()));
    table.Cell(1, 1,
               u"TSetVOLQCellInfo ImageList = L BackGroundColor = clBlack ImageIndexes = <item ImageIndex = 0 end "
               "item ImageIndex = 1 end item ImageIndex = 2 end>"_s +
                   ofField);
    plant.Set(u"K.A.B.F"_s, 5, fdtLong);
    for (const bool isDesigning : {false, true}) {
        Open(list, isDesigning);
        const QImage cell = Shot(1, 1);
        EXPECT_EQ(cell.pixelColor(5, 5), QColor(Qt::black)) << "the corner's colour is left out";
        EXPECT_EQ(cell.pixelColor(6, 5), QColor(Qt::red));
        EXPECT_EQ(cell.pixelColor(20, 10), QColor(isDesigning ? Qt::green : Qt::black));
        EXPECT_EQ(cell.pixelColor(34, 14), QColor(Qt::blue));
    }
}

TEST_F(CellGrid, TheCellUnderARightClickChoosesTheMenu) {
    plant.Set(u"K.A.B.Own"_s, u"ячейки"_s);
    plant.Set(u"K.A.B.Common"_s, u"кадра"_s);
    table.Cell(1, 0, u"TLabelCellInfo"_s)
        .Cell(1, 1, u"TSimpleVOLQCellInfo"_s)
        .Cell(1, 2, u"TSimpleVOLQCellInfo Menu = Own"_s);
    const QString menus =
        u"object Own: TCommonDataMenu MenuItems.FieldName = 'K.A.B.Own' end "
        "object Common: TCommonDataMenu MenuItems.FieldName = 'K.A.B.Common' end"_s;
    TForm_TechKadr shown(ReadFrame(table.Frame(u"PopupMenu = Common"_s, menus)), {});
    QStringList offered;
    for (int col = 0; col < 4; ++col) {
        const QMenu* menu =
            shown.BuildPopupMenu(Elem<TCustomTunedGrid>(shown.Frame(), u"E").CellRect({col, 1}).center());
        offered << (menu ? menu->actions()[0]->text() : u"-"_s);
    }
    EXPECT_EQ(offered.join(u' '), u"кадра кадра ячейки -");
}

}  // namespace
