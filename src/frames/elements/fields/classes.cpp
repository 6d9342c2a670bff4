#include "frames/elements/classes.h"

#include "frames/elements/fields/banded_input.h"
#include "frames/elements/fields/check_box.h"
#include "frames/elements/fields/data_menu.h"
#include "frames/elements/fields/data_slider.h"
#include "frames/elements/fields/field_buttons.h"
#include "frames/elements/fields/field_combo.h"

TClasses FieldClasses() {
    return {
        {TDataButton::Info, PalettePage::InOut, u"Кнопка"},
        {TDataInputButton::Info, PalettePage::Obsolete, u"Кнопка"},
        {TDetailInfoBtn::Info, PalettePage::DataAccess, u"Кнопка вызова детальной информации"},
        {TInputEdit::Info, PalettePage::InOut, u"Редактируемое поле"},
        {TQvDataInp::Info, PalettePage::Operator, u"Ввод данных"},
        {TDataEdit::Info, PalettePage::Test, u"Редактор данных"},
        {TDataComboBox::Info, PalettePage::InOut, u"Выбор"},
        {TDataCheckBox::Info, PalettePage::InOut, u"Флажковый переключатель"},
        {TVOLQDiscreteSwitch::Info, PalettePage::Obsolete, u"Дискретный переключатель"},
        {TCommonDataMenu::Info, PalettePage::InOut, u"Меню"},
        {TProtoSlider::Info},
        {TTestedSlider::Info},
        {TVolqSlider::Info, PalettePage::Units, u"Движок"},
    };
}
