#include "frames/elements/classes.h"

#include "frames/elements/equipment/air_meter.h"
#include "frames/elements/equipment/belt_feeder.h"
#include "frames/elements/equipment/chamber_pump.h"
#include "frames/elements/equipment/discrete_point.h"
#include "frames/elements/equipment/drive_plate.h"
#include "frames/elements/equipment/pid_plate.h"
#include "frames/elements/equipment/servo.h"
#include "frames/elements/equipment/sfc_step.h"
#include "frames/elements/equipment/twin_pump.h"
#include "frames/elements/equipment/valve.h"

TClasses EquipmentClasses() {
    return {
        {TDataStatMotor::Info, PalettePage::Plant, u"Статусный мотор"},
        {TDrawMotor::Info},
        {TDataMotor::Info, PalettePage::Plant, u"Двигатель"},
        {TQvDrawValve::Info},
        {TDataValve::Info, PalettePage::Plant, u"Клапан"},
        {TDataPIDVLV::Info, PalettePage::Plant, u"PID-VLV"},
        {TPointLamp::Info},
        {TDataDPoint::Info, PalettePage::Plant, u"Дискретная точка"},
        {TDataServo::Info, PalettePage::Plant, u"Исполнительный механизм"},
        {TDataIServo::Info, PalettePage::Plant, u"Исполнительный механизм2"},
        {TQvDrawFeeder::Info},
        {TDataSFCStep::Info, PalettePage::Plant, u"Шаг"},
        {TDataAEDriver::Info, PalettePage::Plant, u"AEDriver"},
        {TDataBeltFeeder::Info, PalettePage::Plant, u"Ленточный дозатор"},
        {TDataPID::Info, PalettePage::Plant, u"PID-регулятор"},
        {TDataAirMeter::Info, PalettePage::Plant, u"Расходомер воздуха"},
        {TDataPKN::Info, PalettePage::Plant2, u"Пневмокамерный насос"},
        {TDataPKN1::Info, PalettePage::Plant, u"Однокамерный ПКН"},
    };
}
