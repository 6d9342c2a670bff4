// No SQL runs in the window thread: a silent server holds a connection attempt for minutes, and a locked row holds a
// statement for ever. Each operation gets a thread that opens the database, does one transaction and closes it again.
// Nobody joins that thread; when it comes back too late, it rolls back. Only a commit that has begun cannot be called
// back, and the caller is told so.
#pragma once

#include <chrono>

#include "reports/database/sql_connection.h"

struct TSqlOperation {
    TSqlTarget Target;
    std::vector<TSqlStatement> Statements = {};  // without any, the database is only opened
    bool Writes = false;                         // otherwise nothing is committed
    std::shared_ptr<std::atomic<bool>> Abandoned = std::make_shared<std::atomic<bool>>(false);
    std::shared_ptr<std::atomic<bool>> Committing = std::make_shared<std::atomic<bool>>(false);
};

// Both give the rows of the last statement.
std::future<TReportRows> StartSql(TSqlOperation operation);
// Waits in an event loop that holds back clicks and keys, so alarms are listed and sounded meanwhile. Throws
// ESqlUnreachable when the time is up, and EAbort when the program ends.
TReportRows RunSql(TSqlOperation operation);

extern std::chrono::milliseconds SqlTimeLimit;

// A worker that hangs in a client library would hold the program's exit too.
bool AreSqlWorkersRunning();
