#include "forms/detail.h"
#include "forms/families.h"
#include "forms/points/analog_point_form.h"
#include "forms/points/discrete_forms.h"

void RegisterPointForms() {
    RegisterForm<TPlsProps>(u"TPlsProps"_s);
    RegisterForm<TAPointProps>(u"TAPointProps"_s);
    RegisterForm<TDPointProps>(u"TDPointProps"_s);
}
