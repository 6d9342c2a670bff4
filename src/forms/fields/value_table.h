// Every value of a field whose values have meanings: its number, its name in programs, its text, its alarm level.
#pragma once

#include <QDialog>

#include "forms/fields/field_cells.h"

class TValueForm final : public QDialog {
public:
    TValueForm(const TFieldPlace& field, QWidget* parent);
    TTabListGrid* const Grid;

private:
    struct TValueRow {
        quint32 Value;
        QString Ident, Text;
        TCellData Level;
    };
    void ReadRows(const TFieldPlace& field, TStorage kind);
    void AddColumns(TStorage kind, bool isAlarm);

    std::vector<TValueRow> rows;
};

bool HasValueTable(const TFieldPlace& field);
void ShowValueTable(const TFieldPlace& field, QWidget* parent);
