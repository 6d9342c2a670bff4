#include "runner/archive_viewer/event_grid.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QTabWidget>
#include <QVBoxLayout>

#include "grid/dialogs/data_grid_dialogs.h"
#include "grid/model/filter.h"
#include "widgets/placement.h"
#include "widgets/screen_locale.h"

TSettings ArcViewerSettings() {
    return UserSettings(u"Software\\Velkor\\ArcViewer");
}

TEventGrid::TEventGrid() {
    SetDefaultRowHeight(19);
    TColumnData& time = AddEventColumn(cdtDateTime, u"ColumnTime"_s, u"Время"_s, 23, {});
    time.DateFormat = EventTimeFormat.toString();
    time.Options |= coInitialSort;
    time.OnGetCellData = [this](int event) { return TCellData(table->Event(event).Time); };
    time.OnItemHint = [](int) { return u"Дата и время события"_s; };

    AddNameColumn(srController, cdtString, u"ColumnCtrl"_s, u"Контроллер"_s, 13);
    AddNameColumn(srAggregate, cdtString, u"ColumnAgr"_s, u"Агрегат"_s, 12);
    AddNameColumn(srBlock, cdtLongString, u"ColumnFB"_s, u"Узел"_s, 21);
    AddEventTypeColumn();
    AddNameColumn(srField, cdtString, u"ColumnFld"_s, u"Поле"_s, 11).CaptionHint = u"Поле функционального блока"_s;
    TColumnData& kind = AddEventColumn(cdtEnum, u"ColumnFldType"_s, u"Тип поля"_s, 14,
                                       [this](int event) { return TCellData(int(table->FieldStorageKind(event))); });
    for (const char16_t* name : StorageNames) kind.EnumValues << QString::fromUtf16(name);
    AddStateColumn(cdtString, u"ColumnComment"_s, u"Комментарий"_s, 22, &TEventTable::FieldHint);
    TColumnData& state = AddStateColumn(cdtLongString, u"ColumnFldVal"_s, u"Состояние"_s, 20, &TEventTable::StateText);
    // A file may have another decimal sign than the screen.
    state.OnDataToString = [&state](const TCellData& cell, const TLocale& file) {
        QString text = state.DataToText(cell, file);
        return ParseFloat(text, ScreenLocale) ? text.replace(ScreenLocale.Decimal, file.Decimal) : text;
    };
    SetItemCount(0);
}

// Its cells are empty for an event that the project cannot explain.
TColumnData& TEventGrid::AddEventColumn(TCellDataType type, const QString& ident, const QString& caption, int letters,
                                        std::function<TCellData(int event)> cell) {
    TColumnData& column = AddColumn(type, ident, caption, letters * fontMetrics().horizontalAdvance(u'0'));
    column.CaptionHint = caption;
    column.OnGetCellData = [this, cell = std::move(cell)](int event) {
        return table->IsKnown(event) ? cell(event) : TCellData();
    };
    return column;
}

TColumnData& TEventGrid::AddNameColumn(TEventSource source, TCellDataType type, const QString& ident,
                                       const QString& caption, int letters) {
    TColumnData& column = AddEventColumn(type, ident, caption, letters,
                                         [this, source](int event) { return TCellData(table->Name(event, source)); });
    column.OnSortRank = [this, source](int event) { return table->Rank(event, source); };
    if (source != srField) column.OnItemHint = [this, source](int event) { return table->Comment(event, source); };
    return column;
}

TColumnData& TEventGrid::AddStateColumn(TCellDataType type, const QString& ident, const QString& caption, int letters,
                                        QString (TEventTable::*text)(int)) {
    TColumnData& column = AddEventColumn(type, ident, caption, letters,
                                         [this, text](int event) { return TCellData((*table.*text)(event)); });
    column.Alignment = caLeftJustify;
    column.Options |= coDisableSort;
    return column;
}

void TEventGrid::AddEventTypeColumn() {
    TColumnData& column = AddEventColumn(cdtEnum, u"ColumnEventType"_s, u"Тип события"_s, 18, {});
    column.CaptionHint.clear();
    column.EnumValues = EventTypeNames();
    column.OnGetCellData = [this](int event) {
        const int type = table->Event(event).EventType;
        return TCellData(type > evEmpty ? int(evUndefined) : type);
    };
    // Measured values would drown what people and machines did.
    static_cast<TGridEnumFilter*>(column.GetFilter())
        ->Apply({evCommand, evDiscreteStatus, evAlarm, evInterlock, evNumericStatus, evSetPoint, evTuningChange}, false,
                false);
}

// An hour of yesterday would hide all that has happened since.
void TEventGrid::ForgetTimeFilter() {
    Items.Column(0).GetFilter()->SetActive(false);
}

void TEventGrid::ShowEvents(std::shared_ptr<TEventTable> events) {
    ClearMarks();
    Items.ShowAll();  // a view of the marked events would hide all the new ones
    SetItemCount(0);
    table = std::move(events);
    if (table) SetItemCount(table->Count());
}

// ── The columns' look ───────────────────────────────────────────────────────────────────────────────────────────────

void TEventGrid::RestoreColumns(const TSettings& from) {
    constexpr int usualWidth = 100;
    for (int i = 0; i < Items.ColumnCount(); ++i) {
        TColumnData& column = Items.Column(i);
        const int width = from.GetInt(u"ColumnsWidth/"_s + column.Ident);
        column.SetWidth(width > 0 ? width : usualWidth);
        column.SetVisible(from.GetBool(u"ColumnsVisiblity/"_s + column.Ident, true));
    }
}

void TEventGrid::SaveColumns(TSettings& to) const {
    for (int i = 0; i < Items.ColumnCount(); ++i) {
        const TColumnData& column = Items.Column(i);
        to.SetInt(u"ColumnsWidth/"_s + column.Ident, column.Width());
        to.SetBool(u"ColumnsVisiblity/"_s + column.Ident, column.Visible());
    }
}

void TEventGrid::EditVisibleColumns() {
    QDialog dialog(this);
    dialog.setWindowTitle(u"Настройка таблицы"_s);
    auto* columns = new TColumnChecks(Items);
    auto* pages = new QTabWidget;
    pages->addTab(columns, u"Видимость колонок"_s);
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(u"OK"_s, QDialogButtonBox::AcceptRole);
    buttons->addButton(u"Отмена"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    auto* layout = new QVBoxLayout(&dialog);
    layout->addWidget(pages);
    layout->addWidget(buttons);

    TSettings place = ArcViewerSettings().Sub(u"TFormGridSettings");
    if (place.Exists()) {
        dialog.adjustSize();
        dialog.move(place.GetInt(u"Left"), place.GetInt(u"Top"));
        MoveOntoScreen(dialog);
    }
    if (dialog.exec() == QDialog::Accepted) columns->Apply();
    place.SetInt(u"Left", dialog.x());
    place.SetInt(u"Top", dialog.y());
}
