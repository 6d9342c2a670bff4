#include "frames/elements/classes.h"

#include "frames/elements/equipment/valve.h"

TClasses EquipmentClasses() {
    return {
        {TDataStatMotor::Info, PalettePage::Plant, u"Статусный мотор"},
        {TDrawMotor::Info},
        {TDataMotor::Info, PalettePage::Plant, u"Двигатель"},
        {TQvDrawValve::Info},
        {TDataValve::Info, PalettePage::Plant, u"Клапан"},
        {TDataPIDVLV::Info, PalettePage::Plant, u"PID-VLV"},
    };
}
