// The register of reports: the window in which an engineer puts template files into the system database, replaces them
// and takes them out again. The window of the groups shows it too, for picking reports.
#pragma once

#include "reports/database/system_tables.h"
#include "runner/database/db_window.h"
#include "runner/database/dir_dialog.h"

class TReportsRegister final : public TDbDialog {
public:
    enum TRole : quint8 { rrManage, rrPick };
    enum TStoreMode : quint8 { rsReplace = 2, rsAdd = 3 };  // the first means the current row

    TReportsRegister(QWidget* parent, TRole role);

    bool RefreshReportsList();
    TDbOutcome SetReport(const QString& fileName, TStoreMode mode);
    void RefreshFromFolder(const QString& folder);  // registers its new templates, and replaces those of known names
    void SaveReport(const QString& fileName);       // the current one, with the time that it was registered with
    std::vector<TStoredReport> Picked() const;      // the marked ones and the current one

    TRowsGrid<TStoredReport>* const Grid = new TRowsGrid<TStoredReport>(u"Grid"_s);

private:
    QWidget* NewCommands();
    bool ReloadList();
    void AskToSetReport(TStoreMode mode);
    void AskToSaveReport();
    void DeleteReport();

    TDirDialog dirDialog;
};

void ShowReportsRegister(QWidget* parent);
std::vector<TStoredReport> ChooseReports(QWidget* parent);  // none when the user leaves
