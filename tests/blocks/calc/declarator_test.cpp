// A library's descriptor: which references may leave its aggregate, and the branch of its program that checks a
// project.
#include "blocks/calc/declarator.h"

#include <gtest/gtest.h>

#include "blocks/register.h"
#include "engine/project.h"
#include "engine/registry.h"
#include "support/scene.h"

TEST(Declarator, KeepsReferencesInsideOrOutsideItsAggregateAndChecksTheProject) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    TDevice& dev = project.AddDevice(1);
    dev.SetName(u"K1"_s);
    for (int a = 1; a <= 2; ++a) {
        TFBPtr agr = CreateRegisteredFB(dev, {a, 0}, {fkAggregate, 1});
        agr->InitFields();
        agr->SetName(a == 1 ? u"Mill"_s : u"Silo"_s);
        dev.SetAgr(a, TFBOwner<TAgr>(static_cast<TAgr*>(agr.release())));
    }
    auto& library = static_cast<TDeclare&>(*dev.Agr(1)->AddMember(CreateRegisteredFB(dev, {1, 1}, {fkVector, 30})));
    library.InitFields();
    library.SetName(u"Lib"_s);
    library.SetNFields(2);
    library.DefineField(1, u"Inner"_s, {}, dtComputed, fdtBool);
    library.DefineField(2, u"Outer"_s, {}, dtComputed, fdtBool);
    library.SetInstanceField(2, true);

    QString why;
    EXPECT_EQ(library.RefInfo(1)->Access, acRequiredRW);
    EXPECT_TRUE(library.RefInfo(1)->Check(*dev.Agr(1), why));
    EXPECT_FALSE(library.RefInfo(1)->Check(*dev.Agr(2), why));
    EXPECT_TRUE(why.contains(u"из ТОГО ЖЕ агрегата"_s) && why.contains(u"K1.Mill"_s) && why.contains(u"K1.Silo"_s));
    EXPECT_TRUE(library.RefInfo(2)->Check(*dev.Agr(2), why));
    EXPECT_FALSE(library.RefInfo(2)->Check(library, why));

    const TCollectedMessages told;
    EXPECT_EQ(CompileFB(library).Errors, QString());  // the program that every new one begins with
    library.Calc.Text.replace(u"!Check:  ["_s, u"!Check: [DebugStr('Проверено')"_s);
    EXPECT_EQ(CompileFB(library).Errors, QString());
    EXPECT_EQ(library.CheckConfig(), QString());
    EXPECT_EQ(told.Texts, QStringList(u"Проверено"_s));
    EXPECT_EQ(dev.Status, dsTurnedOff);
}
