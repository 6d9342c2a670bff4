#include "grid/dialogs/lookup.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QVBoxLayout>

#include "base/format.h"
#include "grid/pages/page_helper.h"

namespace {

// Enter chooses, whatever the list itself does with it.
class TEnterChooses final : public QObject {
public:
    explicit TEnterChooses(QDialog& dialog) : dialog(dialog) {}

protected:
    bool eventFilter(QObject*, QEvent* e) override {
        if (e->type() != QEvent::KeyPress) return false;
        const auto* key = static_cast<QKeyEvent*>(e);
        if ((key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter) || (key->modifiers() & ~Qt::KeypadModifier))
            return false;
        dialog.accept();
        return true;
    }

private:
    QDialog& dialog;
};

}  // namespace

bool HasLookup(const TColumnData& column) {
    return column.Lookup || column.Order.OnShowLookupForm;
}

bool ShowLookupForm(TColumnData& column, TCellData& value, std::vector<int>* marked) {
    if (column.Order.OnShowLookupForm) return column.Order.OnShowLookupForm(column, value, marked);
    Assert(bool(column.Lookup), u"the column names no window to choose from"_s);

    QDialog dialog(QApplication::activeWindow());
    QWidget* form = column.Lookup();
    auto* body = new QVBoxLayout(&dialog);
    body->setContentsMargins({});
    body->addWidget(form);
    dialog.setWindowTitle(form->windowTitle());
    dialog.resize(form->size());

    auto* helper = form->findChild<TPageHelper*>(QString(), Qt::FindDirectChildrenOnly);
    if (helper) helper->SetCommonData(column.Order.CommonData);
    const int current = value.IsNull() ? 0 : int(value.Int());
    if (!helper || !helper->OnSetLookup || !helper->OnSetLookup(column, current, marked))
        throw EError(Format(u"Форма %s не может быть использована в качестве справочника",
                            QString::fromLatin1(form->metaObject()->className())));
    TTabListGrid& grid = *helper->Grid;
    grid.SetEditing(false);
    if (marked)
        for (int item : *marked)
            if (item >= 0 && item < grid.ItemCount()) grid.Items.AddMark(item, 0);
    helper->LoadGridSettings();
    if (current >= 0 && current < grid.ItemCount()) grid.GotoItem(current);

    TEnterChooses enter(dialog);
    grid.installEventFilter(&enter);
    grid.OnItemDblClick = [&](int, int, int) { dialog.accept(); };
    grid.setFocus();
    if (dialog.exec() != QDialog::Accepted || grid.GetCurrentItem() < 0) return false;
    value = {grid.GetCurrentItem(), column.DataType};
    if (marked) *marked = grid.Items.Marks.Count() > 0 ? grid.Items.Marks.Items() : std::vector{grid.GetCurrentItem()};
    return true;
}
