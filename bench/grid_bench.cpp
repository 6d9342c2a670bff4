// What a click costs in a list of a hundred thousand rows, beside the same click in Qt's own sorting and filtering
// model. The list asks its owner for every value, the proxy its source model. Then files and marks of a million
// rows, as the archive viewer has them.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QScrollBar>
#include <QSortFilterProxyModel>
#include <QTemporaryDir>

#include "bench_application.h"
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

// A million events in six editable columns, and a file to write them to.
struct TMillion : TTabListGrid {
    std::vector<TEventRow> Events = MakeEventRows(1'000'000);
    QTemporaryDir Folder;
    const QString File = Folder.filePath(u"rows"_s);

    template <class T>
    TColumnData& Add(TCellDataType type, const QString& name, T TEventRow::*field) {
        TColumnData& column = AddColumn(type, name, name, 150);
        column.Options |= coEditEnable;
        column.OnGetCellData = [=, this](int i) { return TCellData(Events[i].*field); };
        column.OnSetEditValue = [=, this](int i, const TCellData& v) {
            if constexpr (std::is_same_v<T, QString>)
                Events[i].*field = v.Text();
            else if constexpr (std::is_same_v<T, double>)
                Events[i].*field = v.Float();
            else
                Events[i].*field = int(v.Int());
        };
        return column;
    }

    TMillion() {
        TColumnData& time = Add(cdtDateTime, u"Time"_s, &TEventRow::Time);
        time.DateFormat = u"dd.mm.yyyy hh:nn:ss.zzz"_s;
        time.Options |= coKeyColumn;
        Add(cdtString, u"Name"_s, &TEventRow::Name);
        Add(cdtLongString, u"Text"_s, &TEventRow::Text);
        Add(cdtEnum, u"Level"_s, &TEventRow::Level).EnumValues =
            u"Норма Отладка Информация Предупреждение Ошибка Авария"_s.split(u' ');
        Add(cdtDouble, u"Value"_s, &TEventRow::Value);
        Add(cdtInt, u"Count"_s, &TEventRow::Count);
        SetOptions(goEditing | goMarking | goMarkColumn | goRowAdding);
        OnAddRow = [this] { return Events.emplace_back(), true; };
        SetItemCount(int(Events.size()));
        resize(1100, 800);
        show();
        QApplication::processEvents();
    }
};

void Export(benchmark::State& state) {
    TMillion grid;
    for (auto _ : state) grid.SaveVisibleRows(grid.File, ckSemicolon);
}

// Every line finds its row by the key and changes one value there; or the list is empty and every line adds a row.
void Import(benchmark::State& state, bool intoEmpty) {
    TMillion grid;
    grid.SaveVisibleRows(grid.File, ckSemicolon);
    const std::vector<TEventRow> saved = grid.Events;
    for (TEventRow& row : grid.Events) row.Value += 1;
    if (intoEmpty) grid.Events.clear(), grid.SetItemCount(0);
    for (auto _ : state) grid.ImportFromFile(grid.File, ckSemicolon);
    if (!std::ranges::equal(grid.Events, saved, {}, &TEventRow::Value, &TEventRow::Value))
        state.SkipWithError("the rows did not come back");
}

void MarkAllTwice(benchmark::State& state) {
    TMillion grid;
    for (auto _ : state) grid.MarkVisible(), grid.MarkVisible();
}

void SaveAllMarks(benchmark::State& state) {
    TMillion grid;
    grid.MarkVisible();
    for (auto _ : state) grid.SaveMarksToFile(grid.File);
}

void LoadMarksOverThemselves(benchmark::State& state) {
    TMillion grid;
    grid.MarkVisible();
    grid.SaveMarksToFile(grid.File);
    for (auto _ : state) grid.LoadMarksFromFile(grid.File);
}

void PaintLastMarkedPage(benchmark::State& state) {
    TMillion grid;
    grid.MarkVisible();
    grid.GotoItem(grid.ItemCount() - 1);
    for (auto _ : state) grid.repaint();
}

void Once(benchmark::internal::Benchmark* b) {
    b->Iterations(1)->Unit(benchmark::kMillisecond);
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

BENCHMARK(Export)->Apply(Once);
BENCHMARK_CAPTURE(Import, changed, false)->Apply(Once);
BENCHMARK_CAPTURE(Import, added, true)->Apply(Once);
BENCHMARK(MarkAllTwice)->Apply(Once);
BENCHMARK(SaveAllMarks)->Apply(Once);
BENCHMARK(LoadMarksOverThemselves)->Apply(Once);
BENCHMARK(PaintLastMarkedPage)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
