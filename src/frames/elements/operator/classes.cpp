#include "frames/elements/classes.h"

#include "frames/elements/operator/buttons.h"
#include "frames/elements/operator/inputs.h"
#include "frames/elements/operator/menus.h"

TClasses OperatorClasses() {
    return {
        {TQvDrawInpFP::Info},
        {TQvDrawInpInt::Info},
        {TQvDrawInpStr::Info},
        {TDataInpFP::Info, PalettePage::Operator, u"Ввод вещественных величин"},
        {TDataInpInt::Info, PalettePage::Operator, u"Ввод целых величин"},
        {TDataInpStr::Info, PalettePage::Operator, u"Ввод строковых величин"},
        {TQvDrawMenuSt::Info},
        {TQvDrawMenuDin::Info},
        {TDataMenuSt::Info, PalettePage::Operator, u"Комбинированная строка ввода"},
        {TDataStrMenu::Info, PalettePage::Operator, u"Строковое меню"},
        {TDataMenuDin::Info, PalettePage::Operator, u"Динамическое меню"},
        {TQvDrawBtn::Info},
        {TDataBtn::Info, PalettePage::Operator, u"Кнопка"},
        {TDataCommander::Info, PalettePage::Operator, u"Генератор команд"},
        {TCustomDataRingButton::Info},
        {TDataRingButton::Info, PalettePage::Plant, u"Звонковая кнопка"},
        {TDataSwitchButton::Info, PalettePage::Plant, u"Тумблер"},
    };
}
