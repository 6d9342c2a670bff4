// The windows of the monitors. Each lives by itself from its opening until the user closes it or the link is lost. In a
// workstation, where no cycle runs, the open window serves its monitor.
#pragma once

#include <QTimer>

#include "blocks/monitors/form_monitors.h"
#include "forms/core/plant_access.h"
#include "forms/monitors/dock_window.h"

class TOrvPopupMenu;
class TPageHelper;
class TTabListGrid;

class TMonitorForm : public TDockWindow, public TMonitorWindow {
    Q_OBJECT
public:
    TMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor, const QString& nameSuffix = {});
    ~TMonitorForm() override;
    virtual void Tick();  // twice a second

    static const std::vector<TMonitorForm*>& All() { return forms; }  // also hidden ones, and closed ones for a moment
    const TPlantAccessPtr Access;
    TFBFormMon& Monitor;

protected:
    virtual void Take(const TMonitorNews& news) = 0;
    void Closing() override;

private:
    void Post(const TMonitorNews& news) final;
    void MonitorGone() final { Close(); }
    void LinkLost();

    static std::vector<TMonitorForm*> forms;
    QTimer timer;
};

// A monitor's window that is a list.
class TGridMonitorForm : public TMonitorForm {
public:
    TGridMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor, const QString& nameSuffix = {});
    TTabListGrid* const Grid;

protected:
    void Closing() override;

    TPageHelper* const Helper;
    TOrvPopupMenu* const Menu;
};

// The open window of that class for a monitor; if there is none, a new and hidden one.
template <class Form>
Form& MonitorFormOf(const TPlantAccessPtr& access, TFB& monitor) {
    for (TMonitorForm* form : TMonitorForm::All())
        if (auto* found = dynamic_cast<Form*>(form); found && !form->IsClosed() && &form->Monitor == &monitor)
            return *found;
    return *new Form(access, dynamic_cast<TFBFormMon&>(monitor));
}

// While it lives, the monitors of a project that this program runs keep their output for windows.
class TMonitorWindowsScope {
public:
    explicit TMonitorWindowsScope(const TPlantAccessPtr& access);
    ~TMonitorWindowsScope();
    TMonitorWindowsScope(const TMonitorWindowsScope&) = delete;
};
