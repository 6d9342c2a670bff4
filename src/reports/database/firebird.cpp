#include "reports/database/firebird.h"

#include <clocale>
#include <csignal>
#include <ibase.h>
#include <langinfo.h>
#include <mutex>

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QUuid>

#include "base/disk_file.h"
#include "base/log.h"
#include "base/text.h"
#include "reports/database/sql_connection.h"

namespace {

QString FirebirdStatusText(const ISC_STATUS* status) {
    QStringList lines;
    char line[512];
    while (fb_interpret(line, sizeof line, &status) > 0) lines << QString::fromLocal8Bit(line);
    return lines.join(u' ');
}

// Qt's driver only opens what exists. The statement takes no bound values, so the name is quoted.
void CreateFirebirdFile(const QString& fileName) {
    StartFirebirdClient();
    const QByteArray sql = Format(u"CREATE DATABASE %s USER '%s' DEFAULT CHARACTER SET WIN1251 COLLATION PXW_CYRL",
                                  QuotedStr(fileName), FirebirdOwner)
                               .toLocal8Bit();
    ISC_STATUS_ARRAY status{};
    isc_db_handle database = 0;
    isc_tr_handle transaction = 0;
    if (isc_dsql_execute_immediate(status, &database, &transaction, 0, sql.constData(), SQL_DIALECT_V6, nullptr) ||
        isc_detach_database(status, &database))
        throw ESqlUnreachable(FirebirdStatusText(status));
}

void CreateSystemTables(const TSqlTarget& target) {
    QString schema = QString::fromUtf8(ReadWholeFile(u":/database/system_schema.sql"_s));
    schema.remove(QRegularExpression(u"--.*"_s));
    TSqlConnection connection(target);
    connection.Begin(false);
    for (const QString& statement : schema.trimmed().split(u';', Qt::SkipEmptyParts))
        connection.Run({statement}, false);
    connection.Commit();
}

// Qt names files in UTF-8 whatever the locale is, but Firebird reads a name by the locale of the environment: without
// one, or with one that is not installed, it would refuse every path with a Russian letter.
void ChooseUtf8FileNames() {
    if (std::setlocale(LC_CTYPE, "") && qstrcmp(nl_langinfo(CODESET), "UTF-8") == 0) return;
    qputenv(qEnvironmentVariableIsEmpty("LC_ALL") ? "LC_CTYPE" : "LC_ALL", "C.UTF-8");
    std::setlocale(LC_CTYPE, "");
}

}  // namespace

void PrepareFirebirdEnvironment() {
    ChooseUtf8FileNames();
    if (qEnvironmentVariableIsSet("FIREBIRD_LOCK")) return;
    const QString own = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    if (!own.isEmpty()) qputenv("FIREBIRD_LOCK", QFile::encodeName(own + u"/velkor-firebird"_s));
}

// At its first call the client takes SIGTERM and SIGINT for itself, and the program could not be ended by them any
// more. A call that fails at once gets that over with, before one that may hang.
void StartFirebirdClient() {
    static std::once_flag started;
    std::call_once(started, [] {
        struct sigaction terminate, interrupt;
        sigaction(SIGTERM, nullptr, &terminate);
        sigaction(SIGINT, nullptr, &interrupt);
        ISC_STATUS_ARRAY status{};
        isc_db_handle database = 0;
        isc_attach_database(status, 0, "/dev/null/none", &database, 0, nullptr);
        sigaction(SIGTERM, &terminate, nullptr);
        sigaction(SIGINT, &interrupt, nullptr);
    });
}

bool IsFirebirdFileBusy(const QString& errorText) {
    return errorText.contains(u"already opened with engine instance");
}

// The file gets its name when its tables are in, so nobody meets half a database.
void MakeSystemDbIfMissing(const TSqlTarget& target) {
    const QFileInfo file(target.Database);
    if (file.exists()) return;
    if (!target.MayBeMade) throw ESqlUnreachable(Format(u"файл %s не найден", target.Database));
    if (!file.dir().exists()) throw ESqlUnreachable(Format(u"папка %s не найдена", file.path()));
    TSqlTarget draft = target;
    draft.Database += u'.' + QUuid::createUuid().toString(QUuid::Id128);
    const auto tidy = qScopeGuard([&draft] { QFile::remove(draft.Database); });
    CreateFirebirdFile(draft.Database);
    CreateSystemTables(draft);
    // Somebody else may have been faster; then his file holds.
    if (!QFile::rename(draft.Database, target.Database) && !QFile::exists(target.Database))
        throw ESqlUnreachable(Format(u"не удалось создать файл %s", target.Database));
    LogMessageFmt(llWarning, u"Создана новая системная база данных: %s", target.Database);
}
