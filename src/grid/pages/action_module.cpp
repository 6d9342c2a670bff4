#include "grid/pages/action_module.h"

#include "base/ask.h"
#include "base/scoped.h"
#include "grid/dialogs/dialogs.h"
#include "widgets/icon.h"
#include "widgets/look.h"

namespace {

TActionModule* module = nullptr;

const QStringList& TextFilters() {
    static const QStringList filters{u"Со стандартным разделением (*.csv)"_s, u"С разделением табуляциями (*.tsv)"_s,
                                     u"С разделением точками с запятой (*.csv)"_s, u"С разделением запятыми (*.csv)"_s};
    return filters;
}

// A hundred thousand rows take a while; the dialog or menu that asked for them must not stay on the screen meanwhile.
void Exchange(const std::function<void()>& run) {
    const TShownCursor wait(Qt::WaitCursor);
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    run();
}

// Runs an import and keeps the user's place in the list.
void Import(TTabListGrid& grid, const std::function<void()>& run) {
    grid.BeginUpdateItems();
    const bool ok = Guarded([&] {
        Exchange(run);
        grid.RefreshItems();
    });
    grid.EndUpdateItems();
    if (!ok) grid.RefreshVisible();
}

}  // namespace

TActionModule& TActionModule::Get() {
    if (module) return *module;
    module = new TActionModule;
    qAddPostRoutine([] { delete module; });  // its menus need the application
    return *module;
}

TActionModule::TActionModule() : ActEditGridFont(new QAction(u"Шрифт таблиц..."_s, this)) {
    connect(ActEditGridFont, &QAction::triggered, this,
            [this] { GridFontHolder.Execute(QApplication::activeWindow()); });
    for (const TSharedAction& shared : SharedActions()) {
        Assert(shared.Id == int(actions.size()), u"the table of shared actions follows their ids"_s);
        auto* action = new QAction(shared.Caption, this);
        action->setToolTip(shared.Hint.isEmpty() ? QString(shared.Caption).remove(u'&') : shared.Hint);
        action->setShortcut(shared.Shortcut);
        if (shared.Icon) action->setIcon(NamedIcon(shared.Icon));
        connect(action, &QAction::triggered, this, [this, &shared] {
            if (helper) Guarded([&] { shared.Run(*helper); });
            Update();
        });
        actions.push_back(action);
    }
    FillGridMenu(*MainGridPopup.addMenu(u"Маркировка"_s));
    FillGridMenu(MarkGridPopup);
    FillGridMenu(*AuxGridPopup.addMenu(u"Маркировка"_s));

    for (TActionId id : {ActClonePage, ActCopyVisibleRows, ActCopyVisibleRowsToFile, ActCopyVisibleRowsToExcel,
                         ActPasteAllCells, ActPasteFromFile})
        TabPopup.addAction(actions[id]);
    QMenu* settings = TabPopup.addMenu(u"Настройки"_s);
    for (TActionId id : {ActLoadSettings, ActSaveSettings, ActClearSettings}) settings->addAction(actions[id]);
    AddDynamic(*settings, ActLoadFilters, u"flt"_s, &TPageHelper::LoadFilters);
    settings->addAction(actions[ActSaveFilters]);
    TabPopup.addAction(actions[ActClosePage]);

    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        // A dialog or a menu over the list leaves the commands with the list.
        if (TPageHelper* found = TPageHelper::Of(now))
            Bind(found);
        else if (now && !QApplication::activeModalWidget() && !QApplication::activePopupWidget())
            Bind(nullptr);
    });
    Bind(TPageHelper::Of(QApplication::focusWidget()));
}

TActionModule::~TActionModule() {
    module = nullptr;
}

void TActionModule::FillGridMenu(QMenu& menu) {
    for (TActionId id : {ActMarkVisible, ActUnmarkVisible, ActClearMarks, ActInvertMarked, ActionCount, ActShowMarked,
                         ActHideMarked, ActCancelMarkFilter, ActCancelFilters, ActionCount, ActUndo, ActRedo,
                         ActCancelSort, ActionCount, ActGotoNextMark})
        if (id == ActionCount)
            menu.addSeparator();
        else
            menu.addAction(actions[id]);
    AddDynamic(menu, ActLoadMarked, u"mrk"_s, &TPageHelper::LoadMarks);
    menu.addAction(actions[ActSaveMarked]);
}

// Offers the files of the window's folder each time that the menu opens.
QAction* TActionModule::AddDynamic(QMenu& menu, TActionId id, const QString& extension,
                                   void (TPageHelper::*load)(QString)) {
    QAction* item = menu.addAction(actions[id]->text());
    connect(&menu, &QMenu::aboutToShow, this, [=, this] {
        item->setVisible(actions[id]->isVisible());
        if (helper)
            FillFileMenu(item, helper->MarkFolder(), extension, [=, this](const QString& file) {
                if (helper) (helper->*load)(file);
                Update();
            });
    });
    return item;
}

void TActionModule::AddTo(QWidget& form) {
    form.addActions(QList<QAction*>(actions.begin(), actions.end()));
}

void TActionModule::Bind(TPageHelper* next) {
    if (helper && helper->Grid) disconnect(helper->Grid, nullptr, this, nullptr);
    helper = next;
    if (helper && helper->Grid) {
        connect(helper->Grid, &TListGrid::StateChange, this, &TActionModule::Update);
        connect(helper->Grid, &TTabListGrid::Modified, this, &TActionModule::Update);
        connect(helper->Grid->model(), &QAbstractItemModel::modelReset, this, &TActionModule::Update);
    }
    Update();
}

void TActionModule::Update() {
    if (updating) return;
    const TScoped guard(updating, true);
    const bool bound = helper && helper->Grid;
    for (const TSharedAction& shared : SharedActions()) {
        const bool visible = !bound || shared.Visible(*helper);
        actions[shared.Id]->setVisible(visible);
        actions[shared.Id]->setEnabled(bound && visible && shared.Enabled(*helper));
    }
    const bool initial = bound && helper->Grid->Items.InitialSortColumn();
    actions[ActCancelSort]->setText(initial ? u"Сортировка по умолчанию"_s : u"Отменить сортировку"_s);
}

void ExportGridToFile(TTabListGrid& grid) {
    const TChosenFile file = AskToSave(&grid, u"Сохранить видимые строки в файл"_s, {}, TextFilters());
    if (!file.Name.isEmpty()) Exchange([&] { grid.SaveVisibleRows(file.Name, TCsvKind(file.Kind)); });
}

void ImportGridFromFile(TTabListGrid& grid) {
    const TChosenFile file = AskToOpen(&grid, u"Вставить из файла"_s, {}, TextFilters());
    if (!file.Name.isEmpty()) Import(grid, [&] { grid.ImportFromFile(file.Name, TCsvKind(file.Kind)); });
}

void CopyGridRows(TTabListGrid& grid) {
    Exchange([&] { grid.CopyVisibleRows(); });
}

void PasteGridRows(TTabListGrid& grid) {
    Import(grid, [&] { grid.PasteRows(); });
}
