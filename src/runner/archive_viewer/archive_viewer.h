// The window in which an operator goes through the events of the hour archive, an hour or a shift at a time. Whatever
// touches the archive's disk runs in a worker; the window is busy meanwhile, and the rest of the workstation goes on.
#pragma once

#include <optional>

#include <QMainWindow>

#include "archive/background_work.h"
#include "base/shift_list.h"
#include "runner/archive_viewer/event_grid.h"
#include "runner/archive_viewer/event_report.h"
#include "runner/archive_viewer/filter_dialog.h"

class QLabel;
class TPageHelper;

class TFormArchGrid final : public QMainWindow {
    Q_OBJECT
public:
    TFormArchGrid();  // begins to read the archive's last hour
    ~TFormArchGrid() override;

    // The rows, in the order shown, are the events ArchGrid->Items.VisibleItems() of ArchGrid->Events().
    TEventGrid* const ArchGrid = new TEventGrid;
    TDateRange Interval() const { return interval; }
    bool Busy() const { return read.Busy(); }

    void SaveProject(const QString& fileName) const;
    void ExportText(const QString& fileName) const;

protected:
    void closeEvent(QCloseEvent* e) override;

private:
    enum TDirection : qint8 { drBack = -1, drForward = 1 };

    void BuildToolBar();
    QWidget* NewReportButton();
    void BuildStatusBar();
    void BuildGridMenu();
    void LoadLayout();
    void UpdateStatus();
    void UpdateActions();

    void CheckArchive(std::function<void()> then);  // finds the bounds anew, and goes on if there is an archive
    void SetInterval(TDateRange span);
    void ReadIfInArchive(TDateRange span);
    void Step(TDirection direction);
    void CallFilter();
    void StartRead();
    void ReadingFinished(std::shared_ptr<TEventTable> events);
    void AskToSaveProject();
    void AskToExportText();

    TBackgroundWork read;
    bool readingEvents = false;  // and not just looking for the bounds
    TDateRange interval, lastRead, bounds;
    std::optional<TItemSetFilter> activeFilter;
    std::shared_ptr<TProject> project;  // of the last read, also one without events
    TShiftList shifts;
    TDMReport reportModule{*ArchGrid, lastRead};

    TPageHelper* helper = nullptr;
    QList<QAction*> idleActions, dataActions;  // enabled while no read runs; while there are events
    QLabel *countPanel = nullptr, *clockPanel = nullptr, *setPanel = nullptr;
};

TFormArchGrid& ShowArchiveViewer();  // there is never more than one
void CloseArchiveViewer();           // also during a read, which is abandoned
