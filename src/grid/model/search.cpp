#include "grid/model/search.h"

#include <cmath>

#include "base/ask.h"
#include "base/format.h"
#include "base/recent.h"
#include "grid/model/item_order.h"

namespace {

TDateRange SearchedRange(const TColumnData& column, const QString& text, int currentItem, const TLocale& locale) {
    const auto typed = ParseDateRange(text, locale);
    if (!typed || typed->From < 0) throw EGridError(Format(u"'%s' is not a valid date and time", text));
    if (typed->From >= 1) return *typed;
    // A time alone means that time on the day where the search begins.
    const TCellData current = currentItem < 0 ? TCellData() : column.GetCellData(currentItem);
    const double day = std::floor(current.IsNull() ? Now() : current.Float());
    return {day + typed->From, day + typed->To};
}

bool BeginSearch(TColumnData& column, TSearchStatus& status, int currentItem, const TLocale& locale) {
    try {
        status.Value = TCellData::Empty(column.DataType);
        if (column.OnBeginSearch) {
            column.OnBeginSearch(status);
            return true;
        }
        if (column.Options & coTextSearch) {
            if (status.Text.isEmpty()) Ask(akWarning, u"Нельзя искать по пустой строке"_s);
            return !status.Text.isEmpty();
        }
        if (column.DataType == cdtDateTime && !column.OnStringToData) {
            status.Range = SearchedRange(column, status.Text, currentItem, locale);
            status.Value = {status.Range.From, cdtDateTime};
        } else {
            status.Value = column.TextToData(status.Text, locale);
        }
        if (!status.Value.IsNull()) return true;
        status.Text.clear();
        Ask(akWarning, u"Не удалось определить значение для поиска"_s);
    } catch (const EError& e) {
        const QString text = std::exchange(status.Text, {});
        Ask(akWarning, Format(u"Неверная строка для поиска \"%s\": ", text) + e.Message);
    }
    return false;
}

bool Matches(const TColumnData& column, TSearchStatus& status, int item, const TLocale& locale) {
    if (column.OnSearchCompare) return column.OnSearchCompare(item, status);
    const TCellData cell = column.GetCellData(item);
    if (column.Options & coTextSearch)
        return column.GetCellText(cell, locale)
            .startsWith(status.Text, status.CaseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive);
    if (status.Value.DataType == cdtDateTime && !column.OnStringToData)
        return cell.DataType == cdtDateTime && !cell.IsNull() &&
               RoundedMsec(cell.Float()) >= RoundedMsec(status.Range.From) &&
               RoundedMsec(cell.Float()) <= RoundedMsec(status.Range.To);
    return CompareSearched(status.Value, cell, status.CaseSensitive) == 0;
}

}  // namespace

int SearchColumn(TColumnData& column, const QString& text, bool caseSensitive, bool restart, int currentItem,
                 const TLocale& locale) {
    TSearchStatus& status = column.SearchStatus();
    status.Text = text;
    status.CaseSensitive = caseSensitive;
    if (!text.isEmpty()) AddRecent(status.History, text);
    if (restart) status.Position = -1;
    if (!BeginSearch(column, status, currentItem, locale)) return -1;

    const auto end = [&](int found, int last) {
        if (column.OnEndSearch) column.OnEndSearch(last, status);
        return found;
    };
    const auto& items = column.Order.VisibleItems();
    if (currentItem < 0 || items.empty()) {
        Ask(akInfo, u"Искомая строка не найдена"_s);
        return end(-1, -1);
    }
    // The current item comes first only for a handler that may find one more place inside it.
    const int before = status.Position, start = std::max(0, column.Order.PositionOf(currentItem));
    const bool here = Matches(column, status, currentItem, locale);
    if (here && status.Position != before) return end(currentItem, currentItem);

    const int count = int(items.size());
    for (int step = 1; step < count; ++step) {
        const int item = items[(start + step) % count];
        status.Position = -1;
        if (Matches(column, status, item, locale)) return end(item, item);
    }
    status.Position = before;
    end(-1, -1);
    if (!here && before == -1)
        Ask(akInfo, u"Искомая строка не найдена"_s);
    else if (column.Order.OnItemRows)
        Ask(akInfo, u"Искомая строка найдена только в текущей записи"_s);
    else
        Ask(akInfo, u"Искомая строка найдена только в текущей ячейке"_s);
    return -1;
}

int FindNext(TColumnData& column, int currentItem, const TLocale& locale) {
    const TSearchStatus& status = column.SearchStatus();
    Assert(!status.Text.isEmpty(), u"nothing was searched for yet"_s);
    return SearchColumn(column, QString(status.Text), status.CaseSensitive, false, currentItem, locale);
}
