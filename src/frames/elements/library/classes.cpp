#include "frames/elements/classes.h"

#include "frames/elements/library/button.h"
#include "frames/elements/library/combo_box.h"
#include "frames/elements/library/edit.h"
#include "frames/elements/library/invisible.h"
#include "frames/elements/library/label.h"
#include "frames/elements/library/panel.h"
#include "frames/elements/library/shape.h"
#include "frames/elements/library/speed_button.h"

TClasses LibraryClasses() {
    return {&TLabel::Info, &TPanel::Info,    &TShape::Info,  &TTimer::Info,      &TShadowData::Info,
            &TEdit::Info,  &TComboBox::Info, &TButton::Info, &TSpeedButton::Info};
}
