#include "frames/elements/classes.h"

#include "frames/elements/operator/buttons.h"
#include "frames/elements/operator/inputs.h"
#include "frames/elements/operator/menus.h"

TClasses OperatorClasses() {
    return {&TQvDrawInpFP::Info,     &TQvDrawInpInt::Info,  &TQvDrawInpStr::Info,         &TDataInpFP::Info,
            &TDataInpInt::Info,      &TDataInpStr::Info,    &TQvDrawMenuSt::Info,         &TQvDrawMenuDin::Info,
            &TDataMenuSt::Info,      &TDataStrMenu::Info,   &TDataMenuDin::Info,          &TQvDrawBtn::Info,
            &TDataBtn::Info,         &TDataCommander::Info, &TCustomDataRingButton::Info, &TDataRingButton::Info,
            &TDataSwitchButton::Info};
}
