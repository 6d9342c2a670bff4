// Editing in the cells of the tab list grid.
#include <QApplication>
#include <QTimer>

#include "base/ask.h"
#include "base/format.h"
#include "grid/dialogs/lookup.h"
#include "grid/view/list_model.h"
#include "grid/view/tab_list_grid.h"
#include "widgets/screen_locale.h"

namespace {

void RunEditButton(TColumnData& column, int item) {
    if (column.OnEditButtonClick) {
        column.OnEditButtonClick(item);
        column.Order.CellStored(column, item);
    } else if (HasLookup(column) && column.OnSetEditValue) {
        const TItemRef ref = column.Order.RefOf(item);
        TCellData value = column.GetCellData(item);
        if (!ShowLookupForm(column, value)) return;
        item = column.Order.FindItem(ref);  // the list may have changed while the user chose
        if (item < 0) return;
        column.OnSetEditValue(item, value);
        column.Order.CellStored(column, item);
    }
}

}  // namespace

// ── Opening ─────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TTabListGrid::MayEdit(int item, int column) {
    return TListGrid::MayEdit(item, column) && (!OnShowEditor || OnShowEditor(item, column));
}

void TTabListGrid::OpenEditor(TOpen how) {
    if (editor || !currentIndex().isValid()) return;
    Guarded([&] {
        if (!MayEdit(GetCurrentItem(), CurrentColumnIndex())) return;
        edit = {CurrentColumn(), Items.RefOf(GetCurrentItem()), {}};
        ShowEditor();
        if (how == opForced || (how == opByColumn && (edit.Column->Options & coEditAutoOpen)))
            QTimer::singleShot(0, editor, &TCellEditor::Open);
    });
    if (!editor) edit = {};
}

void TTabListGrid::ShowEditor() {
    // The owner is asked first: when it throws, no half-made editor is left.
    const TColumnData& column = *edit.Column;
    const int item = edit.At.Item, limit = column.GetEditLimit(item);
    const TCellState cell = column.GetCellState(item, ScreenLocale);
    const TInplaceEditStyle style = column.GetEditStyle(item);
    const QStringList picklist = style == esPickList ? column.GetPicklist(item) : QStringList();

    scrollTo(currentIndex());
    editor = new TCellEditor(viewport(), style, picklist);
    editor->DropDownRows = column.DropDownRows;
    editor->DropDownWidth = column.DropDownWidth;
    editor->setFont(font());
    editor->setAlignment(column.TextAlignment(cell.Value.DataType) | Qt::AlignVCenter);
    if (!column.EditMask.isEmpty()) editor->setInputMask(column.EditMask);
    if (limit > 0) editor->setMaxLength(limit);
    editor->setText(cell.Text);
    editor->selectAll();
    connect(editor, &TCellEditor::Ended, this, [this](TCellEditor::TEnd how) { Guarded([&] { EditorEnded(how); }); });
    connect(
        editor, &TCellEditor::ButtonPressed, this, [this] { Guarded([&] { PressButton(); }); }, Qt::QueuedConnection);
    if (column.Options & coEditAutoClose)
        connect(
            editor, &TCellEditor::Chosen, this, [this] { EndEdit(true); }, Qt::QueuedConnection);
    updateEditorGeometries();
    editor->show();
    editor->setFocus();
}

void TTabListGrid::PasteCell() {
    OpenEditor(opPlain);
    if (editor) editor->paste();
}

// ── The editor stays with its item while the list changes ───────────────────────────────────────────────────────────

void TTabListGrid::WatchEditedCell() {
    connect(listModel, &TListModel::ItemsChange, this, [this](const std::vector<int>& deleted) {
        edit.At.ItemsDeleted(deleted);
        edit.ListChanged = true;
    });
    connect(listModel, &TListModel::ColumnChange, this, [this] {
        if (edit.Column && !edit.Column->Visible()) CloseEditor(false);
    });
    connect(listModel, &TListModel::columnsAboutToBeRemoved, this, [this](const QModelIndex&, int first) {
        if (Items.IndexOf(edit.Column) < first) return;
        DropEditor();
        edit = {};
    });
}

int TTabListGrid::EditedItem() const {
    const int item = Items.FindItem(edit.At);
    return item >= 0 && Items.PositionOf(item) >= 0 ? item : -1;
}

// An editor whose row has gone stays open, struck out. Closed, it would let the rest of the number begin an edit of the
// neighbouring row.
void TTabListGrid::PlaceRestored() {
    if (!editor) return;
    const int item = EditedItem();
    QFont look = font();
    look.setStrikeOut(item < 0);
    editor->setFont(look);
    if (item < 0) return;
    edit.At.Item = item;
    if (item != GetCurrentItem()) {
        SetCurrent(Items.RowOfItem(item), Items.IndexOf(edit.Column));
        scrollTo(currentIndex());
    }
    updateEditorGeometries();
}

void TTabListGrid::updateEditorGeometries() {
    if (editor && currentIndex().isValid()) editor->setGeometry(visualRect(currentIndex()).adjusted(0, 0, -1, -1));
}

void TTabListGrid::scrollContentsBy(int dx, int dy) {
    TListGrid::scrollContentsBy(dx, dy);
    updateEditorGeometries();
}

void TTabListGrid::focusInEvent(QFocusEvent* e) {
    TListGrid::focusInEvent(e);
    if (editor) editor->setFocus();
}

// ── Closing ─────────────────────────────────────────────────────────────────────────────────────────────────────────

std::optional<QString> TTabListGrid::DropEditor() {
    TCellEditor* closing = std::exchange(editor, nullptr);
    if (!closing) return {};
    closing->disconnect(this);
    if (window()->focusWidget() == closing) setFocus();
    closing->hide();
    closing->deleteLater();
    // An untouched text is not stored: the value may have changed by itself while the editor stood open.
    return closing->isModified() ? std::optional(closing->text()) : std::nullopt;
}

// The editor may have stood open for long, so the row and the right to change it are checked again.
void TTabListGrid::ChangeEditedCell(const std::function<void(TColumnData&, int item)>& change) {
    TColumnData* column = edit.Column;
    const int item = EditedItem();
    if (item < 0) throw EGridError(u"Значение не записано: этой строки больше нет в списке"_s);
    if (!MayEdit(item, Items.IndexOf(column)))
        throw EGridError(u"Значение не записано: эту ячейку сейчас нельзя изменять"_s);
    const TCellState before = column->GetCellState(item, ScreenLocale);
    edit.At.Item = item;
    edit.ListChanged = false;
    change(*column, item);
    if (!edit.Before) edit.Before = before;
    if (!edit.ListChanged) edit.At = Items.RefOf(item);  // the change may have given the item another object
}

void TTabListGrid::StoreText(const QString& text) {
    Guarded([&] {
        ChangeEditedCell([&](TColumnData& column, int item) {
            try {
                column.SetEditText(item, text, ScreenLocale);
            } catch (const EAbort&) {
                throw;
            } catch (const EError& e) {
                throw EGridError(Format(u"Неверное значение: %s", e.Message));
            }
        });
    });
}

void TTabListGrid::CloseEditor(bool store) {
    EndEdit(store && !IsOrder());
}

void TTabListGrid::EndEdit(bool store) {
    if (!editor) return;
    const std::optional<QString> text = DropEditor();
    if (store && text) StoreText(*text);
    FinishEdit();
}

void TTabListGrid::FinishEdit() {
    const TEdit done = std::exchange(edit, {});
    if (!done.Column || !done.Before) return;
    viewport()->update();
    Guarded([&] {
        if (const int item = Items.FindItem(done.At); item >= 0)
            UndoStorage.Add(item, *done.Column, *done.Before, done.Column->GetCellState(item, ScreenLocale));
    });
    Guarded([&] { emit Modified(); });
}

void TTabListGrid::EditorEnded(TCellEditor::TEnd how) {
    const int rows = how == TCellEditor::eeRowDown ? 1 : how == TCellEditor::eeRowUp ? -1 : 0;
    if (rows != 0 && Items.ItemOfRow(CurrentRow() + rows) < 0) return QApplication::beep();
    // Esc also takes back what the editor's button has stored.
    if (const std::optional<TCellState> before = edit.Before; before && how == TCellEditor::eeCancel)
        Guarded(
            [&] { ChangeEditedCell([&](TColumnData& c, int item) { c.RestoreCell(item, *before, ScreenLocale); }); });
    how == TCellEditor::eeStore ? EndEdit(true) : CloseEditor(how != TCellEditor::eeCancel);
    if (how == TCellEditor::eeStore || how == TCellEditor::eeLeave || how == TCellEditor::eeCancel) return;
    const QModelIndex to = rows != 0
                               ? currentIndex().siblingAtRow(CurrentRow() + rows)
                               : moveCursor(how == TCellEditor::eeNextCell ? MoveNext : MovePrevious, Qt::NoModifier);
    if (GotoCell(to.row(), to.column())) OpenEditor(opPlain);
}

// What the button opens works on the stored value, so the editor closes first; it comes back unless the column says
// that the choice ends the edit.
void TTabListGrid::PressButton() {
    if (!editor) return;
    if (const std::optional<QString> text = DropEditor(); text && !IsOrder()) StoreText(*text);
    Guarded([&] {
        ChangeEditedCell(RunEditButton);
        const int item = EditedItem();
        if (item < 0 || (edit.Column->Options & coEditAutoClose)) return;
        edit.At.Item = item;
        SetCurrent(Items.RowOfItem(item), Items.IndexOf(edit.Column));
        ShowEditor();
        editor->end(false);
    });
    if (!editor) FinishEdit();
}
