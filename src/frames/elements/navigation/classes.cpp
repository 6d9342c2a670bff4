#include "frames/elements/classes.h"

#include "frames/elements/navigation/drop_down_button.h"
#include "frames/elements/navigation/form_button.h"
#include "frames/elements/navigation/frame_buttons.h"

TClasses NavigationClasses() {
    return {&TFormButton::Info, &TFormButtonAccess::Info, &TQUEButton::Info, &TQvDrawFrameButton::Info,
            &TQvDrawFrameButtons::Info};
}
