// A library's descriptor: which references may leave its aggregate, and the branch of its program that checks a
// project.
#include "blocks/calc/declarator.h"

#include <gtest/gtest.h>

#include "blocks/register.h"
#include "plant/plant_text.h"
#include "support/scene.h"

TEST(Declarator, KeepsReferencesInsideOrOutsideItsAggregateAndChecksTheProject) {
    const char plant[] = R"(
controller K1
  aggregate Mill
    Lib : PDeclare
      @field Inner Bool Вычисляемое
      @field Outer Bool Вычисляемое
      @instance Outer
  aggregate Silo
)";
    RegisterBlocks();
    TProject project;
    BuildPlant(project, QString::fromUtf8(plant).split(u'\n'), u"test"_s);
    const TProjectScope bound(&project);
    auto& library = dynamic_cast<TDeclare&>(*project.FindFBByPath(u"K1.Mill.Lib"));
    const TFB &mill = *library.Aggregate(), &silo = *library.Device()->Agr(2);

    QString why;
    EXPECT_EQ(library.RefInfo(1)->Access, acRequiredRW);
    EXPECT_TRUE(library.RefInfo(1)->Check(mill, why));
    EXPECT_FALSE(library.RefInfo(1)->Check(silo, why));
    EXPECT_TRUE(why.contains(u"из ТОГО ЖЕ агрегата"_s) && why.contains(u"K1.Mill"_s) && why.contains(u"K1.Silo"_s));
    EXPECT_TRUE(library.RefInfo(2)->Check(silo, why));
    EXPECT_FALSE(library.RefInfo(2)->Check(library, why));
    EXPECT_TRUE(library.RefusalOf(1, {}).endsWith(u"а не быть ПУСТОЙ"_s));
    EXPECT_EQ(library.RefusalOf(2, {}), QString());

    const TCollectedMessages told;
    EXPECT_EQ(CompileFB(library).Errors, QString());  // the program that every new one begins with
    library.Calc.Text.replace(u"!Check:  ["_s, u"!Check: [DebugStr('Проверено')"_s);
    EXPECT_EQ(CompileFB(library).Errors, QString());
    EXPECT_EQ(library.CheckConfig(), QString());
    EXPECT_EQ(told.Texts, QStringList(u"Проверено"_s));
}
