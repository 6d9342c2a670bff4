#include "grid/model/column.h"

#include "base/format.h"
#include "grid/model/filter.h"
#include "grid/model/item_order.h"
#include "grid/model/search.h"

namespace {

QString ExactText(double v, const TLocale& locale) {
    const QString usual = FormatGeneral(v, 15, locale);
    return ParseFloat(usual, locale) == v ? usual : FormatGeneral(v, 17, locale);
}

}  // namespace

TColumnData::TColumnData(TItemOrder& order) : Order(order) {}
TColumnData::~TColumnData() = default;

void TColumnData::SetVisible(bool on) {
    if (on == visible) return;
    visible = on;
    Order.ColumnChanged(*this);
}

void TColumnData::SetWidth(int pixels) {
    if (pixels == width) return;
    width = pixels;
    Order.ColumnChanged(*this);
}

TCellData TColumnData::GetCellData(int item) const {
    if (!OnGetCellData) return TCellData::Empty(DataType);
    TCellData cell = OnGetCellData(item);
    if (cell.DataType == cdtColumn) cell.DataType = DataType;
    switch (cell.DataType) {
        case cdtString:
        case cdtLongString:
            if (const auto* text = std::get_if<QString>(&cell.Value); text && text->isEmpty()) cell.Value = {};
            break;
        case cdtEnum:
        case cdtLongEnum:
            if ((Options & coZeroAsEmpty) && !cell.IsNull() && cell.Int() == 0) cell.Value = {};
            break;
        case cdtDate:
        case cdtDateTime:
        case cdtDouble:
            if (const auto* whole = std::get_if<qint64>(&cell.Value)) cell.Value = double(*whole);
            break;
        default: break;
    }
    return cell;
}

QString TColumnData::GetCellText(const TCellData& cell, const TLocale& locale) const {
    if (cell.IsNull()) return {};
    return OnDataToString ? OnDataToString(cell, locale) : DataToText(cell, locale);
}

QString TColumnData::DataToText(const TCellData& cell, const TLocale& locale) const {
    if (cell.IsNull()) return {};
    switch (cell.DataType) {
        case cdtOwner: throw EGridError(Format(u"OnDataToString must be defined for cdtOwner column %s", Ident));
        case cdtEnum:
        case cdtLongEnum: {
            const qint64 value = cell.Int();
            return value >= 0 && value < EnumCount() ? EnumText(int(value)) : QString::number(value);
        }
        default: return CellToText(cell, DateFormat, locale);
    }
}

QString TColumnData::GetDisplayText(int item, const TLocale& locale) const {
    return GetCellText(GetCellData(item), locale);
}

QString TColumnData::GetTextOrError(int item, const TLocale& locale) const try {
    return GetDisplayText(item, locale);
} catch (const EError& e) {
    return u'<' + e.Message + u'>';
}

TCellData TColumnData::StringToData(const QString& text, TCellDataType type, const TLocale& locale) const {
    if (!OnStringToData) return TextToDataOfType(text, type, locale);
    TCellData cell = OnStringToData(text, type, locale);
    if (cell.DataType == cdtColumn) cell.DataType = type;
    return cell;
}

TCellData TColumnData::TextToDataOfType(const QString& text, TCellDataType type, const TLocale& locale) const {
    if (type != cdtEnum && type != cdtLongEnum) return TextToCell(text, type, locale);
    if (text.isEmpty()) return TCellData::Empty(type);
    return {FindEnumValue(text, Options.testFlag(coEditAllowNumbers)), type};
}

int TColumnData::EnumCount() const {
    return OnGetEnumValueCount ? OnGetEnumValueCount() : int(EnumValues.size());
}
QString TColumnData::EnumText(int value) const {
    return OnGetEnumValue ? OnGetEnumValue(value) : EnumValues.value(value);
}

// A beginning is enough when it fits one text only, so an operator types "вк" for "Вкл". Texts that begin with a blank
// must be typed whole.
int TColumnData::FindEnumValue(const QString& text, bool allowNumbers) const {
    const QString typed = text.trimmed();
    int found = -1;
    bool several = false;
    for (int i = 0, n = EnumCount(); i < n; ++i) {
        const QString value = EnumText(i);
        if (value.startsWith(u' ')) {
            if (SameText(value, text)) return i;
            continue;
        }
        const qsizetype common = std::min(value.size(), typed.size());
        if (!SameText(QStringView(value).left(common), QStringView(typed).left(common))) continue;
        if (value.size() == typed.size()) return i;
        several = found >= 0;
        found = i;
    }
    if (several) throw EGridError(Format(u"Неоднозначное значение перечислимого типа: %s", text));
    if (found >= 0) return found;
    bool isNumber = false;
    const int number = typed.toInt(&isNumber);
    if (!allowNumbers || !isNumber || number < 0)
        throw EGridError(Format(u"Неверное значение перечислимого типа: %s", text));
    return number;
}

QString TColumnData::CellDataToKeyText(const TCellData& cell) const {
    if (cell.IsNull()) return {};
    if (cell.DataType != cdtOwner) return CellToKey(cell);
    return GetCellText(cell, {});
}

TCellData TColumnData::KeyTextToCellData(const QString& key) const {
    if (key.isEmpty() || DataType != cdtOwner) return KeyToCell(key, DataType);
    if (!OnStringToData)
        throw EGridError(Format(u"OnStringToData must be defined for cdtOwner column %s with coKeyColumn", Ident));
    return StringToData(key, DataType, {});
}

int TColumnData::CompareItems(int item1, int item2) const {
    int order = 0;
    if (OnDataCompare) {
        order = OnDataCompare(item1, item2);
    } else if (OnSortRank) {
        order = CompareCells({OnSortRank(item1), cdtSignedInt}, {OnSortRank(item2), cdtSignedInt});
    } else if (OnGetCellData) {
        const TCellData a = GetCellData(item1), b = GetCellData(item2);
        if (a.DataType == cdtOwner && b.DataType == cdtOwner && !a.IsNull() && !b.IsNull()) ThrowNoCompare();
        order = CompareCells(a, b);
    }
    return Ascending ? order : -order;
}

void TColumnData::ThrowNoCompare() const {
    throw EGridError(Format(u"OnDataCompare and OnSearchCompare must be defined for cdtOwner column %s", Ident));
}

TColumnAlignment TColumnData::EffectiveAlignment(TCellDataType type) const {
    if (Alignment != caDefault) return Alignment;
    switch (type == cdtColumn ? DataType : type) {
        case cdtInt:
        case cdtSignedInt:
        case cdtHex: return caRightJustify;
        case cdtIntPair: return caPoint;
        case cdtDouble: return caRightTruncJustify;
        default: return caLeftJustify;
    }
}

Qt::Alignment TColumnData::TextAlignment(TCellDataType type) const {
    switch (EffectiveAlignment(type)) {
        case caLeftJustify: return Qt::AlignLeft;
        case caCenter: return Qt::AlignHCenter;
        default: return Qt::AlignRight;
    }
}

bool TColumnData::CanEdit(int item) const {
    return (Options & coEditEnable) && item >= 0 && (!OnEditShow || OnEditShow(item));
}

TCellDataType TColumnData::EditType(int item) const {
    return EditStyle == cesByValue ? GetCellData(item).DataType : DataType;
}

TInplaceEditStyle TColumnData::GetEditStyle(int item) const {
    TCellDataType type = EditType(item);
    TInplaceEditStyle style = esSimple;
    switch (EditStyle) {
        case cesString: break;
        case cesEllipsis: style = esEllipsis; break;
        case cesPickList: style = esPickList; break;
        default:
            if (type == cdtOwner || type == cdtLongEnum) style = esEllipsis;
            if (type == cdtEnum) style = esPickList;
    }
    if (OnGetEditStyle) OnGetEditStyle(item, style, type);
    return style;
}

int TColumnData::GetEditLimit(int item) const {
    return OnGetEditLimit ? OnGetEditLimit(item) : EditLimit;
}

QStringList TColumnData::GetPicklist(int item) const {
    if (OnGetPicklist) return OnGetPicklist(item);
    QStringList texts;
    for (int i = 0, n = EnumCount(); i < n; ++i) texts += EnumText(i);
    return texts;
}

TCellDataType TColumnData::SetterType(int item) const {
    TCellDataType type = EditType(item);
    TInplaceEditStyle style = esSimple;
    if (OnGetEditStyle) OnGetEditStyle(item, style, type);
    return type;
}

void TColumnData::SetEditText(int item, const QString& text, const TLocale& locale) {
    if (OnSetEditText)
        OnSetEditText(item, text);
    else if (OnSetEditValue)
        OnSetEditValue(item, StringToData(text, SetterType(item), locale));
    Order.CellStored(*this, item);
}

TCellState TColumnData::GetCellState(int item, const TLocale& locale) const {
    const TCellData value = GetCellData(item);
    return {value, GetCellText(value, locale)};
}

void TColumnData::RestoreCell(int item, const TCellState& state, const TLocale& locale) {
    const TCellData& value = state.Value;
    if (!OnSetEditText && OnSetEditValue && value.DataType == SetterType(item)) {
        OnSetEditValue(item, value);
        return Order.CellStored(*this, item);
    }
    // The owner takes a text, or another type than it gives. A number goes with all its digits, not as it was shown.
    const bool isFloat = value.DataType == cdtDouble && !value.IsNull();
    SetEditText(item, isFloat ? ExactText(value.Float(), locale) : state.Text, locale);
}

TGridFilter* TColumnData::GetFilter() {
    if (!filter) filter = NewFilter ? NewFilter(*this) : TGridFilter::ByType(*this);
    return filter.get();
}
void TColumnData::SetFilterClass(decltype(NewFilter) make) {
    if (filter) filter->SetActive(false);
    filter.reset();
    NewFilter = std::move(make);
}
bool TColumnData::IsFilterActive() const {
    return filter && filter->Active();
}

bool TColumnData::FilterItem(int item) const {
    if (OnFilterItem) return OnFilterItem(item);
    if (!OnGetCellData) return true;
    // A cell that cannot be read, or holds another kind of value than the column's, cannot be judged, so it stays.
    const TCellData cell = [&] {
        try {
            return GetCellData(item);
        } catch (const EError&) {
            return TCellData(0, cdtOwner);
        }
    }();
    return (!cell.IsNull() && KindOf(cell.DataType) != KindOf(DataType)) || filter->Test(cell);
}

TSearchStatus& TColumnData::SearchStatus() {
    if (!search) search = std::make_unique<TSearchStatus>();
    return *search;
}
bool TColumnData::HasSearchText() const {
    return search && !search->Text.isEmpty();
}
bool TColumnData::HasSearchHistory() const {
    return search && !search->History.isEmpty();
}
