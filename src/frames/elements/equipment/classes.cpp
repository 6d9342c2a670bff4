#include "frames/elements/classes.h"

#include "frames/elements/equipment/valve.h"

TClasses EquipmentClasses() {
    return {&TDataStatMotor::Info, &TDrawMotor::Info, &TDataMotor::Info,
            &TQvDrawValve::Info,   &TDataValve::Info, &TDataPIDVLV::Info};
}
