#include "forms/detail.h"

#include "base/ask.h"
#include "base/log.h"
#include "base/scoped.h"
#include "engine/catalogue.h"
#include "engine/packages.h"
#include "forms/families.h"
#include "widgets/placement.h"

namespace {

void RegisterStandardForms() {
    RegisterCementForms();
    RegisterDriveForms();
    RegisterMonitorForms();
    RegisterPointForms();
    RegisterProgramForms();
    RegisterRegulationForms();
}

struct TDetailEntry {
    std::function<TFbProps*()> Make;
    std::function<void(const TPlantAccessPtr&, TFB&)> Show;
    TDetailDialogMaker MakeDialog = {};
};

bool knowsStandardForms = false;

// The standard lists come first, so that a package may put a form of its own in the place of one.
QHash<QString, TDetailEntry>& DetailEntries() {
    static QHash<QString, TDetailEntry> entries;
    static bool filled = false;
    if (!std::exchange(filled, true)) {
        RegisterStandardForms();
        knowsStandardForms = true;
    }
    return entries;
}

void Enter(const QString& name, TDetailEntry entry) {
    QHash<QString, TDetailEntry>& entries = DetailEntries();
    if (knowsStandardForms) OnPackageFailure([&entries, before = entries] { entries = before; });
    entries[name] = std::move(entry);
}

const TFB* blockOfOpenForm = nullptr;

int RunPropertyForm(const TPlantAccessPtr& access, TFB& fb) {
    Assert(!blockOfOpenForm);
    const TScoped open(blockOfOpenForm, &fb);
    const std::unique_ptr<QDialog> form = CreateDetailDialog(access, fb);
    CenterOnScreen(*form);
    const int result = form->exec();
    if (access->IsLost()) Ask(akWarning, u"Форма детализации будет закрыта по причине разрыва связи с сервером."_s);
    return result;
}

}  // namespace

void RegisterForm(const QString& name, std::function<TFbProps*()> make) {
    Enter(name, {std::move(make), {}});
}

void RegisterDetailDialog(const QString& name, TDetailDialogMaker make) {
    Enter(name, {{}, {}, std::move(make)});
}

void RegisterDetailWindow(const QString& name, std::function<void(const TPlantAccessPtr&, TFB&)> show) {
    Enter(name, {{}, std::move(show)});
}

std::unique_ptr<TFbProps> CreateDetailForm(const TPlantAccessPtr& access, TFB& fb) {
    const TDetailEntry entry = DetailEntries().value(FBPropsForm(fb));
    if (entry.Show || entry.MakeDialog) return nullptr;
    std::unique_ptr<TFbProps> form(entry.Make ? entry.Make() : new TDefaultFbProps);
    form->Open(access, fb);
    return form;
}

std::unique_ptr<QDialog> CreateDetailDialog(const TPlantAccessPtr& access, TFB& fb) {
    if (const auto make = DetailEntries().value(FBPropsForm(fb)).MakeDialog) return make(access, fb);
    return CreateDetailForm(access, fb);
}

int ShowDetail(TPlantAccessPtr access, TFB& fb) {
    if (access->IsLost()) return QDialog::Rejected;
    try {
        const auto show = DetailEntries().value(FBPropsForm(fb)).Show;
        if (!show) return RunPropertyForm(access, fb);
        show(access, fb);
    } catch (const EAssert& e) {
        LogMessage(u"ShowDetail: "_s + e.Message, llError);
        const TFB& named = blockOfOpenForm ? *blockOfOpenForm : fb;
        Ask(akInfo, Format(u"Для данного ФБ (BaseTyp = %u, SubType = %u) форма детализации отсутствует.", named.Kind,
                           named.Type));
    } catch (const std::exception& e) {
        LogMessage(u"ShowDetail: "_s + QString::fromUtf8(e.what()), llError);
    }
    return QDialog::Rejected;
}
