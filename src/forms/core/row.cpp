#include "forms/core/row.h"

#include <QLineEdit>
#include <QScrollArea>
#include <QStackedWidget>
#include <QTabWidget>

#include "base/ask.h"
#include "base/format.h"
#include "forms/fields/edit_rules.h"

namespace {

bool AllHold(const std::vector<TPropsRow::TCondition>& conditions) {
    return std::ranges::all_of(conditions, [](const auto& holds) { return holds(); });
}

void RunAll(const std::vector<TPropsRow::THandler>& handlers) {
    for (const auto& run : handlers) run();
}

}  // namespace

void RevealControl(QWidget& control) {
    for (QWidget* w = &control; w->parentWidget(); w = w->parentWidget()) {
        auto* stack = qobject_cast<QStackedWidget*>(w->parentWidget());
        if (auto* tabs = stack ? qobject_cast<QTabWidget*>(stack->parentWidget()) : nullptr) tabs->setCurrentWidget(w);
        if (auto* area = qobject_cast<QScrollArea*>(w)) area->ensureWidgetVisible(&control);
    }
    control.setFocus();
    if (auto* line = qobject_cast<QLineEdit*>(&control)) line->selectAll();
}

TPropsRow& TPropsRow::EnabledIf(TCondition condition) {
    enabledIf.push_back(std::move(condition));
    return *this;
}

TPropsRow& TPropsRow::VisibleIf(TCondition condition) {
    visibleIf.push_back(std::move(condition));
    return *this;
}

TPropsRow& TPropsRow::FromLevel(TSecureMode level) {
    fromLevel = level;
    return *this;
}

TPropsRow& TPropsRow::Hint(const QString& text) {
    Control->setToolTip(text);
    return *this;
}

TPropsRow& TPropsRow::Of(std::initializer_list<const void*> members) {
    return KnownIf([&fb = Draft.FB, members = std::vector(members)] {
        return std::ranges::all_of(members, [&fb](const void* member) { return fb.KnowsMember(member); });
    });
}

TPropsRow& TPropsRow::KnownIf(TCondition condition) {
    knownIf.push_back(std::move(condition));
    return *this;
}

bool TPropsRow::IsKnown() const {
    return knownIf.empty() ? Access.Role() != nrClient : AllHold(knownIf);
}

TPropsRow& TPropsRow::OnLoad(THandler handler) {
    onLoad.push_back(std::move(handler));
    return *this;
}

TPropsRow& TPropsRow::OnStore(THandler handler) {
    onStore.push_back(std::move(handler));
    return *this;
}

TPropsRow& TPropsRow::OnRefresh(THandler handler) {
    onRefresh.push_back(std::move(handler));
    return *this;
}

bool TPropsRow::LevelAllows() const {
    return fromLevel ? Access.Level() >= *fromLevel : !parent || parent->LevelAllows();
}

bool TPropsRow::ConditionsAllow() const {
    return AllHold(enabledIf) && (!parent || parent->ConditionsAllow());
}

bool TPropsRow::IsEnabled() const {
    return Permitted() && ConditionsAllow();
}

void TPropsRow::Load() {
    RunAll(onLoad);
}

void TPropsRow::Store(bool) {
    RunAll(onStore);
}

void TPropsRow::Refresh() {
    RunAll(onRefresh);
}

void TPropsRow::UpdateState() {
    if (!Control) return;
    Control->setEnabled(Permitted() && AllHold(enabledIf));
    if (visibleIf.empty()) return;
    const bool visible = AllHold(visibleIf);
    Control->setVisible(visible);
    if (Label) Label->setVisible(visible);
}

void TPropsRow::UpdatePage() {
    parent ? parent->UpdatePage() : UpdateState();
}

// ── A row that edits ────────────────────────────────────────────────────────────────────────────────────────────────

TEditRow& TEditRow::Direct() {
    direct = true;
    return *this;
}

TEditRow& TEditRow::StoreAlsoIf(TCondition condition) {
    storeAlsoIf = std::move(condition);
    return *this;
}

TEditRow& TEditRow::OnEdited(THandler handler) {
    onEdited = std::move(handler);
    return *this;
}

bool TEditRow::Permitted() const {
    return LevelAllows() && known && Draft.FB.CanOperatorSetField(Field);
}

void TEditRow::Blame(const QString& message) const {
    const QString caption = Label ? Label->text().trimmed() : Draft.FB.FieldHint(Field);
    throw EBadInput(Format(u"%s:\n%s.", caption, message), Control);
}

TFieldValue TEditRow::Typed() const {
    if (!known) return loaded;
    try {
        return ReadValue();
    } catch (const EError& e) {
        Blame(e.Message);
    }
}

void TEditRow::Load() {
    loaded = Draft.Value(Field);
    known = IsKnown();
    known ? ShowValue(loaded) : ShowUnknown();
    touched = unstored = false;
    TPropsRow::Load();
}

void TEditRow::Refresh() {
    if (!touched && !IsBeingEdited() && !ConvertAnew()) Load();
    TPropsRow::Refresh();
}

// The level may have dropped since the edit. To pass over the row then would make the edit look done.
void TEditRow::Store(bool applying) {
    if (!direct && ConditionsAllow()) {
        if (!Permitted()) {
            if (applying && (unstored || Draft.IsEdited(Field)) && touched)
                throw EBadInput(LevelRefusal(Draft.FB, Field), Control);
        } else if (unstored || ConvertAnew()) {
            const TFieldValue value = Typed();
            try {
                if (unstored || value != Draft.Value(Field)) Draft.Store(Field, value);
            } catch (const ERangeError& e) {
                Blame(e.Message);
            }
            unstored = false;
        }
    }
    TPropsRow::Store(applying);
}

void TEditRow::Edited(bool complete) {
    touched = unstored = true;
    const bool refused = direct && complete && !WriteNow();
    Guarded([&] {
        const auto locked = Access.Lock();
        if (refused) Load();
        if (onEdited) onEdited();
        UpdatePage();
    });
}

bool TEditRow::WriteNow() {
    return direct && Guarded([this] {
               const auto locked = Access.Lock();
               if (touched && IsEnabled()) Draft.Write(Field, Typed());
               Load();
           });
}
