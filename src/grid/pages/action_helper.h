// How a window, or a part of one, takes part in the shared commands (grid/pages/action_module.h). A helper belongs to
// its widget; the helpers around the focused control form a chain, and each may serve commands by its links.
//
//   (new TActionHelper(this))->ActionLinks = {{.Action = ActClosePage, .OnExecute = [this] { close(); }}};
#pragma once

#include <functional>
#include <vector>

#include <QObject>

class QAction;
class QWidget;

enum TActionId : quint8 {
    ActClosePage,
    ActClonePage,
    ActCopyVisibleRows,
    ActCopyVisibleRowsToFile,
    ActCopyVisibleRowsToExcel,
    ActPasteAllCells,
    ActPasteFromFile,
    ActSaveSettings,
    ActLoadSettings,
    ActClearSettings,
    ActLoadFilters,
    ActSaveFilters,
    ActCancelFilters,
    ActCancelSort,
    ActUndo,
    ActRedo,
    ActMarkVisible,
    ActUnmarkVisible,
    ActClearMarks,
    ActInvertMarked,
    ActGotoNextMark,
    ActShowMarked,
    ActHideMarked,
    ActCancelMarkFilter,
    ActLoadMarked,
    ActSaveMarked,
    ActionCount
};

enum TActionLinkVisible : quint8 { visDefault, visShow, visHide };

// What a link sets holds over the links of inner helpers, but not over a command that a list serves itself.
struct TPageActionLink {
    TActionId Action;
    TActionLinkVisible Visible = visShow;
    std::function<void()> OnExecute = {};  // a command that nobody executes is disabled
    std::function<void(QAction&)> OnUpdate = {};
};

class TActionHelper : public QObject {
    Q_OBJECT
public:
    explicit TActionHelper(QWidget* form);       // the commands' keys work in its window
    static TActionHelper* Of(QWidget* control);  // of the control or what it stands in; nothing there: nullptr
    TActionHelper* Outer() const;                // the next one around it in the same window

    QWidget* const Form;
    std::vector<TPageActionLink> ActionLinks;

    // Outer helpers hear first.
    std::function<void()> OnActionsChanged;    // the commands have come to its chain
    std::function<void()> OnSetDynamicAction;  // they were shown and enabled anew
};
