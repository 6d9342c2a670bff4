#include "forms/detail.h"
#include "forms/drives/gate_valve_form.h"
#include "forms/drives/motor_form.h"
#include "forms/drives/starter_motor_form.h"
#include "forms/drives/transfer_switch_form.h"
#include "forms/families.h"

void RegisterDriveForms() {
    RegisterForm<TMotorProps>(u"TMotorProps"_s);
    RegisterForm<TVLV2Props>(u"TVLV2Props"_s);
    RegisterForm<TMtr2Props>(u"TMtr2Props"_s);
    RegisterForm<TMtr3Props>(u"TMtr3Props"_s);
    RegisterForm<TABPProps>(u"TABPProps"_s);
}
