// One connection to an SQL database. Any of its calls may wait without limit, so it lives in a worker alone
// (sql_worker.h); what goes in and comes out are plain values.
#pragma once

#include <atomic>

#include <QSqlDatabase>

#include "base/errors.h"
#include "reports/report_query.h"

// The database could not be opened or gives no answer: asking it something else would fail alike.
class ESqlUnreachable : public EError {
    using EError::EError;
};

// The database is there, and has answered no.
class ESqlRefused : public EError {
    using EError::EError;
};

constexpr QStringView SqliteDriver = u"QSQLITE", PostgresDriver = u"QPSQL";

struct TSqlTarget {
    QString Driver = {}, Host = {};
    int Port = -1;
    QString Database = {}, User = {}, Password = {};
    bool IsOwnFile = false;  // the system database on this machine
    bool MayBeMade = false;  // at its first use, while it is missing

    // "driver=QPSQL;host=…;port=…;db=…;user=…;password=…". What it throws never quotes the text, for the password's
    // sake.
    static TSqlTarget Parse(const QString& text);
};

struct TSqlStatement {
    QString Sql;
    QVariantList Values = {};  // one for each "?"
    bool MustMeetRow = false;  // a change of a row that somebody has deleted meanwhile is a failure
};

class TSqlConnection {
public:
    explicit TSqlConnection(const TSqlTarget& target);  // opens; throws ESqlUnreachable
    ~TSqlConnection();                                  // what was not committed is rolled back
    TSqlConnection(const TSqlConnection&) = delete;

    void Begin(bool readOnly);
    TReportRows Run(const TSqlStatement& statement, const std::atomic<bool>& abandoned);
    void Commit();

private:
    void Open(const TSqlTarget& target);
    void Close();

    QSqlDatabase db;
    bool inTransaction = false, onlyReads = false;
};
