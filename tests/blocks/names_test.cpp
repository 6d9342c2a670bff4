// How blocks that stand for others name their values.
#include <gtest/gtest.h>

#include "blocks/data/containers.h"
#include "blocks/data/route_table.h"
#include "blocks/data/shifts.h"
#include "blocks/logic/logic_condition.h"
#include "blocks/register.h"
#include "blocks/vectors/masks.h"
#include "blocks/vectors/reference_vector.h"
#include "support/bench.h"

namespace {

struct Names : testing::Test {
    static void SetUpTestSuite() {
        if (AllFBTypes().empty()) RegisterBlocks();
    }
    TBench bench;

    template <class T>
    T& Add(const QString& name, const QStringList& fields) {
        T& fb = bench.Add<T>(name);
        for (const QString& f : fields) fb.Define(u"field"_s, f);
        return fb;
    }
    static QString Text(const TFB& fb, const QString& field, quint32 value) {
        const int n = fb.FieldNumberByName(field);
        return fb.ValueName(n, {fb.FieldStorageKind(n), value});
    }
};

}  // namespace

TEST_F(Names, MasksNameWhatTheyMark) {
    auto& modes = bench.Add<TFBEnumOR>(u"Modes"_s);
    modes.AddElement(bench.Dev, bench.Dev.FieldNumberByName(u"TurnedOff"));
    EXPECT_EQ(Text(bench.Dev, u"EORMask_TurnedOff"_s, 0), u"<Empty>"_s);
    EXPECT_EQ(Text(bench.Dev, u"EORMask_TurnedOff"_s, 0b10101), u"Включен, Отключен, <4>"_s);
    EXPECT_EQ(Text(bench.Dev, u"EnumOR_TurnedOff"_s, 1), QString());

    auto& any = bench.Add<TOR>(u"Any"_s);
    for (const auto* c : {u"1 \"Насос\"", u"2 inverted", u"3"}) any.Define(u"condition"_s, QString::fromUtf16(c));
    any.Refs = {{255, 0, 2}, {255, 0, 3}, {255, 0, 3}};
    EXPECT_EQ(Text(any, u"BitStates"_s, 5), u"Насос, False"_s);
    EXPECT_EQ(any.GetExtraText(), u"True ('Насос')\r\nFalse, Inv\r\nFalse"_s);
}

TEST_F(Names, ATableRowListsItsColoursByName) {
    auto& row = Add<TFBTabStr>(u"Row"_s, {u"A Bool"_s, u"B Bool"_s});
    row.Define(u"column"_s, u"1 \"A\" FF0000"_s);
    row.Define(u"column"_s, u"2 \"B\" 12AB56"_s);
    const QStringList lines = row.GetExtraText().split(u"\r\n"_s);
    EXPECT_EQ(lines.value(0).section(u' ', -1), u"Color=clBlue"_s);
    EXPECT_EQ(lines.value(1).section(u' ', -1), u"Color=$0012AB56"_s);
}

TEST_F(Names, SetsTakeTheirMembersFromAnotherBlock) {
    auto& set = bench.Add<TFBVSet>(u"Set"_s);
    auto& doors = Add<TFBData>(u"Doors"_s, {u"North Bool"_s, u"South Bool"_s});
    auto& texts = bench.Add<TFBUniVector>(u"Texts"_s);
    set.Define(u"elements"_s, u"Long 1"_s);
    texts.Define(u"elements"_s, u"Str 1"_s);
    texts.At<QString>(1) = u"Север"_s;
    set.Refs[0] = {1, doors.Index};
    EXPECT_EQ(Text(set, u"x1"_s, 7), u"North, South, <3>"_s);
    set.Refs[0] = {1, texts.Index};
    EXPECT_EQ(Text(set, u"x1"_s, 1), u"Север"_s);
}

TEST_F(Names, AListOfBlocksWantsThemAlike) {
    auto& list = bench.Add<TFBRefVector>(u"List"_s);
    list.Define(u"elements"_s, u"FB 4"_s);
    list.Refs = {{},
                 {1, Add<TFBData>(u"A"_s, {u"X Float"_s}).Index},
                 {1, Add<TFBData>(u"B"_s, {u"X Long"_s}).Index},
                 {1, Add<TFBData>(u"C"_s, {u"X Float"_s, u"Y Float"_s}).Index}};
    EXPECT_EQ(list.RefInfo(1)->TargetKind, fkVector);
    const QStringList found = list.CheckConfig().split(u"\r\n"_s);
    ASSERT_GE(found.size(), 2);
    EXPECT_TRUE(
        found[0].endsWith(u"ссылка 2 ссылается на ФБ Dev1.Mill.A, у которого поле 1 имеет тип Вещественное, а "
                          u"ссылка  3 ссылается на ФБ Dev1.Mill.B, у которого поле 1 имеет тип Дл. целое"_s));
    EXPECT_TRUE(
        found[1].endsWith(u"на ФБ Dev1.Mill.A с 1 полями, а ссылка  4 ссылается на ФБ Dev1.Mill.C с 2 полями"_s));
}

TEST_F(Names, ColumnsAndRoutesSurviveTheFile) {
    auto& row = Add<TFBTabStr>(u"Row"_s, {u"Level Float"_s, u"Dens Float"_s});
    row.Define(u"column"_s, u"2 \"Плотность\" \"кг/м3\" FF0000"_s);
    auto& routes = bench.Add<TMarshTab>(u"Routes"_s);
    routes.SetChildCount(3);
    routes.Refs[9] = {1, row.Index};
    TByteWriter extra;
    routes.SaveExtra(extra, 0);
    EXPECT_EQ(extra.Pos(), 121);

    TProject loaded;
    loaded.Load(bench.Project.Save());
    const auto columns = loaded.FindFBByPath(u"Dev1.Mill.Row")->GetTableRef();
    ASSERT_EQ(columns.size(), 2u);
    EXPECT_EQ(columns[1].Caption + columns[1].Unit, u"Плотностькг/м3"_s);
    EXPECT_EQ(columns[1].Color, 0xFF0000u);
    auto* copy = dynamic_cast<TMarshTab*>(loaded.FindFBByPath(u"Dev1.Mill.Routes"));
    EXPECT_EQ(copy->Unit(2, 2), loaded.FindFBByPath(u"Dev1.Mill.Row"));
}

TEST_F(Names, AProjectHasOneListOfShifts) {
    auto& shifts = bench.Add<TFBShift>(u"Shifts"_s);
    shifts.Define(u"shift"_s, u"8:00 20:00"_s);
    shifts.Define(u"shift"_s, u"20:00 8:00"_s);
    EXPECT_THROW(bench.Add<TFBShift>(u"Second"_s), EError);

    TProject loaded;
    loaded.Load(bench.Project.Save());
    ASSERT_TRUE(loaded.Shifts);
    EXPECT_EQ(loaded.Shifts->Count(), 2);
    EXPECT_EQ(loaded.Shifts->GetShift(1).Begin, 20 / 24.0);
    loaded.Start();
    EXPECT_GE(loaded.CurrentShift, 0);
    loaded.Dev(1)->Agr(1)->SetMember(shifts.Index, nullptr);
    EXPECT_FALSE(loaded.Shifts);
}
