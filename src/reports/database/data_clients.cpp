#include "reports/database/data_clients.h"

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/settings.h"
#include "exchange/plant_settings.h"
#include "reports/database/firebird.h"

TSystemDataClient SystemDataClient;
TTechDataClient TechDataClient;

namespace {

constexpr QStringView noSystemDbText = u"Не задан файл системной базы данных.";
constexpr QStringView noTechDbText = u"Ошибка соединения с ТЕХНОЛОГИЧЕСКОЙ SQL БД";

// In "host:/srv/system.fdb" the colon ends a host's name too: a drive has but one letter.
bool IsOnDbServer(const QString& name) {
    return !name.startsWith(u'/') && (IsRemoteDbName(name) || name.indexOf(u':') > 1);
}

// The local files that this workstation has made or opened. One that has vanished lies on a disk that is not mounted,
// and a new file in its place would take what is entered until the disk is back.
TSettings KnownFiles() {
    return UserSettings(u"Software\\Velkor\\SystemDatabase");
}
constexpr QStringView knownFile = u"KnownFile";

}  // namespace

void TSystemDataClient::TakePlantSettings() {
    SetDbFileName(PlantSettings.SysDbFileName, PlantSettings.SysDbUser, PlantSettings.SysDbPassword);
}

void TSystemDataClient::SetDbFileName(const QString& name, const QString& user, const QString& password) {
    target = {.Driver = FirebirdDriver.toString(), .Database = name, .User = user, .Password = password};
    if (name.isEmpty() || IsOnDbServer(name)) return;
    target.Database = ResolvePath(name);
    target.User = FirebirdOwner.toString();
    target.IsOwnFile = true;
}

TSqlTarget TSystemDataClient::Target() const {
    if (target.Database.isEmpty()) throw ESqlUnreachable(noSystemDbText.toString());
    TSqlTarget present = target;
    present.MayBeMade = target.IsOwnFile && !KnownFiles().GetStrings(knownFile).contains(target.Database);
    return present;
}

TReportRows TSystemDataClient::Run(TSqlOperation operation) const {
    const TSqlTarget used = operation.Target;
    TReportRows rows = RunSql(std::move(operation));
    if (used.MayBeMade) {
        TSettings known = KnownFiles();
        known.SetStrings(knownFile, known.GetStrings(knownFile) << used.Database);
    }
    return rows;
}

bool TSystemDataClient::Connect(bool showErrors) const {
    if (target.Database.isEmpty()) {
        Ask(akError, noSystemDbText.toString());
        return false;
    }
    try {
        Run({Target()});
        return true;
    } catch (const EAbort&) {
    } catch (const EError& e) {
        if (!showErrors) return false;
        const QString text = u"Ошибка соединения с системной БД: "_s + e.Message;
        LogMessage(text, llError);
        Ask(akError, text);
    }
    return false;
}

TReportRows TSystemDataClient::Select(const TSqlStatement& statement) const {
    return Run({Target(), {statement}});
}

TReportRows TSystemDataClient::Change(std::vector<TSqlStatement> statements) const {
    return Run({.Target = Target(), .Statements = std::move(statements), .Writes = true});
}

bool TTechDataClient::TryConnect(const QString& connectionString) {
    try {
        const TSqlTarget tried = TSqlTarget::Parse(connectionString);
        RunSql({tried});
        target = tried;
        return true;
    } catch (const EAbort&) {
        throw;
    } catch (const EError& e) {
        LogMessageFmt(llError, u"%s: %s", noTechDbText, e.Message);
        return false;
    }
}

void TTechDataClient::Find() {
    const QString main = PlantSettings.SQLInitStr, reserve = PlantSettings.ReserveSQLDB;
    if (main.isEmpty() && reserve.isEmpty())
        throw ESqlUnreachable(u"Не задана строка инициализации соединения с ТЕХНОЛОГИЧЕСКОЙ SQL БД."_s);
    if (!target && !TryConnect(main) && !TryConnect(reserve))
        throw ESqlUnreachable(
            Format(u"%s.\nПодробная информация о ошибке содержится в журнале событий.", noTechDbText));
}

bool TTechDataClient::Connect() {
    return Guarded([this] { Find(); });
}

TSqlTarget TTechDataClient::Target() const {
    if (!target) throw ESqlUnreachable(noTechDbText.toString());
    return *target;
}

std::future<TReportRows> QueryDataClients(const TReportQuery& query) {
    return StartSql({.Target = query.Database == rdSystem ? SystemDataClient.Target() : TechDataClient.Target(),
                     .Statements = {{query.Sql, query.Values}},
                     .Abandoned = query.Cancelled});
}

std::future<TReportRows> QueryPlantDatabases(const TReportQuery& query) {
    SystemDataClient.TakePlantSettings();
    if (query.Database == rdTechnological) TechDataClient.Find();
    return QueryDataClients(query);
}
