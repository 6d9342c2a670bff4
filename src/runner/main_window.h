// The strip across the top of the operator's screen: the menus that engineers have drawn, buttons for the most used of
// them, the employee on shift, and in its caption the project, the time and the state of the link. It starts and stops
// everything that hangs on the settings of the project.
#pragma once

#include <memory>

#include <QTimer>
#include <QWidget>

#include "frames/window/menu_file.h"
#include "reports/report_query.h"
#include "runner/paperwork/employee_select.h"
#include "runner/strip_bar.h"
#include "startup/plant_link.h"

class TQvPrint;

class TProto_RunTime final : public QWidget {
    Q_OBJECT
public:
    TProto_RunTime();
    ~TProto_RunTime() override;

    void StartWork();
    void StopWork();
    void RestartSoon();  // stops and starts the work once the current event is done and a report under way has ended
    void MenuCommand(TStoredItem& item);
    TClientDataCache* Cache() const { return link ? &link->Cache : nullptr; }  // null while the work is not started

    const std::unique_ptr<TQvPrint> QvPrint;  // prints for frames that have no report manager

protected:
    void showEvent(QShowEvent* e) override;
    void paintEvent(QPaintEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;
    void closeEvent(QCloseEvent* e) override;

private:
    bool ConfirmMenuFile();  // false: there is none, and the operator chose to end the program
    void LoadMenu();
    void BuildToolbars();
    void ClearMenu();
    void FitHeight();
    void OpenFrame(const QString& kadrName);
    void OpenMainFrame();
    void UpdateCaption();
    void ShowLinkState();
    void AfterReports(std::function<void()> then);
    void AskForEmployee();

    std::unique_ptr<TFileMainMenu> menu;
    std::unique_ptr<TPlantLink> link;
    std::unique_ptr<QObject> holder;  // of the menus' actions
    TStripBar* const bar;
    const TReportQueryScope queries;
    QTimer starter, timer;
    QTimer shiftTimer;         // its own: a timer stands still while its question does, and the clock must not
    TDateTime askedShift = 0;  // when the shift began whose employee was asked for
    TDatabaseWatch database;   // asks for him later, when it was out of reach then
    QString employee;
    bool started = false, mayEnd = false;
    TLinkState linkState = lsUp;
};
