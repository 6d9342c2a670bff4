#include "grid/files/order_settings.h"

#include "grid/model/filter.h"
#include "grid/model/item_order.h"
#include "grid/model/search.h"

namespace {

TColumnData* LoadSortColumn(TItemOrder& order, const TSettings& from, QStringView name, QStringView direction) {
    TColumnData* column = order.FindColumn(from.GetStr(name));
    if (column) column->Ascending = from.GetBool(direction, true);
    return column;
}

void SaveSortColumn(const TColumnData* column, TSettings& to, QStringView name, QStringView direction) {
    to.SetStr(name, column ? column->Ident : QString());
    to.SetBool(direction, column && column->Ascending);
}

void LoadFilter(TColumnData& column, const TSettings& from) {
    if (!column.Filter() && !from.Has(u"Active")) return;
    TGridFilter* filter = column.GetFilter();
    if (!filter) return;
    filter->SetActive(false);
    filter->Load(from);
    filter->SetActive(from.GetBool(u"Active"));
    filter->LoadSettings();
    filter->SaveSettings();
}

}  // namespace

void LoadOrderSettings(TItemOrder& order, const TSettings& from, int kinds) {
    if (kinds & gsSorting) {
        TColumnData* first = LoadSortColumn(order, from, u"SortColumn", u"SortAscending");
        order.RestoreSort(first,
                          first ? LoadSortColumn(order, from, u"PrevSortColumn", u"PrevSortAscending") : nullptr);
    }
    if (kinds & gsFilters) {
        order.BeginFilterUpdate();
        for (int i = 0; i < order.ColumnCount(); ++i)
            LoadFilter(order.Column(i), from.Sub(u"Filters\\"_s + order.Column(i).Ident));
        order.EndFilterUpdate();
    }
    if (kinds & gsSearches)
        for (int i = 0; i < order.ColumnCount(); ++i) {
            TColumnData& column = order.Column(i);
            const TSettings store = from.Sub(u"Searchs\\"_s + column.Ident);
            if (store.Exists()) column.SearchStatus().History = store.GetStrings(u"SearchHistory");
        }
}

void SaveOrderSettings(const TItemOrder& order, TSettings& to, int kinds) {
    if (kinds & gsSorting) {
        SaveSortColumn(order.SortColumn(), to, u"SortColumn", u"SortAscending");
        SaveSortColumn(order.PrevSortColumn(), to, u"PrevSortColumn", u"PrevSortAscending");
    }
    for (int i = 0; i < order.ColumnCount(); ++i) {
        TColumnData& column = order.Column(i);
        if (kinds & gsFilters) {
            TSettings store = to.Sub(u"Filters\\"_s + column.Ident);
            if (column.Filter()) {
                column.Filter()->Save(store);
                store.SetBool(u"Active", column.Filter()->Active());
            } else {
                store.Remove(u"Active");
            }
        }
        if (kinds & gsSearches) {
            TSettings store = to.Sub(u"Searchs\\"_s + column.Ident);
            if (column.HasSearchHistory())
                store.SetStrings(u"SearchHistory", column.SearchStatus().History);
            else
                store.Erase();
        }
    }
}

bool HasFilterSettings(const TItemOrder& order, const TSettings& from) {
    for (int i = 0; i < order.ColumnCount(); ++i)
        if (from.Sub(u"Filters\\"_s + order.Column(i).Ident).Has(u"Active")) return true;
    return false;
}
