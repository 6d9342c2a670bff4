// The workstation's two databases (docs/databases.md). Neither stays open: each operation connects anew, so the one
// after a failure works as soon as the database is back. Both belong to the window thread.
#pragma once

#include <optional>

#include "reports/database/sql_worker.h"

// Templates of reports and their groups, sets of trends, employees; system_tables.h reads and writes them.
class TSystemDataClient {
public:
    void TakePlantSettings();
    // A local file, or "host:path" and "host/port:path" on a Firebird server; only a server asks for the user.
    void SetDbFileName(const QString& name, const QString& user = {}, const QString& password = {});
    bool Connect(bool showErrors = true) const;

    TReportRows Select(const TSqlStatement& statement) const;
    TReportRows Change(std::vector<TSqlStatement> statements) const;  // all or none
    TSqlTarget Target() const;                                        // throws when no file is set

private:
    TReportRows Run(TSqlOperation operation) const;

    TSqlTarget target;
};

// The plant's own figures, which only templates read.
class TTechDataClient {
public:
    // Finds out which answers, SQLInitStr or else ReserveSQLDB. All queries go there until Disconnect, so a report
    // never mixes the two.
    void Find();     // throws when neither does
    bool Connect();  // the same with a box
    bool TryConnect(const QString& connectionString);
    void Disconnect() { target.reset(); }
    TSqlTarget Target() const;  // throws while it is not connected

private:
    std::optional<TSqlTarget> target;
};

extern TSystemDataClient SystemDataClient;
extern TTechDataClient TechDataClient;

// Two report query services. With the first the technological database must be connected, as the workstation does for
// each report. The second takes both databases from the plant's settings when a query first needs them.
std::future<TReportRows> QueryDataClients(const TReportQuery& query);
std::future<TReportRows> QueryPlantDatabases(const TReportQuery& query);
