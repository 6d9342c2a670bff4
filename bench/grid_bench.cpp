// What a click costs in a list of a hundred thousand rows, beside the same click in Qt's own sorting and filtering
// model. The list asks its owner for every value, the proxy its source model.
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QSortFilterProxyModel>
#include <QStandardItemModel>

#include "grid/filter.h"
#include "grid/item_order.h"
#include "grid_rows.h"

namespace {

enum TColumnKind { ckText, ckNumber, ckTime };

const std::vector<TEventRow>& Rows() {
    static const std::vector<TEventRow> rows = MakeEventRows(100'000);
    return rows;
}

struct TList : TItemOrder {
    TList() {
        AddColumn(cdtString, u"Name"_s, u"Узел"_s).OnGetCellData = [](int i) { return TCellData(Rows()[i].Name); };
        AddColumn(cdtInt, u"Count"_s, u"Счёт"_s).OnGetCellData = [](int i) { return TCellData(Rows()[i].Count); };
        AddColumn(cdtDateTime, u"Time"_s, u"Время"_s).OnGetCellData = [](int i) { return TCellData(Rows()[i].Time); };
        SetItemCount(int(Rows().size()));
    }
};

class TSource : public QAbstractTableModel {
public:
    int rowCount(const QModelIndex& = {}) const override { return int(Rows().size()); }
    int columnCount(const QModelIndex& = {}) const override { return 3; }
    QVariant data(const QModelIndex& at, int role) const override {
        if (role != Qt::DisplayRole) return {};
        const TEventRow& row = Rows()[at.row()];
        return at.column() == ckText ? QVariant(row.Name) : at.column() == ckNumber ? QVariant(row.Count) : row.Time;
    }
};

void Sort(benchmark::State& state, TColumnKind kind) {
    TList list;
    for (auto _ : state) {
        list.ClearSort(false);
        list.RestoreSort(nullptr, nullptr);
        list.SortByColumn(list.Column(kind), true);
        state.PauseTiming();
        list.ClearSort(true);
        list.RestoreSort(nullptr, nullptr);
        state.ResumeTiming();
    }
}

void ProxySort(benchmark::State& state, TColumnKind kind) {
    TSource source;
    QSortFilterProxyModel proxy;
    proxy.setSourceModel(&source);
    proxy.setDynamicSortFilter(false);
    proxy.setSortCaseSensitivity(Qt::CaseInsensitive);
    for (auto _ : state) {
        proxy.sort(kind);
        state.PauseTiming();
        proxy.sort(-1);
        state.ResumeTiming();
    }
}

void Filter(benchmark::State& state) {
    TList list;
    auto& filter = static_cast<TGridStringFilter&>(*list.Column(ckText).GetFilter());
    for (auto _ : state) {
        filter.Apply(u"насос"_s, false, false);
        state.PauseTiming();
        filter.SetActive(false);
        state.ResumeTiming();
    }
}

void ProxyFilter(benchmark::State& state) {
    TSource source;
    QSortFilterProxyModel proxy;
    proxy.setSourceModel(&source);
    proxy.rowCount();
    proxy.setFilterCaseSensitivity(Qt::CaseInsensitive);
    for (auto _ : state) {
        proxy.setFilterRegularExpression(u"^насос"_s);
        state.PauseTiming();
        proxy.setFilterRegularExpression(QString());
        state.ResumeTiming();
    }
}

}  // namespace

BENCHMARK_CAPTURE(Sort, text, ckText)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ProxySort, text, ckText)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sort, number, ckNumber)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ProxySort, number, ckNumber)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sort, time, ckTime)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ProxySort, time, ckTime)->Unit(benchmark::kMillisecond);
BENCHMARK(Filter)->Unit(benchmark::kMillisecond);
BENCHMARK(ProxyFilter)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
