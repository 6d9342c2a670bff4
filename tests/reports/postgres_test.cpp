// The technological database on a real PostgreSQL. No build needs that server, so where it is not installed
// (the package postgresql), the test says so and is skipped.
#include <QDir>
#include <QProcess>

#include "reports/report_value.h"
#include "support/served_plant.h"
#include "support/system_db.h"

namespace {

// It refuses to run as root. Its zone is one in which no test runs.
constexpr QStringView startServer =
    uR"sh(
    cd "$1"
    if [ "$(id -u)" = 0 ]; then chown nobody . && user="setpriv --reuid=nobody --clear-groups"; fi
    $user "$2/initdb" --no-sync -A trust -U reader -D data >&2 &&
        exec $user "$2/postgres" -D data -k "$1" -c listen_addresses= -c timezone=Pacific/Marquesas)sh";

TEST_F(TSystemDbTest, PostgresReadsInThePlantsTimeAndIsStopped) {
    const QDir versions(u"/usr/lib/postgresql"_s);
    const QString version = versions.entryList(QDir::Dirs | QDir::NoDotAndDotDot).value(0);
    if (version.isEmpty()) GTEST_SKIP() << "the server of PostgreSQL is not installed";
    QProcess server;
    server.start(u"sh"_s,
                 {u"-c"_s, startServer.toString(), u"sh"_s, folder.path(), versions.filePath(version + u"/bin"_s)});
    PlantSettings.SQLInitStr = u"driver=QPSQL;db=postgres;user=reader;host="_s + folder.path();
    ASSERT_TRUE(Until([] { return TechDataClient.TryConnect(PlantSettings.SQLInitStr); }))
        << server.readAllStandardError().constData();

    const QString moment = u"2026-01-10 08:00:00"_s;
    const auto query = [](const QString& sql, const QVariantList& values = {}) {
        return TReportQuery{.Database = rdTechnological, .Sql = sql, .Values = values};
    };
    const TReportRows rows = QueryDataClients(query(u"SELECT CAST(? AS TIMESTAMPTZ)"_s, {moment})).get();
    EXPECT_EQ(ReportValueText(ValueFromSql(rows.Rows.at(0).at(0)), u"yyyy-mm-dd hh:nn:ss"), moment);
    EXPECT_THROW(QueryDataClients(query(u"DELETE FROM pg_description"_s)).get(), ESqlRefused);

    const TReportQuery endless = query(u"SELECT pg_sleep(1000)"_s);
    std::future<TReportRows> answer = QueryDataClients(endless);
    ASSERT_TRUE(Until([&] {
        const QString sleepers = u"SELECT 1 FROM pg_stat_activity WHERE wait_event = 'PgSleep'"_s;
        return !QueryDataClients(query(sleepers)).get().Rows.empty();
    }));
    *endless.Cancelled = true;
    ASSERT_TRUE(Until([] { return !AreSqlWorkersRunning(); }));
    EXPECT_THROW(answer.get(), EAbort);
    server.terminate();
    EXPECT_TRUE(server.waitForFinished());
}

}  // namespace
