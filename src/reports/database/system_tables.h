// The rows of the system database as plain values, and every statement that the workstation runs on it. Each call is
// one transaction (sql_worker.h) and throws what the database answers. Lists come in the order of their keys; a change
// of a row that another workstation has deleted fails; a name is stored whole or refused.
#pragma once

#include <vector>

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include "base/datetime.h"

// Between the times of files and drivers and our moments, in whole seconds.
TDateTime MomentOfClock(const QDateTime& clock);
QDateTime ClockOfMoment(TDateTime moment);

// A group of reports, a set of trends, an employee.
struct TNamedRow {
    int Id = 0;
    QString Name;
};

// ── Reports
struct TStoredReport {
    int Id = 0;
    QString Name;
    TDateTime Edited = 0;  // when its file was last changed, in whole seconds
    QByteArray Body = {};  // not in lists
};
struct TReportInGroup {
    int Id = 0;  // of the report
    QString Name;
    int Copies = 1;
    bool IsDefault = false;
};

std::vector<TStoredReport> DbReports();
TStoredReport DbReport(int id);
int DbAddReport(const TStoredReport& report);  // gives its number
void DbReplaceReport(const TStoredReport& report);
void DbDeleteReport(int id);

std::vector<TNamedRow> DbReportGroups();
std::vector<TReportInGroup> DbGroupReports(int group);
void DbAddReportToGroup(int group, int report);
void DbDeleteReportFromGroup(int group, int report);
void DbSetDefaultReport(int group, int report, bool isDefault);  // a group has one at most

// ── Sets of trends
struct TCurveRow {
    int Id = 0;
    int FbId = 0, FieldNo = 0;
};

std::vector<TNamedRow> DbTrendSets();
int DbAddTrendSet(const QString& name);
void DbRenameTrendSet(int set, const QString& name);
void DbDeleteTrendSet(int set);  // with its curves

std::vector<TCurveRow> DbCurves(int set);
int DbAddCurve(int set, const TCurveRow& curve);
void DbChangeCurve(int set, const TCurveRow& curve);
void DbDeleteCurve(int set, int curve);

// ── Employees
std::vector<TNamedRow> DbEmployees();                // those who may be chosen
void DbRecordShift(int employee, TDateRange shift);  // in place of whoever was recorded for it
