#include "plant/plant_text.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "base/disk_file.h"
#include "blocks/register.h"
#include "engine/registry.h"

namespace {

struct PlantText : testing::Test {
    QTemporaryDir folder;
    TProject project;

    QString Load(const QByteArray& text) {
        if (AllFBTypes().empty()) RegisterBlocks();
        WriteWholeFile(folder.filePath(u"copy.plant"_s), text);
        return LoadPlant(project, folder.filePath(u"copy.plant"_s));
    }
};

TEST_F(PlantText, FixedNumbersSurviveAnInsertion) {
    Load(
        "controller K1 (2) upper\n aggregate A (1) \"(5)\"\n  New : PMotor\n  Old : PMotor (3) upper \"x\"\n"
        "controller K2 (9)\n aggregate B\n  Last : PMotor (4)\n");
    const std::pair<const char16_t*, int> numbers[] = {{u"K1", 2}, {u"K1.A", 1},      {u"K1.A.Old", 3},
                                                       {u"K2", 9}, {u"K2.B.Last", 4}, {u"K1.A.New", 10}};
    for (const auto& [path, number] : numbers)
        EXPECT_EQ(project.GetFullFBName(project.FBByGlobalId(number)), QStringView(path)) << number;
    for (const char* wrong : {"(1)", "(0)", "(65536)"})
        EXPECT_THROW(Load(QByteArray("controller K1 (1)\n aggregate A ") + wrong), EPlantText) << wrong;
    EXPECT_THROW(Load("controller K1\n aggregate A\n  Pump (7) : PMotor"), EPlantText) << "the number follows the type";
    Load("controller K1\n aggregate A\n  Pump (old) : PMotor");
    EXPECT_TRUE(project.FindFBByPath(u"K1.A.Pump (old)"_s));
}

TEST_F(PlantText, AMistakeIsToldByItsLineAndItsWords) {
    const std::pair<const char*, const char16_t*> cases[] = {
        {"PFBDataCalc\n   @field Level Flot", u":4: Неизвестный тип Flot, возможны: Bool, Byte"},
        {"PFBDataCalc\n   @field Level Float\n     # a remark\n   @field X Flot", u":6: Неизвестный тип Flot"},
        {"PFBData \"\xCF\xF3\xF1\xEA\"", u"save it as UTF-8"},
        {"PFBDataCalc\n   @field Level", u"не понимает определения @field Level"},
        {"PFBDataCalc\n   @filed Level Float", u"не понимает определения @filed Level Float"},
        {"PFBSFC\n   @condition Nowhere\n     True", u"В агрегате A нет шага Nowhere"},
        {"PFBSFC\n   @condition X \"Сразу\"", u"нет значения \"Сразу\", есть: Откат, На шаг"},
        {"PPID\n   .Mode = 2", u":4: a project does not keep Mode (access \"Статус\")"},
        {"PDataExample\n   @class A.X", u"не понимает определения @class A.X"},
        {"PFBIOFltOut\n   @model 7024", u"нет диспетчера"},
        {"PShift\n   @shift 2147483647:01 0:02", u"не понимает определения @shift"},
        {"PShift\n   @shift 8:00 24:01", u"не понимает определения @shift"},
        {"PFBSFC\n   @condition X\n     True\n   @condition X\n     Lost\n   @program\n     ;", u":7: Условие шага 2"},
        {"PFBCopy\n\t\t>Cond = A.X.Cond", u":4: tabs and spaces are mixed"},
        {"PSCV\n   @program\n     A := 1;\n\t\tB := 2", u":6: tabs and spaces are mixed"},
        {"PFBSFC\n   @condition X\n     True\n   @program\n     ;\n     Lost := 1", u":8: Действие"},
    };
    for (const auto& [block, told] : cases) {
        try {
            Load(QByteArray("controller K1\n aggregate A\n  X : ") + block);
            ADD_FAILURE() << block;
        } catch (const EPlantText& e) {
            EXPECT_TRUE(e.Message.contains(QStringView(told))) << e.what();
        }
    }
}

TEST_F(PlantText, IsNamedByItsProjectLine) {
    EXPECT_EQ(Load("project Demo\ncontroller K1\n"), u"Demo");
    EXPECT_EQ(Load("controller K1\n"), u"copy");
}

}  // namespace
