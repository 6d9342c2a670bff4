#include "frames/elements/classes.h"

#include "frames/elements/operator/inputs.h"

TClasses OperatorClasses() {
    return {&TQvDrawInpFP::Info, &TQvDrawInpInt::Info, &TQvDrawInpStr::Info,
            &TDataInpFP::Info,   &TDataInpInt::Info,   &TDataInpStr::Info};
}
