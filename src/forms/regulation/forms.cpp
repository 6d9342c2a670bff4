#include "forms/detail.h"
#include "forms/families.h"
#include "forms/regulation/pid_form.h"
#include "forms/regulation/regulating_valve_form.h"
#include "forms/regulation/valve_simulator_form.h"

void RegisterRegulationForms() {
    RegisterForm<TPidProps>(u"TPidProps"_s);
    RegisterForm<TIVCProps>(u"TIVCProps"_s);
    RegisterForm<TIvcImitProps>(u"TIvcImitProps"_s);
}
