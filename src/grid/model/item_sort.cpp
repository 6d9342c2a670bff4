#include "grid/model/item_sort.h"

#include <algorithm>
#include <array>
#include <bit>
#include <span>

#include "grid/model/collate.h"
#include "grid/model/column.h"

namespace {

// An item with the number that its value sorts by. A text's number is its first eight letters; the others follow at
// Rest, eight by eight.
struct TKeyed {
    quint64 Key;
    int Item;
    quint32 Rest;
};
using TKeys = std::vector<TKeyed>;

constexpr quint64 topBit = quint64(1) << 63;

quint64 OrderedKey(double v) {
    if (std::isnan(v)) return UINT64_MAX;
    const auto bits = std::bit_cast<quint64>(v + 0.0);  // -0 equals 0
    return bits & topBit ? ~bits : bits | topBit;
}
quint64 OrderedKey(TIntPair p) {
    return quint64(p.Major) << 16 | quint16(p.Minor + 1);
}

TKeyed MakeKey(const TCellData& cell, int item, std::vector<quint64>& words, size_t items) {
    if (const auto* text = std::get_if<QString>(&cell.Value)) {
        if (words.empty()) words.reserve(items * 3);
        const size_t at = words.size();
        AppendTextKey(*text, words);
        return {words[at], item, quint32(at + 1)};
    }
    if (const auto* whole = std::get_if<qint64>(&cell.Value)) return {quint64(*whole) ^ topBit, item, 0};
    if (const auto* real = std::get_if<double>(&cell.Value)) return {OrderedKey(*real), item, 0};
    if (const auto* pair = std::get_if<TIntPair>(&cell.Value)) return {OrderedKey(*pair), item, 0};
    return {0, item, 0};
}

// A radix sort, some bits at a time from the lowest: it makes no comparison at all.
void SortByKey(std::span<TKeyed> keys, TKeys& spare) {
    quint64 differing = 0;
    for (const TKeyed& k : keys) differing |= k.Key ^ keys.front().Key;
    const int bits = keys.size() < 5000 ? 8 : 11;  // more would cost a small list more than they save
    const quint64 mask = (1 << bits) - 1;
    std::vector<quint32> start;
    std::span<TKeyed> from = keys, to(spare.data(), keys.size());
    for (int shift = 0; shift < 64; shift += bits) {
        if (!(differing >> shift & mask)) continue;
        start.assign(mask + 1, 0);
        for (const TKeyed& k : from) ++start[k.Key >> shift & mask];
        quint32 sum = 0;
        for (quint32& n : start) sum += std::exchange(n, sum);
        for (const TKeyed& k : from) to[start[k.Key >> shift & mask]++] = k;
        std::swap(from, to);
    }
    if (from.data() != keys.data()) std::copy(from.begin(), from.end(), keys.begin());
}

// Sorts by the first eight letters, then each run of texts that begin alike by their next eight.
void SortTexts(std::span<TKeyed> keys, TKeys& spare, const std::vector<quint64>& words) {
    if (keys.size() < 100) {
        std::stable_sort(keys.begin(), keys.end(), [&](const TKeyed& a, const TKeyed& b) {
            if (a.Key != b.Key || !(a.Key & 0xFF)) return a.Key < b.Key;
            const quint64 *p = &words[a.Rest], *q = &words[b.Rest];
            while (*p == *q && (*p & 0xFF)) ++p, ++q;
            return *p < *q;
        });
        return;
    }
    SortByKey(keys, spare);
    for (size_t from = 0, to; from < keys.size(); from = to) {
        const quint64 key = keys[from].Key;
        for (to = from + 1; to < keys.size() && keys[to].Key == key;) ++to;
        if (to - from == 1 || !(key & 0xFF)) continue;
        const auto alike = keys.subspan(from, to - from);
        for (TKeyed& k : alike) k.Key = words[k.Rest++];
        SortTexts(alike, spare, words);
    }
}

}  // namespace

void SortItems(std::vector<int>& items, const TColumnData& column) {
    // A descending sort is an ascending one between two reversals, so that equal values keep their order.
    if (!column.Ascending) std::reverse(items.begin(), items.end());
    if (column.OnDataCompare) {
        std::stable_sort(items.begin(), items.end(), [&](int a, int b) { return column.OnDataCompare(a, b) < 0; });
    } else {
        // Values of different kinds stand apart, in the order of their types. Usually there is one, and empty cells.
        std::array<TKeys, CellKinds> kinds;
        std::vector<quint64> words;
        for (int item : items) {
            const TCellData cell =
                column.OnSortRank ? TCellData(column.OnSortRank(item), cdtSignedInt) : column.GetCellData(item);
            if (cell.DataType == cdtOwner && !cell.IsNull()) column.ThrowNoCompare();
            TKeys& keys = kinds[KindOf(cell)];
            if (keys.empty()) keys.reserve(items.size());
            keys.push_back(MakeKey(cell, item, words, items.size()));
        }
        TKeys spare(items.size());
        auto out = items.begin();
        for (TKeys& keys : kinds) {
            if (keys.empty()) continue;
            if (&keys == &kinds[KindOf(cdtString)] || &keys == &kinds[KindOf(cdtLongString)])
                SortTexts(keys, spare, words);
            else
                SortByKey(keys, spare);
            for (const TKeyed& k : keys) *out++ = k.Item;
        }
    }
    if (!column.Ascending) std::reverse(items.begin(), items.end());
}
