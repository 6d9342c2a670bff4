// What a click costs in a list of a hundred thousand rows, beside the same click in Qt's own sorting and filtering
// model. The list asks its owner for every value, the proxy its source model.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QScrollBar>
#include <QSortFilterProxyModel>
#include <QStandardItemModel>

#include "grid/model/filter.h"
#include "grid/view/tab_list_grid.h"
#include "grid_rows.h"

namespace {

enum TColumnKind { ckText, ckNumber, ckTime };

const std::vector<TEventRow>& Rows() {
    static const std::vector<TEventRow> rows = MakeEventRows(100'000);
    return rows;
}

void Declare(TItemOrder& list) {
    list.AddColumn(cdtString, u"Name"_s, u"Узел"_s, 200).OnGetCellData = [](int i) {
        return TCellData(Rows()[i].Name);
    };
    list.AddColumn(cdtInt, u"Count"_s, u"Счёт"_s, 200).OnGetCellData = [](int i) { return TCellData(Rows()[i].Count); };
    list.AddColumn(cdtDateTime, u"Time"_s, u"Время"_s, 200).OnGetCellData = [](int i) {
        return TCellData(Rows()[i].Time);
    };
    list.SetItemCount(int(Rows().size()));
}

struct TList : TItemOrder {
    TList() { Declare(*this); }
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

// A page further, painted: what a held Page Down costs for each step.
void Scroll(benchmark::State& state) {
    TTabListGrid grid;
    Declare(grid.Items);
    grid.resize(1100, 800);
    grid.show();
    QApplication::processEvents();
    QScrollBar* bar = grid.verticalScrollBar();
    for (auto _ : state) {
        bar->setValue((bar->value() + 37) % bar->maximum());
        grid.viewport()->repaint();
    }
}

// The whole way of a click on a caption: sorting, finding the place again and painting.
void ClickToSort(benchmark::State& state) {
    TTabListGrid grid;
    Declare(grid.Items);
    grid.resize(1100, 800);
    grid.show();
    QApplication::processEvents();
    for (auto _ : state) {
        grid.Items.RestoreSort(nullptr, nullptr);
        grid.Items.SortByColumn(grid.Items.Column(ckNumber), true);
        grid.viewport()->repaint();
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

BENCHMARK(Scroll)->Unit(benchmark::kMillisecond);
BENCHMARK(ClickToSort)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
