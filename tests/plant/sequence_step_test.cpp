// Conditions of a step come and go, as in its property form.
#include "blocks/calc/sequence_step.h"

#include <gtest/gtest.h>

#include "blocks/register.h"
#include "plant/plant_text.h"

TEST(SequenceStep, ConditionsKeepTheirStepsProgramsAndReferrers) {
    const char plant[] = R"(
controller K1
  aggregate Tank
    Manager : PFBSFCBlk upper
      >StartStep = Tank.A
    A : PFBSFC upper
      @condition B
        Data.First
      @condition C
        Data.Second
    B : PFBSFC upper
      @condition A "Откат"
    C : PFBSFC upper
      @condition A "Откат"
    Data : PFBDataCalc upper
      @field First Bool Вычисляемое
      @field Second Bool Вычисляемое
      @field Mode Byte Вычисляемое
      >3 = Tank.A.Cond002.GoOn
)";
    RegisterBlocks();
    TProject project;
    BuildPlant(project, QString::fromUtf8(plant).split(u'\n'), u"test"_s);
    const TProjectScope bound(&project);
    auto& step = dynamic_cast<TFBSfc&>(*project.FindFBByPath(u"K1.Tank.A"));
    TFB& data = *project.FindFBByPath(u"K1.Tank.Data");
    const auto references = [](const TFB& fb) {
        QStringList texts;
        for (const TFBAddr a : fb.Refs) texts << (a ? fb.Device()->RefToText(a) : u"-"_s);
        return texts.join(u' ').toStdString();
    };

    {
        const TFBPtr copy = step.MakeWorkingCopy();
        auto& edited = dynamic_cast<TFBSfc&>(*copy);
        edited.DeleteCondition(1);
        EXPECT_EQ(references(edited), "Tank.Manager - Tank.C Tank.Data.Second");
        EXPECT_EQ(references(data), "- - Tank.A.Cond002.GoOn");
    }

    step.AddCondition();
    step.SetConditionStep(3, step.Index);
    EXPECT_EQ(references(step), "Tank.Manager - Tank.B Tank.C Tank.A Tank.Data.First Tank.Data.Second");
    step.States[size_t(step.FieldNumberByName(u"Cond002.GoOn") - 1)].Level = smEditor;

    step.DeleteCondition(1);
    EXPECT_EQ(references(step), "Tank.Manager - Tank.C Tank.A Tank.Data.Second");
    EXPECT_EQ(references(data), "- - Tank.A.Cond001.GoOn");
    EXPECT_EQ(data.FieldAddr(3), &step.Condition(1).GoOn);
    EXPECT_EQ(step.States[size_t(step.FieldNumberByName(u"Cond001.GoOn") - 1)].Level, smEditor);

    data.SetFieldValue(2, TFieldValue::Of(fdtBool, true));
    project.Start();
    step.Aggregate()->Serve();
    EXPECT_EQ(step.Block()->Step, project.FindFBByPath(u"K1.Tank.C")->Index);
}
