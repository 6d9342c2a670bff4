#include "forms/cement/air_meter_form.h"
#include "forms/cement/analysis_history_window.h"
#include "forms/cement/basin_complex_form.h"
#include "forms/cement/basin_form.h"
#include "forms/cement/cut_offs_form.h"
#include "forms/cement/dose_history_window.h"
#include "forms/cement/doser_forms.h"
#include "forms/cement/mechanism_form.h"
#include "forms/cement/messages_window.h"
#include "forms/cement/queue_form.h"
#include "forms/cement/tech_card_form.h"
#include "forms/detail.h"
#include "forms/families.h"

void RegisterCementForms() {
    RegisterForm<TFeederProps>(u"TFeederProps"_s);
    RegisterForm<TDriverProps>(u"TDriverProps"_s);
    RegisterForm<TAirMtrProps>(u"TAirMtrProps"_s);
    RegisterForm<TTechCardProps>(u"TTechCardProps"_s);
    RegisterForm<TBasComplexProps>(u"TBasComplexProps"_s);
    RegisterForm<TRawSiloProps>(u"TRawSiloProps"_s);
    RegisterForm<TMechStProp>(u"TMechStProp"_s);
    RegisterForm<TFbSequenceProp>(u"TFbSequenceProp"_s);
    RegisterForm<TCutOffsProp>(u"TCutOffsProp"_s);
    RegisterDetailDialog<TMessagesProps>(u"TMessagesProps"_s);
    RegisterDetailDialog<TFbHistPropsProps>(u"TFbHistPropsProps"_s);
    RegisterDetailDialog<TAnalysProps>(u"TAnalysProps"_s);
}
