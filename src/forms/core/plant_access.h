// The project as forms and monitors reach it, and the one road for all that they write: into the block where this
// program runs the plant, to the master server in a workstation. A window keeps its TPlantAccessPtr to its end, so the
// project outlives the window's working copies even when the connection does not.
#pragma once

#include <QObject>

#include "engine/project.h"
#include "exchange/data_cache.h"

class TPlantAccess final : public QObject {
    Q_OBJECT
public:
    explicit TPlantAccess(std::shared_ptr<TProject> project);  // one that this program runs or edits by itself
    explicit TPlantAccess(TClientDataCache& cache);            // that of the present session

    TProject& Project() const { return *project; }
    [[nodiscard]] TProjectDataLock Lock() const { return TProjectDataLock(*project); }
    TNodeRole Role() const { return project->NodeRole; }
    int Level() const;  // TSecureMode; any workstation may change it at any time
    // What is done to a block's memory takes effect. Where it is false, only fields, references and commands have a
    // road to the plant, and every other control is disabled.
    bool RunsPlant() const { return project->NodeRunsPlant(); }
    TClientDataCache* Server() const { return cache; }  // nil: writes go into the block

    // These ask for no permission. What the block refuses throws; what the server does not take is told later.
    void Write(TFB& fb, int field, const TFieldValue& value);
    void Command(TFB& fb, qint32 command);

    // The link is gone, or the project is about to be replaced. Nothing is written from then on.
    void Lose();
    bool IsLost() const { return lost; }
    void CheckNotLost() const;  // throws EAbort

signals:
    void Lost();
    void NotWritten(const TFB* fb, int field);  // the server has not confirmed it, which has been told

private:
    std::shared_ptr<TProject> project;
    TClientDataCache* cache = nullptr;
    bool lost = false;
};
using TPlantAccessPtr = std::shared_ptr<TPlantAccess>;

// Closes the menus, dialogs and boxes that stand above a window, innermost first.
void CloseWindowsAbove(QWidget& window);
