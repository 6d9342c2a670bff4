#include "grid/pages/action_helper.h"

#include <QWidget>

#include "grid/pages/action_module.h"

TActionHelper::TActionHelper(QWidget* form) : QObject(form), Form(form) {
    TActionModule::Get().AddTo(*form);
}

TActionHelper* TActionHelper::Of(QWidget* control) {
    for (; control; control = control->parentWidget())
        if (auto* helper = control->findChild<TActionHelper*>(QString(), Qt::FindDirectChildrenOnly)) return helper;
    return nullptr;
}

TActionHelper* TActionHelper::Outer() const {
    TActionHelper* outer = Of(Form->parentWidget());
    return outer && outer->Form->window() == Form->window() ? outer : nullptr;
}
