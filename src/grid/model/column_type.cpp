#include "grid/model/column_type.h"

#include "grid/model/filter.h"

void TExtendedColumnType::AttachTo(TColumnData& c) {
    before = {c.OnDataToString,    c.OnStringToData, c.OnDataCompare, c.OnSearchCompare,
              c.OnEditButtonClick, c.NewFilter,      c.EditStyle};
    c.OnDataToString = [this](const TCellData& cell, const TLocale& locale) { return DataToString(cell, locale); };
    c.OnStringToData = [this](const QString& s, TCellDataType, const TLocale& locale) {
        return StringToData(s, locale);
    };
    c.OnDataCompare = [this](int a, int b) { return Compare(a, b); };
    c.OnSearchCompare = [this](int item, TSearchStatus& status) { return SearchCompare(item, status); };
    c.OnEditButtonClick = [this](int item) { EditButtonClick(item); };
    c.SetFilterClass([this](TColumnData& column) { return NewFilter(column); });
    c.EditStyle = EditStyle();
}

void TExtendedColumnType::DetachFrom(TColumnData& c) {
    c.OnDataToString = before.ToString;
    c.OnStringToData = before.ToData;
    c.OnDataCompare = before.Compare;
    c.OnSearchCompare = before.Search;
    c.OnEditButtonClick = before.Button;
    c.SetFilterClass(before.Filter);
    c.EditStyle = before.Style;
}
