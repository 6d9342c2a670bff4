// The list of the windows on the system database. Its columns, their colours and its font are arranged by the user and
// kept for him, and it brings a menu of its own: settings, search, and export in five formats.
//
//   grid = new TQvDBGridEh(u"Grid"_s);
//   grid->AddColumn(cdtString, u"REPORTNAME"_s, u"Наименование отчета"_s, 297).OnGetCellData = ...;
//   grid->AutoSave = true;
//   grid->Loaded(u"TReportsList"_s);
#pragma once

#include <QHash>
#include <QPointer>

#include "grid/export/table_export.h"
#include "grid/view/tab_list_grid.h"

enum TQvDBGridEhRestoreParam : quint8 {
    rpColIndexEh = 1 << 0,
    rpColWidthsEh = 1 << 1,
    rpSortMarkerEh = 1 << 2,
    rpColVisibleEh = 1 << 3,
    rpRowHeightEh = 1 << 4,
    rpDropDownRowsEh = 1 << 5,
    rpDropDownWidthEh = 1 << 6,
    rpColColorEh = 1 << 7,
};
Q_DECLARE_FLAGS(TQvDBGridEhRestoreParams, TQvDBGridEhRestoreParam)
Q_DECLARE_OPERATORS_FOR_FLAGS(TQvDBGridEhRestoreParams)

class TQvDBGridEh : public TTabListGrid {
    Q_OBJECT
public:
    explicit TQvDBGridEh(const QString& name, QWidget* parent = nullptr);  // its stored values begin with the name
    ~TQvDBGridEh() override;

    bool AutoSave = false;  // Loaded restores the layout, and the grid's end saves it
    TQvDBGridEhRestoreParams RestoreParams =
        rpColIndexEh | rpColWidthsEh | rpColVisibleEh | rpRowHeightEh | rpColColorEh;
    bool AutoFitColWidths = false;  // the columns share the width of the view

    // The window calls this when it has added the columns and set its PopupMenu, if it has one.
    void Loaded(const QString& formClass);
    void SetPopupMenuInternal(bool on);  // whether the grid offers its own menu items; at first it does

    int FrozenCols() const;
    void SetFrozenCols(int n);

    // A text that the window keeps with a column for its own use.
    QString DescriptionFld(const TColumnData& column) const { return descriptions.value(column.Ident); }
    void SetDescriptionFld(const TColumnData& column, const QString& text);

    void RestoreSettings();
    void SaveSettings() const;
    using TTabListGrid::SaveSettings;

    void ShowSettingsDialog();
    void SearchMenuClick();
    void ExportToFile(TExportFormat format);  // asks for the name

protected:
    void resizeEvent(QResizeEvent* e) override;

private:
    TSettings Store() const;
    QString ValueName(const QString& value) const { return objectName() + u'.' + value; }
    void RestoreColumns(const TSettings& from);
    void RestoreColors(const TSettings& from);
    void UpdatePopupMenu();
    void ShareWidth();

    QString section;
    QHash<QString, QString> descriptions;
    QMenu* const ownMenu;
    bool popupMenuInternal = true;
    int frozenWanted = 0;
    QPointer<QWidget> search;
};
