#include "frames/elements/operator/menus.h"

#include <algorithm>

#include "base/split.h"
#include "engine/type_keys.h"

std::vector<TLink> TDataMenuSt::Links() {
    if (FbName.IsEmpty()) return {};
    return {LockLink(), ChoiceLink().Needed()};
}

std::vector<TLink> TDataStrMenu::Links() {
    ValuesTaken();
    if (FbName.IsEmpty()) return {};
    return {LockLink(), {FbName.Field(u"Permit"), &permit}, {FbName.Field(u"Items"), &items}};
}

// What the operator has chosen stays selected for as long as the block offers it.
void TDataStrMenu::ValuesTaken() {
    const QStringList all = SplitByChar(items, u';');
    QStringList shown;
    std::vector<int> shownLines;
    for (int i = 0; i < std::min<int>(32, int(all.size())); ++i) {
        if (!(permit >> i & 1)) continue;
        shown << all[i];
        shownLines.push_back(i);
    }
    if (shown == Items && shownLines == lines) return;
    const int chosen = size_t(ItemIndex) < lines.size() ? lines[size_t(ItemIndex)] : -1;
    const QString text = Items.value(ItemIndex);
    lines = shownLines;
    SetItems(shown);
    const auto place = std::ranges::find(lines, chosen) - lines.begin();
    if (shown.value(place) == text) SetItemIndex(int(place));
}

// The block may have forbidden the line since the frame last looked.
void TDataStrMenu::Picked() {
    Refresh();
    if (ItemIndex < 0)
        Ask(akWarning, u"Команда не отправлена: меню изменилось."_s);
    else
        TDataMenu::Picked();
}

std::vector<TLink> TDataMenuDin::Links() {
    SetItems({});
    if (FbName.IsEmpty()) return {};
    const TDataSource& source = *DataSource();
    const TFBKey type = source.FbType(source.FbNumber(FbName.Name));
    if (type.Kind == kyDynamicMenu.Kind && type.Type == kyDynamicMenu.Type) {
        QStringList items = ReadTag(FbName.Field(u"Items")).Text.split(u'/');
        items.removeLast();  // each line ends with the sign
        SetItems(items);
    }
    return {LockLink().Needed(), ChoiceLink().Needed(), TLink(FbName.Field(u"Command")).Needed(),
            TLink::Read(FbName.Field(u"Items")).Needed()};
}

const TClassInfo TQvDrawMenuSt::Info = Published<TQvDrawMenuSt>("TQvDrawMenuSt", TComboBox::Info, {});
const TClassInfo TQvDrawMenuDin::Info = Published<TQvDrawMenuDin>("TQvDrawMenuDin", TComboBox::Info, {});
const TClassInfo TDataMenuSt::Info =
    Published<TDataMenuSt>("TDataMenuSt", TQvDrawMenuSt::Info, {P<&TDataMenuSt::FbName>("FbName")});
// The lines of the block stay in its order: a choice is told by its place there.
const TClassInfo TDataStrMenu::Info =
    Published<TDataStrMenu>("TDataStrMenu", TComboBox::Info, {Hide("Sorted"), P<&TDataStrMenu::FbName>("FbName")});
const TClassInfo TDataMenuDin::Info = Published<TDataMenuDin>("TDataMenuDin", TQvDrawMenuDin::Info,
                                                              {
                                                                  Hide("Sorted"),
                                                                  P<&TDataMenuDin::Text>("Text").Never(),
                                                                  P<&TDataMenuDin::Items>("Items").Never(),
                                                                  P<&TDataMenuDin::ItemIndex>("ItemIndex").Never(),
                                                                  P<&TDataMenuDin::FbName>("FbName"),
                                                              });
