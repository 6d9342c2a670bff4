#include "frames/elements/classes.h"

#include "frames/elements/navigation/drop_down_button.h"
#include "frames/elements/navigation/form_button.h"
#include "frames/elements/navigation/form_label.h"
#include "frames/elements/navigation/frame_buttons.h"
#include "frames/elements/navigation/signal_forms.h"

TClasses NavigationClasses() {
    return {
        {TFormButton::Info, PalettePage::Common, u"Кнопка вызова произвольного кадра"},
        {TFormButtonAccess::Info, PalettePage::Common, u"Кнопка вызова произвольного кадра с учетом прав доступа"},
        {TQUEButton::Info, PalettePage::Plant2, u"Настройки очереди"},
        {TQvDrawFrameButton::Info, PalettePage::Common, u"Кнопка вызова кадра детализаци"},
        {TQvDrawFrameButtons::Info},
        {TDataFormLabel::Info, PalettePage::Operator, u"Метка-ссылка"},
        {TDataSignalForms::Info, PalettePage::Units, u"Формы событий"},
        {TTESTEDFormInvoker::Info},
    };
}
