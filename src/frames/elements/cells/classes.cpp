#include "frames/elements/classes.h"

#include "frames/elements/cells/data_grid_infos.h"
#include "frames/elements/cells/image_cells.h"
#include "frames/elements/cells/text_cells.h"
#include "frames/elements/cells/tuned_grid.h"

TClasses CellClasses() {
    return {
        {TCustomTunedGrid::Info},
        {TVOLQCommonDataGrid::Info, PalettePage::Plant, u"Таблица"},
        {TVOLQGridInfos::Info, PalettePage::Plant, u"Настройки таблицы"},
        {TGridInfo::Info},
        {TCustomCellInfo::Info},
        {TCustomColInfo::Info},
        {TCustomRowInfo::Info},
        {TDefaultCell::Info},
        {TDefaultCol::Info},
        {TDefaultRow::Info},
        {TCustomVOLQCellInfo::Info},
        {TBaseVOLQCellInfo::Info},
        {TArrowVOLQCellInfo::Info, {}, u"Поле \"стрелка\""},
        {TSetVOLQCellInfo::Info, {}, u"Поле - множество"},
        {TLabelCellInfo::Info, {}, u"Надпись"},
        {TSimpleVOLQCellInfo::Info, {}, u"Поле данных"},
        {TSelectorCellInfo::Info},
    };
}
