// The detail window of a block: the catalogue names it, and the lists of the families (forms/families.h) say what
// stands behind each name. A type without a name, or with one that no list has, gets the default form.
#pragma once

#include "forms/core/fb_props.h"

// A property form, which is modal and lives for one ShowDetail.
void RegisterForm(const QString& name, std::function<TFbProps*()> make);
template <class T>
void RegisterForm(const QString& name) {
    RegisterForm(name, [] { return new T; });
}
// A dialog that is shown in the same way, but has neither pages nor a working copy. It closes by itself when the link
// is lost.
using TDetailDialogMaker = std::function<std::unique_ptr<QDialog>(const TPlantAccessPtr&, TFB&)>;
void RegisterDetailDialog(const QString& name, TDetailDialogMaker make);
template <class T>
void RegisterDetailDialog(const QString& name) {
    RegisterDetailDialog(name, [](const TPlantAccessPtr& access, TFB& fb) { return std::make_unique<T>(access, fb); });
}
// A window of any other kind, such as a monitor: "show" does all, and the window looks after itself and the loss of the
// link (TPlantAccess::Lost).
void RegisterDetailWindow(const QString& name, std::function<void(const TPlantAccessPtr&, TFB&)> show);

// Returns when a property form has been closed, with QDialog::Accepted after "Сохранить". Never throws.
int ShowDetail(TPlantAccessPtr access, TFB& fb);
// For the end of the program: the monitors keep their places and say nothing.
void CloseMonitorForms();
// The property form, built and not yet shown; nil for a block with a window of another kind.
std::unique_ptr<TFbProps> CreateDetailForm(const TPlantAccessPtr& access, TFB& fb);
std::unique_ptr<QDialog> CreateDetailDialog(const TPlantAccessPtr& access, TFB& fb);  // or its other dialog
