// What happens to the instances when an engineer edits their template.
#include "blocks/calc/calc_template.h"

#include <gtest/gtest.h>

#include "blocks/register.h"
#include "engine/registry.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "support/scene.h"

namespace {

const char plant[] = R"(
controller K1
  aggregate Mill
    Hours : PDataClass upper
      @field Limit Int Наладка
      @field Count Int Наладка
      @field Step Int Наладка
      @instance Limit
      @instance Count
      @program
        Count := Count + Limit DIV Step
    Source : PFBData
      @field Top Int Наладка
    First : PDataExample upper
      @class Mill.Hours
      >Limit = Mill.Source.Top
    Second : PDataExample upper
      @class Mill.Hours
    Reader : PDataExample upper
      @class Mill.Hours
      >Limit = Mill.Second.Count
)";

class CalcTemplate : public testing::Test {
protected:
    CalcTemplate() {
        RegisterBlocks();
        BuildPlant(project, QString::fromUtf8(plant).split(u'\n'), u"test"_s);
    }
    template <class T>
    T& Find(const QString& name) {
        return dynamic_cast<T&>(*project.FindFBByPath(u"K1.Mill."_s + name));
    }
    qint16& Value(const QString& fb, const QString& field) {
        TFB& block = Find<TFB>(fb);
        return *static_cast<qint16*>(block.FieldAddr(block.FieldNumberByName(field)));
    }

    TProject project;
    const TProjectScope bound{&project};
};

}  // namespace

// A property form edits a copy and gives it back.
TEST_F(CalcTemplate, EditedFieldsTakeTheValuesOfTheInstancesWithThem) {
    auto& hours = Find<TDataClass>(u"Hours"_s);
    auto& second = Find<TDataExample>(u"Second"_s);
    Value(u"Second"_s, u"Count"_s) = 7;
    const TFBPtr copy = CreateRegisteredFB(*hours.Device(), {hours.AgrNo, hours.Index}, hours.Key());
    auto& edited = dynamic_cast<TDataClass&>(*copy);
    edited.CopyFrom(hours);
    edited.SetNFields(edited.OwnFieldCount + 1);
    edited.InsertField(2);
    edited.DefineField(2, u"New"_s, {}, dtTuning, fdtFloat);
    edited.SetInstanceField(2, true);
    hours.CopyFrom(edited);
    project.InitAllRefs();

    EXPECT_EQ(second.FieldNumberByName(u"Count"), 4);
    EXPECT_EQ(second.FieldName(2), u"New");
    EXPECT_TRUE(second.FieldTransferFlag(2));
    EXPECT_EQ(Value(u"Second"_s, u"Count"_s), 7);
    EXPECT_TRUE(second.IsInstanceField(4));
    // References of the instances and to them have moved along.
    EXPECT_EQ(hours.Device()->RefToText(Find<TDataExample>(u"First"_s).RefAt(3)), u"Mill.Source.Top");
    EXPECT_EQ(hours.Device()->RefToText(Find<TDataExample>(u"Reader"_s).RefAt(3)), u"Mill.Second.Count");
}

TEST_F(CalcTemplate, AFaultInTheSharedProgramStopsEveryInstance) {
    TCollectedMessages messages;
    TPlantCycle cycle(project);
    Value(u"Hours"_s, u"Step"_s) = 1;
    Value(u"Second"_s, u"Limit"_s) = 2;
    cycle.Step();  // the controller turns on
    cycle.Step();
    EXPECT_EQ(Value(u"Second"_s, u"Count"_s), 2);
    Value(u"Hours"_s, u"Step"_s) = 0;
    cycle.Step();
    Value(u"Hours"_s, u"Step"_s) = 1;
    cycle.Step();
    EXPECT_EQ(Value(u"Second"_s, u"Count"_s), 2);
    EXPECT_EQ(messages.Texts.size(), 1);
    EXPECT_TRUE(messages.Texts.value(0).contains(u"Калькуляторы данного шаблона отключены до перекомпиляции"));
}
