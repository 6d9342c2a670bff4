#include <gtest/gtest.h>

#include "frames/elements/cell_table.h"
#include "frames/elements/cells/data_grid_infos.h"
#include "frames/elements/cells/image_cells.h"
#include "frames/elements/cells/text_cells.h"
#include "frames/elements/cells/tuned_grid.h"
#include "frames/stage.h"

namespace {

TEST(DataMatrix, TellsOfEachPositionInItsOrder) {
    TDataMatrix<int> m;
    QString told;
    int item = 0;
    m.OnCreateCell = [&](int row, int col) { return told += Format(u"+%d%d ", row, col), &item; };
    m.OnDeleteCell = [&](int row, int col, int*) { told += Format(u"-%d%d ", row, col); };
    m.OnMoveCell = [&](int row, int col, int*) { told += Format(u"%d%d ", row, col); };
    m.OnResize = [&](int rows, int cols) { told += Format(u"%dx%d ", rows, cols); };
    const std::pair<std::function<bool()>, const char*> steps[] = {
        {[&] { return m.EnsureSize(3, 2); }, "3x0 +00 +10 +20 +01 +11 +21 3x2 "},
        {[&] { return !m.EnsureSize(0, 0) && !m.LimitSize(-1, 0) && !m.MoveCol(1, 1) && !m.DeleteRow(3); }, ""},
        {[&] { return m.MoveCol(1, 0); }, "00 01 10 11 20 21 "},
        {[&] { return m.MoveRow(1, 2); }, "10 20 11 21 "},
        {[&] { return m.DeleteRow(0); }, "-00 -01 00 01 10 11 "},
        {[&] { return m.DeleteCol(0); }, "-00 -10 00 10 "},
        {[&] { return m.LimitSize(1, 5); }, "-10 1x1 "},
    };
    for (const auto& [step, expected] : steps) {
        EXPECT_TRUE(step()) << expected;
        EXPECT_EQ(std::exchange(told, {}).toStdString(), expected);
    }
    EXPECT_EQ(m.GetCell(0, 0), &item);
    EXPECT_EQ(m.GetCell(1, 0), nullptr);
}

// "A B/C D": the names of the cells, row by row. Each must know its position.
QString CellNames(const TCustomGridInfos& infos) {
    QStringList rows;
    for (int row = 0; row < infos.RowCount(); ++row) {
        QStringList names;
        for (int col = 0; col < infos.ColCount(); ++col) {
            const TCustomCellInfo& cell = *infos.GetCellInfo(row, col);
            EXPECT_EQ(QPoint(cell.Col, cell.Row), QPoint(col, row)) << cell.Name;
            names << QString(cell.Name).remove(u"CustomVOLQCellInfo"_s);
        }
        rows << names.join(u' ');
    }
    EXPECT_EQ(std::ssize(infos.Children()), (infos.RowCount() + 1) * (infos.ColCount() + 1) - 1);
    return rows.join(u'/');
}

struct TWatcher final : TGridWatcher {
    void GridChanged(TGridChange change, int col, int row) override {
        Told << (change == gcCell ? Format(u"%d,%d", row, col) : change == gcLayout ? u"layout"_s : u"all"_s);
        if (Fails) throw EError(u"сбой"_s);
    }
    void GridInfosGone() override { Told << u"gone"_s; }
    QString News() { return std::exchange(Told, {}).join(u' '); }

    QStringList Told;
    bool Fails = false;
};

struct GridInfos : testing::Test {
    void Read(const TTableText& table, const QString& others = {}) {
        frame = ReadFrame(table.Frame({}, others), {true, [this](const QString& p) { problems << p; }});
        infos = &Elem<TVOLQGridInfos>(*frame, u"Infos");
    }

    TFakePlant plant;
    TWatcher first, second;
    QStringList problems;
    std::unique_ptr<TFrame> frame;
    TVOLQGridInfos* infos = nullptr;
};

TEST_F(GridInfos, AreWrittenAsColumnsRowsAndCells) {
    Read({});
    infos->Set(u"RowCount", 1);
    infos->Set(u"DefaultCell.InfoClassName", u"tlabelcellinfo"_s);
    infos->Set(u"ColCount", 2);
    infos->GetColInfo(1)->Set(u"Width", 40);
    infos->MoveCol(1, 0);
    EXPECT_EQ(StoreFile(*infos), ReadTextForm(R"(
        object Infos: TVOLQGridInfos EditorDesignInfo.Storage = <> DefaultCell.InfoClassName = 'TLabelCellInfo'
          RowIndexField.FieldName = '' ColIndexField.FieldName = ''
          object DefaultCol2: TDefaultCol Col = 0 Size = 40 end
          object DefaultCol1: TDefaultCol Col = 1 Size = 100 end
          object DefaultRow1: TDefaultRow Row = 0 Size = 15 end
          object LabelCellInfo1: TLabelCellInfo Col = 1 Row = 0 end
          object LabelCellInfo2: TLabelCellInfo Col = 0 Row = 0 end
        end)"))
        << WriteTextForm(StoreFile(*infos)).toStdString();
    EXPECT_EQ(Elem<TCustomTunedGrid>(*frame, u"E").CellRect({1, 0}), QRect(43, 2, 100, 15));
    for (const QString& name : {u"TSelectorCellInfo"_s, u"TDataLabel"_s, u"TNone"_s})
        EXPECT_THROW(infos->Set(u"DefaultCell.InfoClassName", name), EValue) << name;
}

TEST_F(GridInfos, OfTwoCellsOnOnePositionTheFirstStays) {
    const QString label = u"TLabelCellInfo"_s;
    Read(TTableText{{50, 50}, {15, 15}}
             .Cell(1, 0, label, u"First"_s)
             .Cell(1, 0, label, u"Second"_s)
             .Cell(2, 0, label, u"Below"_s)
             .Cell(-1, -1, label, u"Nowhere"_s)
             .Cell(0, 1, label));
    EXPECT_EQ(CellNames(*infos), u"1 LabelCellInfo1/First 2");
    EXPECT_EQ(problems, QStringList());
}

TEST_F(GridInfos, CellsFollowEveryEdit) {
    Read({{50, 60}, {15, 16}});
    const std::pair<std::function<void()>, const char16_t*> edits[] = {
        {[&] { infos->SetColCount(4); }, u"1 2 5 7/3 4 6 8"},
        {[&] { infos->MoveCol(0, 2); }, u"2 5 1 7/4 6 3 8"},
        {[&] { infos->DeleteCol(1); }, u"2 1 7/4 3 8"},
        {[&] { infos->SetRowCount(3); }, u"2 1 7/4 3 8/5 6 9"},
        {[&] { infos->MoveRow(2, 0); }, u"5 6 9/2 1 7/4 3 8"},
        {[&] { infos->DeleteRow(1); }, u"5 6 9/4 3 8"},
        {[&] { EXPECT_TRUE(infos->SwapCells(0, 0, 1, 2)); }, u"8 6 9/4 3 5"},
        {[&] { EXPECT_FALSE(infos->SwapCells(1, 1, 1, 1) || infos->SwapCells(0, 0, 2, 0)); }, u"8 6 9/4 3 5"},
        {[&] { EXPECT_FALSE(infos->SetCellInfoClass(0, 0, TDefaultCell::Info)); }, u"8 6 9/4 3 5"},
        {[&] { EXPECT_TRUE(infos->SetCellInfoClass(0, 0, TLabelCellInfo::Info)); }, u"8 6 9/4 3 5"},
        {[&] { infos->Take(*infos->GetCellInfo(1, 1)); }, u"8 6 9/4 1 5"},
        {[&] { infos->SetColCount(2), infos->SetRowCount(-1); }, u"8 6/4 1"},
    };
    for (const auto& [edit, names] : edits) {
        edit();
        EXPECT_EQ(CellNames(*infos), QString::fromUtf16(names));
    }
    EXPECT_EQ(infos->GetCellInfoClass(0, 0), &TLabelCellInfo::Info);
    EXPECT_EQ(infos->GetColInfo(0)->Size, 60);
    EXPECT_EQ(infos->GetRowInfo(1)->Size, 16);
}

TEST_F(GridInfos, TooLargeAGridIsDamageAndStaysInItsFile) {
    Read({std::vector(317, 10), std::vector(316, 10)});
    EXPECT_EQ(problems.size(), 1);
    EXPECT_EQ(infos->RowCount(), 0);
    EXPECT_EQ(StoreFile(*infos).Kids.size(), 633u);
    infos->SetColCount(2);
    EXPECT_THROW(infos->SetRowCount(50'001), EValue);
    infos->SetRowCount(1);
    EXPECT_EQ(CellNames(*infos), u"1 2");
}

TEST_F(GridInfos, ChangesAreToldWhenTheUpdateEnds) {
    Read({{50, 50}, {15, 15}});
    frame->Take(*frame->Find(u"E"));
    infos->CellChanged(1, 1);  // nobody is attached: it waits
    first.Fails = true;
    for (TWatcher* watcher : {&first, &second, &second}) infos->AttachControl(*watcher);
    {
        const TGridUpdate update(*infos);
        infos->InvalidateAll();
        infos->CellChanged(0, 1);
        infos->LayoutChanged();
        EXPECT_EQ(second.News(), u"");
    }
    EXPECT_EQ(second.News(), u"layout 0,1 1,1 all");
    infos->DetachControl(second);
    first.News();
    frame.reset();
    EXPECT_EQ(first.News(), u"gone");
    EXPECT_EQ(second.News(), u"");
}

TEST_F(GridInfos, TheTableOutlivesItsDescription) {
    Read({{50, 50, 50}, {15, 15}});
    auto& grid = Elem<TCustomTunedGrid>(*frame, u"E");
    frame->Take(*infos);
    EXPECT_FALSE(grid.Infos);
    EXPECT_EQ(grid.CellRect({1, 1}).size(), QSize(64, 24));
    Picture(grid);
}

TEST_F(GridInfos, AStoredCellIsStampedWithItsBindingAndItsImages) {
    plant.Set(u"K.A.B.Step"_s, 1, fdtByte);
    Read(
        TTableText{{50, 50}, {15, 15}}.Cell(0, 0, u"TArrowVOLQCellInfo Field.FieldName = 'K.A.B.Step' ImageList = L"_s),
        u"object L: TImageList end"_s);
    TStorageItem& item = infos->EditorDesignInfo.Storage.Add();
    item.StoreComponent(*infos->GetCellInfo(0, 0));
    EXPECT_EQ(ReadBinaryForm(item.Data).Name, u"");
    EXPECT_EQ(item.CreateComponent(*frame)->Name, u"ArrowVOLQCellInfo2");
    EXPECT_EQ(item.CreateComponent(*frame)->Name, u"ArrowVOLQCellInfo3");

    const size_t before = frame->Children().size();
    ASSERT_TRUE(infos->StampCell(1, 1, item));
    EXPECT_EQ(CellNames(*infos), u"ArrowVOLQCellInfo1 1/2 3");
    const auto* stamped = As<TArrowVOLQCellInfo>(infos->GetCellInfo(1, 1));
    ASSERT_TRUE(stamped);
    EXPECT_EQ(stamped->ImageList.Get(), frame->Find(u"L"));
    EXPECT_FALSE(stamped->IsUnbound());

    item.StoreComponent(*frame->Find(u"L"));
    EXPECT_FALSE(infos->StampCell(1, 1, item));
    EXPECT_EQ(frame->Children().size(), before);
}

TEST_F(GridInfos, TheRepositoryKeepsItsNamesApartAndWhatItDoesNotKnow) {
    const TTableText table{
        .Widths = {},
        .Heights = {},
        .Infos = u"EditorDesignInfo.Storage = <item Name = 'Abc' ComponentClass = 'TOther' Data = {0102} end>"_s};
    Read(table);
    TStorageCollection& storage = infos->EditorDesignInfo.Storage;
    for (int i = 0; i < 3; ++i) storage.Add();
    storage.SetName(storage.Items[2], u"Компонент3"_s);
    storage.SetName(storage.Items[0], u"ABC"_s);
    QStringList names;
    for (const TStorageItem& item : storage.Items) names << item.Name;
    EXPECT_EQ(names.join(u' '), u"ABC1 Компонент1 Компонент31 Компонент3");

    storage.RemoveEmptyItems();
    EXPECT_EQ(storage.Items[0].CreateComponent(*frame), nullptr);
    EXPECT_EQ(*StoreFile(*infos).Find(u"EditorDesignInfo.Storage"),
              ReadTextForm("object T S = <item Name = 'ABC1' ComponentClass = 'TOther' Data = {0102} end> end")
                  .Props[0]
                  .Value);
    EXPECT_TRUE(Elem<TVOLQGridInfos>(*ReadFrame(table.Frame()), u"Infos").EditorDesignInfo.Storage.Items.empty());
}

}  // namespace
