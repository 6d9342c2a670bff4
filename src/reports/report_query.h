// How the queries of a template reach the databases. The engine knows no driver: a program that has databases installs
// a service, and a test installs a table of answers.
#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <memory>
#include <vector>

#include <QStringList>
#include <QVariantList>

#include "base/scoped.h"

enum TReportDatabase : quint8 { rdTechnological, rdSystem };

struct TReportQuery {
    TReportDatabase Database = rdTechnological;
    QString Sql;          // one statement that begins with SELECT or WITH; a "?" stands for each value
    QVariantList Values;  // to be bound in this order; moments are texts already

    // Set when nobody waits for the answer any more; the query is then stopped.
    std::shared_ptr<std::atomic<bool>> Cancelled = std::make_shared<std::atomic<bool>>(false);
};

// More than any report prints. A query that forgets a join gives thousands of millions, and would take all memory.
constexpr size_t MostSqlRows = 100'000;

struct TReportRows {
    QStringList Columns;
    std::vector<QVariantList> Rows;  // as the driver gives them
};

// Called in the window thread, and returns at once. The query runs in a worker, in a transaction that is rolled back,
// read-only where the driver can; a failure is an EError in the future. The future comes from a promise or a packaged
// task, never from std::async: a cancelled report drops it and must not wait.
using TReportQueryService = std::function<std::future<TReportRows>(const TReportQuery&)>;

TReportQueryService SetReportQueryService(TReportQueryService service);  // returns the one before
using TReportQueryScope = TInstalled<SetReportQueryService>;

std::future<TReportRows> StartReportQuery(const TReportQuery& query);  // throws when the program has no service
