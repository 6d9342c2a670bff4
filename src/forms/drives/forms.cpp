#include "forms/detail.h"
#include "forms/drives/motor_form.h"
#include "forms/families.h"

void RegisterDriveForms() {
    RegisterForm<TMotorProps>(u"TMotorProps"_s);
}
