// The tab list grid's keys, its mouse and its column menu.
#include <QApplication>
#include <QKeyEvent>

#include "base/ask.h"
#include "base/scoped.h"
#include "grid/dialogs/dialogs.h"
#include "grid/model/filter.h"
#include "grid/model/search.h"
#include "grid/view/grid_header.h"
#include "grid/view/tab_list_grid.h"
#include "widgets/look.h"
#include "widgets/popup_menu.h"
#include "widgets/screen_locale.h"

// ── Keys ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TTabListGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    TListGrid::currentChanged(current, previous);
    if (!rangeMarking) anchor = current.row();
}

// F3 and F6 also call up screens from the main menu. Searching and marking come first where there is something to go
// to.
bool TTabListGrid::event(QEvent* e) {
    if (e->type() == QEvent::ShortcutOverride && !editor) {
        const auto& key = static_cast<QKeyEvent&>(*e);
        const TColumnData* column = CurrentColumn();
        if (key.modifiers() == Qt::NoModifier && ((key.key() == Qt::Key_F3 && column && column->HasSearchText()) ||
                                                  (key.key() == Qt::Key_F6 && Items.Marks.Count() > 0))) {
            e->accept();
            return true;
        }
    }
    return TListGrid::event(e);
}

void TTabListGrid::keyPressEvent(QKeyEvent* e) {
    // Keys that the editor has no use for arrive here; only those that move on end the edit.
    if (e->key() == Qt::Key_PageUp || e->key() == Qt::Key_PageDown) CloseEditor(true);
    if (editor) return e->ignore();
    if (TColumnData* column = CurrentColumn(); column && ColumnKey(e, *column)) return;
    const Qt::KeyboardModifiers held = e->modifiers() & ~Qt::KeypadModifier;
    if (e->key() == Qt::Key_Shift) {
        anchor = CurrentRow();
        anchorMark = !IsRowMarked(anchor);
    } else if (held == Qt::ShiftModifier && (Options() & goMarking) && MoveMarking(e)) {
    } else if (e->key() == Qt::Key_Down && held == Qt::NoModifier && CurrentRow() == Items.RowCount() - 1) {
        if (!repeats.IsRepeat(*e)) AddRow();  // a key held to get to the end must not fill the list
    } else if (e->key() == Qt::Key_Delete && (held & Qt::ControlModifier)) {
        DeleteRows();
    } else if (!e->text().isEmpty() && e->text()[0].isPrint() && e->text() != u" " &&
               !(held & (Qt::ControlModifier | Qt::AltModifier))) {
        // Typing begins the edit with what is typed.
        OpenEditor(opPlain);
        if (editor) editor->insert(e->text()), editor->setModified(true);
    } else {
        TListGrid::keyPressEvent(e);
    }
}

void TTabListGrid::keyReleaseEvent(QKeyEvent* e) {
    repeats.Released(*e);
    TListGrid::keyReleaseEvent(e);
}

bool TTabListGrid::ColumnKey(QKeyEvent* e, TColumnData& column) {
    const QKeyCombination keys(e->modifiers() & ~Qt::KeypadModifier, Qt::Key(e->key()));
    const auto is = [&](auto... wanted) { return ((keys == QKeyCombination(wanted)) || ...); };
    const auto editing = [&](auto run) { Options() & goEditing ? run() : QApplication::beep(); };
    const bool mayFilter = !(column.Options & coDisableFilter), maySearch = !(column.Options & coDisableSearch);
    if (is(Qt::Key_F3)) {
        if (maySearch && column.HasSearchText()) FindNext(column);
    } else if (is(Qt::CTRL | Qt::Key_F)) {
        if (maySearch) ShowSearchDialog(column);
    } else if (is(Qt::CTRL | Qt::Key_R)) {
        if (mayFilter) EditFilter(column);
    } else if (is(Qt::CTRL | Qt::ALT | Qt::Key_R)) {
        if (mayFilter && column.Filter()) column.Filter()->SetActive(false);
    } else if (is(Qt::CTRL | Qt::Key_C, Qt::CTRL | Qt::Key_Insert)) {
        CopyCell();
    } else if (is(Qt::CTRL | Qt::Key_V, Qt::SHIFT | Qt::Key_Insert)) {
        editing([&] { PasteCell(); });
    } else if (is(Qt::Key_F2, Qt::Key_Return, Qt::Key_Enter)) {
        if (!(Options() & goEditing)) return false;  // Enter may mean the dialog's button
        OpenEditor();
    } else if (is(Qt::ALT | Qt::Key_Return, Qt::ALT | Qt::Key_Enter)) {
        OpenEditor(opPlain);
    } else if (is(Qt::CTRL | Qt::Key_Return, Qt::CTRL | Qt::Key_Enter)) {
        OpenEditor(opForced);
    } else if (is(Qt::Key_Backspace)) {
        OpenEditor(opPlain);
        if (editor) editor->del(), editor->setModified(true);
    } else if (is(Qt::CTRL | Qt::Key_F10, Qt::CTRL | Qt::Key_Menu)) {
        const int i = CurrentColumnIndex();
        ShowColumnMenu(i, header->mapToGlobal(QPoint(header->sectionViewportPosition(i), header->height())));
    } else {
        return false;
    }
    return true;
}

// Shift with the keys that move marks the rows from where Shift went down; on the way back they lose their marks again.
bool TTabListGrid::MoveMarking(QKeyEvent* e) {
    const int page = std::max(1, VisibleRowCount() - 1), from = CurrentRow();
    int by = 0;
    switch (e->key()) {
        case Qt::Key_Up: by = -1; break;
        case Qt::Key_Down: by = 1; break;
        case Qt::Key_PageUp: by = -page; break;
        case Qt::Key_PageDown: by = page; break;
        default: return false;
    }
    const int to = std::clamp(from + by, 0, std::max(0, Items.RowCount() - 1)), step = by < 0 ? -1 : 1;
    if (from < 0) return true;
    const TScoped moving(rangeMarking, true);
    for (int row = from;; row += step) {
        const bool away = std::abs(row + step - anchor) >= std::abs(row - anchor);
        if (away)
            SetRowMark(row, anchorMark);
        else if (row != to)
            SetRowMark(row, !anchorMark);
        if (row == to) break;
    }
    GotoCell(to, currentIndex().column());
    return true;
}

// ── Mouse: pressing the current cell once more edits it ─────────────────────────────────────────────────────────────

void TTabListGrid::mousePressEvent(QMouseEvent* e) {
    const QModelIndex at = indexAt(e->position().toPoint());
    const bool again = at == currentIndex() && e->button() == Qt::LeftButton && e->modifiers() == Qt::NoModifier;
    clicked = again && (Options() & goEditing) && !IsEditing() ? at : QModelIndex();
    CloseEditor(true);
    TListGrid::mousePressEvent(e);
}

void TTabListGrid::mouseReleaseEvent(QMouseEvent* e) {
    if (clicked.isValid() && indexAt(e->position().toPoint()) == clicked) OpenEditor();
    clicked = QModelIndex();
}

void TTabListGrid::mouseDoubleClickEvent(QMouseEvent* e) {
    clicked = QModelIndex();
    if ((Options() & goEditDblClick) && (Options() & goEditing) && e->button() == Qt::LeftButton)
        OpenEditor();
    else
        TListGrid::mouseDoubleClickEvent(e);
}

// ── The column's menu ───────────────────────────────────────────────────────────────────────────────────────────────

void TTabListGrid::ShowColumnMenu(int i, const QPoint& at) {
    FocusGrid();
    TColumnData& column = Items.Column(i);
    auto* menu = new TOrvPopupMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [&](const QString& caption, bool enabled, std::function<void()> run) {
        QAction* action = menu->addAction(caption, this, [run = std::move(run)] { Guarded(run); });
        action->setEnabled(enabled);
    };
    const bool sorted = &column == Items.SortColumn(), fixed = IsFixed(i);
    if (!(column.Options & coDisableSort)) {
        add(u"Сортировать по &возрастанию"_s, !(sorted && column.Ascending), [&] { Items.SortByColumn(column, true); });
        add(u"Сортировать по &убыванию"_s, !(sorted && !column.Ascending), [&] { Items.SortByColumn(column, false); });
    }
    if (!(column.Options & coDisableSearch)) {
        add(u"Поиск...\tCtrl+F"_s, true, [&] { ShowSearchDialog(column); });
        add(u"Найти далее\tF3"_s, column.HasSearchText(), [&] { FindNext(column); });
    }
    if (!(column.Options & coDisableFilter)) {
        add(u"Фильтр...\tCtrl+R"_s, column.GetFilter(), [&] { EditFilter(column); });
        add(u"Снять фильтр\tCtrl+Alt+R"_s, column.IsFilterActive(), [&] { column.Filter()->SetActive(false); });
    }
    add(fixed ? u"Открепить колонку"_s : u"Закрепить колонку"_s, fixed || int(ShownOrder().size()) - FixedCols() > 1,
        [=, this] { FixColumn(i, !fixed); });
    add(u"Автоподбор ширины"_s, true, [&] { AutoFitWidth(column); });
    if (column.Options & coEditEnable)
        add(u"Изменить все видимые..."_s, Options().testFlag(goEditing), [&] { ChangeAllVisible(column); });
    menu->popup(at);
}

void TTabListGrid::ShowSearchDialog(TColumnData& column) {
    const auto store = Items.HistoryOf(column, u"Searchs"_s);
    TSearchStatus& status = column.SearchStatus();
    if (store) status.History = store->GetStrings(u"SearchHistory");
    QString text = status.History.value(0);
    if (!AskSearchText(this, column, text, status.CaseSensitive) || text.isEmpty()) return;
    const TShownCursor wait(Qt::WaitCursor);
    const int found = SearchColumn(column, text, status.CaseSensitive, true, GetCurrentItem(), ScreenLocale);
    if (auto to = store) to->SetStrings(u"SearchHistory", status.History);
    if (found >= 0) GotoItem(found, Items.IndexOf(&column));
}

void TTabListGrid::FindNext(TColumnData& column) {
    const TShownCursor wait(Qt::WaitCursor);
    const int found = ::FindNext(column, GetCurrentItem(), ScreenLocale);
    if (found >= 0) GotoItem(found, Items.IndexOf(&column));
}

void TTabListGrid::EditFilter(TColumnData& column) {
    if (TGridFilter* filter = column.GetFilter()) ::EditFilter(this, *filter);
}
