// The commands that all lists share, once for the whole program: menus, buttons and keys act on the list that has the
// focus. One table declares them (action_table.cpp); a window only makes a TPageHelper.
#pragma once

#include <QAction>
#include <QPointer>

#include "grid/pages/page_helper.h"
#include "widgets/font_holder.h"
#include "widgets/popup_menu.h"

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

struct TSharedAction {
    TActionId Id;
    const char* Icon;  // its name (widgets/icon.h), or nothing
    QString Caption, Hint;
    QKeySequence Shortcut;
    bool (*Visible)(const TPageHelper&);
    bool (*Enabled)(const TPageHelper&);
    void (*Run)(TPageHelper&);
};
const std::vector<TSharedAction>& SharedActions();  // in the order of their ids

class TActionModule final : public QObject {
    Q_OBJECT
public:
    static TActionModule& Get();  // made when first asked for
    ~TActionModule() override;

    QAction* Action(TActionId id) const { return actions[id]; }
    void AddTo(QWidget& form);  // its keys work in this window

    // For the cells of a list, for its column of marks, where no cell is, and for the page it stands on.
    TOrvPopupMenu MainGridPopup, MarkGridPopup, AuxGridPopup, TabPopup;

    TOrvFontDialog GridFontHolder;  // of all lists
    QAction* const ActEditGridFont;

    void Bind(TPageHelper* helper);  // nullptr: no list, no commands
    TPageHelper* Bound() const { return helper; }
    void Update();  // enables and shows the actions for the bound list

    // What the windows store; the program sets this once.
    enum THistory { hsNone, hsPage, hsShared };
    THistory History = hsNone;    // texts typed in filters and searches: not at all, by window, or for all
    int GridSettings = gsLayout;  // what LoadGridSettings and SaveGridSettings cover
    enum TMarkLoad { mlNothing, mlShow, mlHide };
    TMarkLoad MarkLoad = mlNothing;  // after a mark file was read
    QString MarkBaseFolder;          // empty: the program's data

private:
    TActionModule();
    void FillGridMenu(QMenu& menu);
    QAction* AddDynamic(QMenu& menu, TActionId id, const QString& extension, void (TPageHelper::*load)(QString));

    std::vector<QAction*> actions;
    QPointer<TPageHelper> helper;
    bool updating = false;
};

// The first two ask for a file; the kind of its separators comes from the filter chosen, not from the name.
void ExportGridToFile(TTabListGrid& grid);
void ImportGridFromFile(TTabListGrid& grid);
void CopyGridRows(TTabListGrid& grid);
void PasteGridRows(TTabListGrid& grid);
