#include "frames/elements/fields/data_menu.h"

#include "base/split.h"

namespace {

// The second 32 lines share the bits of the first.
bool IsLineSet(quint32 mask, int line) {
    return line < 64 && mask >> line % 32 & 1;
}

}  // namespace

void TCommonDataMenu::ForgetValues() {
    TBound::ForgetValues();
    enabled.reset();
    checked = 0;
}

std::vector<TLink> TCommonDataMenu::Links() {
    return {TLink(MenuItems.FittingPath(), &captions).Needed(),
            {EnabledMask.FittingPath(), [this](const TFieldValue& v) { enabled = v.Raw; }},
            {CheckedMask.FittingPath(), [this](const TFieldValue& v) { checked = v.Raw; }}};
}

TMenuRows TCommonDataMenu::MenuRows() {
    constexpr int mostLines = 256;  // their numbers travel in a byte
    if (IsDesigning()) return {};
    Refresh();
    const QStringList lines = SplitByChar(captions, u';');
    if (lines.size() > mostLines) throw ERangeError(Format(u"В меню %s больше %d пунктов", Name, mostLines));
    TMenuRows rows;
    for (int line = 0; line < lines.size(); ++line) {
        // The open menu learns of new captions and masks only at the next refresh of its frame.
        const auto isEnabled = [this, line] {
            Refresh();
            return !enabled || IsLineSet(*enabled, line);
        };
        const TPlantOrder order = TPlantOrder(*this).Set(CommandIdent.FittingPath(), line).While(isEnabled);
        const auto send = [this, order, seen = captions] {
            if (!order.Check()) return;  // refreshes the captions too
            if (captions == seen)
                TPlantOrder(order).Send();
            else
                Ask(akWarning, u"Команда не отправлена: меню изменилось."_s);
        };
        rows.push_back(
            {.Caption = lines[line], .Action = send, .Enabled = isEnabled(), .Checked = IsLineSet(checked, line)});
    }
    return rows;
}

void TCommonDataMenu::CheckDesign(QStringList& problems) {
    if (!DataSource()) return;
    for (const TFieldIdentity* link : {&MenuItems, &CommandIdent, &EnabledMask, &CheckedMask})
        if (link->IsBroken())
            problems << Format(u"Неверная привязка к полю \"%s\" - %s", link->FieldName.Name,
                               QString::fromLatin1(link->LinkName));
}

const TClassInfo TCommonDataMenu::Info =
    Published<TCommonDataMenu>("TCommonDataMenu", TPopupMenu::Info,
                               {
                                   P<&TCommonDataMenu::MenuItems>("MenuItems"),
                                   P<&TCommonDataMenu::CommandIdent>("CommandIdent"),
                                   P<&TCommonDataMenu::EnabledMask>("EnabledMask"),
                                   P<&TCommonDataMenu::CheckedMask>("CheckedMask"),
                               });
