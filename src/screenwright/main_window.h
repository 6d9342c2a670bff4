// The designer's main window: a strip across the top of the screen with the menus and the palette. It owns the other
// windows, the plug-ins and the link to the plant; its commands are the rows of main_commands.cpp.
#pragma once

#include <QWidget>

#include "base/scoped.h"
#include "screenwright/plugins.h"
#include "screenwright/workspace.h"
#include "widgets/screen_locale.h"

class QMenu;
class QMenuBar;
class TClientDataCache;
class TComponentPalette;
class TForm_PrjManager;
class TForm_ReNameBindings;
class TfrQvDesignerForm;
class TFrmCheckMessages;
class TPlantLink;

class TForm_MainGen : public QWidget, private TDesignObserver {
public:
    TForm_MainGen();
    ~TForm_MainGen() override;

    // Shows the windows, starts the link to the plant, and opens the project, if one is named, with its main frame.
    void StartWork(const QString& projectFile = {});

    std::function<void()> OnFinished;  // the window has closed, and all is saved or given up

    TWorkspace& Workspace() { return workspace; }
    TClientDataCache* Cache() const;  // null without a link
    TComponentPalette& ComponentPalette() const { return *componentPalette; }
    QAction& Action(QStringView name) const;             // "Action_Save"
    QMenu& BuildFrameMenu(TForm_ProtoTechKadr& window);  // the selected component's own lines, and the common ones

protected:
    void closeEvent(QCloseEvent* e) override;

private:
    enum TNeed : quint8 { ndNothing, ndPlant, ndProject, ndFrame, ndComponent, ndControl, ndNever };
    struct TCommand {
        QStringView Name, Caption;
        TNeed Need;
        std::function<void()> Run = {};
        QKeySequence Key = {};
        Qt::ShortcutContext Reach = Qt::WindowShortcut;  // this window and the frames
    };

    std::vector<TCommand> FileCommands();
    std::vector<TCommand> EditCommands();
    std::vector<TCommand> ToolCommands();
    void AddCommand(const TCommand& command);
    void BuildMenus(QMenuBar& bar);
    void UpdateCommands();

    void AskToOpenProject();
    void AskToSaveProjectAs();
    void AskToSaveFrameAs();
    void RunFrameTest();
    void ChoosePlugins();
    void EditWorkstationMenu();
    void EditReports();
    QStringList LoadPlugins();

    void RootChanged(TFrame*) override { ShowState(); }
    void ComponentSelected(TComponent*) override { UpdateCommands(); }
    void ShowState();
    void TakeFrameWindow(TForm_ProtoTechKadr& window);
    static void ShowTool(QWidget& tool);
    void PlaceTools();
    void KeepPlacesOfTools() const;
    TDeskRoom RoomFor(const QRect& wanted) const;

    // A running frame opens where its design window stands, and looks like it.
    const TScoped<bool> testing;
    // Frames keep the texts of their numbers, which shall not change with the country of whoever saves them.
    const TScoped<TLocale> plainNumbers;
    // In the order of their coming; frames go before the link, and all components before the plug-ins.
    TPlugins plugins;
    std::unique_ptr<TPlantLink> link;
    TWorkspace workspace;
    std::unique_ptr<QWidget> inspector, designErrors, alignPanel;
    std::unique_ptr<TForm_PrjManager> manager;
    std::unique_ptr<TFrmCheckMessages> frameCheck;
    std::unique_ptr<TForm_ReNameBindings> bindings;
    std::unique_ptr<TfrQvDesignerForm> reportEditor;

    TComponentPalette* componentPalette;
    QMenu* frameMenu;
    std::optional<QPoint> menuOpenedAt;  // while the frame's menu is open: there a paste is meant to go
    std::vector<std::pair<QAction*, TNeed>> commands;
    const TKadrsProject* shownProject = nullptr;
    const TTagNotify plantNotify{[this](bool) { UpdateCommands(); }};
};
