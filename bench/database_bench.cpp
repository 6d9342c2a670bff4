// From the menu's command to the painted window, for each window on a system database of 200 reports and 200 curves.
// The limit is 300 ms.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

#include "base/folders.h"
#include "base/format.h"
#include "bench_application.h"
#include "reports/database/data_clients.h"
#include "reports/database/firebird.h"
#include "runner/paperwork/employee_select.h"
#include "runner/paperwork/reports_manager.h"
#include "runner/paperwork/reports_register.h"
#include "runner/paperwork/reports_select.h"
#include "runner/trend_sets/trends_filter.h"

namespace {

void FillDatabase() {
    std::vector<TSqlStatement> rows{{u"INSERT INTO SYS_TOPICS VALUES (1, 'Помол')"_s},
                                    {u"INSERT INTO GRAPH VALUES (1, 'Мельница')"_s}};
    for (int id = 1; id <= 200; ++id) {
        rows.push_back(
            {u"INSERT INTO REPORTS VALUES (?, ?, 'now', ?)"_s, {id, Format(u"Отчет %d", id), QByteArray(10'000, 'x')}});
        rows.push_back({u"INSERT INTO REPORTS_DST VALUES (?, 1, 1, 0)"_s, {id}});
        rows.push_back({u"INSERT INTO GRAPH_ITEMS VALUES (1, ?, ?, 2)"_s, {id, id}});
        rows.push_back({u"INSERT INTO EMPLOYEE VALUES (?, ?, 1)"_s, {id, Format(u"Машинист %d", id)}});
    }
    SystemDataClient.Change(std::move(rows));
}

// Closes each dialog as soon as it has been painted.
class TDialogCloser final : public QObject {
    bool eventFilter(QObject* watched, QEvent* e) override {
        auto* dialog = qobject_cast<QDialog*>(watched);
        if (dialog && e->type() == QEvent::Paint)
            QMetaObject::invokeMethod(dialog, &QDialog::reject, Qt::QueuedConnection);
        return false;
    }
};

void Open(benchmark::State& state, void (*command)()) {
    for (auto _ : state) command();
}

void Employee() {
    QString name;
    SelectShiftEmployee(name, {});
}

void Selection() {
    TParams params;
    QString name;
    int copies = 1;
    QByteArray body;
    SelectReport(nullptr, 1, params, name, copies, body);
}

void TrendSets() {
    TGraphObj graph;
    Edit_GraphList(graph, nullptr);
}

}  // namespace

int main(int argc, char** argv) {
    PrepareFirebirdEnvironment();
    QApplication app = BenchApplication(argc, argv);
    app.setQuitOnLastWindowClosed(false);
    TDialogCloser closer;
    app.installEventFilter(&closer);
    const QTemporaryDir folder;
    SetSettingsFolder(folder.path());
    SystemDataClient.SetDbFileName(folder.filePath(u"system.fdb"_s));
    FillDatabase();

    const std::pair<const char*, void (*)()> windows[] = {{"Open/Employee", Employee},
                                                          {"Open/Selection", Selection},
                                                          {"Open/Register", [] { ShowReportsRegister(nullptr); }},
                                                          {"Open/Groups", [] { ShowReportGroups(nullptr); }},
                                                          {"Open/TrendSets", TrendSets}};
    for (const auto& [name, command] : windows)
        benchmark::RegisterBenchmark(name, Open, command)->UseRealTime()->Unit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
}
