// A kind of value that several columns share and the list does not know: how it is shown, compared, searched, filtered
// and edited, in one place. One object serves one column at a time and restores its handlers when detached. No list has
// such a column yet.
#pragma once

#include "grid/model/column.h"

class TExtendedColumnType {
public:
    virtual ~TExtendedColumnType() = default;

    virtual QString DataToString(const TCellData& cell, const TLocale& locale) = 0;
    virtual TCellData StringToData(const QString& text, const TLocale& locale) = 0;
    virtual int Compare(int item1, int item2) = 0;
    virtual bool SearchCompare(int item, TSearchStatus& status) = 0;
    virtual void EditButtonClick(int item) = 0;
    virtual std::unique_ptr<TGridFilter> NewFilter(TColumnData& column) = 0;
    virtual TColumnEditStyle EditStyle() = 0;

    void AttachTo(TColumnData& column);
    void DetachFrom(TColumnData& column);

private:
    struct {
        decltype(TColumnData::OnDataToString) ToString;
        decltype(TColumnData::OnStringToData) ToData;
        decltype(TColumnData::OnDataCompare) Compare;
        decltype(TColumnData::OnSearchCompare) Search;
        decltype(TColumnData::OnEditButtonClick) Button;
        decltype(TColumnData::NewFilter) Filter;
        TColumnEditStyle Style;
    } before;
};
