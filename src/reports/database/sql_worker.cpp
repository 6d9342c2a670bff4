#include "reports/database/sql_worker.h"

#include <thread>

#include "base/text.h"
#include "reports/database/firebird.h"
#include "widgets/waiting.h"

using namespace std::chrono_literals;

std::chrono::milliseconds SqlTimeLimit = 4s;

namespace {

std::atomic<int> runningSqlWorkers = 0;

TReportRows CarryOut(const TSqlOperation& operation) {
    if (operation.Target.IsOwnFile) MakeSystemDbIfMissing(operation.Target);
    TSqlConnection connection(operation.Target);
    TReportRows rows;
    if (operation.Statements.empty()) return rows;
    if (*operation.Abandoned) throw EAbort();
    connection.Begin(!operation.Writes);
    for (const TSqlStatement& statement : operation.Statements) rows = connection.Run(statement, *operation.Abandoned);
    if (!operation.Writes) return rows;
    // In this order, a caller who gives up either stops the commit or learns that it has begun.
    *operation.Committing = true;
    if (*operation.Abandoned) throw EAbort();
    connection.Commit();
    return rows;
}

}  // namespace

std::future<TReportRows> StartSql(TSqlOperation operation) {
    std::packaged_task<TReportRows()> task([operation = std::move(operation)] { return CarryOut(operation); });
    std::future<TReportRows> result = task.get_future();
    ++runningSqlWorkers;
    std::thread([task = std::move(task)]() mutable {
        task();
        --runningSqlWorkers;
    }).detach();
    return result;
}

TReportRows RunSql(TSqlOperation operation) {
    const auto abandoned = operation.Abandoned, committing = operation.Committing;
    std::future<TReportRows> result = StartSql(std::move(operation));
    const auto isReady = [&result] { return result.wait_for(0s) == std::future_status::ready; };
    const TWaitEnd end = WaitInEvents(isReady, SqlTimeLimit);
    if (end == weReady) return result.get();
    *abandoned = true;
    if (end == weProgramEnds) throw EAbort();
    if (*committing) throw ESqlUnreachable(u"база данных не отвечает; изменение могло сохраниться, проверьте его"_s);
    throw ESqlUnreachable(u"база данных не отвечает"_s);
}

bool AreSqlWorkersRunning() {
    return runningSqlWorkers > 0;
}
