#include "frames/window/menu_file.h"

#include <QActionGroup>
#include <QApplication>
#include <QFile>

#include "base/disk_file.h"
#include "base/format.h"
#include "frames/kernel/forms.h"
#include "frames/kernel/registry.h"
#include "frames/kernel/streaming.h"
#include "widgets/column_menu.h"
#include "widgets/menu_hotkeys.h"
#include "widgets/system_pictures.h"

namespace {

QKeySequence Keys(quint16 shortCut) {
    static constexpr std::pair<int, Qt::Key> named[] = {
        {0x08, Qt::Key_Backspace}, {0x09, Qt::Key_Tab},    {0x0D, Qt::Key_Return},   {0x1B, Qt::Key_Escape},
        {0x20, Qt::Key_Space},     {0x21, Qt::Key_PageUp}, {0x22, Qt::Key_PageDown}, {0x23, Qt::Key_End},
        {0x24, Qt::Key_Home},      {0x25, Qt::Key_Left},   {0x26, Qt::Key_Up},       {0x27, Qt::Key_Right},
        {0x28, Qt::Key_Down},      {0x2D, Qt::Key_Insert}, {0x2E, Qt::Key_Delete},
    };
    const int code = shortCut & 0xFF;
    int key = 0;
    if ((code >= '0' && code <= '9') || (code >= 'A' && code <= 'Z')) key = code;
    if (code >= 0x70 && code <= 0x87) key = Qt::Key_F1 + code - 0x70;
    for (const auto& [old, ours] : named)
        if (code == old) key = ours;
    if (!key) return {};
    Qt::KeyboardModifiers held;
    held.setFlag(Qt::ShiftModifier, shortCut & 0x2000);
    held.setFlag(Qt::ControlModifier, shortCut & 0x4000);
    held.setFlag(Qt::AltModifier, shortCut & 0x8000);
    return QKeyCombination(held, Qt::Key(key));
}

// Of the radio items of one menu that have the same GroupIndex, only one is checked.
void UncheckRivals(const TMenuItem& item) {
    if (!item.RadioItem || !item.Checked || !item.Parent()) return;
    for (const auto& sibling : item.Parent()->Children())
        if (auto* rival = As<TMenuItem>(sibling.get());
            rival && rival != &item && rival->RadioItem && rival->GroupIndex == item.GroupIndex)
            rival->Checked = false;
}

bool IsAutomatic(const TMenuItem& item, TMenuItemAutoFlag TMenuItem::*flag) {
    if (item.*flag != maParent) return item.*flag == maAutomatic;
    const auto* above = As<TMenuItem>(item.Parent());
    return !above || IsAutomatic(*above, flag);
}

}  // namespace

TFileMainMenu::TFileMainMenu() : items(New<TMenuItem>()) {
    RegisterClass(TMenuItem::Info);
    RegisterClass(TStoredItem::Info);
}

void TFileMainMenu::LoadFromFile() {
    QFile file(FileName.trimmed());
    if (FileName.trimmed().isEmpty() || !file.exists()) return;
    if (!file.open(QFile::ReadOnly)) throw EInOutError(FileName + u": "_s + file.errorString());
    auto read = New<TMenuItem>();
    try {
        ReadTree(*read, ReadForm(file.readAll()));
    } catch (const EError& e) {
        throw EInOutError(Format(u"Файл %s: %s", FileName, e.Message));
    }
    read->ForEach([](TComponent& c) {
        if (const auto* item = As<TMenuItem>(&c)) UncheckRivals(*item);
    });
    shown.clear();
    items = std::move(read);
}

void TFileMainMenu::SaveToFile() const {
    WriteDiskFile(FileName, WriteTextForm(StoreTree(*items)), u".bak"_s);
}

QAction* TFileMainMenu::MakeAction(TMenuItem& item, QObject* owner) {
    auto* action = new QAction(item.Caption, owner);
    action->setSeparator(item.Caption == u"-");
    action->setIcon(item.Bitmap.IsEmpty() ? SystemPicture(SystemMain, item.ImageIndex) : QIcon(item.Bitmap.Image));
    action->setToolTip(item.Hint);
    action->setShortcut(Keys(item.ShortCut));
    action->setShortcutContext(Qt::ApplicationShortcut);  // the keyboard is mostly with a frame
    action->setEnabled(item.Enabled);
    action->setVisible(item.Visible);
    action->setCheckable(item.Checked || item.AutoCheck || item.RadioItem);
    action->setChecked(item.Checked);
    if (item.Default) {
        QFont bold;
        bold.setBold(true);
        action->setFont(bold);
    }
    if (item.RadioItem) (new QActionGroup(action))->addAction(action);  // gives it the round mark
    shown.emplace_back(&item, action);
    if (item.Children().empty()) {
        QObject::connect(action, &QAction::triggered, [this, &item] { Click(item); });
    } else {
        QMenu* menu = MakeMenu(item);
        QObject::connect(action, &QObject::destroyed, menu, &QObject::deleteLater);
        action->setMenu(menu);
    }
    return action;
}

QMenu* TFileMainMenu::MakeMenu(TMenuItem& item) {
    auto* menu = new TColumnMenu;
    if (IsAutomatic(item, &TMenuItem::AutoHotkeys)) new TMenuHotkeys(*menu, false);
    menu->setSeparatorsCollapsible(IsAutomatic(item, &TMenuItem::AutoLineReduction));
    for (const auto& child : item.Children()) {
        auto* line = As<TMenuItem>(child.get());
        if (!line) continue;
        if (line->Visible && line->Break != mbNone) menu->BeginColumn(line->Break == mbBarBreak);
        menu->addAction(MakeAction(*line, menu));
    }
    return menu;
}

// Qt turns the mark of any checkable line over. Here the items decide, and all their actions follow.
void TFileMainMenu::Click(TMenuItem& item) {
    // Qt holds back the keys of a menu under a modal dialog, but not while a list hangs open in it.
    if (QApplication::activeModalWidget()) return;
    if (item.AutoCheck) item.Checked = item.RadioItem || !item.Checked;
    UncheckRivals(item);
    for (const auto& [of, action] : shown)
        if (action) action->setChecked(of->Checked);
    if (auto* stored = As<TStoredItem>(&item); stored && OnItemClick) OnItemClick(*stored);
}

const TClassInfo TMenuItem::Info = Published<TMenuItem>("TMenuItem", TComponent::Info,
                                                        {
                                                            P<&TMenuItem::AutoCheck>("AutoCheck"),
                                                            P<&TMenuItem::AutoHotkeys>("AutoHotkeys"),
                                                            P<&TMenuItem::AutoLineReduction>("AutoLineReduction"),
                                                            P<&TMenuItem::Bitmap>("Bitmap"),
                                                            P<&TMenuItem::Break>("Break"),
                                                            P<&TMenuItem::Caption>("Caption"),
                                                            P<&TMenuItem::Checked>("Checked"),
                                                            P<&TMenuItem::Default>("Default"),
                                                            P<&TMenuItem::Enabled>("Enabled"),
                                                            P<&TMenuItem::GroupIndex>("GroupIndex"),
                                                            P<&TMenuItem::Hint>("Hint"),
                                                            P<&TMenuItem::ImageIndex>("ImageIndex"),
                                                            P<&TMenuItem::RadioItem>("RadioItem"),
                                                            P<&TMenuItem::ShortCut>("ShortCut"),
                                                            P<&TMenuItem::Visible>("Visible"),
                                                        });

const TClassInfo TStoredItem::Info = Published<TStoredItem>("TStoredItem", TMenuItem::Info,
                                                            {
                                                                P<&TStoredItem::Comment>("Comment"),
                                                                P<&TStoredItem::ProcIndex>("ProcIndex"),
                                                                P<&TStoredItem::HasButton>("HasButton"),
                                                                P<&TStoredItem::PluginName>("PluginName"),
                                                                P<&TStoredItem::KadrName>("KadrName"),
                                                            });
