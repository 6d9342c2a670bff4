#include "engine/catalogue.h"
#include "forms/detail.h"
#include "forms/families.h"
#include "forms/monitors/archive_monitor_form.h"
#include "forms/monitors/list_monitor_form.h"
#include "forms/monitors/table_monitor_form.h"

namespace {

template <class Form>
TMonitorForm& AnyMonitorForm(const TPlantAccessPtr& access, TFB& fb) {
    return MonitorFormOf<Form>(access, fb);
}

const std::pair<QString, TMonitorForm& (*)(const TPlantAccessPtr&, TFB&)> monitorFormClasses[] = {
    {u"TListMonitorForm"_s, AnyMonitorForm<TListMonitorForm>},
    {u"TGUIMonitorForm"_s, AnyMonitorForm<TGUIMonitorForm>},
    {u"TArchMonitorForm"_s, AnyMonitorForm<TArchMonitorForm>},
};

}  // namespace

void RegisterMonitorForms() {
    for (const auto& [name, formOf] : monitorFormClasses)
        RegisterDetailWindow(name, [of = formOf](const TPlantAccessPtr& access, TFB& fb) { of(access, fb).Present(); });
}

TMonitorWindowsScope::TMonitorWindowsScope(const TPlantAccessPtr& access) {
    CreateMonitorFormHook = [access](TFBFormMon& monitor) {
        for (const auto& [name, formOf] : monitorFormClasses)
            if (name == FBPropsForm(monitor) && !access->IsLost()) formOf(access, monitor);
    };
}

TMonitorWindowsScope::~TMonitorWindowsScope() {
    CreateMonitorFormHook = {};
    CloseMonitorForms();
}
