#include "reports/database/sql_connection.h"

#include <chrono>
#include <optional>
#include <thread>

#include <QDeadlineTimer>
#include <QSqlError>
#include <QSqlQuery>
#include <QSqlRecord>
#include <QTimeZone>
#include <QUuid>

#include "base/folders.h"
#include "base/format.h"
#include "base/log.h"
#include "base/text.h"
#include "reports/database/firebird.h"
#include "reports/database/sql_interrupt.h"

namespace {

QString SqlErrorText(const QSqlError& error) {
    return (error.databaseText().trimmed().isEmpty() ? error.text() : error.databaseText()).simplified();
}

bool TakeTargetItem(TSqlTarget& target, const QString& name, const QString& value) {
    const std::pair<QStringView, QString*> texts[] = {{u"driver", &target.Driver},
                                                      {u"host", &target.Host},
                                                      {u"db", &target.Database},
                                                      {u"user", &target.User},
                                                      {u"password", &target.Password}};
    for (const auto& [key, place] : texts) {
        if (!SameText(name, key)) continue;
        *place = value;
        return true;
    }
    bool isPort = false;
    if (SameText(name, u"port")) target.Port = value.toUShort(&isPort);
    return isPort;
}

}  // namespace

TSqlTarget TSqlTarget::Parse(const QString& text) {
    if (text.trimmed().isEmpty()) throw EError(u"строка соединения не задана"_s);
    TSqlTarget target;
    bool understood = true;
    for (const QString& item : text.trimmed().split(u';', Qt::SkipEmptyParts))
        understood &= item.contains(u'=') &&
                      TakeTargetItem(target, item.section(u'=', 0, 0).trimmed(), item.section(u'=', 1).trimmed());
    if (!understood || target.Driver.isEmpty() || target.Database.isEmpty())
        throw EError(u"строка соединения должна иметь вид driver=QPSQL;host=…;port=…;db=…;user=…;password=…"_s);
    target.Driver = target.Driver.toUpper();
    if (target.Driver == SqliteDriver) target.Database = ResolvePath(target.Database);
    return target;
}

TSqlConnection::TSqlConnection(const TSqlTarget& target) {
    if (!QSqlDatabase::isDriverAvailable(target.Driver))
        throw ESqlUnreachable(Format(u"драйвер %s не установлен", target.Driver));
    db = QSqlDatabase::addDatabase(target.Driver, QUuid::createUuid().toString());
    try {
        Open(target);
    } catch (const EError& e) {
        Close();
        throw ESqlUnreachable(e.Message);
    }
}

TSqlConnection::~TSqlConnection() {
    Close();
}

void TSqlConnection::Open(const TSqlTarget& target) {
    using namespace std::chrono_literals;
    db.setHostName(target.Host);
    db.setPort(target.Port);
    db.setDatabaseName(target.Database);
    // SQLite would make an empty file for a wrong name, and the reserve would never be asked.
    if (target.Driver == SqliteDriver) db.setConnectOptions(u"QSQLITE_OPEN_READONLY"_s);
    if (target.Driver == FirebirdDriver) StartFirebirdClient();

    // A Firebird file serves one process at a time, and each of ours holds it for one operation only.
    for (const QDeadlineTimer patience(3s); !db.open(target.User, target.Password);) {
        const QString text = SqlErrorText(db.lastError());
        const bool isHeld = IsFirebirdFileBusy(text);
        if (!isHeld || patience.hasExpired()) throw EError(isHeld ? u"файл занят другой программой"_s : text);
        std::this_thread::sleep_for(50ms);
    }
    // A server that keeps another time than the plant would take a report's period for one some hours off.
    if (target.Driver == PostgresDriver) {
        const QString zone = QString::fromLatin1(QTimeZone::systemTimeZoneId());
        if (QSqlQuery query(db); !query.exec(u"SET TIME ZONE "_s + QuotedStr(zone)))
            LogMessage(Format(u"PostgreSQL не знает часового пояса %s: %s", zone, SqlErrorText(query.lastError())),
                       llWarning);
    }
    // SQLite looks into its file only at the first statement.
    if (target.Driver == SqliteDriver) Run({u"PRAGMA schema_version"_s}, false);
}

void TSqlConnection::Close() {
    if (inTransaction) db.rollback();
    const QString name = db.connectionName();
    db = {};
    QSqlDatabase::removeDatabase(name);
}

void TSqlConnection::Begin(bool readOnly) {
    onlyReads = readOnly;
    inTransaction = db.transaction();
    if (!inTransaction) throw ESqlRefused(SqlErrorText(db.lastError()));
    if (readOnly && db.driverName() == PostgresDriver) {
        QSqlQuery query(db);  // not by Run: PostgreSQL cannot prepare this statement
        if (!query.exec(u"SET TRANSACTION READ ONLY"_s)) throw ESqlRefused(SqlErrorText(query.lastError()));
    }
}

TReportRows TSqlConnection::Run(const TSqlStatement& statement, const std::atomic<bool>& abandoned) {
    QSqlQuery query(db);
    // Forward only, the Firebird driver gives the one row of an INSERT … RETURNING again and again.
    query.setForwardOnly(onlyReads);
    std::optional<TSqlInterrupt> interrupt;
    if (onlyReads) interrupt.emplace(db, abandoned);
    const auto check = [&](bool isDone) {
        if (abandoned) throw EAbort();
        if (!isDone) throw ESqlRefused(SqlErrorText(query.lastError()));
    };
    check(query.prepare(statement.Sql));
    for (const QVariant& value : statement.Values) query.addBindValue(value);
    check(query.exec());
    if (statement.MustMeetRow && query.numRowsAffected() == 0)
        throw ESqlRefused(u"запись уже удалена из базы данных"_s);

    TReportRows result;
    const QSqlRecord columns = query.record();
    for (int i = 0; i < columns.count(); ++i) result.Columns << columns.fieldName(i);
    bool isTooLong = false;
    while (!columns.isEmpty() && !abandoned && query.next()) {
        isTooLong = onlyReads && result.Rows.size() == MostSqlRows;
        if (isTooLong) break;
        QVariantList& row = result.Rows.emplace_back();
        row.reserve(columns.count());
        for (int i = 0; i < columns.count(); ++i) row << query.value(i);
    }
    if (isTooLong || abandoned) {  // a driver may read all the rest when it ends a query, unless that is interrupted
        if (interrupt) interrupt->Wanted = true;
        query.finish();
    }
    if (isTooLong && !abandoned)
        throw ESqlRefused(
            Format(u"запрос дает больше %d строк; возможно, в нем не хватает условия, которое связывает таблицы",
                   MostSqlRows));
    check(!query.lastError().isValid());  // the end of the rows and a failure among them look alike to next()
    return result;
}

void TSqlConnection::Commit() {
    if (!db.commit()) throw ESqlRefused(SqlErrorText(db.lastError()));
    inTransaction = false;
}
