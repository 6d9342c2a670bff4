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
}

TEST_F(PlantText, IsNamedByItsProjectLine) {
    EXPECT_EQ(Load("project Demo\ncontroller K1\n"), u"Demo");
    EXPECT_EQ(Load("controller K1\n"), u"copy");
}

}  // namespace
