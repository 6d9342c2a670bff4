// Stops a query for which nobody waits any more, or that gives too much. Its worker looks up only between rows, and a
// query that computes before its first row would keep a core or the server busy for as long as the workstation runs.
#pragma once

#include <atomic>
#include <thread>

class QSqlDatabase;

// Watches from a thread of its own while it lives; the open database must outlive it. The interrupted call fails.
class TSqlInterrupt {
public:
    TSqlInterrupt(const QSqlDatabase& db, const std::atomic<bool>& abandoned);

    std::atomic<bool> Wanted = false;  // whether or not the query was abandoned

private:
    std::jthread watch;
};
