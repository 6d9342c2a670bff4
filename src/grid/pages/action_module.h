// The commands that all lists share, once for the whole program: menus, buttons and keys act on the list that has the
// focus. One table declares them (action_table.cpp); a window only makes a TPageHelper.
#pragma once

#include <QAction>
#include <QPointer>

#include "grid/pages/page_helper.h"
#include "widgets/font_holder.h"
#include "widgets/popup_menu.h"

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

    void Bind(TActionHelper* innermost);  // with the helpers around it; nullptr: no commands
    TActionHelper* Bound() const { return helper; }
    void Update();  // enables and shows the actions for the bound helpers

    // What the windows store; the program sets this once.
    enum THistory { hsNone, hsPage, hsShared };
    THistory History = hsNone;    // texts typed in filters and searches: not at all, by window, or for all
    int GridSettings = gsLayout;  // what LoadGridSettings and SaveGridSettings cover
    enum TMarkLoad { mlNothing, mlShow, mlHide };
    TMarkLoad MarkLoad = mlNothing;  // after a mark file was read
    QString MarkBaseFolder;          // empty: the program's data

private:
    // Who serves a command now: a list, or else the links.
    struct TServer {
        TPageHelper* List = nullptr;
        TPageActionLink Links;
    };

    TActionModule();
    std::vector<TActionHelper*> Chain() const;  // innermost first
    void Watch(const TTabListGrid& grid);
    TServer ServerOf(TActionId id) const;
    void Execute(TActionId id);
    void UpdateAction(TActionId id);
    void FillGridMenu(QMenu& menu);
    QAction* AddDynamic(QMenu& menu, TActionId id, const QString& extension, void (TPageHelper::*load)(QString));

    std::vector<QAction*> actions;
    QPointer<TActionHelper> helper;
    std::vector<QMetaObject::Connection> watched;  // the lists of the chain
    bool updating = false;
};

// Lists take the face and the size of the desk's window captions, until the user chooses a font. Call it before the
// font holder gets its storage, or the font would be stored as his choice.
void ApplyCaptionFont();

// The first two ask for a file; the kind of its separators comes from the filter chosen, not from the name.
void ExportGridToFile(TTabListGrid& grid);
void ImportGridFromFile(TTabListGrid& grid);
void CopyGridRows(TTabListGrid& grid);
void PasteGridRows(TTabListGrid& grid);
