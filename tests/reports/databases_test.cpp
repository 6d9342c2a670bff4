// The two databases, on the embedded Firebird and on SQLite: what they keep, and what comes of it when they fail.
#include <csignal>
#include <ctime>

#include <QDir>
#include <QTimer>

#include "base/disk_file.h"
#include "support/served_plant.h"
#include "support/system_db.h"

namespace {

using namespace std::chrono_literals;

struct Databases : TSystemDbTest {
    QString MakeSqlite(const QString& name) const {
        const QString file = folder.filePath(name);
        EXPECT_EQ(QProcess::execute(u"sqlite3"_s, {file, Format(u"CREATE TABLE T AS SELECT '%s' AS NAME", name)}), 0);
        return u"driver=QSQLITE;db="_s + file;
    }
    static TReportRows Query(const QString& sql, TReportDatabase database = rdTechnological) {
        return QueryDataClients({.Database = database, .Sql = sql, .Values = {}}).get();
    }
};

TEST_F(Databases, AMissingFileIsMadeAndKeepsNamesAndBytesWhole) {
    const TStoredReport report{0, u"'; DROP TABLE \"Смена\" "_s + QString(233, u'я'),
                               JoinDateTime({2024, 3, 31, 2, 30, 59}),
                               QByteArray("\0\xFF\x98\r\n", 5).repeated(50'000)};
    ASSERT_EQ(report.Name.size(), 255);
    const TStoredReport stored = DbReport(DbAddReport(report));
    EXPECT_EQ(stored.Name, report.Name);
    EXPECT_EQ(stored.Edited, report.Edited);
    EXPECT_TRUE(stored.Body == report.Body);
    EXPECT_EQ(QDir(folder.path()).entryList({u"*.fdb*"_s}, QDir::Files).size(), 1);

    EXPECT_THROW(DbAddReport({0, report.Name + u' '}), EError);
    for (const QString& name : {QString(81, u'я'), QString(400, u'z'), u"水"_s})
        EXPECT_THROW(DbAddTrendSet(name), EError);
    DbAddTrendSet(QString(80, u'я'));
    EXPECT_EQ(Column(u"SELECT GRAPHNAME FROM GRAPH"_s), QStringList{QString(80, u'я')});

    struct sigaction terminate;
    sigaction(SIGTERM, nullptr, &terminate);
    EXPECT_EQ(terminate.sa_handler, SIG_DFL) << "the program must still end by this signal";
}

TEST_F(Databases, AFileThatHasVanishedIsNeverMadeAnew) {
    DbAddTrendSet(u"old"_s);
    ASSERT_TRUE(QFile::rename(dbFile, dbFile + u".away"_s));
    EXPECT_THROW(DbAddTrendSet(u"lost"_s), ESqlUnreachable);
    EXPECT_FALSE(SystemDataClient.Connect());
    EXPECT_EQ(asked, QStringList{u"Ошибка соединения с системной БД: файл "_s + dbFile + u" не найден"_s});
    ASSERT_TRUE(QFile::rename(dbFile + u".away"_s, dbFile)) << "nothing stands in its place";
    EXPECT_EQ(DbTrendSets().at(0).Name, u"old"_s);
}

TEST_F(Databases, WhatCannotBeOpenedIsToldAndLeftAsItIs) {
    WriteWholeFile(dbFile, "damaged");
    for (const QString& name : {dbFile, folder.filePath(u"no/system.fdb"_s), u"127.0.0.1/1:/srv/system.fdb"_s}) {
        SystemDataClient.SetDbFileName(name, u"SYSDBA"_s, u"secret"_s);
        EXPECT_FALSE(SystemDataClient.Connect(false));
        EXPECT_FALSE(SystemDataClient.Connect());
    }
    EXPECT_EQ(asked.filter(u"Ошибка соединения с системной БД: "_s).size(), 3);
    EXPECT_TRUE(asked.value(2).contains(u"network"));
    EXPECT_EQ(logged, asked);
    EXPECT_EQ(ReadWholeFile(dbFile), "damaged");
    EXPECT_FALSE(QFile::exists(folder.filePath(u"no"_s)));

    SystemDataClient.SetDbFileName({});
    EXPECT_FALSE(SystemDataClient.Connect());
    EXPECT_EQ(asked.last(), u"Не задан файл системной базы данных."_s);
}

TEST_F(Databases, ALockedRowIsGivenUpWhileEventsGoOnAndItsChangeNeverComes) {
    const int set = DbAddTrendSet(u"old"_s);
    {
        TSqlConnection other(SystemDataClient.Target());
        other.Begin(false);
        other.Run({u"UPDATE GRAPH SET GRAPHNAME='held'"_s}, false);
        const TScoped hurry(SqlTimeLimit, 500ms);
        bool served = false;
        QTimer::singleShot(0, [&served] { served = true; });
        EXPECT_THROW(DbRenameTrendSet(set, u"late"_s), ESqlUnreachable);
        EXPECT_TRUE(served && AreSqlWorkersRunning());
    }
    ASSERT_TRUE(Until([] { return !AreSqlWorkersRunning(); }));
    EXPECT_EQ(DbTrendSets().at(0).Name, u"old"_s);
}

TEST_F(Databases, ACommitThatHangsIsNotCalledAFailure) {
    DbAddTrendSet(u"old"_s);
    Sql(u"CREATE TRIGGER SLOW ON TRANSACTION COMMIT AS BEGIN UPDATE GRAPH SET GRAPHNAME='met'; END"_s);
    {
        TSqlConnection other(SystemDataClient.Target());
        other.Begin(false);
        other.Run({u"UPDATE GRAPH SET GRAPHNAME='held'"_s}, false);
        const TScoped hurry(SqlTimeLimit, 500ms);
        // On a loaded machine an attempt may be given up before its commit; such a one stores nothing.
        ASSERT_TRUE(Until([] {
            try {
                Sql(u"INSERT INTO EMPLOYEE VALUES (1, 'late', 1)"_s);
            } catch (const ESqlUnreachable& e) {
                return e.Message.contains(u"могло сохраниться");
            }
            return false;
        }));
    }
    ASSERT_TRUE(Until([] { return !AreSqlWorkersRunning(); }));
    EXPECT_EQ(Column(u"SELECT EMPLOYEENAME FROM EMPLOYEE"_s), QStringList{u"late"_s});
}

TEST_F(Databases, AFileThatAnotherProgramHoldsIsWaitedFor) {
    ASSERT_TRUE(SystemDataClient.Connect());
    QProcess holder;
    holder.start(u"isql-fb"_s, {u"-user"_s, u"SYSDBA"_s, dbFile});
    holder.write("SELECT 'holds' FROM RDB$DATABASE;\n");
    ASSERT_TRUE(Until([&] { return holder.readAll().contains("holds"); }));
    EXPECT_FALSE(SystemDataClient.Connect());
    EXPECT_TRUE(asked.value(0).endsWith(u"файл занят другой программой")) << asked.value(0).toStdString();
    QTimer::singleShot(300, &holder, &QProcess::closeWriteChannel);
    EXPECT_TRUE(SystemDataClient.Connect());
    holder.waitForFinished();
}

TEST_F(Databases, AGroupHasOneDefaultAndAFailedChangeLeavesNoPart) {
    Sql(u"INSERT INTO SYS_TOPICS SELECT 1, 'A' FROM RDB$DATABASE UNION SELECT 2, 'B' FROM RDB$DATABASE"_s);
    const int first = DbAddReport({0, u"1"_s}), second = DbAddReport({0, u"2"_s});
    for (const auto& [group, report] : {std::pair{1, first}, {2, first}, {1, second}}) {
        DbAddReportToGroup(group, report);
        DbSetDefaultReport(group, report, true);
    }
    const auto marks = [] {
        return Column(u"SELECT ISDEFAULT FROM REPORTS_DST ORDER BY TOPICID, REPORTID"_s).join(u""_s);
    };
    EXPECT_EQ(marks(), u"011"_s);
    DbDeleteReport(first);
    EXPECT_THROW(DbSetDefaultReport(1, first, true), ESqlRefused);
    EXPECT_EQ(marks(), u"1"_s);
}

TEST_F(Databases, TwoWorkstationsRecordOneShiftAtOnce) {
    ASSERT_TRUE(SystemDataClient.Connect());
    TSqlConnection other(SystemDataClient.Target());
    other.Begin(false);
    other.Run({u"INSERT INTO EMPLOYEE_ARCH VALUES (1, '2024-05-01 20:00:00', '2024-05-02 08:00:00')"_s}, false);
    QTimer::singleShot(500, [&other] { other.Commit(); });
    DbRecordShift(2, {JoinDateTime({2024, 5, 1, 19, 59, 59, 999}), JoinDateTime({2024, 5, 2, 8})});
    EXPECT_EQ(Column(u"SELECT EMPLOYEEID FROM EMPLOYEE_ARCH"_s), QStringList{u"2"_s});
}

TEST_F(Databases, TheReserveTakesOverAndNoPasswordIsTold) {
    EXPECT_FALSE(TechDataClient.Connect());
    EXPECT_TRUE(asked.takeFirst().startsWith(u"Не задана строка"));

    WriteWholeFile(folder.filePath(u"damaged.db"_s), QByteArray(4096, 'x'));
    PlantSettings.ReserveSQLDB = MakeSqlite(u"reserve"_s);
    const QString failing[] = {{},
                               u"Provider=Old;Password=secret"_s,
                               u"driver=QPSQL;db=x;password=very;secret"_s,
                               u"driver=QNONE;db=x;password=secret"_s,
                               u"driver=QPSQL;host=127.0.0.1;port=1;db=x;password=secret"_s,
                               u"driver=QSQLITE;db="_s + folder.filePath(u"missing.db"_s),
                               u"driver=QSQLITE;db="_s + folder.filePath(u"damaged.db"_s)};
    for (const QString& main : failing) {
        PlantSettings.SQLInitStr = main;
        ASSERT_TRUE(TechDataClient.Connect());
        EXPECT_EQ(Query(u"SELECT NAME FROM T"_s).Rows.at(0).at(0).toString(), u"reserve"_s) << main.toStdString();
        TechDataClient.Disconnect();
    }
    EXPECT_EQ(logged.size(), std::ssize(failing));
    EXPECT_TRUE(logged.filter(u"secret"_s).isEmpty() && asked.isEmpty());
    EXPECT_THROW(Query(u"SELECT 1"_s), EError);

    PlantSettings.ReserveSQLDB.clear();
    EXPECT_FALSE(TechDataClient.Connect());
    EXPECT_TRUE(asked.value(0).startsWith(u"Ошибка соединения с ТЕХНОЛОГИЧЕСКОЙ SQL БД.\n"));
}

TEST_F(Databases, ATemplatesQueryWritesNothingAndGivesNoHalfAnswer) {
    PlantSettings.SQLInitStr = MakeSqlite(u"main"_s);
    ASSERT_TRUE(TechDataClient.Connect());
    EXPECT_THROW(Query(u"WITH X AS (SELECT 1) DELETE FROM T"_s), ESqlRefused);
    EXPECT_THROW(Query(u"SELECT abs(column1) FROM (VALUES (1), (2), (-9223372036854775808))"_s), ESqlRefused);
    Query(u"INSERT INTO GRAPH (GRAPHNAME) VALUES ('x')"_s, rdSystem);
    EXPECT_TRUE(DbTrendSets().empty());

    const QString numbers = u"WITH RECURSIVE N AS (SELECT 1 AS I UNION ALL SELECT I + 1 FROM N) SELECT * FROM N"_s;
    EXPECT_EQ(Query(numbers + u" LIMIT 100000"_s).Rows.size(), MostSqlRows);
    EXPECT_THROW(Query(numbers), ESqlRefused);
}

TEST_F(Databases, ACancelledQueryEndsAlsoBeforeItsFirstRow) {
    PlantSettings.SQLInitStr = MakeSqlite(u"main"_s);
    ASSERT_TRUE(TechDataClient.Connect() && SystemDataClient.Connect());
    const std::pair<TReportDatabase, QString> endless[] = {
        {rdTechnological, u"WITH RECURSIVE N AS (SELECT 1 UNION ALL SELECT 1 FROM N) SELECT COUNT(*) FROM N"_s},
        {rdSystem, u"SELECT COUNT(*) FROM RDB$TYPES A, RDB$TYPES B, RDB$TYPES C, RDB$TYPES D, RDB$TYPES E"_s}};
    for (const auto& [database, sql] : endless) {
        const TReportQuery query{.Database = database, .Sql = sql, .Values = {}};
        const std::clock_t before = std::clock();
        std::future<TReportRows> rows = QueryDataClients(query);
        // Only the query itself takes that much of the processor.
        ASSERT_TRUE(Until([&] {
            return rows.wait_for(20ms) == std::future_status::ready || std::clock() - before > CLOCKS_PER_SEC / 2;
        }));
        *query.Cancelled = true;
        ASSERT_TRUE(Until([] { return !AreSqlWorkersRunning(); })) << sql.toStdString();
        EXPECT_THROW(rows.get(), EAbort);
    }
    EXPECT_EQ(QProcess::execute(u"isql-fb"_s, {u"-q"_s, u"-user"_s, u"SYSDBA"_s, u"-i"_s, u"/dev/null"_s, dbFile}), 0)
        << "the file is free again";
}

}  // namespace
