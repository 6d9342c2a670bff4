// The commands of the designer's main window, and the menus that offer them.
#include <QFileInfo>
#include <QMenuBar>

#include "base/ask.h"
#include "base/folders.h"
#include "forms/check/check_form.h"
#include "frames/kernel/live_project.h"
#include "frames/window/frame_files.h"
#include "frames/window/frame_window.h"
#include "grid/dialogs/dialogs.h"
#include "reports/editor/template_editor.h"
#include "screenwright/dialogs/menu_editor.h"
#include "screenwright/editors/bindings_dialog.h"
#include "screenwright/main_window.h"
#include "screenwright/questions.h"
#include "screenwright/windows/align_panel.h"
#include "screenwright/windows/frame_check.h"
#include "screenwright/windows/plugin_dialog.h"
#include "screenwright/windows/project_manager.h"
#include "screenwright/windows/tab_order.h"

namespace {

constexpr QStringView menuSeparator = u"-";
const QString projectFileKind = u"Файлы проектов (*.kpr)"_s;

void AddVerbs(QMenu& menu, TComponent& c, const TMenuRows& rows) {
    for (const TMenuRow& row : rows) {
        QAction* action = menu.addAction(row.Caption);
        action->setEnabled(row.Enabled && row.Action);
        action->setVisible(row.Visible);
        action->setCheckable(row.Checked);
        action->setChecked(row.Checked);
        QObject::connect(action, &QAction::triggered, [verb = row.Action, owner = TComponentPtr(&c)] {
            if (owner) Guarded(verb);
            if (owner) Designer::Modified(*owner);
        });
    }
}

}  // namespace

// ── The commands ────────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TForm_MainGen::TCommand> TForm_MainGen::FileCommands() {
    return {
        {u"Action_NewProject", u"Новый...", ndNothing, [this] { workspace.NewProject(); }},
        {u"Action_OpenProject", u"Открыть...", ndNothing, [this] { AskToOpenProject(); }, Qt::CTRL | Qt::Key_O,
         Qt::ApplicationShortcut},
        {u"Action_SavePrj", u"Сохранить", ndProject, [this] { workspace.SaveProject(); }},
        {u"Action_SavePrjAs", u"Сохранить как...", ndProject, [this] { AskToSaveProjectAs(); }},
        {u"Action_CloseProject", u"Закрыть", ndProject, [this] { workspace.CloseProject(); }},
        {u"Action_Save", u"Сохранить кадр", ndFrame, [this] { workspace.SaveFrame(*workspace.Current()); },
         Qt::CTRL | Qt::Key_S, Qt::ApplicationShortcut},
        {u"Action_FileSaveAs", u"Сохранить кадр как...", ndFrame, [this] { AskToSaveFrameAs(); }},
        {u"Action_FileExit", u"Выход", ndNothing, [this] { close(); }},
    };
}

std::vector<TForm_MainGen::TCommand> TForm_MainGen::EditCommands() {
    const auto sheet = [this]() -> TSelectionSheet& { return workspace.Current()->Sheet(); };
    const auto removePicture = [] {
        TFrame& frame = *Designer::Root();
        frame.Set(u"BGPicture", QByteArray());
        Designer::Modified(frame);
    };
    return {
        {u"Action_EditCopy", u"Копировать", ndComponent, [] { CopyToClipboard(*Designer::Selected()); },
         Qt::CTRL | Qt::Key_C},
        {u"Action_EditCut", u"Вырезать", ndFrame, [=] { sheet().DeleteSelected(true); }, Qt::CTRL | Qt::Key_X},
        {u"Action_EditPaste", u"Вставить", ndFrame, [=, this] { sheet().Paste(menuOpenedAt.value_or(QCursor::pos())); },
         Qt::CTRL | Qt::Key_V},
        {u"Action_EditDelete", u"Удалить", ndFrame, [=] { sheet().DeleteSelected(false); }},
        {u"Action_SelectAll", u"Выделить все", ndNever},
        {u"Action_RemoveBGPicture", u"Удалить фоновый рисунок", ndFrame, removePicture},
        {u"Action_SendToBack", u"На задний план", ndControl, [] { SendToBack(*As<TControl>(Designer::Selected())); }},
        {u"Action_BringToFront", u"На передний план", ndControl,
         [] { BringToFront(*As<TControl>(Designer::Selected())); }},
    };
}

std::vector<TForm_MainGen::TCommand> TForm_MainGen::ToolCommands() {
    const auto showAlignPanel = [this] {
        if (!alignPanel) {
            alignPanel = std::make_unique<TForm_AlignPanel>([this](TAlignOperation operation) {
                if (TForm_ProtoTechKadr* current = workspace.Current()) current->Sheet().Align(operation);
            });
            alignPanel->move(frameGeometry().bottomRight() - QPoint(alignPanel->sizeHint().width() + 40, -40));
        }
        ShowTool(*alignPanel);
    };
    const auto checkFrame = [this] {
        if (!frameCheck) frameCheck = std::make_unique<TFrmCheckMessages>();
        frameCheck->Check(*Designer::Root());
        ShowTool(*frameCheck);
    };
    const auto showBindings = [this] {
        if (!bindings) bindings = std::make_unique<TForm_ReNameBindings>([this] { return workspace.Frames(); });
        if (!bindings->isVisible() || !bindings->HasTyped()) bindings->Collect();
        ShowTool(*bindings);
    };
    return {
        {u"Action_ObjInspector", u"Инспектор объектов", ndNothing, [this] { ShowTool(*inspector); }, Qt::Key_F11,
         Qt::ApplicationShortcut},
        {u"ActionShowPrjManager", u"Показать менеджер проекта", ndProject, [this] { ShowTool(*manager); },
         Qt::CTRL | Qt::ALT | Qt::Key_F11, Qt::ApplicationShortcut},
        {u"Action_AlignPanel", u"Панель выравнивания", ndNothing, showAlignPanel, Qt::CTRL | Qt::Key_A},
        {u"Action_TabOrder", u"Порядок перехода фокуса", ndFrame,
         [this] { ShowTabOrderDialog(workspace.Current(), *Designer::Root()); }},
        {u"ActionShowPlugins", u"Подключаемые модули", ndNothing, [this] { ChoosePlugins(); }},
        {u"Action_RunTime", u"Тест кадра", ndFrame, [this] { RunFrameTest(); }},
        {u"Action_CheckProj", u"Проверить открытые кадры", ndFrame, checkFrame},
        {u"Action_CheckPlant", u"Проверить проект", ndPlant,
         [this] { CheckAndShow(this, *LiveProject(), nullptr, true); }},
        {u"Action_ShowBindings", u"Показать привязки", ndNothing, showBindings},
        {u"Action_ChangeBindings", u"Изменить привязки по шаблону", ndNever},
        {u"Action_EditMenu", u"Редактор меню", ndNothing, [this] { EditWorkstationMenu(); }},
        {u"Action_EditReports", u"Редактор отчетов", ndNothing, [this] { EditReports(); }},
    };
}

void TForm_MainGen::AddCommand(const TCommand& command) {
    auto* action = new QAction(command.Caption.toString(), this);
    action->setObjectName(command.Name);
    action->setShortcut(command.Key);
    action->setShortcutContext(command.Reach);
    action->setAutoRepeat(false);
    connect(action, &QAction::triggered, this, [run = command.Run] {
        Guarded([&] {
            Designer::CommitTyping();
            run();
        });
    });
    commands.emplace_back(action, command.Need);
}

QAction& TForm_MainGen::Action(QStringView name) const {
    auto* action = findChild<QAction*>(name.toString(), Qt::FindDirectChildrenOnly);
    Assert(action, name.toString());
    return *action;
}

void TForm_MainGen::UpdateCommands() {
    TComponent* selected = Designer::Selected();
    const bool isPart = selected && CanBeTaken(*selected);
    for (const auto& [action, need] : commands)
        action->setEnabled(need == ndNothing || (need == ndPlant && LiveProject()) ||
                           (need == ndProject && workspace.Project()) || (need == ndFrame && workspace.Current()) ||
                           (need == ndComponent && isPart) ||
                           (need == ndControl && isPart && IsOnDesk(*selected) && As<TControl>(selected)));
}

// ── The menus ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_MainGen::BuildMenus(QMenuBar& bar) {
    const auto add = [&](const QString& caption, std::initializer_list<QStringView> names) {
        QMenu* menu = bar.addMenu(caption);
        for (QStringView name : names)
            if (name == menuSeparator)
                menu->addSeparator();
            else
                menu->addAction(&Action(name));
    };
    add(u"Файл"_s,
        {u"Action_NewProject", u"Action_OpenProject", u"Action_SavePrj", u"Action_SavePrjAs", u"Action_CloseProject",
         menuSeparator, u"Action_Save", u"Action_FileSaveAs", menuSeparator, u"Action_FileExit"});
    add(u"Редактор"_s, {u"Action_EditCopy", u"Action_EditCut", u"Action_EditPaste", u"Action_EditDelete",
                        u"Action_SelectAll", menuSeparator, u"Action_SendToBack", u"Action_BringToFront", menuSeparator,
                        u"Action_TabOrder", u"Action_RemoveBGPicture"});
    add(u"Просмотр"_s, {u"Action_ObjInspector", u"ActionShowPrjManager", u"Action_AlignPanel"});
    add(u"Настройки"_s, {u"ActionShowPlugins"});
    add(u"Инструменты"_s,
        {u"Action_RunTime", u"Action_CheckProj", u"Action_CheckPlant", menuSeparator, u"Action_ShowBindings",
         u"Action_ChangeBindings", menuSeparator, u"Action_EditMenu", u"Action_EditReports"});
}

QMenu& TForm_MainGen::BuildFrameMenu(TForm_ProtoTechKadr& window) {
    static const std::pair<QStringView, QStringView> lines[] = {{u"Action_EditCopy", u"Копировать компонент"},
                                                                {u"Action_EditCut", u"Вырезать компонент"},
                                                                {u"Action_EditPaste", u"Вставить компонент"},
                                                                {u"Action_EditDelete", u"Удалить компонент"},
                                                                {menuSeparator, {}},
                                                                {u"Action_RemoveBGPicture", {}},
                                                                {menuSeparator, {}},
                                                                {u"Action_TabOrder", {}},
                                                                {u"Action_AlignPanel", {}},
                                                                {menuSeparator, {}},
                                                                {u"Action_SendToBack", {}},
                                                                {u"Action_BringToFront", {}},
                                                                {menuSeparator, {}},
                                                                {u"Action_RunTime", {}}};
    frameMenu->clear();
    if (const auto outlined = window.Sheet().Outlined(); !outlined.empty() && !window.Sheet().IsMultiSelection()) {
        TMenuRows verbs = outlined[0]->DesignRows();
        std::ranges::reverse(verbs);  // the first stands next to the common lines
        AddVerbs(*frameMenu, *outlined[0], verbs);
        if (!verbs.empty()) frameMenu->addSeparator();
    }
    for (const auto& [name, caption] : lines) {
        if (name == menuSeparator) {
            frameMenu->addSeparator();
            continue;
        }
        QAction& action = Action(name);
        frameMenu->addAction(caption.isEmpty() ? action.text() : caption.toString(), &action, &QAction::trigger)
            ->setEnabled(action.isEnabled());
    }
    return *frameMenu;
}

// ── Commands with a dialog or a window ──────────────────────────────────────────────────────────────────────────────

void TForm_MainGen::AskToOpenProject() {
    const QString folder = workspace.Project() ? workspace.Project()->Folder() : DataFolders().value(0);
    const QString file = AskToOpen(this, u"Открыть проект"_s, folder, {projectFileKind}).Name;
    if (!file.isEmpty()) workspace.OpenProject(file);
}

void TForm_MainGen::AskToSaveProjectAs() {
    const QString file =
        AskToSave(this, u"Сохранение проекта"_s, workspace.Project()->FileName(), {projectFileKind}).Name;
    if (!file.isEmpty()) workspace.SaveProjectAs(file);
}

void TForm_MainGen::AskToSaveFrameAs() {
    TForm_ProtoTechKadr& window = *workspace.Current();
    const QString chosen = AskToSave(&window, u"Технологические кадры"_s, window.Document().FileName(),
                                     {u"Технологические кадры (*.dk)"_s})
                               .Name;
    if (chosen.isEmpty()) return;
    // The dialog has not asked about a file whose name differs only in its letter case, yet that is the one written.
    const QString file = FindFile(chosen);
    if (file == chosen || !QFile::exists(file) || MayReplaceFile(file)) workspace.SaveFrameAs(window, file);
}

void TForm_MainGen::RunFrameTest() {
    const TDesignFrame& document = workspace.Current()->Document();
    AddToSearchPath(QFileInfo(document.FileName()).path());
    auto* test = new TForm_TechKadr(document.RunTimeCopy(), document.FileName());
    test->ToFront();
}

void TForm_MainGen::ChoosePlugins() {
    const std::optional<std::vector<bool>> ticked = ShowPluginsDialog(this, plugins.List());
    if (!ticked || !workspace.CloseFrames()) return;
    plugins.WriteActive(*ticked);
    CloseAllFrames();
    workspace.DiscardAll();
    for (const QString& problem : LoadPlugins()) Ask(akError, problem);
}

void TForm_MainGen::EditWorkstationMenu() {
    TFileMainMenu menu;
    EditFileMenu(this, menu);
}

void TForm_MainGen::EditReports() {
    if (!reportEditor || !reportEditor->isVisible()) {
        reportEditor.reset();  // only then does the next one install its way to the databases
        reportEditor = std::make_unique<TfrQvDesignerForm>();
    }
    ShowTool(*reportEditor);
}
