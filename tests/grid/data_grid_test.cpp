#include "grid/view/data_grid.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTimer>

#include "base/disk_file.h"
#include "base/folders.h"
#include "grid/view/grid_export.h"
#include "support.h"

namespace {

class DataGrid : public testing::Test {
protected:
    DataGrid() { SetSettingsFolder(folder.path()); }
    ~DataGrid() override { SetSettingsFolder(before); }

    std::unique_ptr<TQvDBGridEh> Open(const std::function<void(TQvDBGridEh&)>& prepare = {}) {
        auto grid = std::make_unique<TQvDBGridEh>(u"Grid"_s);
        TItems::Declare(grid->Items, data);
        grid->SetItemCount(int(data.size()));
        grid->AutoSave = true;
        if (prepare) prepare(*grid);
        grid->Loaded(u"TList"_s);
        return grid;
    }
    static TSettings Stored() { return UserSettings(u"SoftWare\\Velkor\\"_s + qApp->applicationName() + u"\\TList"_s); }
    QByteArray Exported(const TExportTable& table, TExportFormat format) {
        ExportTable(table, format, folder.filePath(u"out"_s));
        return ReadWholeFile(folder.filePath(u"out"_s));
    }

    const QString before = SettingsFolder();
    QTemporaryDir folder;
    std::vector<TItem> data{{u"=1+1"_s, 2, -1.5, {1, 0}}, {u"<Ж>{;}"_s, 0, 20, {1, 1}}, {u"<Ж>2"_s, 0, 3, {1, 2}}};
};

TEST_F(DataGrid, EachColumnKeepsItsDescription) {
    const auto grid = Open([](TQvDBGridEh& g) { g.SetDescriptionFld(g.Items.Column(1), u"NOTE"_s); });
    EXPECT_EQ(grid->DescriptionFld(grid->Items.Column(1)), u"NOTE");
    EXPECT_EQ(grid->DescriptionFld(grid->Items.Column(0)), u"");
}

TEST_F(DataGrid, TheLayoutOutlivesTheWindow) {
    {
        const auto grid = Open();
        grid->horizontalHeader()->moveSection(2, 0);
        grid->Items.Column(1).SetVisible(false);
        grid->Items.Column(0).SetWidth(222);
        grid->Items.Column(0).Color = QColor(0xE2, 0xEC, 0xFC);
        grid->Items.Column(0).DropDownRows = 2;
        grid->Items.Column(0).DropDownWidth = 300;
        grid->SetFrozenCols(1);
        grid->setFont(QFont(u"DejaVu Serif"_s, 13));
    }
    EXPECT_TRUE(Stored().GetStr(u"Grid.ColColors").startsWith(u"16575714,"));
    const auto grid = Open();
    EXPECT_EQ(grid->ShownOrder(), (std::vector{2, 0, 3}));
    EXPECT_EQ(grid->Items.Column(0).Width(), 222);
    EXPECT_EQ(grid->Items.Column(0).Color, QColor(0xE2, 0xEC, 0xFC));
    EXPECT_FALSE(grid->Items.Column(2).Color.isValid());
    EXPECT_EQ(grid->FixedCols(), 1);
    EXPECT_EQ(grid->font().pointSize(), 13);

    const auto plain = Open([](TQvDBGridEh& g) { g.RestoreParams = rpColWidthsEh | rpDropDownRowsEh; });
    EXPECT_EQ(plain->Items.Column(0).DropDownRows, 2);
    EXPECT_EQ(plain->Items.Column(0).DropDownWidth, 0);
    EXPECT_EQ(plain->ShownOrder(), (std::vector{0, 1, 2, 3}));
    EXPECT_FALSE(plain->Items.Column(0).Color.isValid());
}

TEST_F(DataGrid, StoredValuesThatDoNotFitAreBent) {
    Stored().SetStr(u"Grid.ColColors", u"255,x,65280"_s);
    Stored().SetStr(u"Grid.FrozenCols", u"9"_s);
    Stored().SetStr(u"Grid.FontSize", u"big"_s);
    const auto grid = Open();
    EXPECT_EQ(grid->Items.Column(0).Color, QColor(Qt::red));
    EXPECT_FALSE(grid->Items.Column(1).Color.isValid());
    EXPECT_EQ(grid->Items.Column(3).Color, QColor(Qt::green));
    EXPECT_EQ(grid->FrozenCols(), 4);
    EXPECT_EQ(grid->font().pointSize(), 8);
}

TEST_F(DataGrid, ItsItemsJoinTheWindowsMenuOnce) {
    QMenu menu;
    menu.addAction(u"Своё"_s);
    const auto grid = Open([&](TQvDBGridEh& g) { g.PopupMenu = &menu; });
    grid->SetPopupMenuInternal(true);
    EXPECT_EQ(menu.actions().size(), 5);
    grid->SetPopupMenuInternal(false);
    EXPECT_EQ(menu.actions().size(), 1);
}

TEST_F(DataGrid, TheSearchStaysOpenAndGoesOn) {
    const auto grid = Open();
    grid->SearchMenuClick();
    grid->findChild<QLineEdit*>()->setText(u"<ж"_s);
    for (const int item : {1, 2}) {
        emit grid->findChild<QDialogButtonBox*>()->accepted();
        EXPECT_EQ(grid->GetCurrentItem(), item);
    }
}

TEST_F(DataGrid, NoTextBecomesMarkupOrAFormula) {
    data.pop_back();
    const auto grid = Open();
    grid->Items.Column(3).SetVisible(false);
    const TExportTable table = ShownRowsOf(*grid);
    EXPECT_EQ(From1251(Exported(table, efCsv)),
              u"Имя;Уровень;Значение\r\n'=1+1;Авария;-1.5\r\n\"<Ж>{;}\";Норма;20\r\n"_s);
    EXPECT_EQ(From1251(Exported(table, efText)),
              u"Имя     Уровень  Значение\r\n=1+1    Авария       -1.5\r\n<Ж>{;}  Норма          20\r\n"_s);
    EXPECT_TRUE(Exported(table, efHtml).contains("<td>&lt;Ж&gt;{;}</td>"));
    EXPECT_TRUE(Exported(table, efRtf).contains("{<\\u1046\\'3f>\\{;\\}}\\cell"));
    EXPECT_TRUE(Exported(table, efSheet).contains("xl/worksheets/sheet1.xml"));
    EXPECT_EQ(table.Row(1).Cells[2].Number, -1.5);
}

TEST_F(DataGrid, AnExportBeginsInTheFolderOfThePlant) {
    SetDataFolder(folder.path());
    const auto restore = qScopeGuard([] { SetDataFolder({}); });
    const auto grid = Open();
    QString place;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        place = dialog->directory().path();
        dialog->reject();
    });
    timer.start(1);
    for (QAction* action : grid->findChildren<QAction*>())
        if (action->text() == ExportCaption(efText)) action->trigger();
    EXPECT_EQ(place, folder.path());
}

TEST_F(DataGrid, AFailedExportLeavesTheOldFile) {
    const QString name = folder.filePath(u"out"_s);
    WriteWholeFile(name, "old");
    const TExportTable broken{.Widths = {50}, .RowCount = 1, .Row = [](int) -> TExportRow { throw EAbort(); }};
    for (const TExportFormat format : {efSheet, efRtf, efText, efCsv, efHtml})
        EXPECT_THROW(ExportTable(broken, format, name), EAbort);
    EXPECT_EQ(ReadWholeFile(name), "old");
}

}  // namespace
