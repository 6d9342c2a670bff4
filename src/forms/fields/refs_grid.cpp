#include "forms/fields/refs_grid.h"

#include <QBoxLayout>
#include <QHeaderView>

#include "base/ask.h"
#include "engine/catalogue.h"
#include "engine/naming.h"
#include "forms/fields/edit_rules.h"
#include "forms/fields/field_cells.h"
#include "forms/fields/ref_picker.h"
#include "grid/pages/page_helper.h"
#include "grid/view/cell_delegate.h"

TFbRefsProp::TFbRefsProp(TPlantAccess& access, TFBDraft& draft)
    : Grid(new TTabListGrid(this)), access(access), draft(draft) {
    const auto locked = access.Lock();
    (new QVBoxLayout(this))->setContentsMargins({});
    layout()->addWidget(Grid);
    setFocusProxy(Grid);
    new TPageHelper(this, Grid);
    Grid->SetOptions(goEditDblClick);
    Grid->SetEditing(FBRegistrationRefMode(draft.FB) != rmLocked);

    const auto hint = [this](int n, const TRefInfo&) { return GetRefHint(this->draft.EditFB(), n); };
    AddColumn(cdtString, u"Ident"_s, u"Имя"_s, 70, [this](int n, const TRefInfo&) {
        return GetRefName(this->draft.EditFB(), n);
    }).OnItemHint = [this, hint](int item) {
        const auto locked = this->access.Lock();
        return hint(item + 1, {});
    };
    AddLinkColumn();
    AddColumn(cdtLongString, u"Comment"_s, u"Комментарий"_s, 215, hint);
    AddTrustColumns();
    TColumnData& kind =
        AddColumn(cdtEnum, u"RefType"_s, u"Тип"_s, 130, [](int, const TRefInfo& info) { return int(info.Kind); });
    for (const char16_t* name : RefKindNames) kind.EnumValues << QString::fromUtf16(name);
    TColumnData& sort =
        AddColumn(cdtEnum, u"CanTrust"_s, u"Сорт"_s, 160, [](int, const TRefInfo& info) { return int(info.Access); });
    for (const char16_t* name : RefAccessNames) sort.EnumValues << QString::fromUtf16(name);
    // Who cannot change a link reads the comment first.
    if (access.Level() < smAdmin) Grid->horizontalHeader()->moveSection(1, 2);
    TColumnData& name = *Grid->FindColumn(u"Ident");
    for (int n = 1; n <= draft.EditFB().RefCount(); ++n)
        name.SetWidth(std::max(name.Width(), CellTextWidth(*Grid, name, -1, GetRefName(draft.EditFB(), n))));
    Refresh();
}

void TFbRefsProp::Refresh() {
    const auto locked = access.Lock();
    const TFB& fb = draft.EditFB();
    const decltype(seen) now{fb.Refs, fb.RefModes, access.Level()};
    if (std::exchange(seen, now) == now) return;
    if (Grid->ItemCount() != fb.RefCount()) Grid->SetItemCount(fb.RefCount());
    for (const auto* ident : {u"RefType", u"CanTrust"}) Grid->FindColumn(ident)->SetVisible(access.Level() > smAdmin);
    Grid->viewport()->update();
}

TRefInfo TFbRefsProp::Info(int n) const {
    const auto locked = access.Lock();
    const TRefInfo* info = draft.EditFB().RefInfo(n);
    return info ? *info : TRefInfo();
}

TColumnData& TFbRefsProp::AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width,
                                    std::function<TCellData(int n, const TRefInfo&)> cell) {
    TColumnData& column = Grid->AddColumn(type, ident, caption, width);
    column.OnGetCellData = [this, cell](int item) {
        const auto locked = access.Lock();
        return item < draft.EditFB().RefCount() ? cell(item + 1, Info(item + 1)) : TCellData();
    };
    // Name and comment are as grey as the link that they describe.
    column.OnGetCellAttr = [this, &column](int item, TDrawState state, TCellLook& look) {
        const TColumnData& judge = column.DataType == cdtEnum ? column : *Grid->FindColumn(u"Name");
        if (!state.Selected && !judge.CanEdit(item)) look.Text = LockedCellColor;
    };
    return column;
}

void TFbRefsProp::MakeEditable(TColumnData& column, bool (*mayEdit)(const TFB&, int)) {
    column.Options |= coEditEnable;
    column.OnEditShow = [this, mayEdit](int item) {
        const auto locked = access.Lock();
        return mayEdit(draft.EditFB(), item + 1);
    };
}

void TFbRefsProp::AddLinkColumn() {
    TFB& fb = draft.FB;
    TColumnData& link = AddColumn(cdtString, u"Name"_s, u"Ссылка"_s, 160, [this, &fb](int n, const TRefInfo&) {
        return RefToCell(fb.Device(), draft.EditFB().RefAt(n), &fb);
    });
    MakeEditable(link, CanEditRefLink);
    link.Options.setFlag(coEditAutoOpen, false);
    link.EditStyle = cesEllipsis;
    link.OnItemHint = [this, &fb](int item) {
        return GetFieldHint(FieldPlaceOf(*fb.Device(), draft.EditFB().RefAt(item + 1)));
    };
    link.OnSetEditText = [this, &fb](int item, const QString& text) {
        const auto target = RefFromCell(fb, text, Info(item + 1).Kind);
        if (!target) throw EAbort();  // it has been told, and stops an apply
        SetLink(item + 1, *target);
    };
    link.OnEditButtonClick = [this, &fb](int item) {
        Guarded([&] {
            if (const auto target = ChooseReference(this, fb, draft.EditFB().RefAt(item + 1), Info(item + 1)))
                SetLink(item + 1, *target);
        });
    };
}

void TFbRefsProp::SetLink(int n, TFBAddr target) {
    const auto locked = access.Lock();
    draft.Relink(n, target);
    Refresh();
}

void TFbRefsProp::AddTrustColumns() {
    TColumnData& trust = AddColumn(cdtEnum, u"Trust"_s, u"Доверие"_s, 100, [this](int n, const TRefInfo& info) {
        if (!HasTrustMode(&info)) return TCellData();
        return access.Role() == nrClient ? TCellData(UnknownValue, cdtString)
                                         : TCellData(draft.EditFB().RefTrustMode(n));
    });
    MakeEditable(trust, CanEditRefTrust);
    trust.Alignment = caCenter;
    trust.EnumValues = {u"Вход"_s, u"Имитация"_s, u"Всегда Off (0)"_s, u"Всегда On"_s};
    trust.OnGetPicklist = [this](int item) {
        QStringList names;
        for (const TNamedValue& mode : FillTrustModeNames(Info(item + 1))) names << mode.Name;
        return names;
    };
    trust.OnSetEditText = [this, &trust](int item, const QString& text) { SetTrust(trust, item + 1, text); };

    TColumnData& permit = AddColumn(cdtEnum, u"Permit"_s, u"Доступ"_s, 60, [this](int n, const TRefInfo& info) {
        return HasTrustMode(&info) ? TCellData(int(draft.EditFB().MaskBitClear(n))) : TCellData();
    });
    MakeEditable(permit, CanEditRefAccess);
    permit.EnumValues = {u"Нету"_s, u"Есть"_s};
    permit.OnSetEditValue = [this](int item, const TCellData& cell) {
        const auto locked = access.Lock();
        if (!cell.IsNull()) draft.SetRefLocked(item + 1, cell.Int() == 0);
    };
}

void TFbRefsProp::SetTrust(TColumnData& column, int n, const QString& text) {
    int mode = TrustModeByName(text);
    if (mode < 0) mode = column.FindEnumValue(text);
    if (const TRefKind kind = Info(n).Kind; mode == tmTrue && kind != rkBoolIn && kind != rkBool)
        throw EError(u"Значение <Всегда On> допустимо только для логических полей"_s);
    const auto locked = access.Lock();
    draft.SetTrustMode(n, mode);
}
