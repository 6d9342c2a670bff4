#include "reports/database/system_tables.h"

#include <algorithm>
#include <cmath>

#include <QDateTime>

#include "base/format.h"
#include "base/pattern.h"
#include "reports/database/data_clients.h"

namespace {

// As in system_schema.sql.
constexpr int reportNameLength = 255, trendSetNameLength = 80;

// The driver would cut a long text in silence.
QVariant CheckedDbName(const QString& name, int length) {
    if (name.size() > length) throw EError(Format(u"наименование длиннее %d знаков", length));
    if (const auto alien = std::ranges::find_if_not(name, Fits1251); alien != name.end())
        throw EError(Format(u"знак «%s» не может храниться в базе данных", QString(*alien)));
    return name;
}

QVariant DbSecond(TDateTime moment) {
    constexpr double secondsInDay = 86'400;
    return FormatDateTime(u"yyyy-mm-dd hh:nn:ss", std::round(moment * secondsInDay) / secondsInDay);
}

// A row of an answer, read by the names of its columns.
struct TDbRow {
    const QStringList& Columns;
    const QVariantList& Values;

    QVariant operator[](QStringView column) const { return Values.at(Columns.indexOf(column)); }
};

template <class T>
std::vector<T> SelectDbRows(const TSqlStatement& statement, T (*read)(const TDbRow&)) {
    const TReportRows answer = SystemDataClient.Select(statement);
    std::vector<T> rows;
    for (const QVariantList& values : answer.Rows) rows.push_back(read({answer.Columns, values}));
    return rows;
}

TNamedRow ReadNamedRow(const TDbRow& row) {
    return {row.Values.first().toInt(), row.Values.last().toString()};
}

TStoredReport ReadStoredReport(const TDbRow& row) {
    TStoredReport report{row[u"REPORTID"].toInt(), row[u"REPORTNAME"].toString()};
    if (!row[u"DATEEDIT"].isNull()) report.Edited = MomentOfClock(row[u"DATEEDIT"].toDateTime());
    if (row.Columns.contains(u"REPBODY")) report.Body = row[u"REPBODY"].toByteArray();
    return report;
}

TReportInGroup ReadReportInGroup(const TDbRow& row) {
    return {row[u"REPORTID"].toInt(), row[u"REPORTNAME"].toString(), row[u"NCOPIES"].toInt(),
            row[u"ISDEFAULT"].toInt() != 0};
}

TCurveRow ReadCurveRow(const TDbRow& row) {
    return {row[u"ITEMID"].toInt(), row[u"FBID"].toInt(), row[u"FLDID"].toInt()};
}

int InsertDbRow(const QString& sql, const QVariantList& values) {
    return SystemDataClient.Change({{sql, values}}).Rows.at(0).first().toInt();
}

void ChangeDbRow(const QString& sql, const QVariantList& values) {
    SystemDataClient.Change({{.Sql = sql, .Values = values, .MustMeetRow = true}});
}

}  // namespace

TDateTime MomentOfClock(const QDateTime& clock) {
    const QDate date = clock.date();
    const QTime time = clock.time();
    return JoinDateTime({date.year(), date.month(), date.day(), time.hour(), time.minute(), time.second()});
}

QDateTime ClockOfMoment(TDateTime moment) {
    const TCivilTime t = SplitDateTime(moment);
    return {QDate(t.Year, t.Month, t.Day), QTime(t.Hour, t.Minute, t.Second)};
}

// ── Reports ─────────────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TStoredReport> DbReports() {
    return SelectDbRows({u"SELECT REPORTID, REPORTNAME, DATEEDIT FROM REPORTS ORDER BY REPORTID"_s}, ReadStoredReport);
}

TStoredReport DbReport(int id) {
    const auto found = SelectDbRows({u"SELECT * FROM REPORTS WHERE REPORTID=?"_s, {id}}, ReadStoredReport);
    if (found.empty()) throw EError(u"отчет уже удален из базы данных"_s);
    return found.front();
}

int DbAddReport(const TStoredReport& report) {
    return InsertDbRow(u"INSERT INTO REPORTS (REPORTNAME, DATEEDIT, REPBODY) VALUES (?, ?, ?) RETURNING REPORTID"_s,
                       {CheckedDbName(report.Name, reportNameLength), DbSecond(report.Edited), report.Body});
}

void DbReplaceReport(const TStoredReport& report) {
    ChangeDbRow(u"UPDATE REPORTS SET REPORTNAME=?, DATEEDIT=?, REPBODY=? WHERE REPORTID=?"_s,
                {CheckedDbName(report.Name, reportNameLength), DbSecond(report.Edited), report.Body, report.Id});
}

void DbDeleteReport(int id) {
    ChangeDbRow(u"DELETE FROM REPORTS WHERE REPORTID=?"_s, {id});
}

std::vector<TNamedRow> DbReportGroups() {
    return SelectDbRows({u"SELECT TOPICID, TOPICNAME FROM SYS_TOPICS ORDER BY TOPICID"_s}, ReadNamedRow);
}

std::vector<TReportInGroup> DbGroupReports(int group) {
    return SelectDbRows({u"SELECT R.REPORTNAME, RD.* FROM REPORTS R, REPORTS_DST RD "
                         u"WHERE RD.TOPICID=? AND R.REPORTID=RD.REPORTID ORDER BY R.REPORTID"_s,
                         {group}},
                        ReadReportInGroup);
}

void DbAddReportToGroup(int group, int report) {
    ChangeDbRow(u"INSERT INTO REPORTS_DST (REPORTID, NCOPIES, TOPICID) VALUES (?, 1, ?)"_s, {report, group});
}

void DbDeleteReportFromGroup(int group, int report) {
    ChangeDbRow(u"DELETE FROM REPORTS_DST WHERE TOPICID=? AND REPORTID=?"_s, {group, report});
}

void DbSetDefaultReport(int group, int report, bool isDefault) {
    std::vector<TSqlStatement> statements;
    if (isDefault) statements.push_back({u"UPDATE REPORTS_DST SET ISDEFAULT=0 WHERE TOPICID=?"_s, {group}});
    statements.push_back({.Sql = u"UPDATE REPORTS_DST SET ISDEFAULT=? WHERE TOPICID=? AND REPORTID=?"_s,
                          .Values = {int(isDefault), group, report},
                          .MustMeetRow = true});
    SystemDataClient.Change(std::move(statements));
}

// ── Sets of trends ──────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TNamedRow> DbTrendSets() {
    return SelectDbRows({u"SELECT GRAPHID, GRAPHNAME FROM GRAPH ORDER BY GRAPHID"_s}, ReadNamedRow);
}

int DbAddTrendSet(const QString& name) {
    return InsertDbRow(u"INSERT INTO GRAPH (GRAPHNAME) VALUES (?) RETURNING GRAPHID"_s,
                       {CheckedDbName(name, trendSetNameLength)});
}

void DbRenameTrendSet(int set, const QString& name) {
    ChangeDbRow(u"UPDATE GRAPH SET GRAPHNAME=? WHERE GRAPHID=?"_s, {CheckedDbName(name, trendSetNameLength), set});
}

void DbDeleteTrendSet(int set) {
    ChangeDbRow(u"DELETE FROM GRAPH WHERE GRAPHID=?"_s, {set});
}

std::vector<TCurveRow> DbCurves(int set) {
    return SelectDbRows({u"SELECT * FROM GRAPH_ITEMS WHERE GRAPHID=? ORDER BY ITEMID"_s, {set}}, ReadCurveRow);
}

int DbAddCurve(int set, const TCurveRow& curve) {
    return InsertDbRow(u"INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (?, ?, ?) RETURNING ITEMID"_s,
                       {set, curve.FbId, curve.FieldNo});
}

void DbChangeCurve(int set, const TCurveRow& curve) {
    ChangeDbRow(u"UPDATE GRAPH_ITEMS SET FBID=?, FLDID=? WHERE GRAPHID=? AND ITEMID=?"_s,
                {curve.FbId, curve.FieldNo, set, curve.Id});
}

void DbDeleteCurve(int set, int curve) {
    ChangeDbRow(u"DELETE FROM GRAPH_ITEMS WHERE GRAPHID=? AND ITEMID=?"_s, {set, curve});
}

// ── Employees ───────────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TNamedRow> DbEmployees() {
    return SelectDbRows({u"SELECT EMPLOYEEID, EMPLOYEENAME FROM EMPLOYEE WHERE STATUS=1 ORDER BY EMPLOYEEID"_s},
                        ReadNamedRow);
}

// All workstations ask in the same second, so another one may be writing this very row.
void DbRecordShift(int employee, TDateRange shift) {
    const TSqlStatement record{
        u"UPDATE OR INSERT INTO EMPLOYEE_ARCH (EMPLOYEEID, STARTDATE, ENDDATE) "
        u"VALUES (?, ?, ?) MATCHING (STARTDATE, ENDDATE)"_s,
        {employee, DbSecond(shift.From), DbSecond(shift.To)}};
    try {
        SystemDataClient.Change({record});
    } catch (const ESqlRefused&) {
        SystemDataClient.Change({record});
    }
}
