// Writes the text of a table for a frame file: the control "E" and its description "Infos".
#pragma once

#include <vector>

#include "base/format.h"
#include "base/text.h"

struct TTableText {
    std::vector<int> Widths, Heights;
    QString Control = {}, Infos = {};  // further properties
    QString Cells = {};

    // "TLabelCellInfo Caption = 'Мельница'"; without a name it gets a free one.
    TTableText& Cell(int row, int col, const QString& cell, const QString& name = {}) {
        Cells += Format(u"object %s%s Col = %d Row = %d end\n", name.isEmpty() ? name : name + u": "_s, cell, col, row);
        return *this;
    }
    QString InfosText(const QString& name) const {
        QString text = Format(u"object %s: TVOLQGridInfos %s\n", name, Infos);
        for (const int width : Widths) text += Format(u"object TDefaultCol Size = %d end\n", width);
        for (const int height : Heights) text += Format(u"object TDefaultRow Size = %d end\n", height);
        return text + Cells + u"end\n"_s;
    }
    QByteArray Frame(const QString& frameProperties = {}, const QString& otherObjects = {}) const {
        return To1251(
            Format(u"object F: TForm_TechKadr %s\nobject E: TVOLQCommonDataGrid Infos = Infos %s end\n%s%s end",
                   frameProperties, Control, InfosText(u"Infos"_s), otherObjects));
    }
};
