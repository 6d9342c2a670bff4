// The list that windows put on their pages: captions with a menu for each column, a column of marks, editing in the
// cells, rows added and deleted, and exchange with spreadsheets.
#pragma once

#include <QPointer>

#include "grid/view/list_grid.h"

class TCellEditor;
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
    void FitColumns();                     // none wider than what can be seen of it
    void FixColumn(int column, bool fix);
    void AutoFitWidth(TColumnData& column, int most = 0);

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

    // Editing
    enum TOpen { opByColumn, opPlain, opForced };  // whether the list drops or the button is pressed at once
    void OpenEditor(TOpen how = opByColumn);
    bool IsEditing() const { return state() == EditingState; }

    void ShowSearchDialog(TColumnData& column);
    void FindNext(TColumnData& column);
    void EditFilter(TColumnData& column);
    void ShowColumnMenu(int column, const QPoint& at);

    void LoadSettings(const TSettings& from, int kinds) override;
    void SaveSettings(TSettings& to, int kinds) const override;

    // What the owner may say
    std::function<bool(int item, int column)> OnShowEditor;
    std::function<bool()> OnAddRow;                                    // appends one item to the owner's list
    std::function<TCanDoResult(std::vector<int>& items)> OnCanDelete;  // may take some off the list
    std::function<void(const std::vector<int>& items)> OnDelete;       // removes them from the owner's list
    std::function<void(const std::vector<int>& items)> OnAfterDelete;

signals:
    void Modified();  // the grid changed the owner's data

protected:
    void updateGeometries() override;
    void resizeEvent(QResizeEvent* e) override;
    void changeEvent(QEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;
    void keyReleaseEvent(QKeyEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void MarksChanged() override;

private:
    friend class TEditDelegate;

    bool ColumnKey(QKeyEvent* e, TColumnData& column);
    bool MoveMarking(QKeyEvent* e);
    bool MayEdit(const QModelIndex& at);
    QAbstractItemDelegate* NewDelegate();
    QWidget* NewEditor(QWidget* parent, const QModelIndex& at);
    void Commit();
    void PressButton();
    void RunButton(TColumnData& column, int item);
    void LeaveEditor(int rows);
    void closeEditor(QWidget* widget, QAbstractItemDelegate::EndEditHint hint) override;
    void FinishEdit();
    bool AppendRow();  // stays where the user is: going to each of many new rows would take minutes
    void ImportText(QString text, TCsvKind kind);

    TGridHeader* const header;
    TIndicatorHead* const head;
    bool fitting = false;

    quint64 released = 0;                          // when a key went up last
    int anchor = -1;                               // where marking with Shift began ...
    bool anchorMark = true, rangeMarking = false;  // ... and whether it marks or unmarks

    // One edit lasts from the first opening of the editor to its last closing; a button may close and open it between.
    struct TEdit {
        int Item = -1;
        TColumnData* Column = nullptr;
        QString TextAtOpen;
        bool Stored = false;    // something was
        bool ByButton = false;  // and so Esc must take it back
        bool GoesOn = false;    // this closing is not the last
    } edit;
    QPointer<TCellEditor> editor;
    QPersistentModelIndex clicked;  // the current cell was pressed once more: the release edits it
};
