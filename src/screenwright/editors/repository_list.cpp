#include "screenwright/editors/repository_list.h"

#include <QAction>
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>

#include "base/ask.h"
#include "screenwright/designer.h"
#include "screenwright/editors/dialog_parts.h"

namespace {

std::optional<QString> AskRepositoryName(const QString& proposed) {
    TEditorDialog dialog(u"Имя компонента репозитория"_s, QSize(360, 100));
    auto* edit = new QLineEdit(proposed);
    dialog.Body->addWidget(new QLabel(u"Репозиторий"_s));
    dialog.Body->addWidget(edit);
    dialog.AddOkCancel();
    edit->selectAll();
    edit->setFocus();
    return dialog.Run() ? std::optional(edit->text()) : std::nullopt;
}

}  // namespace

TRepositoryList::TRepositoryList(TCustomGridInfos& owner) : infos(&owner) {
    QAction* remove = addAction(u"Удалить элемент"_s, this, [this] { Guarded([this] { Delete(); }); });
    remove->setShortcuts({Qt::Key_Delete, Qt::Key_Backspace});
    remove->setShortcutContext(Qt::WidgetShortcut);
    addAction(u"Переименовать элемент"_s, this, [this] { Guarded([this] { Rename(); }); });
    setContextMenuPolicy(Qt::ActionsContextMenu);
    OnDrop = [this](const QModelIndex& dragged, const QModelIndex& target) {
        Guarded([&] { Change([&] { MoveItem(Storage().Items, dragged.row(), target.row()); }, target.row()); });
    };
    Refill(-1);
}

void TRepositoryList::Refill(int selected) {
    Storage().RemoveEmptyItems();
    clear();
    for (const TStorageItem& item : Storage().Items) addItem(item.Name);
    setCurrentRow(selected);
}

void TRepositoryList::Change(const std::function<void()>& change, int selected) {
    if (!infos) return;
    infos->Edit(change);
    Refill(selected);
    Designer::Modified(*infos);
}

void TRepositoryList::Store(TComponent& stored) {
    const TComponentPtr cell(&stored);
    const std::optional<QString> name = AskRepositoryName(cell->Name);
    if (!name || !cell) return;
    const TStorageItem* old = Storage().FindByName(*name);
    if (old && Ask(akInfo, Format(u"Заменить элемент %s", old->Name), anYes | anNo) != anYes) return;
    const auto store = [&] {
        TStorageItem* item = Storage().FindByName(*name);
        if (!item) Storage().SetName(*(item = &Storage().Add()), *name);
        item->StoreComponent(*cell);
    };
    Change(store, currentRow());
}

void TRepositoryList::Rename() {
    const int row = currentRow();
    if (row < 0) return;
    if (const std::optional<QString> name = AskRepositoryName(currentItem()->text()))
        Change([&] { Storage().SetName(Storage().Items.at(size_t(row)), *name); }, row);
}

void TRepositoryList::Delete() {
    if (const int row = currentRow(); row >= 0)
        Change([&] { Storage().Items.erase(Storage().Items.begin() + row); }, -1);
}

void TRepositoryList::mouseDoubleClickEvent(QMouseEvent* e) {
    const int row = indexAt(e->pos()).row();
    if (row < 0 || e->button() != Qt::LeftButton || !infos) return;
    setCurrentRow(row);
    Guarded([&] { e->modifiers() & Qt::ShiftModifier ? Rename() : OnApply(Storage().Items.at(size_t(row))); });
}
