// Serves the queries of reports from one SQLite file, for tests and bench programs that have no workstation around
// them.
#pragma once

#include <thread>

#include <QScopeGuard>
#include <QSqlDatabase>
#include <QSqlError>
#include <QSqlQuery>
#include <QSqlRecord>
#include <QUuid>

#include "base/errors.h"
#include "base/text.h"
#include "reports/report_query.h"

inline TReportRows RunOnSqlite(const QString& fileName, const TReportQuery& query, bool isReadOnly = true) {
    const QString connection = QUuid::createUuid().toString();
    const auto remove = qScopeGuard([&] { QSqlDatabase::removeDatabase(connection); });
    QSqlDatabase database = QSqlDatabase::addDatabase(u"QSQLITE"_s, connection);
    database.setDatabaseName(fileName);
    if (isReadOnly) database.setConnectOptions(u"QSQLITE_OPEN_READONLY"_s);
    if (!database.open()) throw EError(database.lastError().text());

    QSqlQuery statement(database);
    statement.setForwardOnly(true);
    if (!statement.prepare(query.Sql)) throw EError(statement.lastError().text());
    for (const QVariant& value : query.Values) statement.addBindValue(value);
    statement.exec();
    TReportRows answer;
    for (int i = 0; i < statement.record().count(); ++i) answer.Columns << statement.record().fieldName(i);
    while (!*query.Cancelled && statement.next()) {
        QVariantList& row = answer.Rows.emplace_back();
        for (int i = 0; i < answer.Columns.size(); ++i) row << statement.value(i);
    }
    if (statement.lastError().isValid()) throw EError(statement.lastError().text());
    return answer;
}

inline TReportQueryService SqliteReportService(const QString& fileName) {
    return [fileName](const TReportQuery& query) {
        std::packaged_task<TReportRows()> task([=] { return RunOnSqlite(fileName, query); });
        std::future<TReportRows> answer = task.get_future();
        std::thread(std::move(task)).detach();
        return answer;
    };
}
