#include "frames/elements/classes.h"

#include "frames/elements/indicators/bar_graph.h"
#include "frames/elements/indicators/broken_line.h"
#include "frames/elements/indicators/clock_label.h"
#include "frames/elements/indicators/data_label.h"
#include "frames/elements/indicators/field_label.h"
#include "frames/elements/indicators/informer.h"
#include "frames/elements/indicators/integrator_view.h"
#include "frames/elements/indicators/pool.h"
#include "frames/elements/indicators/sound_gen.h"
#include "frames/elements/indicators/state_label.h"

TClasses IndicatorClasses() {
    return {
        {TBarGraph::Info},
        {TDataBarGraph::Info, PalettePage::Plant, u"Барграф"},
        {TQvDrawLabel::Info},
        {TDataLabel::Info, PalettePage::Plant, u"Аналоговая точка"},
        {TBrokenLine::Info},
        {TDataBrokenLine::Info, PalettePage::Plant, u"Ломаная линия"},
        {TDataSmartLabel::Info, PalettePage::Plant2, u"Хитрая надпись"},
        {TDataAlarmViewer::Info, PalettePage::Plant, u"Просмотр алармов"},
        {TSoundGen::Info, PalettePage::Plant, u"Мелодия"},
        {TQvDateTimeLabel::Info, PalettePage::Common, u"Часики"},
        {TDataAnalogField::Info, PalettePage::Plant2, u"Аналоговое поле"},
        {TDataStringField::Info, PalettePage::Plant2, u"Строковое поле"},
        {TDataLabel2::Info, PalettePage::InOut, u"Поле"},
        {TDataPool2::Info, PalettePage::Plant, u"Бассейн"},
        {TDataIntegr::Info, PalettePage::Plant, u"Интегратор с историей"},
        {TMessageInformer::Info, PalettePage::InOut, u"Информатор"},
    };
}
