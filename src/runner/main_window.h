// The strip across the top of the operator's screen: the menus that engineers have drawn, buttons for the most used of
// them, the employee on shift, and in its caption the project, the time and the state of the link. It starts and stops
// everything that hangs on the settings of the project.
#pragma once

#include <memory>

#include <QMainWindow>
#include <QTimer>

#include "exchange/data_cache.h"
#include "frames/plant_source.h"
#include "frames/window/menu_file.h"

class QLabel;
class QToolBar;

class TProto_RunTime final : public QMainWindow {
    Q_OBJECT
public:
    TProto_RunTime();
    ~TProto_RunTime() override;

    void StartWork();
    void StopWork();
    void RestartSoon();  // once the current event is done: with another project
    void MenuCommand(TStoredItem& item);

protected:
    void showEvent(QShowEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;
    void closeEvent(QCloseEvent* e) override;

private:
    bool LoadMenu();  // false: the program is to end
    void BuildToolbars();
    void ClearMenu();
    void FitHeight();
    void OpenFrame(const QString& kadrName);
    void OpenMainFrame();
    void UpdateCaption();
    void AskForEmployee();

    std::unique_ptr<TFileMainMenu> menu;
    std::unique_ptr<TClientDataCache> cache;
    std::unique_ptr<TPlantSource> source;
    std::unique_ptr<QObject> holder;  // of the menus' actions
    QToolBar *menuBar, *actionBar;
    QLabel* employee;
    QAction* employeeShown;  // a widget on a bar is shown and hidden by its action
    QTimer timer;
    TDateTime askedShift = 0;  // when the shift began whose employee was asked for
    bool asking = false, started = false;
};
