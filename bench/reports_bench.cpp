// A ruled table of six columns from a query to a PDF file. Limits: 10,000 rows in 3 s, 100,000 in 30 s; a screenful of
// the preview in 50 ms, however long the report. "longest_slice_ms" is how long events had to wait.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QTimer>

#include "bench_application.h"
#include "reports/report.h"
#include "reports/windows/pages_view.h"
#include "support/sqlite_reports.h"

namespace {

constexpr char longTemplate[] = R"(
<report version="1" size="9">
  <query name="q">
    WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I &lt; :Count)
    SELECT I, datetime('2026-01-01', I || ' minutes') AS T, 'Мельница ' || (I % 7) AS UNIT, I * 0.37 AS V,
           CASE WHEN I % 20 = 0 THEN 'Остановлена по блокировке: давление масла ниже нормы' ELSE 'В работе' END AS STATE
    FROM N
  </query>
  <body>
    <h2>Журнал</h2>
    <table widths="8 20 17 13 30 12">
      <thead><tr><td>№</td><td>Время</td><td>Агрегат</td><td>Расход</td><td>Состояние</td><td>Часы</td></tr></thead>
      <rows data="q"><tr>
        <td align="right">[I]</td><td>[T|dd.mm.yy hh:nn:ss]</td><td>[UNIT]</td><td align="right">[V|#,##0.00]</td>
        <td>[STATE]</td><td align="right">[HRS(V)]</td>
      </tr></rows>
    </table>
  </body>
  <footer align="right">Страница [Page] из [TotalPages]</footer>
</report>)";

void LoadLongReport(TReport& report, qint64 rows) {
    report.LoadTemplate(longTemplate);
    report.OnGetValue = [rows](const QString&) { return TReportValue(rows); };
}

void ReportToPdf(benchmark::State& state) {
    const QTemporaryDir folder;
    TReport report;
    LoadLongReport(report, state.range());
    QElapsedTimer sinceEvents;
    qint64 longestSlice = 0;
    QTimer pulse;
    pulse.callOnTimeout([&] { longestSlice = std::max(longestSlice, sinceEvents.restart()); });
    pulse.start(1);
    sinceEvents.start();
    for (auto _ : state) report.Export(folder.filePath(u"report.pdf"_s));
    state.counters["longest_slice_ms"] = double(std::max(longestSlice, sinceEvents.elapsed()));
    state.counters["kB"] = double(QFileInfo(folder.filePath(u"report.pdf"_s)).size() / 1000);
}

void PreviewScreenful(benchmark::State& state) {
    TReport report;
    LoadLongReport(report, state.range());
    TReportPagesView view;
    view.resize(900, 1000);
    view.ShowReport(report.Prepare());
    int page = 0;
    for (auto _ : state) {
        view.GoToPage(page++ % 100);
        benchmark::DoNotOptimize(view.grab());
    }
}

}  // namespace

BENCHMARK(ReportToPdf)->Arg(10'000)->Arg(100'000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(PreviewScreenful)->Arg(10'000)->Iterations(50)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    const TReportQueryScope queries(SqliteReportService(u":memory:"_s));
    benchmark::RunSpecifiedBenchmarks();
}
