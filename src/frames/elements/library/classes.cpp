#include "frames/elements/classes.h"

#include "frames/elements/library/invisible.h"
#include "frames/elements/library/label.h"
#include "frames/elements/library/panel.h"
#include "frames/elements/library/shape.h"

TClasses LibraryClasses() {
    return {
        {TLabel::Info, PalettePage::Common, u"Текст"},
        {TPanel::Info, PalettePage::Common, u"Панель"},
        {TShape::Info, PalettePage::Common, u"Шейп"},
        {TTimer::Info, PalettePage::Invisible, u"Таймер"},
        {TShadowData::Info, PalettePage::DataAccess, u"TCP-IP источник данных", false},
    };
}
