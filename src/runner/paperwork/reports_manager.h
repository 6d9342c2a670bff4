// The window in which registered reports are put into groups. A frame offers the reports of the group that its report
// manager names; the groups themselves are entered by hand (docs/databases.md).
#pragma once

#include "reports/database/system_tables.h"
#include "runner/database/db_window.h"

class QLabel;

class TReportsMgr final : public TDbDialog {
public:
    explicit TReportsMgr(QWidget* parent);

    bool RefreshReportGroups();
    void AddReportsToGroup(const std::vector<TStoredReport>& reports);  // the current group

    TRowsGrid<TNamedRow>* const Groups = new TRowsGrid<TNamedRow>(u"grid_ReportSource"_s);
    TRowsGrid<TReportInGroup>* const Reports = new TRowsGrid<TReportInGroup>(u"grid_Reports"_s);

private:
    QWidget* NewGroupList();
    QWidget* NewReportList();
    QWidget* NewCommands();
    void FollowGroup();
    void LoadReports();
    void DeleteReportFromGroup();
    void ToggleDefault();

    std::optional<int> group;  // whose reports are listed
    QLabel* const status;
};

void ShowReportGroups(QWidget* parent);
