// What the names in a program mean in a project, and which of them it may use.
#include "st/project_compiler.h"

#include <gtest/gtest.h>

#include "blocks/calc/calculator.h"
#include "blocks/register.h"
#include "engine/data_container.h"
#include "engine/registry.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "support/scene.h"

namespace {

const char plant[] = R"(
controller K1
  aggregate Mill
    Calc : PSCV
    Data : PFBData
      @field Level Float Вычисляемое
      @field Count Int Вычисляемое
      @field Factor Int Редактор
      @field Tuned Int Наладка
      @field Above Int Вычисляемое
      @field Enum Byte Вычисляемое
      .Factor = 3
    Proc : PFBDataProc
      @field In Int Вычисляемое
      @argument In Вход
    Station : PFBData upper
      @field Seen Int Вычисляемое
      @field Mask Long Редактор
      @field N Int Редактор
  aggregate Kiln
    Data : PFBData
      @field Level Float Вычисляемое
)";

class ProjectCompiler : public testing::Test {
protected:
    ProjectCompiler() {
        RegisterBlocks();
        BuildPlant(project, QString::fromUtf8(plant).split(u'\n'), u"test"_s);
        calc = dynamic_cast<TSCV*>(project.FindFBByPath(u"K1.Mill.Calc"));
    }

    // The references that the program leaves behind, or what is wrong with it.
    QString Compile(const char* text, int area = 0) {
        calc->Calc.Text = QString::fromUtf8(text);
        calc->Calc.AreaMode = quint8(area);
        const TCompileResult result = CompileFB(*calc);
        return result.Errors.isEmpty() ? References() : result.Errors;
    }
    QString References() const {
        QStringList refs;
        for (const TFBAddr a : calc->Refs) refs << calc->Device()->RefToText(a);
        return refs.join(u' ');
    }

    TProject project;
    const TProjectScope bound{&project};
    TSCV* calc;
};

}  // namespace

TEST_F(ProjectCompiler, NamesBecomeReferencesWhereTheProgramMayGo) {
    const struct {
        const char* Text;
        int Area;
        const char16_t* Expected;
    } cases[] = {
        {"Data.Count := 1; Mill.Data.Count := Data.Count + 1", 0, u"Mill.Data.Count"},
        {"Data.Count := Data.Factor * 2; Data.Level := Data.Factor", 0, u"Mill.Data.Count Mill.Data.Level"},
        {"Data.Level := Kiln.Data.Level", 0, u"Mill.Data.Level Kiln.Data.Level"},
        {"Data.Level := Kiln.Data.Level", 1, u"K1.Kiln.Data находится в чужом агрегате"},
        {"Data.Level := 1", 1, u"Mill.Data.Level"},
        {"Data.Level := 1", 2, u"Ссылка Data.Level должна указывать на свой ФБ или контроллер"},
        {"Data.Level := Station.Seen", 0, u"Мы комплируем для НУ, а ФБ K1.Mill.Station нет на НУ"},
        {"Data.Tuned := 1", 0,
         u"Нельзя присваивать на НУ полю Mill.Data.Tuned (тип доступа Наладка), так как оно передаётся с СУ"},
        // Of a constant a controller gets the value, and nothing that would need its place.
        {"Data.Count := Station.Mask + Station.N", 0, u"Mill.Data.Count"},
        {"IF Station.Mask[3] THEN Data.Count := 1", 0, u"Мы комплируем для НУ, а ФБ K1.Mill.Station нет на НУ"},
        {"FOR Station.N := 1 TO 3 DO Data.Count := 1", 0, u"Мы комплируем для НУ, а ФБ K1.Mill.Station нет на НУ"},
        {"Enum2Set(Data.Enum, Station.Mask)", 0, u"Мы комплируем для НУ, а ФБ K1.Mill.Station нет на НУ"},
        {"Data.Level := Data.Level * Sqrt(Data.Level)", 0, u"ST-процедура Sqrt не может быть вызвана на НУ"},
        {"ExecProc(Proc)", 0, u"Mill.Proc"},
        {"ExecProc(Data)", 0,
         u"В параметре (Data) ST-процедуры ExecProc ошибка - параметром должен быть \"Процедура данных\", а не "
         u"\"Контейнер данных\""},
        {"ExecProc(Data.Level)", 0,
         u"В параметре (Data.Level) ST-процедуры ExecProc ошибка - параметром должен быть ФБ, а не поле"},
        {"Data.Nothing := 1", 0, u"Имя параметра (Data.Nothing) не найдено в списке параметров."},
        {"Data.Count := %9", 0, u"Параметр %9 должен быть типа Long, Int, Word или Byte"},
    };
    for (const auto& c : cases) EXPECT_EQ(Compile(c.Text, c.Area), QString::fromUtf16(c.Expected)) << c.Text;
}

TEST_F(ProjectCompiler, ACheckChangesNothingAndAFailedCompilationOnlyTheReferences) {
    EXPECT_EQ(Compile("Data.Level := 1"), u"Mill.Data.Level");
    const QByteArray code = calc->Calc.Code32;
    EXPECT_FALSE(code.isEmpty());
    calc->Calc.Text = u"Data.Count := Data.Bad"_s;
    EXPECT_EQ(CheckProgramsOf(*calc),
              u"В ФБ K1.Mill.Calc (Многострочный калькулятор, Ref=1.1.0) при компиляции найдены ошибки -- "
              u"Имя параметра (Data.Bad) не найдено в списке параметров."_s);
    EXPECT_EQ(CheckProgram(*calc, u"Data.Count > 1"_s, stBoolean).Errors, QString());
    EXPECT_EQ(References(), u"Mill.Data.Level");
    EXPECT_EQ(calc->Calc.Code32, code);
    CompileFB(*calc);
    EXPECT_EQ(References(), u"Mill.Data.Count");
    EXPECT_EQ(calc->Calc.State, 0);
}

TEST_F(ProjectCompiler, AProgramNamesUpTo253Fields) {
    auto& data = dynamic_cast<TFBData&>(*project.FindFBByPath(u"K1.Mill.Data"));
    data.SetNFields(255);
    QString sum = u"Data.Count := 0"_s;
    for (int n = 1; n <= 254; ++n) {
        data.DefineField(n, u"F%1"_s.arg(n), {}, dtComputed, fdtInt);
        if (n < 254) sum += u"; Data.F%1 := 1"_s.arg(n);
    }
    data.DefineField(255, u"Count"_s, {}, dtComputed, fdtInt);
    sum.remove(u"Data.Count := 0; "_s);
    EXPECT_EQ(Compile(sum.toUtf8()).count(u' '), 252);
    EXPECT_EQ(Compile((sum + u"; Data.Count := 1"_s).toUtf8()),
              u"Слишком много параметров в калькуляторе. Разделите его на два");
}

TEST_F(ProjectCompiler, AServerTellsOnceWhatDoesNotCompile) {
    project.SimulateOnSU = true;
    project.NodeRole = nrRunner;
    calc->Calc.Text = u"Nowhere := 1"_s;
    int told = 0;
    const TMessageScope heard([&](const QString& text) { told += text.contains(u"Nowhere"); });
    const TSteppedClock clock;
    TPlantCycle cycle(project);
    for (; TSteppedClock::Tick < 15000; TSteppedClock::Tick += 1000) cycle.Step();
    EXPECT_EQ(told, 1);
}
