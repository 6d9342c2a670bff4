// The list that windows put on their pages: captions with a menu for each column, a column of marks, editing in the
// cells, rows added and deleted, and exchange with spreadsheets.
#pragma once

#include <QPointer>

#include "grid/view/cell_editor.h"
#include "grid/view/list_grid.h"
#include "widgets/key_repeats.h"

class TGridHeader;
class TIndicatorHead;

class TTabListGrid : public TListGrid {
    Q_OBJECT
public:
    explicit TTabListGrid(QWidget* parent = nullptr);

    void SetOptions(TGridOptions value) override;
    void SetEditing(bool on) { SetOption(goEditing, on); }
    void SetDefaultRowHeight(int pixels);  // at least what the font needs
    double DefaultRowLines = 1;            // lines of text in a row
    void AdjustRowHeight();                // to the font
    void FitColumns();                     // narrows those that are wider than the view; only while it is shown
    void FixColumn(int column, bool fix);
    void AutoFitWidth(TColumnData& column);

    // Marks
    QMenu* PopupMenuMark = nullptr;
    void ToggleMark(int row, int column) override;
    void SetRowMark(int row, bool on);
    void MarkVisible();
    void UnmarkVisible();
    void InvertMarks();

    // Rows
    bool AddRow();
    void DeleteRows();  // the marked ones, or else the current one
    void ChangeAllVisible(TColumnData& column);

    // Spreadsheets
    void CopyCell();
    void PasteCell();
    void CopyVisibleRows();
    void CopyToClipboard() { CopyVisibleRows(); }
    void PasteRows();
    void SaveVisibleRows(const QString& fileName, TCsvKind kind);
    void ImportFromFile(const QString& fileName, TCsvKind kind);

    // Editing. What is typed survives refreshes and other windows; Enter, Tab or a move inside the window store it. In
    // a column of orders only Enter does, and the others drop it.
    enum TOpen { opByColumn, opPlain, opForced };  // whether the list drops or the button is pressed at once
    void OpenEditor(TOpen how = opByColumn);
    bool IsEditing() const override { return editor; }
    void CloseEditor(bool store);

    void ShowSearchDialog(TColumnData& column);
    void FindNext(TColumnData& column);
    void EditFilter(TColumnData& column);
    void ShowColumnMenu(int column, const QPoint& at);

    void LoadSettings(const TSettings& from, int kinds) override;
    void SaveSettings(TSettings& to, int kinds) const override;

    // The owner's handlers
    std::function<bool(int item, int column)> OnShowEditor;
    std::function<bool()> OnAddRow;                                    // appends one item to the owner's list
    std::function<TCanDoResult(std::vector<int>& items)> OnCanDelete;  // may spare some of the items
    std::function<void(const std::vector<int>& items)> OnDelete;       // removes them from the owner's list
    std::function<void(const std::vector<int>& items)> OnAfterDelete;

signals:
    void Modified();  // the grid changed the owner's data

protected:
    bool event(QEvent* e) override;
    void updateGeometries() override;
    void updateEditorGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void resizeEvent(QResizeEvent* e) override;
    void showEvent(QShowEvent* e) override;
    void focusInEvent(QFocusEvent* e) override;
    void changeEvent(QEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;
    void keyReleaseEvent(QKeyEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void MarksChanged() override;
    bool MayEdit(int item, int column) override;
    void PlaceRestored() override;

private:
    bool ColumnKey(QKeyEvent* e, TColumnData& column);
    bool MoveMarking(QKeyEvent* e);
    void FitColumnsLater();

    void WatchEditedCell();
    void ShowEditor();
    void EditorEnded(TCellEditor::TEnd how);
    std::optional<QString> DropEditor();  // the text, if any was typed or chosen
    void EndEdit(bool store);
    bool IsOrder() const { return edit.Column && edit.Column->Options & coOrder; }
    int EditedItem() const;  // -1 when it is gone or hidden
    void ChangeEditedCell(const std::function<void(TColumnData&, int item)>& change);
    void StoreText(const QString& text);
    void PressButton();
    void FinishEdit();

    bool AppendRow();  // without moving the cursor and without Modified: an import adds a million
    bool ConfirmDeleting(const QString& question, std::vector<int>& items);
    void ImportText(const QString& text, TCsvKind kind);

    TGridHeader* const header;
    TIndicatorHead* const head;

    TKeyRepeats repeats;
    int anchor = -1;                               // where marking with Shift began ...
    bool anchorMark = true, rangeMarking = false;  // ... and whether it marks or unmarks

    // One edit lasts from the first opening of the editor to its last closing; a button may close and open it between.
    struct TEdit {
        TColumnData* Column = nullptr;  // nullptr: no edit is going on
        TItemRef At;
        std::optional<TCellState> Before;  // the cell before the edit first changed it
        bool ListChanged = false;          // the owner has set its items anew during the last change
    } edit;
    QPointer<TCellEditor> editor;
    QPersistentModelIndex clicked;  // the current cell was pressed once more: the release edits it
};
