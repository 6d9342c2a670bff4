// A hundred thousand events in a list, to be tried by hand: build/bin/grid_demo. With "--pictures DIR" it shows itself
// in every state and leaves the pictures there.
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QMainWindow>
#include <QStatusBar>
#include <QThread>
#include <QTimer>
#include <QToolBar>

#include "base/ask.h"
#include "base/settings.h"
#include "grid/model/filter.h"
#include "grid/pages/action_module.h"
#include "grid/view/tab_list_grid.h"
#include "grid_rows.h"
#include "widgets/message_box.h"
#include "widgets/screen_locale.h"

namespace {

const QColor levelColors[] = {0x008000, 0x808000, 0x0000FF, 0xFF6A22, 0xFF0000, 0x800000};

class TDemo : public QMainWindow {
public:
    TDemo() : rows(MakeEventRows(100'000)), Grid(new TTabListGrid) {
        setWindowTitle(u"События"_s);
        setCentralWidget(Grid);
        resize(1100, 640);
        AddColumns();
        Grid->SetOptions(goEditing | goMarking | goMarkColumn | goRowAdding | goRowDeleting | goEditDblClick);
        Grid->OnAddRow = [this] {
            rows.push_back({u"Новый"_s, {}, 0, 0, Now(), 0});
            return true;
        };
        Grid->OnDelete = [this](const std::vector<int>& items) {
            std::vector<TEventRow> left;
            for (int i = 0; i < int(rows.size()); ++i)
                if (!std::binary_search(items.begin(), items.end(), i)) left.push_back(rows[i]);
            rows.swap(left);
        };
        Grid->SetItemCount(int(rows.size()));

        auto* helper = new TPageHelper(this, Grid);
        helper->IniStorage = UserSettings(u"Software\\Velkor\\Demo");
        helper->IniSection = u"Events"_s;
        helper->MarkSaveSubdir = u"Списки"_s;
        AddBars();
        Grid->setFocus();
    }

    std::vector<TEventRow> rows;
    TTabListGrid* const Grid;

private:
    void AddBars() {
        TActionModule& module = TActionModule::Get();
        QToolBar* bar = addToolBar(u"Список"_s);
        bar->setMovable(false);
        bar->setIconSize({20, 20});
        for (TActionId id : {ActCopyVisibleRows, ActPasteAllCells, ActCopyVisibleRowsToFile, ActPasteFromFile,
                             ActionCount, ActUndo, ActRedo, ActionCount, ActMarkVisible, ActUnmarkVisible,
                             ActClearMarks, ActShowMarked, ActionCount, ActCancelFilters})
            if (id == ActionCount)
                bar->addSeparator();
            else
                bar->addAction(module.Action(id));
        auto* counts = new QLabel;
        statusBar()->addWidget(counts);
        const auto show = [=, this] { counts->setText(Grid->GetStatusText().replace(u"\n\r"_s, u"    "_s)); };
        connect(Grid, &TListGrid::StateChange, this, show);
        connect(Grid->model(), &QAbstractItemModel::modelReset, this, show);
        show();
    }

    void AddColumns() {
        TColumnData& time = Grid->AddColumn(cdtDateTime, u"Time"_s, u"Время"_s, 170);
        time.DateFormat = u"dd.mm.yyyy hh:nn:ss.zzz"_s;
        time.Options |= coInitialSort | coKeyColumn;
        time.OnGetCellData = [this](int i) { return TCellData(rows[i].Time); };
        TColumnData& name = Grid->AddColumn(cdtString, u"Name"_s, u"Узел"_s, 150);
        name.Options |= coEditEnable;
        name.OnGetCellData = [this](int i) { return TCellData(rows[i].Name); };
        name.OnSetEditText = [this](int i, const QString& s) { rows[i].Name = s; };
        TColumnData& text = Grid->AddColumn(cdtLongString, u"Text"_s, u"Событие"_s, 230);
        text.OnGetCellData = [this](int i) { return TCellData(rows[i].Text); };
        TColumnData& level = Grid->AddColumn(cdtEnum, u"Level"_s, u"Уровень"_s, 130);
        level.EnumValues = {u"Норма"_s,          u"Отладка"_s,     u"Информация"_s,
                            u"Предупреждение"_s, u"Пред-авария"_s, u"Авария"_s};
        level.Options |= coEditEnable | coSaveEnumAsString;
        level.OnGetCellData = [this](int i) { return TCellData(rows[i].Level); };
        level.OnSetEditValue = [this](int i, const TCellData& v) { rows[i].Level = int(v.Int()); };
        level.OnGetCellAttr = [this](int i, TDrawState state, TCellLook& look) {
            look.Bold = rows[i].Level >= 4;
            if (!state.Selected) look.Text = levelColors[rows[i].Level];
        };
        TColumnData& value = Grid->AddColumn(cdtDouble, u"Value"_s, u"Значение"_s, 100);
        value.Options |= coEditEnable;
        value.OnGetCellData = [this](int i) { return TCellData(rows[i].Value); };
        value.OnSetEditValue = [this](int i, const TCellData& v) { rows[i].Value = v.IsNull() ? 0 : v.Float(); };
        TColumnData& count = Grid->AddColumn(cdtInt, u"Count"_s, u"Счётчик"_s, 90);
        count.OnGetCellData = [this](int i) { return TCellData(rows[i].Count); };
    }
};

void TakePictures(TDemo& demo, const QString& folder) {
    TTabListGrid& grid = *demo.Grid;
    const auto save = [&](QWidget* what, const QString& name) { what->grab().save(folder + u'/' + name + u".png"_s); };
    const auto shot = [&](const QString& name) {
        QApplication::processEvents();
        save(&demo, name);
    };
    // What a dialog or a menu looks like while it waits.
    const auto shotOf = [&](const QString& name, const std::function<void()>& open) {
        QTimer::singleShot(300, [&] {
            QWidget* top = QApplication::activePopupWidget();
            if (!top) top = QApplication::activeModalWidget();
            if (!top) return;
            save(top, name);
            top->close();
        });
        open();
        for (int i = 0; i < 50 && QApplication::activePopupWidget(); ++i) {
            QApplication::processEvents(QEventLoop::AllEvents, 20);
            QThread::msleep(10);
        }
    };
    shot(u"1-start"_s);
    grid.Items.SortByColumn(*grid.FindColumn(u"Name"), true);
    grid.Items.SortByColumn(*grid.FindColumn(u"Level"), false);
    grid.GotoCell(4, 2);
    shot(u"2-sorted"_s);
    static_cast<TGridStringFilter&>(*grid.FindColumn(u"Text")->GetFilter()).Apply(u"датчика"_s, false, false);
    for (int row : {1, 2, 5, 6, 7}) grid.SetRowMark(row, true);
    shot(u"3-filtered-marked"_s);
    shotOf(u"menu-column"_s, [&] { grid.ShowColumnMenu(1, grid.mapToGlobal(QPoint(200, 30))); });
    shotOf(u"menu-grid"_s, [&] { TActionModule::Get().MarkGridPopup.popup(grid.mapToGlobal(QPoint(200, 30))); });
    shotOf(u"dialog-search"_s, [&] { grid.ShowSearchDialog(*grid.FindColumn(u"Name")); });
    for (const QString& name : {u"Time"_s, u"Name"_s, u"Level"_s, u"Value"_s})
        shotOf(u"dialog-filter-"_s + name, [&] { grid.EditFilter(*grid.FindColumn(name)); });
    shotOf(u"dialog-ask"_s, [] { Ask(akConfirm, u"Удалить маркированные строки?"_s, anOk | anCancel); });
    grid.FixColumn(1, true);
    demo.resize(620, 640);
    grid.GotoCell(3, 5);
    shot(u"4-fixed-scrolled"_s);
    demo.resize(1100, 640);
    grid.GotoCell(4, 3);
    grid.OpenEditor(TTabListGrid::opForced);
    for (int i = 0; i < 10 && !QApplication::activePopupWidget(); ++i) QApplication::processEvents();
    if (QWidget* list = QApplication::activePopupWidget()) save(list, u"5-list"_s), list->close();
    shot(u"5-editor"_s);
}

}  // namespace

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    InstallMessageBoxes();
    ScreenLocale = TLocale::System();
    TDemo demo;
    demo.show();
    if (const qsizetype at = app.arguments().indexOf(u"--pictures"_s); at > 0) {
        TakePictures(demo, app.arguments().value(at + 1));
        return 0;
    }
    return app.exec();
}
