// What the project check tells of drives that are set up wrongly.
#include <gtest/gtest.h>

#include "blocks/register.h"
#include "engine/project.h"
#include "engine/registry.h"

namespace {

struct TCase {
    int Type;
    std::vector<std::pair<int, int>> Fields;  // number, value
    QStringList Findings;
};
const TCase cases[] = {
    {1, {}, {}},
    {1, {{16, 5}, {18, 1}}, {u"ограничением режима <Местное + блокировки>"_s}},
    {1, {{5, 2}, {20, 1}}, {u"в <соленоид> или <Бернард>  или поле AutoBaseSt"_s}},
    {2, {}, {}},
    {2, {{20, 401}}, {u"TOff (401) должно быть меньше или равно 400"_s}},
    {2, {{20, 400}, {22, 1}}, {u"СИЛЬНО уменьшите TOff (400)"_s}},
    {2, {{22, 50}}, {u"EnaRclk0 должно быть меньше 49"_s}},
    {2, {{7, 50}, {20, 10}, {22, 2}}, {u"EnaRclk0 должно быть большее 2"_s}},
    {2,
     {{5, 5}, {22, 10}},
     {u"не должно быть <Бернард>"_s, u"TMB (5.00) должно быть НЕ БОЛЬШЕ пятой части CTm (1.60)"_s}},
    {2, {{5, 5}, {7, 9000}, {24, 1000}}, {u"TMB (10.00) должно быть МЕНЬШЕ 10 секунд"_s}},
    {2, {{5, 5}, {24, 10}}, {u"TMB (10) должно быть БОЛЬШЕ 10 тиков"_s}},
    {9, {}, {}},
    {9, {{22, 49}, {21, 1}}, {u"% работы приоритетного УЛУ должен быть от 50 до 99, а не 49"_s, u"НЕ меньше часа"_s}},
    {17, {}, {}},
    {17, {{5, 0}, {26, 1000}}, {u"установлено в <2 вых. с О.С.>"_s, u"НЕВОЗМОЖНО диагностировать обрыв цепи ДП"_s}},
    {17,
     {{28, 600}},
     {u"должна быть больше выбега (поле SW, 600)"_s, u"(поле wTSW, 92) должно быть больше 131 тиков"_s}},
    {17,
     {{27, 10000}, {37, 500}},
     {u"больше FB0 (6554) минимум на 4000"_s, u"трёх зон"_s, u"(поле wTOff, 284)"_s, u"выбега (поле wTSW"_s}},
    {17, {{38, 1}}, {u"AutoBaseSt должно быть FALSE или назначена ссылка DO2"_s}},
    {18, {{20, 5}, {2, 0}}, {u"TMB (0.00) должно быть БОЛЬШЕ 0 секунд"_s}},
};

}  // namespace

TEST(DriveFindings, NameWhatIsWrong) {
    RegisterBlocks();
    for (const TCase& c : cases) {
        TFBPtr fb = MakeSampleFB(*FindFBType({fkUlu, quint16(c.Type)}));
        for (const auto& [n, value] : c.Fields) CopyFieldValue(&value, fb->FieldAddr(n), fb->FieldStorageKind(n));
        const QStringList found = fb->CheckConfig().split(u"\r\n"_s, Qt::SkipEmptyParts);
        ASSERT_EQ(found.size(), c.Findings.size()) << found.join(u'\n').toStdString();
        for (int i = 0; i < found.size(); ++i) EXPECT_TRUE(found[i].contains(c.Findings[i])) << found[i].toStdString();
    }
}
