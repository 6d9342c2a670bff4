// What the windows on the system database share: how they tell a failure, their commands, and their lists.
#pragma once

#include <algorithm>
#include <optional>

#include <QDialog>

#include "grid/view/data_grid.h"

class QBoxLayout;
class QToolBar;

// ── Failures

// How one is told: the box has a place for the reason, and with a context the text is logged too.
struct TDbFailure {
    QStringView Box;
    QStringView Context = {};
};

enum TDbOutcome : quint8 { dbDone, dbRefused, dbUnreachable };

TDbOutcome TryDb(const TDbFailure& failure, const std::function<void()>& work);
// The list is read anew after a refusal too, since another workstation may have changed it. When the database is out of
// reach it keeps its rows.
TDbOutcome ChangeDb(const TDbFailure& failure, const std::function<void()>& change,
                    const std::function<void()>& reload);

// ── Commands

struct TToolCommand {
    const char* Name;
    const char* Icon;
    QString Caption, Hint = {};
};

QToolBar* NewCommandBar(Qt::ToolButtonStyle style = Qt::ToolButtonIconOnly);
QAction* AddCommand(QToolBar& bar, const TToolCommand& command, std::function<void()> run);
void SetGridKey(QWidget& grid, QAction* action, const QKeySequence& key);  // works while the grid has the keyboard

// Buttons to the first, the previous, the next and the last row; the captions in that order.
void AddNavigator(QToolBar& bar, TListGrid& grid,
                  const QStringList& captions = {u"Первая запись"_s, u"Предыдущая запись"_s, u"Следующая запись"_s,
                                                 u"Последняя запись"_s});

// ── Windows

TSettings DbWindowSettings(const QString& formClass);

// Stands above the alarm list, which would else cover a dialog that holds the whole workstation.
class TDbDialog : public QDialog {
public:
    TDbDialog(QWidget* parent, const QString& title);
    void done(int result) override;

protected:
    void KeepPlacement(const QString& formClass, QSize atFirst);
    QPushButton* AddButton(const QString& caption, std::function<void()> run);  // at the foot, from left to right

    QBoxLayout* const body;

private:
    QString placementSection;
    QBoxLayout* buttons = nullptr;
};

// A list of rows that have an Id, by which cursor and marks find them again after a reload.
template <class TRow>
class TRowsGrid : public TQvDBGridEh {
public:
    explicit TRowsGrid(const QString& name) : TQvDBGridEh(name) {
        Items.OnRecordObj = [this](int item) { return TGridData(rows.at(item).Id); };
        Items.OnIndexOfItem = [this](TGridData id) { return IndexOfId(int(id)); };
        AutoFitColWidths = true;
        setTabKeyNavigation(false);
    }

    template <class F>
    TColumnData& AddField(TCellDataType type, const QString& ident, const QString& caption, int width, F value) {
        TColumnData& column = AddColumn(type, ident, caption, width);
        column.OnGetCellData = [this, value](int item) { return TCellData(std::invoke(value, rows.at(item))); };
        return column;
    }

    const std::vector<TRow>& Rows() const { return rows; }
    void ShowRows(std::vector<TRow> read) {
        BeginUpdateItems();
        rows = std::move(read);
        SetItemCount(int(rows.size()));
        EndUpdateItems();
        emit StateChange();
    }

    // A copy: the list may be read anew while a question about the row stands.
    std::optional<TRow> Current() const {
        const int item = GetCurrentItem();
        return item < 0 ? std::nullopt : std::optional(rows.at(item));
    }
    void GotoId(int id) {
        if (const int item = IndexOfId(id); item >= 0) GotoItem(item);
    }
    int IndexOfId(int id) const {
        const auto found = std::ranges::find(rows, id, &TRow::Id);
        return found == rows.end() ? -1 : int(found - rows.begin());
    }
    void EnableWithRow(QAction* action) {
        action->setEnabled(false);
        connect(this, &TListGrid::StateChange, action, [=, this] { action->setEnabled(GetCurrentItem() >= 0); });
    }

private:
    std::vector<TRow> rows;
};
