// The main menu of the workstation. It is no part of the program: engineers draw it in the designer and keep it in a
// file, which holds what each line does beside its caption.
#pragma once

#include <QMenu>
#include <QPointer>

#include "frames/kernel/component.h"
#include "frames/kernel/stored_image.h"

FRAME_ENUM(TMenuBreak, mbNone, mbBreak, mbBarBreak)
FRAME_ENUM(TMenuItemAutoFlag, maAutomatic, maManual, maParent)

class TMenuItem : public TComponent {
public:
    static const TClassInfo Info;

    QString Caption, Hint;
    bool AutoCheck = false, Checked = false, Default = false, Enabled = true, RadioItem = false, Visible = true;
    quint8 GroupIndex = 0;
    qint32 ImageIndex = -1;                          // in the system pictures
    TMenuBreak Break = mbNone;                       // the line begins a new column
    TMenuItemAutoFlag AutoHotkeys = maParent;        // the lines below it get letters that choose them
    TMenuItemAutoFlag AutoLineReduction = maParent;  // their needless separators are left out
    TBitmap Bitmap;
    quint16 ShortCut = 0;  // a key code, with 0x2000 for Shift, 0x4000 for Ctrl, 0x8000 for Alt
};

class TStoredItem : public TMenuItem {
public:
    static const TClassInfo Info;

    QString Comment;         // for the engineer
    qint32 ProcIndex = -1;   // a command of the workstation; 0 and below: none
    bool HasButton = false;  // also on the tool bar
    QString PluginName, KadrName;
};

class TFileMainMenu {
public:
    TFileMainMenu();

    QString FileName;
    TMenuItem& Items() { return *items; }  // the root; its children are the menus
    std::function<void(TStoredItem&)> OnItemClick;

    // A missing file leaves the menu as it is; one that can't be read throws and leaves it too.
    void LoadFromFile();
    void SaveToFile() const;

    QAction* MakeAction(TMenuItem& item, QObject* owner);  // with its sub-menu; a click reaches OnItemClick
    void Click(TMenuItem& item);

private:
    QMenu* MakeMenu(TMenuItem& item);

    std::unique_ptr<TMenuItem> items;
    std::vector<std::pair<const TMenuItem*, QPointer<QAction>>> shown;
};
