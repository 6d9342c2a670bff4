// Collections, whose items expand into rows, and lists of texts.
#include <QBoxLayout>
#include <QListWidget>
#include <QToolBar>

#include "base/split.h"
#include "frames/elements/cells/image_cells.h"
#include "frames/elements/navigation/signal_forms.h"
#include "screenwright/editors/dialog_parts.h"
#include "screenwright/editors/registration.h"
#include "screenwright/editors/value_editors.h"
#include "widgets/icon.h"
#include "widgets/memo.h"

namespace {

class TStringsProperty : public TTextsProperty {
public:
    using TTextsProperty::TTextsProperty;

    void Edit() override {
        TEditorDialog dialog(u"Редактор строк"_s, QSize(460, 340));
        auto* memo = new TMemo(Value().Texts().join(u'\n'));
        memo->setLineWrapMode(QPlainTextEdit::NoWrap);
        memo->setTabChangesFocus(true);  // or no key would lead to OK
        const QString before = memo->toPlainText();
        dialog.Body->addWidget(memo);
        dialog.AddOkCancel();
        memo->setFocus();
        if (!dialog.Run() || memo->toPlainText() == before) return;
        SetTexts(SplitByChar(memo->toPlainText(), u'\n'));
    }
};

// A bit's image is known by its place and a signal frame by its comment. Other items go by their first text that is
// filled in, or else by their class.
QString ItemDisplayName(const TInstance& item) {
    if (item.Class().Is(TImageCollItem::Info)) return Format(u"BitNo %d", item.ItemIndex());
    if (item.Class().Is(TCustomInvokedItem::Info) && item.Exists()) {
        const QString comment = item.Get(u"Comment").Text();
        return comment.isEmpty() ? TCustomInvokedItem::PlainName(item.Class(), item.ItemIndex()) : comment;
    }
    for (const TProp* p : item.Class().Props()) {
        const TValue v = p->Type().Kind == tkText ? item.Get(QString::fromLatin1(p->Name)) : TValue();
        if (v.If<QString>() && !v.Text().isEmpty()) return v.Text();
    }
    return QString::fromLatin1(item.Class().Name);
}

// The heading of an item, or the blank row between two.
class TDeviderProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;

    int GetAttributes() const override { return paReadOnly; }
    QString GetDisplayName() const override { return IsHeading() ? ItemDisplayName(Instance) : QString(); }
    QString GetValue() const override { return QString::fromLatin1(IsHeading() ? Instance.Class().Name : ""); }
    void SetValue(const QString&) override {}

private:
    bool IsHeading() const { return &Instance.Class() == Prop.Type().Class; }
};

class TFormOldCollectionEditor : public TEditorDialog {
public:
    TFormOldCollectionEditor(const TInstance& owner, const TProp& collection)
        : TEditorDialog(Format(u"Редактируется %s.%s:%s ", owner.Component()->Name,
                               owner.Path(QString::fromLatin1(collection.Name)), u"TCollection"),
                        QSize(420, 320)),
          owner(owner),
          collection(collection) {
        auto* bar = new QToolBar;
        bar->setIconSize({16, 16});
        bar->addAction(AddAction(u"Добавить элемент"_s, NamedIcon("add"), [this] { Add(); }));
        bar->addAction(AddAction(u"Удалить элемент"_s, NamedIcon("remove"), [this] { Delete(); }));
        bar->addAction(AddAction(u"Перемесить вниз"_s, NamedIcon("move_down"), [this] { Move(1); }));
        bar->addAction(AddAction(u"Переместить вверх"_s, NamedIcon("move_up"), [this] { Move(-1); }));
        Body->addWidget(bar);
        Body->addWidget(list);
        AddButton(*Buttons, u"Закрыть"_s, [this] { accept(); });
        ShowItems(-1);
    }

private:
    QString Name() const { return QString::fromLatin1(collection.Name); }
    int Selected() const { return list->row(list->selectedItems().value(0)); }  // the keyboard alone selects nothing

    void ShowItems(int selected) {
        list->clear();
        for (int i = 0; owner.Item(collection, i).Exists(); ++i)
            list->addItem(ItemDisplayName(owner.Item(collection, i)));
        list->setCurrentRow(selected);
    }
    void Change(const std::function<void(std::vector<TItem>&)>& change, int selected) {
        TItems all = owner.ItemsToEdit(Name());
        if (std::ssize(all.Items) != list->count()) return ShowItems(-1);
        change(all.Items);
        owner.Set(Name(), all);
        ShowItems(selected);
    }
    void Add() {
        Change([](auto& items) { items.emplace_back(); }, list->count());
    }
    void Delete() {
        const int i = Selected();
        if (i >= 0) Change([&](auto& items) { items.erase(items.begin() + i); }, -1);
    }
    void Move(int by) {
        const int i = Selected(), to = i + by;
        if (i >= 0 && to >= 0 && to < list->count())
            Change([&](auto& items) { std::swap(items[size_t(i)], items[size_t(to)]); }, to);
    }

    const TInstance& owner;
    const TProp& collection;
    QListWidget* const list = new QListWidget;
};

class TOLDCollectionProperty : public TClassProperty {
public:
    using TClassProperty::TClassProperty;

    int GetAttributes() const override { return paReadOnly | paDialog | (Count() ? paSubProperties : 0); }
    void Edit() override {
        SetExpanded(false);
        TFormOldCollectionEditor(Instance, Prop).exec();
    }

protected:
    QString TypeName() const override { return u"TCollection"_s; }
    TValue SubEditorsSource() const override { return Count(); }
    TQvPropEditorList CreateSubEditors() const override {
        const auto divider = [&](const TInstance& of) { return EditorOf<TDeviderProperty>({of, &Prop, Level + 1}); };
        TQvPropEditorList rows{divider(Instance)};
        for (int i = 0, count = Count(); i < count; ++i) {
            const TInstance item = Instance.Item(Prop, i);
            rows.push_back(divider(item));
            for (const TEditorPtr& row : CreatePropertyEditors(item, Level + 2)) rows.push_back(row);
            rows.push_back(divider(Instance));
        }
        return rows;
    }

private:
    int Count() const {
        const TValue v = Value();
        return v.If<TItems>() ? int(v.If<TItems>()->Items.size()) : 0;
    }
};

}  // namespace

void RegisterListEditors() {
    RegisterDefaultEditor(tkTexts, &EditorOf<TStringsProperty>);
    RegisterDefaultEditor(tkItems, &EditorOf<TOLDCollectionProperty>);
}
