// The item sets while they are edited: a page with a table for each, and a list of their names above the pages.
#pragma once

#include <QWidget>

#include "runner/archive_viewer/fields_table.h"

class QComboBox;
class QTabWidget;

class TTablesList final : public QWidget {
public:
    explicit TTablesList(quint16 allowedColumns);

    TFieldsTable* Active() const;          // nothing without a set
    int AddCollection(QString name = {});  // asks for a name that is not given; -1 when the user leaves
    void DeleteActive();
    void RenameActive();
    void DeleteMarkedInActive();

    void LoadFromRegistry(const TSettings& key, const TProject& project);
    void SaveToRegistry(TSettings& key) const;  // in place of all that the key held

private:
    TFieldsTable* Table(int page) const;
    void SetCaption(int page, const QString& name);

    QComboBox* const names;
    QTabWidget* const pages;
    const quint16 allowed;
};
