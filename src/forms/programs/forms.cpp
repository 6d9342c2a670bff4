#include "forms/detail.h"
#include "forms/drives/unit_form.h"
#include "forms/families.h"
#include "forms/programs/calculator_editor.h"
#include "forms/programs/program_form.h"
#include "forms/programs/step_editor.h"

void RegisterProgramForms() {
    using TCalcProps = TProgramProps<TDefaultFbProps, TDCVForm>;
    using TCalcUluProps = TProgramProps<TULUProps, TDCVForm>;
    using TSFCProps = TProgramProps<TDefaultFbProps, TSFCForm>;
    RegisterForm<TCalcProps>(u"TCalcProps"_s);
    RegisterForm<TCalcUluProps>(u"TCalcUluProps"_s);
    RegisterForm<TSFCProps>(u"TSFCProps"_s);
}
