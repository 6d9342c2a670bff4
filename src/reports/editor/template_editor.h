// The designer of reports: a template's text beside its pages, and the list of the functions that it may call.
#pragma once

#include <QMainWindow>

#include "reports/editor/editor_setup.h"
#include "reports/report.h"
#include "reports/report_query.h"

class QLabel;
class QPlainTextEdit;
class TReportPagesView;

class TfrQvDesignerForm final : public QMainWindow {
    Q_OBJECT
public:
    TfrQvDesignerForm();

    void BeginFile(const QString& name);  // opens it, or begins a new one
    void OpenFile(const QString& name);   // throws for one that is no text
    void SaveFile(const QString& name);
    void Refresh();  // fills the template; a fault is told below the text, and its line marked

    TParams Params;  // for trying it out: Date1 and Date2 are the last day at first
    QPlainTextEdit* const Text;
    QLabel* const Fault;
    TReportPagesView* const Pages;

protected:
    void closeEvent(QCloseEvent* e) override;

private:
    void BuildMenus();
    void BuildToolsMenu();
    QWidget* NewFunctionList();
    void Take(const QString& name, const QString& text);
    void RefreshWhenIdle();
    void SetFileName(const QString& name);
    void ShowFault(const QString& text, int line);

    bool MayDropText();
    bool Save();
    bool SaveAs();
    QString PlaceToAsk() const;
    void Open();
    void ChoosePeriod();

    const TReportQueryScope queries;
    TReportPlugins plugins;
    TReport report;
    QString fileName;
    int textsTaken = 0;
};
