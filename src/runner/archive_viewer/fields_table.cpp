#include "runner/archive_viewer/fields_table.h"

#include <QMenu>

#include "base/bytes.h"
#include "engine/project.h"
#include "grid/model/filter.h"

namespace {

constexpr int fieldsTableSettings = gsLayout | gsSorting | gsFilters;

}  // namespace

TFieldsTable::TFieldsTable(quint16 allowedColumns) : allowed(allowedColumns) {
    AddColumns();
    SetVisibleColumns(allowed);
    PopupMenuAux = new QMenu(this);
    connect(PopupMenuAux, &QMenu::aboutToShow, this, [this] { FillColumnMenu(*PopupMenuAux); });
}

void TFieldsTable::AddColumns() {
    using T = const TSetItem&;
    const struct {
        TCellDataType Type;
        QString Ident, Caption;
        int Letters;
        TCellData (*Get)(T);
    } rows[] = {
        {cdtLongString, u"colDevice"_s, u"Контроллер"_s, 13, [](T i) { return TCellData(i.CtrlName); }},
        {cdtLongString, u"colAgr"_s, u"Агрегат"_s, 12, [](T i) { return TCellData(i.AgrName); }},
        {cdtLongString, u"colFb"_s, u"Блок"_s, 18, [](T i) { return TCellData(i.FbName); }},
        {cdtLongString, u"colFullName"_s, u"Полное имя"_s, 20, [](T i) { return TCellData(i.FullName); }},
        {cdtLongString, u"colShortName"_s, u"Короткое имя"_s, 14, [](T i) { return TCellData(i.FieldName); }},
        {cdtLongString, u"colComment"_s, u"Комментарий"_s, 30, [](T i) { return TCellData(i.FieldCaption); }},
        {cdtEnum, u"colDataType"_s, u"Тип данных"_s, 14, [](T i) { return TCellData(int(i.StorageKind)); }},
        {cdtEnum, u"colFieldType"_s, u"Тип поля"_s, 16, [](T i) { return TCellData(int(i.DataType)); }},
        {cdtOwner, u"colValue"_s, u"Значение"_s, 12, [](T) { return TCellData(); }},
        {cdtInt, u"colGlobalId"_s, u"Индекс ФБ"_s, 12, [](T i) { return TCellData(i.GlobalId); }},
        {cdtInt, u"colFieldIndex"_s, u"Индекс поля"_s, 13, [](T i) { return TCellData(i.FieldIndex); }},
        {cdtEnum, u"colArchive"_s, u"Архивация"_s, 12, [](T i) { return TCellData(int(i.ArchiveFlag)); }},
    };
    const int letter = fontMetrics().horizontalAdvance(u'0');
    for (const auto& row : rows) {
        TColumnData& column = AddColumn(row.Type, row.Ident, row.Caption, row.Letters * letter);
        column.OnGetCellData = [this, get = row.Get](int i) { return get(Set.Items[i]); };
        column.OnGetCellAttr = [this](int i, TDrawState state, TCellLook& look) {
            look.Italic = Set.Items[i].Missing;
            if (look.Italic && !state.Selected) look.Text = palette().color(QPalette::Disabled, QPalette::Text);
        };
        if (row.Type == cdtInt) column.Options |= coKeyColumn;
    }
    for (const char16_t* name : StorageNames) FindColumn(u"colDataType")->EnumValues << QString::fromUtf16(name);
    for (const char16_t* name : DataTypeNames) FindColumn(u"colFieldType")->EnumValues << QString::fromUtf16(name);
    FindColumn(u"colArchive")->EnumValues = {u"Нет"_s, u"Да"_s};
}

// ── Rows ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFieldsTable::ShowFBs(const std::vector<const TFB*>& blocks) {
    const auto fieldOf = [this](int i) { return std::pair(Set.Items[i].GlobalId, Set.Items[i].FieldIndex); };
    for (int i = 0; i < Set.Count(); ++i) markedFields.erase(fieldOf(i));
    for (const TMark& mark : Items.Marks) markedFields.insert(fieldOf(mark.Item));
    Clear();
    Set.AddFields(blocks);
    Refresh();
    for (int i = 0; i < Set.Count(); ++i)
        if (markedFields.contains(fieldOf(i))) Items.AddMark(i, 0);
    MarksChanged();
}

void TFieldsTable::Clear() {
    ClearMarks();
    SetItemCount(0);
    Set.Items.clear();
}

void TFieldsTable::DeleteMarked() {
    std::vector<TSetItem> kept;
    for (int i = 0; i < Set.Count(); ++i)
        if (!Items.Marks.IsItemMarked(i)) kept.push_back(Set.Items[i]);
    Clear();
    Set.Items = std::move(kept);
    Refresh();
}

std::vector<TSetItem> TFieldsTable::MarkedItems() const {
    std::vector<TSetItem> items;
    for (const TMark& mark : Items.Marks) items.push_back(Set.Items[mark.Item]);
    return items;
}

void TFieldsTable::SetArchiveOnly(bool on) {
    archiveOnly = on;
    auto* filter = static_cast<TGridEnumFilter*>(FindColumn(u"colArchive")->GetFilter());
    filter->Apply(on ? std::vector<int>{true} : std::vector<int>(), false, false);
}

// ── Columns ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFieldsTable::SetVisibleColumns(quint16 mask) {
    visible = mask;
    for (int i = 0; i < Items.ColumnCount(); ++i) Items.Column(i).SetVisible((visible & allowed) >> i & 1);
}

void TFieldsTable::FillColumnMenu(QMenu& menu) {
    menu.clear();
    for (int i = 0; i < Items.ColumnCount(); ++i) {
        QAction* line = menu.addAction(Items.Column(i).Caption, this, [this, i] {
            SetVisibleColumns(quint16(visible ^ 1 << i));
            if (OnColumnsChosen) OnColumnsChosen(visible);
        });
        line->setVisible(allowed >> i & 1);
        line->setCheckable(true);
        line->setChecked(visible >> i & 1);
    }
}

// The stored widths are those of the visible columns, so the mask comes first.
void TFieldsTable::LoadFromKey(const TSettings& key) {
    const TSettings grid = key.Sub(u"Grid");
    const QByteArray mask = grid.GetBytes(u"ColumnVisible");
    SetVisibleColumns(mask.size() == sizeof visible ? TByteReader(mask).U16() : AllColumns);
    LoadSettings(grid, fieldsTableSettings);
    SetArchiveOnly(archiveOnly);
}

void TFieldsTable::SaveToKey(TSettings& key) const {
    TSettings grid = key.Sub(u"Grid");
    SaveSettings(grid, fieldsTableSettings);
    TByteWriter mask;
    mask.U16(visible);
    grid.SetBytes(u"ColumnVisible", mask.Release());
}
