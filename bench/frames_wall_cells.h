// The rows of the wall that show tables, with every kind of cell.
#pragma once

#include "frames/elements/cell_table.h"
#include "frames/pictures/image_list.h"
#include "frames_wall.h"

// A circle, a square and a triangle.
inline QString CellImagesText() {
    std::vector<QImage> images(3, QImage(16, 16, QImage::Format_ARGB32));
    const QColor colors[] = {Qt::darkGreen, Qt::blue, Qt::red};
    for (size_t i = 0; i < images.size(); ++i) {
        images[i].fill(Qt::white);
        QPainter p(&images[i]);
        p.setBrush(colors[i]);
        if (i == 0) p.drawEllipse(2, 2, 11, 11);
        if (i == 1) p.drawRect(2, 2, 11, 11);
        if (i == 2) p.drawPolygon(QPolygon({{2, 2}, {13, 8}, {2, 13}}));
    }
    return Format(u"object CellImages: TImageList Bitmap = {%s} end",
                  QString::fromLatin1(TImageList::Pack(images).toHex()));
}

// Three silos, whose fields are those of this block.
inline TTableText SiloTable(const QString& block) {
    TTableText table{{56, 22, 22, 50, 40, 50, 56, 40}, {18, 22, 22, 22}};
    table.Infos = Format(u"RowIndexField.FieldName = '%s.Row'", block);
    const auto heading = [](const QString& caption) {
        return Format(u"TLabelCellInfo Caption = '%s' BGColor = clBtnFace", caption);
    };
    for (int col = 0; const QString& caption : u"Силос;;;Уровень;Аэр.;Марка;Сигналы;Выбор"_s.split(u';'))
        table.Cell(0, col++, heading(caption));
    for (int row = 1; row <= 3; ++row) {
        const QString selected = Format(u" Field.FieldName = '%s.Row'", block);
        const auto of = [&](QStringView field) { return Format(u" Field.FieldName = '%s.%s%d'", block, field, row); };
        const QString data = u"TSimpleVOLQCellInfo VertAlign = vrtCenter "_s;
        table.Cell(row, 0, heading(Format(u"Силос %d", row)))
            .Cell(row, 1, u"TArrowVOLQCellInfo"_s + selected)
            .Cell(row, 2, u"TArrowVOLQCellInfo ImageList = CellImages Params.ImageIndex = 2"_s + selected)
            .Cell(row, 3, data + u"Align = taRightJustify Interpretor.DataType = fdtFloat"_s + of(u"Level"))
            .Cell(row, 4, data + u"Interpretor.BoolTrue = 'Вкл' Interpretor.BoolFalse = 'Выкл'"_s + of(u"Air"))
            .Cell(row, 5, data + u"Interpretor.DataType = fdtStr"_s + of(u"Sort"))
            .Cell(row, 6,
                  u"TSetVOLQCellInfo ImageList = CellImages ImageIndexes = <item ImageIndex = 0 end "
                  "item ImageIndex = 1 end item ImageIndex = 2 end>"_s +
                      of(u"Bits"))
            .Cell(row, 7,
                  Format(u"TSelectorCellInfo BackGroundColor = clSkyBlue SelectionNumber = %d", row) + of(u"Bits"));
    }
    return table;
}

inline void AddCellRows(TWall& wall, TFakePlant& plant) {
    const QString block = u"Стена.Силосы.С"_s;
    plant.Set(block + u".Row"_s, 2, fdtByte);
    for (int row = 1; row <= 3; ++row) {
        plant.Set(Format(u"%s.Level%d", block, row), 7.25 * row);
        plant.Set(Format(u"%s.Air%d", block, row), row % 2, fdtBool);
        plant.Set(Format(u"%s.Sort%d", block, row), row == 3 ? u"ШПЦ-400 Д20"_s : u"ПЦ-500"_s);
        plant.Set(Format(u"%s.Bits%d", block, row), 2 * row + 1, fdtLong);
    }
    wall.Object(CellImagesText());
    wall.Object(SiloTable(block).InfosText(u"Silos"_s));
    wall.Object(SiloTable(u"Стена.Силосы.Нет"_s).InfosText(u"LostSilos"_s));
    const QString table = u"TVOLQCommonDataGrid"_s;
    wall.Row(u"Таблица"_s, table + u" Infos = Silos"_s, {360, 100}, {{u"выбран второй"_s, {}}});
    wall.Row(u"То же, без полей"_s, table + u" Infos = LostSilos"_s, {360, 100}, {{u"нет данных"_s, {}}});
    wall.Row(u"То же, тесная"_s, table + u" Infos = Silos"_s, {220, 80}, {{u"с прокруткой"_s, {}}});
    wall.Row(u"То же, новая"_s, table, {160, 60}, {{u"без настроек"_s, {}}});
}
