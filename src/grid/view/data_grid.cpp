#include "grid/view/data_grid.h"

#include <algorithm>
#include <map>

#include <QHeaderView>
#include <QMenu>

#include "base/ask.h"
#include "base/folders.h"
#include "grid/dialogs/data_grid_dialogs.h"
#include "grid/view/grid_export.h"

namespace {

// Colours are stored as 0x00BBGGRR; the negative numbers name colours of the desk.
constexpr int storedWindowColor = -16777211;

int StoredColumnColor(const QColor& c) {
    return c.isValid() ? c.blue() << 16 | c.green() << 8 | c.red() : storedWindowColor;
}

QColor ColumnColorOf(const QString& stored) {
    bool isNumber = false;
    const int n = stored.toInt(&isNumber);
    return isNumber && n >= 0 ? QColor(n & 0xFF, n >> 8 & 0xFF, n >> 16 & 0xFF) : QColor();
}

}  // namespace

TQvDBGridEh::TQvDBGridEh(const QString& name, QWidget* parent) : TTabListGrid(parent), ownMenu(new QMenu(this)) {
    setObjectName(name);
    SetOptions(goRowSelect);
    ownMenu->addSeparator();  // shows only below the items of a window's menu
    ownMenu->addAction(u"&Настройка таблицы..."_s, this, &TQvDBGridEh::ShowSettingsDialog);
    ownMenu->addAction(u"&Поиск в таблице..."_s, this, &TQvDBGridEh::SearchMenuClick);
    QMenu* formats = ownMenu->addMenu(u"Экспорт в файл..."_s);
    for (const TExportFormat format : {efSheet, efRtf, efText, efCsv, efHtml})
        formats->addAction(ExportCaption(format), this, [this, format] { Guarded([&] { ExportToFile(format); }); });
}

TQvDBGridEh::~TQvDBGridEh() {
    if (AutoSave && !section.isEmpty()) SaveSettings();
}

void TQvDBGridEh::Loaded(const QString& formClass) {
    section = formClass;
    if (AutoSave) RestoreSettings();
    UpdatePopupMenu();
}

// ── The menu ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TQvDBGridEh::SetPopupMenuInternal(bool on) {
    popupMenuInternal = on;
    UpdatePopupMenu();
}

void TQvDBGridEh::UpdatePopupMenu() {
    if (!PopupMenu || PopupMenu == ownMenu) {
        PopupMenu = popupMenuInternal ? ownMenu : nullptr;
    } else {
        for (QAction* item : ownMenu->actions()) PopupMenu->removeAction(item);
        if (popupMenuInternal) PopupMenu->addActions(ownMenu->actions());
    }
    if (!PopupMenuAux || PopupMenuAux == ownMenu) PopupMenuAux = PopupMenu;
}

void TQvDBGridEh::ShowSettingsDialog() {
    EditDataGrid(*this);
    ShareWidth();
}

void TQvDBGridEh::SearchMenuClick() {
    delete search;
    search = ShowGridSearch(*this);
}

void TQvDBGridEh::ExportToFile(TExportFormat format) {
    ExportShownRows(*this, format, DataFolders().value(0));
}

// ── Columns ─────────────────────────────────────────────────────────────────────────────────────────────────────────

// The last column of a list always scrolls, so the number that was asked for is kept beside the one that holds.
int TQvDBGridEh::FrozenCols() const {
    const int most = std::max(0, int(ShownOrder().size()) - 1);
    return FixedCols() == std::min(frozenWanted, most) ? frozenWanted : FixedCols();
}

void TQvDBGridEh::SetFrozenCols(int n) {
    frozenWanted = std::clamp(n, 0, Items.ColumnCount());
    SetFixedCols(frozenWanted);
}

void TQvDBGridEh::SetDescriptionFld(const TColumnData& column, const QString& text) {
    descriptions[column.Ident] = text;
    Items.ColumnChanged(column);
}

void TQvDBGridEh::resizeEvent(QResizeEvent* e) {
    TTabListGrid::resizeEvent(e);
    ShareWidth();
}

void TQvDBGridEh::ShareWidth() {
    if (!AutoFitColWidths) return;
    constexpr int narrowest = 20;
    int room = viewport()->width(), wanted = horizontalHeader()->length();
    for (TColumnData* column : ShownColumns()) {
        const int before = column->Width();
        column->SetWidth(std::max(narrowest, qRound(double(before) * room / std::max(1, wanted))));
        room -= column->Width();
        wanted -= before;
    }
}

// ── The stored layout ───────────────────────────────────────────────────────────────────────────────────────────────

TSettings TQvDBGridEh::Store() const {
    return UserSettings(u"SoftWare\\Velkor\\"_s + QCoreApplication::applicationName()).Sub(section);
}

void TQvDBGridEh::SaveSettings() const {
    TSettings to = Store();
    QStringList colors;
    for (int i = 0; i < Items.ColumnCount(); ++i) {
        const TColumnData& column = Items.Column(i);
        to.SetInt(ValueName(column.Ident + u".Index"_s), horizontalHeader()->visualIndex(i));
        to.SetInt(ValueName(column.Ident + u".Width"_s), column.Width());
        to.SetBool(ValueName(column.Ident + u".Visible"_s), column.Visible());
        to.SetInt(ValueName(column.Ident + u".DropDownRows"_s), column.DropDownRows);
        to.SetInt(ValueName(column.Ident + u".DropDownWidth"_s), column.DropDownWidth);
        colors += QString::number(StoredColumnColor(column.Color));
    }
    TSettings sorting = to.Sub(objectName());
    SaveOrderSettings(Items, sorting, gsSorting);
    to.SetInt(ValueName(u"RowHeight"_s), verticalHeader()->defaultSectionSize());
    to.SetInt(ValueName(u"FrozenCols"_s), FrozenCols());
    to.SetStr(ValueName(u"ColColors"_s), colors.join(u','));
    to.SetInt(ValueName(u"FontSize"_s), QFontInfo(font()).pointSize());
    to.SetStr(ValueName(u"FontName"_s), font().family());
}

void TQvDBGridEh::RestoreSettings() {
    if (!RestoreParams) return;
    const TSettings from = Store();
    const int frozen = from.GetInt(ValueName(u"FrozenCols"_s), FrozenCols());
    SetFixedCols(0);  // the header keeps other columns out of the fixed ones
    RestoreColumns(from);
    SetFrozenCols(frozen);
    if (RestoreParams & rpColColorEh) RestoreColors(from);
    if (const TSettings sorting = from.Sub(objectName()); (RestoreParams & rpSortMarkerEh) && sorting.Exists())
        LoadSettings(sorting, gsSorting);

    constexpr int usualFontSize = 8;
    QFont stored = font();
    if (const QString size = ValueName(u"FontSize"_s); from.Has(size))
        stored.setPointSize(std::max(1, from.GetInt(size, usualFontSize)));
    stored.setFamily(from.GetStr(ValueName(u"FontName"_s), stored.family()));
    setFont(stored);
    if (const int height = from.GetInt(ValueName(u"RowHeight"_s)); height > 0 && (RestoreParams & rpRowHeightEh))
        SetDefaultRowHeight(height);
}

void TQvDBGridEh::RestoreColumns(const TSettings& from) {
    std::multimap<int, int> columnsByPlace;
    for (int i = 0; i < Items.ColumnCount(); ++i) {
        TColumnData& column = Items.Column(i);
        const int width = from.GetInt(ValueName(column.Ident + u".Width"_s));
        if ((RestoreParams & rpColWidthsEh) && width > 0) column.SetWidth(width);
        if (RestoreParams & rpColVisibleEh)
            column.SetVisible(from.GetBool(ValueName(column.Ident + u".Visible"_s), column.Visible()));
        if (RestoreParams & rpDropDownRowsEh)
            column.DropDownRows = from.GetInt(ValueName(column.Ident + u".DropDownRows"_s), column.DropDownRows);
        if (RestoreParams & rpDropDownWidthEh)
            column.DropDownWidth = from.GetInt(ValueName(column.Ident + u".DropDownWidth"_s), column.DropDownWidth);
        columnsByPlace.emplace(from.GetInt(ValueName(column.Ident + u".Index"_s), i), i);
    }
    if (!(RestoreParams & rpColIndexEh)) return;
    QHeaderView* captions = horizontalHeader();
    for (int to = 0; const auto& [place, column] : columnsByPlace)
        captions->moveSection(captions->visualIndex(column), to++);
}

void TQvDBGridEh::RestoreColors(const TSettings& from) {
    const QString stored = from.GetStr(ValueName(u"ColColors"_s));
    if (stored.isEmpty()) return;
    const QStringList colors = stored.split(u',');
    for (int i = 0; i < Items.ColumnCount(); ++i) Items.Column(i).Color = ColumnColorOf(colors.value(i, colors.last()));
}
