#include "grid/view/tab_list_grid.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QStringDecoder>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/recent.h"
#include "base/text.h"
#include "grid/dialogs/dialogs.h"
#include "grid/export/table_export.h"
#include "grid/view/cell_delegate.h"
#include "grid/view/grid_header.h"
#include "grid/view/indicator.h"
#include "grid/view/list_model.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

TTabListGrid::TTabListGrid(QWidget* parent)
    : TListGrid(parent), header(new TGridHeader(*this)), head(new TIndicatorHead(*this)) {
    Items.Marks.WholeRows = true;
    setHorizontalHeader(header);
    setVerticalHeader(new TIndicator(*this));
    header->show();
    // Qt would select the column that is pressed, and leave the current row for it.
    header->disconnect(SIGNAL(sectionPressed(int)), this);
    header->disconnect(SIGNAL(sectionEntered(int)), this);
    ConnectHeader();
    WatchEditedCell();
    connect(header, &QHeaderView::sectionClicked, this, [this](int i) {
        TColumnData& column = Items.Column(i);
        if (column.Options & coDisableSort) return;
        const bool again = &column == Items.SortColumn();
        Guarded([&] { Items.SortByColumn(column, again ? !column.Ascending : !(column.Options & coSortDescending)); });
    });
    connect(header, &QHeaderView::sectionHandleDoubleClicked, this, [this](int i) { AutoFitWidth(Items.Column(i)); });
    connect(header, &QHeaderView::sectionResized, this, &TTabListGrid::FitColumnsLater);
    connect(model(), &QAbstractItemModel::modelReset, head, qOverload<>(&QWidget::update));
    connect(header, &TGridHeader::MenuWanted, this, &TTabListGrid::ShowColumnMenu);
    SetOptions(goMarking | goMarkColumn);
    AdjustRowHeight();
}

void TTabListGrid::SetOptions(TGridOptions value) {
    if (!(value & goEditing)) CloseEditor(false);
    verticalHeader()->setVisible(value & goMarkColumn);
    TListGrid::SetOptions(value);
    updateGeometries();
}

// ── Sizes ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TTabListGrid::SetDefaultRowHeight(int pixels) {
    const int height = std::max(pixels, fontMetrics().height() + 2);
    verticalHeader()->setDefaultSectionSize(height);
    verticalHeader()->setFixedWidth(std::min(height, fontMetrics().height() + 6));
    updateGeometries();
}

void TTabListGrid::AdjustRowHeight() {
    SetDefaultRowHeight(int((fontMetrics().height() + std::max(2, fontMetrics().leading())) * DefaultRowLines) + 4);
}

void TTabListGrid::changeEvent(QEvent* e) {
    TListGrid::changeEvent(e);
    if (e->type() != QEvent::FontChange) return;
    header->setFont(font());
    AdjustRowHeight();
}

void TTabListGrid::updateGeometries() {
    TListGrid::updateGeometries();
    const QHeaderView* marks = verticalHeader();
    head->setGeometry(marks->x(), header->y(), marks->width(), header->height());
    head->setVisible(marks->isVisibleTo(this) && header->isVisibleTo(this));
    head->raise();
}

void TTabListGrid::resizeEvent(QResizeEvent* e) {
    TListGrid::resizeEvent(e);
    FitColumnsLater();
}

void TTabListGrid::showEvent(QShowEvent* e) {
    TListGrid::showEvent(e);
    FitColumnsLater();
}

// A window passes through other sizes while it is laid out, and a column that was cut does not grow again.
void TTabListGrid::FitColumnsLater() {
    QMetaObject::invokeMethod(this, &TTabListGrid::FitColumns, Qt::QueuedConnection);
}

void TTabListGrid::FitColumns() {
    if (!isVisible() || viewport()->width() < 20) return;
    const int most = std::max(5, viewport()->width() - 5 - FixedWidth());
    for (TColumnData* column : ShownColumns())
        if (column->Width() > most && !IsFixed(Items.IndexOf(column))) column->SetWidth(most);
}

void TTabListGrid::AutoFitWidth(TColumnData& column) {
    int width = header->CaptionWidth(column);
    for (int row = TopRow(), last = row + VisibleRowCount(); row <= last; ++row)
        if (const int item = Items.ItemOfRow(row); item >= 0)
            width = std::max(width, CellTextWidth(*this, column, item, column.GetTextOrError(item, ScreenLocale)));
    column.SetWidth(width);
    FitColumns();
}

void TTabListGrid::FixColumn(int column, bool fix) {
    const std::vector<int> shown = ShownOrder();
    const int fixed = FixedCols(), to = header->visualIndex(shown[fix ? fixed : fixed - 1]);
    SetFixedCols(0);  // the header keeps others out of the fixed columns
    header->moveSection(header->visualIndex(column), to);
    SetFixedCols(fix ? fixed + 1 : fixed - 1);
}

// ── Settings ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TTabListGrid::SaveSettings(TSettings& to, int kinds) const {
    if (kinds & gsLayout) {
        QStringList order;
        for (int i : ShownOrder()) order += QString::number(i);
        to.SetStr(u"ColumnOrder", order.join(u','));
        to.SetInt(u"FixedColCount", FixedCols());
    }
    TListGrid::SaveSettings(to, kinds);
}

void TTabListGrid::LoadSettings(const TSettings& from, int kinds) {
    if (kinds & gsLayout) {
        // Columns that the settings lack go to the end; stored ones that are hidden or gone are left out.
        std::vector<int> left, order;
        for (int i = 0; i < Items.ColumnCount(); ++i)
            if (Items.Column(i).Visible()) left.push_back(i);
        const auto take = [&](int i) {
            if (std::erase(left, i) > 0) order.push_back(i);
        };
        if (from.Has(u"ColumnOrder")) {
            for (const QString& s : from.GetStr(u"ColumnOrder").split(u',')) take(s.trimmed().toInt());
            for (int i : std::vector<int>(left)) take(i);
        }
        const int fixed = from.GetInt(u"FixedColCount", FixedCols());
        SetFixedCols(0);
        for (size_t at = 0; at < order.size(); ++at) header->moveSection(header->visualIndex(order[at]), int(at));
        SetFixedCols(fixed);
    }
    TListGrid::LoadSettings(from, kinds);
    FitColumnsLater();
}

// ── Marks stand for whole rows ──────────────────────────────────────────────────────────────────────────────────────

void TTabListGrid::MarksChanged() {
    verticalHeader()->viewport()->update();
    head->update();
    TListGrid::MarksChanged();
}

void TTabListGrid::SetRowMark(int row, bool on) {
    const int item = Items.ItemOfRow(row);
    if (item < 0) return;
    if (IsItemVisible(item)) GotoCell(row, currentIndex().column());
    if (IsRowMarked(row) == on) return;
    const std::vector<int> shown = ShownOrder();
    const int subRow = Items.SubRowOfRow(row);
    if (on)
        Items.AddMark(item, shown.empty() ? 0 : shown.front(), subRow);
    else
        Items.Marks.Remove(item, TMarkList::AnyColumn, subRow);
    MarksChanged();
}

void TTabListGrid::ToggleMark(int row, int) {
    SetRowMark(row, !IsRowMarked(row));
}

void TTabListGrid::MarkVisible() {
    const TShownCursor wait(Qt::WaitCursor);
    const std::vector<int> shown = ShownOrder();
    for (int item : Items.VisibleItems()) Items.AddMark(item, shown.empty() ? 0 : shown.front());
    MarksChanged();
}

void TTabListGrid::UnmarkVisible() {
    const TShownCursor wait(Qt::WaitCursor);
    Items.Marks.RemoveIf(
        [this](const TMark& m) { return !Items.HasActiveFilters() || Items.ItemPassesFilters(m.Item); });
    MarksChanged();
}

void TTabListGrid::InvertMarks() {
    const TShownCursor wait(Qt::WaitCursor);
    const std::vector<int> marked = Items.Marks.Items();
    Items.Marks.Clear();
    for (int item = 0; item < ItemCount(); ++item)
        if (!std::binary_search(marked.begin(), marked.end(), item)) Items.AddMark(item, 0);
    if (Items.ShowMarkedOnly() || Items.ShowUnmarkedOnly()) RefreshItems();
    MarksChanged();
}

// ── Rows ────────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TTabListGrid::AppendRow() {
    if (!(Options() & goRowAdding) || !OnAddRow || !OnAddRow()) return false;
    Items.AddItems(1);
    return true;
}

bool TTabListGrid::AddRow() {
    CloseEditor(true);
    if (!AppendRow()) return false;
    if (const int row = Items.RowOfItem(ItemCount() - 1); row >= 0) GotoCell(row, currentIndex().column());
    emit Modified();
    return true;
}

// The owner's list may change while the question stands, so the items are found again afterwards.
bool TTabListGrid::ConfirmDeleting(const QString& question, std::vector<int>& items) {
    std::vector<TItemRef> refs;
    for (int item : items) refs.push_back(Items.RefOf(item));
    if (Ask(akConfirm, question, anOk | anCancel) != anOk) return false;
    items.clear();
    for (const TItemRef& ref : refs)
        if (const int item = Items.FindItem(ref); item >= 0) items.push_back(item);
    std::sort(items.begin(), items.end());
    items.erase(std::unique(items.begin(), items.end()), items.end());
    return !items.empty();
}

void TTabListGrid::DeleteRows() {
    if (!(Options() & goRowDeleting) || !OnDelete) return;
    CloseEditor(true);
    std::vector<int> items = Items.Marks.Items();
    QString question = items.size() > 1 ? u"Удалить маркированные строки?"_s : u"Удалить маркированную строку?"_s;
    if (items.empty() && GetCurrentItem() >= 0) {
        items = {GetCurrentItem()};
        question = u"Удалить текущую строку?"_s;
    }
    if (items.empty()) return;

    TCanDoResult may = Options() & goEditing ? cdrAsk : cdrNo;
    if (OnCanDelete)
        may = OnCanDelete(items);
    else if (may == cdrNo)
        QApplication::beep();
    if (may == cdrNo || items.empty() || (may == cdrAsk && !ConfirmDeleting(question, items))) return;

    TListGridPosition place = SavePosition();
    place.Current.ItemsDeleted(items);
    place.Top.ItemsDeleted(items);
    const auto end = [&] {
        if (OnAfterDelete) OnAfterDelete(items);
    };
    try {
        OnDelete(items);
        Items.DeleteItems(items);
        if (place.Current.Item >= 0) RestorePosition(place);
    } catch (...) {
        end();
        throw;
    }
    end();
    MarksChanged();
    emit Modified();
}

void TTabListGrid::ChangeAllVisible(TColumnData& column) {
    const auto editable = [&](int item) { return column.CanEdit(item); };
    if (std::ranges::none_of(Items.VisibleItems(), editable)) {
        Ask(akError, u"Все видимые значения в этой колонке нельзя изменять"_s, anCancel);
        return;
    }
    auto store = Items.HistoryOf(column, u"GroupValue"_s);
    QStringList history = store ? store->GetStrings(u"GroupValueHistory") : QStringList();
    QString text = history.value(0);
    if (!AskGroupValue(this, column, history, text)) return;
    AddRecent(history, text);
    if (store) store->SetStrings(u"GroupValueHistory", history);

    const TLocale& locale = ScreenLocale;
    bool changed = false;
    Guarded([&] {
        // The rows are taken only now: the list may have changed while the dialog stood open.
        std::vector<int> items;
        if (Options() & goEditing) std::ranges::copy_if(Items.VisibleItems(), std::back_inserter(items), editable);
        for (int item : items) {
            const TCellState old = column.GetCellState(item, locale);
            column.SetEditText(item, text, locale);
            UndoStorage.Add(item, column, old, column.GetCellState(item, locale));
            changed = true;
        }
    });
    viewport()->update();
    if (changed) emit Modified();
}

// ── Spreadsheets ────────────────────────────────────────────────────────────────────────────────────────────────────

void TTabListGrid::CopyCell() {
    if (const int item = GetCurrentItem(); item >= 0)
        QApplication::clipboard()->setText(CurrentColumn()->GetDisplayText(item, ScreenLocale));
}

void TTabListGrid::CopyVisibleRows() {
    const QStringList lines = ExportLines(Items, ShownColumns(), ckTab, ScreenLocale);
    QApplication::clipboard()->setText(lines.join(u"\r\n"_s) + u"\r\n"_s);
}

void TTabListGrid::SaveVisibleRows(const QString& fileName, TCsvKind kind) {
    TTextFileBytes file;
    ExportLines(Items, ShownColumns(), kind, ScreenLocale, [&file](const QString& line) {
        file.Append(line);
        file.Append(u"\r\n");
    });
    WriteWholeFile(fileName, file.Bytes);
}

void TTabListGrid::ImportText(const QString& text, TCsvKind kind) {
    TImportRules rules{Options().testFlag(goEditing), {}};
    if ((Options() & goRowAdding) && OnAddRow) rules.AddRow = [this] { return AppendRow(); };
    const int count = ItemCount();
    listModel->GatherAppends([&] { ImportLines(Items, ShownColumns(), kind, text, ScreenLocale, rules); });
    if (ItemCount() > count) emit Modified();
}

void TTabListGrid::PasteRows() {
    ImportText(QApplication::clipboard()->text(), ckTab);
}

void TTabListGrid::ImportFromFile(const QString& fileName, TCsvKind kind) {
    // Spreadsheets here write UTF-8, those of the plant's old machines Windows-1251, whose letters are no valid UTF-8.
    const QByteArray bytes = ReadWholeFile(fileName);
    ImportText(bytes.isValidUtf8() ? QString(QStringDecoder(QStringDecoder::Utf8)(bytes)) : From1251(bytes), kind);
}
