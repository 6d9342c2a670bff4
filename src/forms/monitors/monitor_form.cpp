#include "forms/monitors/monitor_form.h"

#include <QApplication>
#include <QThread>

#include "base/ask.h"
#include "forms/detail.h"
#include "grid/pages/page_helper.h"
#include "widgets/popup_menu.h"

namespace {

constexpr int monitorTickMs = 500;

QString MonitorFullName(const TFB& monitor) {
    const TProjectDataLock locked(*monitor.Project());
    return monitor.Project()->GetFullFBName(&monitor);
}

}  // namespace

std::vector<TMonitorForm*> TMonitorForm::forms;

TMonitorForm::TMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor, const QString& nameSuffix)
    : TDockWindow(MonitorFullName(monitor) + nameSuffix), Access(std::move(access)), Monitor(monitor) {
    forms.push_back(this);
    connect(Access.get(), &TPlantAccess::Lost, this, &TMonitorForm::LinkLost);
    connect(&timer, &QTimer::timeout, this, [this] {
        if (!IsClosed())
            Guarded([this] { Tick(); });
        else if (thread()->loopLevel() <= 1)  // no dialog that one of its handlers has opened is still on the stack
            deleteLater();
    });
    timer.start(monitorTickMs);
    const auto locked = Access->Lock();
    Monitor.Windows.push_back(this);
    if (Access->Role() == nrClient) Monitor.Start();
}

TMonitorForm::~TMonitorForm() {
    if (!IsClosed()) TMonitorForm::Closing();
    std::erase(forms, this);
}

void TMonitorForm::Tick() {
    const auto locked = Access->Lock();
    if (Access->Role() == nrClient) Guarded(u"TFBMon.DoServe", &Monitor, [this] { Monitor.DoServe(); });
}

void TMonitorForm::Post(const TMonitorNews& news) {
    const auto take = [this, news] {
        if (!IsClosed()) Guarded([&] { Take(news); });
    };
    QMetaObject::invokeMethod(this, take, Qt::QueuedConnection);
}

void TMonitorForm::Closing() {
    const auto locked = Access->Lock();
    std::erase(Monitor.Windows, this);
}

// The first window to hear of it closes all, so that there is one warning, and hosts are kept with their guests.
void TMonitorForm::LinkLost() {
    bool seen = false;
    for (TMonitorForm* form : forms) {
        if (form->IsClosed() || form->Access != Access) continue;
        TDockWindow& outer = form->Outermost();
        seen |= outer.isVisible();
        CloseWindowsAbove(outer);
        outer.Close();
    }
    if (seen)
        QTimer::singleShot(
            0, qApp, [] { Ask(akWarning, u"Окна мониторов будут закрыты по причине разрыва связи с сервером."_s); });
}

void CloseMonitorForms() {
    for (TMonitorForm* form : TMonitorForm::All()) form->Outermost().Close();
    while (!TMonitorForm::All().empty()) delete TMonitorForm::All().back();
}

// ── A list ──────────────────────────────────────────────────────────────────────────────────────────────────────────

TGridMonitorForm::TGridMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor, const QString& nameSuffix)
    : TMonitorForm(std::move(access), monitor, nameSuffix),
      Grid(new TTabListGrid),
      Helper(new TPageHelper(this, Grid)),
      Menu(new TOrvPopupMenu(this)) {
    SetContent(Grid);
    resize(720, 360);
    Grid->SetDefaultRowHeight(19);
    Grid->SetOptions(goEditing | goMarking | goMarkColumn | goEditDblClick);
    Grid->PopupMenu = Grid->PopupMenuAux = Menu;
    Helper->IniStorage = AllSettings();
    Helper->IniSection = Name + u"\\Grid"_s;
    Helper->MarkSaveSubdir = u"Мониторы"_s;
}

void TGridMonitorForm::Closing() {
    Grid->CloseEditor(false);
    TSettings layout = AllSettings().Sub(Helper->IniSection);
    Grid->SaveSettings(layout, gsLayout);
    TMonitorForm::Closing();
}
