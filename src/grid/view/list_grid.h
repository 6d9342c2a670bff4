// The table that every list of the system is: it shows the items of an order (grid/model/item_order.h), keeps a current
// cell, marks, and the place where the user reads while rows come, go and change their order. TTabListGrid adds
// headers, editing and commands; windows use that one.
#pragma once

#include <QTableView>

#include "grid/files/order_settings.h"
#include "grid/files/text_exchange.h"
#include "grid/model/item_order.h"
#include "grid/model/undo.h"

class QMenu;
class TListModel;

enum TGridOption : quint32 {
    goEditing = 1 << 0,
    goRowSelect = 1 << 1,    // the whole row shows as current
    goRowAdding = 1 << 2,    // Down on the last row adds one
    goRowDeleting = 1 << 3,  // Ctrl+Delete
    goMarking = 1 << 4,
    goMarkColumn = 1 << 5,  // marks stand in a narrow column of their own
    goEditDblClick = 1 << 6,
};
Q_DECLARE_FLAGS(TGridOptions, TGridOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TGridOptions)

class TListGrid;

// Where the user was: found again by the object when the owner's list has changed meanwhile.
struct TListGridPosition {
    const TListGrid* Grid = nullptr;  // the item numbers hold in this grid only, and until its list changes
    TItemRef Current;
    TItemRef Top;       // the first item in view, when the current one is scrolled out of it
    int RowOffset = 0;  // else the rows between the top of the view and the current item
};

class TListGrid : public QTableView {
    Q_OBJECT

protected:
    TListModel* const listModel;

public:
    explicit TListGrid(QWidget* parent = nullptr);

    TItemOrder& Items;  // items, columns, sorting, filters, marks
    TListGridUndoStorage UndoStorage;

    TGridOptions Options() const { return options; }
    virtual void SetOptions(TGridOptions value);
    void SetOption(TGridOption option, bool on) { SetOptions(TGridOptions(options).setFlag(option, on)); }

    // Shortcuts to the order
    TColumnData& AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width = 64) {
        return Items.AddColumn(type, ident, caption, width);
    }
    TColumnData* FindColumn(QStringView ident) const { return Items.FindColumn(ident); }
    int ItemCount() const { return Items.ItemCount(); }
    void SetItemCount(int n) { Items.SetItemCount(n); }
    void AddItems(int n);                     // a cursor on the last row follows the tail
    void RefreshItems() { Items.Refresh(); }  // filters and sorts anew
    void RefreshVisible();                    // asks for the visible values again
    void InvalidateItem(int item);
    void InvalidateItemCell(int item, const TColumnData& column);

    // Between the two the owner may change its list as it likes: the user keeps his place.
    void BeginUpdateItems();
    void EndUpdateItems();
    TListGridPosition SavePosition() const;
    bool RestorePosition(const TListGridPosition& position);  // False when the current item is gone

    // The current cell
    int CurrentRow() const { return currentIndex().row(); }
    int GetCurrentItem() const { return Items.ItemOfRow(CurrentRow()); }  // -1 in an empty list
    int CurrentColumnIndex() const;  // an empty list keeps it too; -1 without columns
    TColumnData* CurrentColumn() const;
    bool GotoCell(int row, int column);  // False when the owner refuses, or while a cell is being edited
    virtual bool IsEditing() const { return false; }
    void GotoItem(int item, int column = -1);
    bool IsItemVisible(int item) const;
    int TopRow() const;
    int VisibleRowCount() const;  // rows that fit whole

    // Columns in their order on the screen
    std::vector<int> ShownOrder() const;  // indexes of the visible ones, left to right
    TColumnList ShownColumns() const;
    int FixedCols() const;  // leading ones that do not scroll
    void SetFixedCols(int n);
    bool IsFixed(int column) const;
    int FixedWidth() const;

    // Marks
    virtual void ToggleMark(int row, int column);
    void ToggleMarkCurrent() { ToggleMark(CurrentRow(), currentIndex().column()); }
    bool IsMarked(int row, int column) const;
    bool IsRowMarked(int row) const;
    bool IsCurrentInMarks() const;  // True without marks too
    void ClearMarks();
    void GotoNextMark();
    void ShowMarkedItems(bool marked);  // beeps without marks
    void SaveMarksToFile(const QString& fileName);
    void LoadMarksFromFile(const QString& fileName);

    // Takes back or repeats the last edit, and shows the cell. Both throw when that cell may not be edited now.
    void Undo();
    void Redo();

    QString GetStatusText() const;  // "Всего объектов 10, видимо 4" and the marks
    void FocusGrid() { setFocus(); }
    virtual void LoadSettings(const TSettings& from, int kinds);
    virtual void SaveSettings(TSettings& to, int kinds) const;

    // The owner's handlers; items and columns by number
    std::function<bool(int item, int column, int subRow)> OnItemSelect;  // False refuses the cell
    std::function<void(int item, int column, int subRow)> OnItemDblClick;
    std::function<void(int item, int column, int subRow, QPainter&, const QRect&, TDrawState&)> OnDrawItem;
    std::function<QString(int item, int column, int subRow)> OnItemHint;
    std::function<void(int item)> OnRefreshVisible;
    int MaxHintLines = 0;           // 0: all
    QMenu* PopupMenu = nullptr;     // for a cell ...
    QMenu* PopupMenuAux = nullptr;  // ... and where no cell can be current

    QRect visualRect(const QModelIndex& index) const override;
    QModelIndex indexAt(const QPoint& at) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;
    void keyboardSearch(const QString&) override {}
    TDrawState DrawState(const QModelIndex& index) const;

signals:
    void StateChange();  // another current cell, other marks, other options

protected:
    bool event(QEvent* e) override;
    bool viewportEvent(QEvent* e) override;
    void paintEvent(QPaintEvent* e) override;
    void scrollContentsBy(int dx, int dy) override;
    void keyPressEvent(QKeyEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent*) override {}
    void mouseDoubleClickEvent(QMouseEvent* e) override;
    void contextMenuEvent(QContextMenuEvent* e) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;

    void ConnectHeader();  // makes the columns follow the widths of a newly set header
    QString CellHint(const QModelIndex& at) const;
    void PopupAtCurrent();
    virtual bool MayEdit(int item, int column);
    void SetCurrent(int row, int column);  // without asking the owner and without scrolling
    virtual void PlaceRestored() {}        // the rows have changed and the cursor stands again
    void UpdateRow(int row);
    virtual void MarksChanged();  // on many rows at once

private:
    int FixedEnd() const;  // visual index of the first column that scrolls
    void KeepPlace(bool keepPosition);
    void FindPlace();
    int UsableColumn(int column) const;  // that one if the cursor may stand there, else the first that scrolls
    void TakeStep(TListGridUndoStorage::TDirection direction);

    TGridOptions options = goMarking;
    int fixedCols = 0;
    int updates = 0;
    TListGridPosition place;
    struct {
        int Row = 0, Column = 0, Top = 0;
        bool Keep = false, Busy = false;
    } before;
};
