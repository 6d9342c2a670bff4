#include "frames/elements/operator/menus.h"

#include "base/split.h"
#include "engine/type_keys.h"

std::vector<TLink> TDataMenuSt::Links() {
    if (FbName.IsEmpty()) return {};
    return {LockLink(), ChoiceLink().Needed()};
}

std::vector<TLink> TDataStrMenu::Links() {
    Fill({});
    if (FbName.IsEmpty()) return {};
    return {LockLink(), {FbName.Field(u"Permit"), &permit}, {FbName.Field(u"Items"), [this](const TFieldValue& v) {
                                                                 Fill(v.Text);
                                                             }}};
}

void TDataStrMenu::Fill(const QString& items) {
    const QStringList all = SplitByChar(items, u';');
    QStringList shown;
    lines.clear();
    for (int i = 0; i < std::min<int>(32, int(all.size())); ++i) {
        if (!(permit >> i & 1)) continue;
        shown << all[i];
        lines.push_back(i);
    }
    SetItems(shown);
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
