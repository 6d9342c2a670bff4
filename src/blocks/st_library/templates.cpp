// Calculator templates: their instances as a list, and one of them run out of its turn.
#include "base/scoped.h"
#include "blocks/calc/calc_template.h"
#include "blocks/st_library/library.h"
#include "engine/project.h"

namespace {

void AddInstances(TStCall& call) {
    auto& vector = BlockArg<TFBVectorBase>(call, 1);
    auto& tmpl = BlockArg<TDataClass>(call, 2);
    if (vector.ElemType() != fdtFB) WrongBlock(&vector);
    std::vector<TFB*> instances;
    for (TFB* fb : tmpl.Project()->CalcInstances)
        if (static_cast<TDataExample*>(fb)->Template() == &tmpl) instances.push_back(fb);
    if (instances.empty()) return;
    int n = vector.ChildCount();
    vector.SetChildCount(n + int(instances.size()));
    for (TFB* instance : instances) {
        vector.At<TFB*>(++n) = instance;
        vector.Refs.at(size_t(n - 1)) = {TFBAddr::Global, instance->GlobalId()};
    }
}

void RunInstance(TStCall& call) {
    auto& instance = BlockArg<TDataExample>(call, 1);
    TCalc& calc = *instance.GetCalc();
    const TScoped runs(calc.Flags, quint8(calc.Flags & ~cfNoExec));
    const QStringView where = instance.Template()
                                  ? u"ExecExampleAnyWay Калькуляторы данного шаблона отключены до перекомпиляции."
                                  : u"ExecExampleAnyWay Калькулятор отключен до перекомпиляции.";
    Guarded(where, &instance, [&] { calc.Run(instance.Calc.Params); });
}

}  // namespace

TStRows TemplateProcedures() {
    const QString module = u"QXSTCls"_s;
    return {
        TStRow(61, u"VAddExamples"_s, module, u"Добавление экземпляров в вектор"_s, rkNone,
               {{rkFB, u"Vector"_s, u"Вектор ФБ"_s, pmRef, fkParamVector, 0, CheckBlockVector},
                {rkFB, u"DataClass"_s, u"Шаблон калькулятора"_s, pmRef, kyCalcTemplate.Kind, kyCalcTemplate.Type}},
               AddInstances),
        TStRow(62, u"ExecExampleAnyWay"_s, module, u"Выполнить неисполняемый экземпляр"_s, rkNone,
               {{rkFB, u"DataExample"_s, u"Экземпляр калькулятора"_s}}, RunInstance),
    };
}
