#include "grid/pages/action_module.h"

#include <ranges>

#include <QApplication>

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
        connect(action, &QAction::triggered, this, [this, &shared] { Execute(shared.Id); });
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
        if (TActionHelper* found = TActionHelper::Of(now))
            Bind(found);
        else if (now && !QApplication::activeModalWidget() && !QApplication::activePopupWidget())
            Bind(nullptr);
    });
    Bind(TActionHelper::Of(QApplication::focusWidget()));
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
        item->setEnabled(actions[id]->isEnabled());
        const QPointer<TPageHelper> list = ServerOf(id).List;
        FillFileMenu(item, list ? list->MarkFolder() : QString(), extension, [=, this](const QString& file) {
            if (!list) return Execute(id);
            (list->*load)(file);
            Update();
        });
    });
    return item;
}

void TActionModule::AddTo(QWidget& form) {
    form.addActions(QList<QAction*>(actions.begin(), actions.end()));
}

std::vector<TActionHelper*> TActionModule::Chain() const {
    std::vector<TActionHelper*> chain;
    for (TActionHelper* next = helper; next; next = next->Outer()) chain.push_back(next);
    return chain;
}

void TActionModule::Bind(TActionHelper* innermost) {
    const bool changed = std::exchange(helper, innermost) != innermost;
    for (const QMetaObject::Connection& connection : std::exchange(watched, {})) disconnect(connection);
    const std::vector<TActionHelper*> chain = Chain();
    for (TActionHelper* one : chain | std::views::reverse) {
        if (const auto* list = qobject_cast<TPageHelper*>(one); list && list->Grid) Watch(*list->Grid);
        if (changed && one->OnActionsChanged) Guarded(one->OnActionsChanged);
    }
    Update();
}

void TActionModule::Watch(const TTabListGrid& grid) {
    watched.push_back(connect(&grid, &TListGrid::StateChange, this, &TActionModule::Update));
    watched.push_back(connect(&grid, &TTabListGrid::Modified, this, &TActionModule::Update));
    watched.push_back(connect(grid.model(), &QAbstractItemModel::modelReset, this, &TActionModule::Update));
}

TActionModule::TServer TActionModule::ServerOf(TActionId id) const {
    TServer server{.Links = {id, visHide}};
    for (TActionHelper* one : Chain()) {
        // An outer list that is out of sight, as behind a docked window, takes no commands.
        auto* list = qobject_cast<TPageHelper*>(one);
        if (list && list->Grid && (one == helper || list->Grid->isVisible()) && SharedActions()[id].Visible(*list))
            return {list, {id, visShow}};
        for (const TPageActionLink& link : one->ActionLinks) {
            if (link.Action != id) continue;
            if (link.Visible != visDefault) server.Links.Visible = link.Visible;
            if (link.OnExecute) server.Links.OnExecute = link.OnExecute;
            if (link.OnUpdate) server.Links.OnUpdate = link.OnUpdate;
        }
    }
    return server;
}

void TActionModule::Execute(TActionId id) {
    const TServer server = ServerOf(id);
    if (server.List) Guarded([&] { SharedActions()[id].Run(*server.List); });
    if (server.Links.OnExecute) Guarded(server.Links.OnExecute);
    Update();
}

// Without any helper the commands stay in sight, so that a tool bar does not jump when the focus leaves its list.
void TActionModule::UpdateAction(TActionId id) {
    const TServer server = ServerOf(id);
    const auto& [list, links] = server;
    QAction& action = *actions[id];
    action.setVisible(!helper || links.Visible == visShow);
    action.setEnabled(list ? SharedActions()[id].Enabled(*list) : links.Visible == visShow && links.OnExecute);
    if (id == ActCancelSort)
        action.setText(list && list->Grid->Items.InitialSortColumn() ? u"Сортировка по умолчанию"_s
                                                                     : SharedActions()[id].Caption);
    if (server.Links.OnUpdate) Guarded([&] { server.Links.OnUpdate(action); });
}

void TActionModule::Update() {
    if (updating) return;
    const TScoped guard(updating, true);
    for (const TSharedAction& shared : SharedActions()) UpdateAction(shared.Id);
    const std::vector<TActionHelper*> chain = Chain();
    for (const TActionHelper* one : chain | std::views::reverse)
        if (one->OnSetDynamicAction) Guarded(one->OnSetDynamicAction);
}

void ApplyCaptionFont() {
    const QFont caption = QApplication::font("QTitleBar");
    QFont font;
    font.setFamily(caption.family());
    if (caption.pointSize() > 0) font.setPointSize(caption.pointSize());
    TActionModule::Get().GridFontHolder.SetFont(font);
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
