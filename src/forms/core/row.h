// One line of a property form. Every handler here is called with the project's lock held, so it may ask the block
// anything and must open no box: it throws, and the form tells.
#pragma once

#include <QLabel>

#include "forms/core/codec.h"
#include "forms/core/draft.h"

class TPropsRow {
public:
    using TCondition = std::function<bool()>;
    using THandler = std::function<void()>;

    TPropsRow(TPlantAccess& access, TFBDraft& draft, TPropsRow* parent)
        : Access(access), Draft(draft), parent(parent) {}
    virtual ~TPropsRow() = default;
    TPropsRow(const TPropsRow&) = delete;

    QWidget* Control = nullptr;
    QLabel* Label = nullptr;  // nil where the control carries its caption

    // Conditions are asked anew at every refresh and after every edit; several of a kind must all hold.
    TPropsRow& EnabledIf(TCondition condition);
    TPropsRow& VisibleIf(TCondition condition);
    // Nothing is edited below this level. The rows of a group have its rule, unless they have their own.
    TPropsRow& FromLevel(TSecureMode level);
    TPropsRow& Hint(const QString& text);

    // What the row shows of the live block: members, whether they are fields or not. While this node does not know one
    // of them (TFB::KnowsMember), the row says so. A row that names none is taken to show what only the plant knows.
    TPropsRow& Of(std::initializer_list<const void*> members);
    TPropsRow& KnownIf(TCondition condition);  // the same for what is no member of the block
    bool IsKnown() const;

    // For a row with a widget of its own.
    TPropsRow& OnLoad(THandler handler);     // from the copy: when the form opens, and after an apply
    TPropsRow& OnStore(THandler handler);    // into the copy: when the page is left, and before an apply or a check
    TPropsRow& OnRefresh(THandler handler);  // from the live block: while the page is shown

    bool IsEnabled() const;

    // ── Called by the form
    virtual void Load();
    virtual void Store(bool applying);
    virtual void Refresh();
    virtual void UpdateState();

protected:
    TPlantAccess& Access;
    TFBDraft& Draft;

    bool LevelAllows() const;
    bool ConditionsAllow() const;
    virtual bool Permitted() const { return true; }
    void UpdatePage();  // an edit may enable other rows

private:
    TPropsRow* const parent;
    std::optional<TSecureMode> fromLevel;
    std::vector<TCondition> enabledIf, visibleIf, knownIf;
    std::vector<THandler> onLoad, onStore, onRefresh;
};

// Opens every tab on the way to a control and gives it the keyboard.
void RevealControl(QWidget& control);

// A text that cannot be stored; the form shows the control and gives it the keyboard.
class EBadInput : public EError {
public:
    EBadInput(const QString& message, QWidget* control) : EError(message), Control(control) {}
    QWidget* const Control;
};

// A row that edits one field. It is enabled when the operator may set the field. Until somebody edits it, it follows
// the plant, and it stores only what was edited: a text that shows a rounded value never goes back by itself.
class TEditRow : public TPropsRow {
public:
    TEditRow(TPlantAccess& access, TFBDraft& draft, TPropsRow* parent, int field)
        : TPropsRow(access, draft, parent), Field(field) {
        KnownIf([this] { return Draft.FB.KnowsField(Field); });
    }

    const int Field;

    TEditRow& Direct();  // writes into the live block at once, without the apply
    // Its text is converted and stored although it was not edited: a percent whose base has changed.
    TEditRow& StoreAlsoIf(TCondition condition);
    TEditRow& OnEdited(THandler handler);

    TFieldValue Typed() const;  // what the control holds now; throws when it does not convert
    bool IsEdited() const { return touched; }
    bool WriteNow();  // of a direct row, as Enter does; takes the lock and tells what fails

    void Load() override;
    void Store(bool applying) override;
    void Refresh() override;

protected:
    virtual void ShowValue(const TFieldValue& value) = 0;
    virtual void ShowUnknown() = 0;
    virtual TFieldValue ReadValue() const = 0;
    virtual bool IsBeingEdited() const { return false; }
    bool Permitted() const override;
    void Edited(bool complete);  // by the user; complete: a direct row may write it
    bool ConvertAnew() const { return storeAlsoIf && storeAlsoIf(); }
    const TFieldValue& Loaded() const { return loaded; }

private:
    [[noreturn]] void Blame(const QString& message) const;

    TFieldValue loaded;
    bool direct = false;
    bool known = true;      // when it was last shown
    bool touched = false;   // since the last apply
    bool unstored = false;  // since the last Store
    TCondition storeAlsoIf;
    THandler onEdited;
};
