// Which arguments the procedures of the library refuse when a program is compiled.
#include <gtest/gtest.h>

#include "blocks/register.h"
#include "plant/plant_text.h"
#include "st/calc.h"
#include "st/project_compiler.h"

TEST(StLibrary, RefusesArgumentsThatDoNotFitTogether) {
    const char plant[] = R"(
controller K1
  aggregate Mill
    Calc : PSCV upper
    F3 : PFBUniVector
      @elements Float 3
    F2 : PFBUniVector
      @elements Float 2
    Ints : PFBUniVector
      @elements Int 3
    Words : PFBUniVector
      @elements Word 3
    None : PFBUniVector
      @elements Float 0
    Queue : PFBPortion
    Motor : PMotor
    Data : PFBData
      @field Mask Long Вычисляемое
      @field Level Float Вычисляемое
      @field Count Int Вычисляемое
    Same : PFBData
      @field Mask Long Вычисляемое
      @field Level Int Вычисляемое
      @field Count Int Вычисляемое
    Short : PFBData
      @field Mask Long Вычисляемое
    Station : PFBData upper
)";
    RegisterBlocks();
    TProject project;
    BuildPlant(project, QString::fromUtf8(plant).split(u'\n'), u"test"_s);
    const TProjectScope bound(&project);
    TFB& calc = *project.FindFBByPath(u"K1.Mill.Calc");
    const struct {
        const char* Text;
        const char16_t* Refusal;  // nothing: it compiles
    } cases[] = {
        {"Adv(F3, F3, F3); Clm(F2)", u""},
        {"Adv(F3, F2, F3)", u"параметром должен быть ФБ вектор из 3, а не из 2 элементов"},
        {"Clm(None)", u"параметром должен быть ФБ вектор с НЕНУЛЕВЫМ числом элементов"},
        {"Clm(Ints)", u"параметром должен быть ФБ вектор ВЕЩЕСТВЕННОЕ (а не \"целое\") элементов"},
        {"Adv(F3, Ints, F3)", u"параметром должен быть ФБ вектор ВЕЩЕСТВЕННЫХ (а не \"целое\") элементов"},
        {"VAddExamples(F3, Data)", u"параметром должен быть ФБ вектор ФБ (а не \"вещественное\") элементов"},
        {"VCopy(Words, Ints); VCopy(Ints, Words)", u""},
        {"VCopy(Ints, F3)", u"параметром должен быть ФБ вектор ЦЕЛОЕ (а не \"вещественное\") элементов"},
        {"VIndexOf(F3, Data.Level, Data.Count)", u""},
        {"VIndexOf(F3, Data.Mask, Data.Count)", u"параметром должен быть <вещественное>, а не <дл. целое>"},
        {"TrQue(Queue, Data.Count, F3)",
         u"Параметром процедуры TrQue должен быть ФБ порция с НАЗНАЧЕННОЙ ссылкой на вектор вещественных элементов"},
        {"FBCopy(Data, Data, Data.Mask)", u""},
        {"FBCopy(Data, Short, Data.Mask)", u"параметром должен быть ФБ из 3, а не из 1 полей (без учёта расширителей)"},
        {"FBCopy(Data, Same, Data.Mask)",
         u"параметром должен быть ФБ, поле 2 (Level) которого должно иметь тип данных <вещественное>, а не из <целое>"},
        {"FBCopy(Data, Motor, Data.Mask)", u"Параметром должен быть соответствующий ФБ, а не \"Мотор\""},
        {"ExecCommand(Motor, Data.Mask)", u""},
        {"ExecCommand(Data, Data.Mask)", u"параметром должен быть ФБ, принимающий команды, а не просто ФБ"},
        {"AlarmChanged(Station)",
         u"параметром должен быть ФБ, выполняющийся на НУ, а не ФБ выполняющийся только на СУ"},
        {"SetField(Data, Data.Level)", u""},
        {"SetField(Data, Same.Level)", u"параметром должен быть поле ФБ K1.Mill.Data"},
        {"Start(Data)", u"параметром должен быть \"ФБ УЛУ или пульсогенератор\", а не \"Контейнер данных\""},
    };
    for (const auto& c : cases) {
        calc.GetCalc()->Text = QString::fromUtf8(c.Text);
        const QString errors = CompileFB(calc).Errors, refusal = QString::fromUtf16(c.Refusal);
        EXPECT_EQ(errors.isEmpty(), refusal.isEmpty()) << c.Text << ": " << errors.toStdString();
        EXPECT_TRUE(errors.contains(refusal)) << c.Text << ": " << errors.toStdString();
    }
}
