// What an alarm modifier makes of an alarm at a workstation, and in the archive.
#include "base/log.h"
#include "blocks/register.h"
#include "engine/project_loader.h"
#include "plant/plant_text.h"
#include "support/served_plant.h"

namespace {

const char* const plant = R"(project Motor
controller K1 upper
  aggregate A
    D : PFBData
      @field Hot Bool Аларм "Перегрев"
      @field Wet Bool Аларм "Сырость"
      @field Dry Bool Аларм "Сухость"
      @field On Bool Уставка
      @field Runs Bool Уставка
      @field Inner Float Вычисляемое
      @field Shown Float Статус
    Nature : PSCV
      @program
        D.Inner := 95.5; D.Shown := 74.5; D.Hot := D.On; D.Wet := D.On; D.Dry := D.On
    Words : PAlm
      @watch A.D.Hot
      @watch A.D.Wet
      @watch A.D.Dry
      @program
        CASE Index OF [
          1: IF D.Inner < 100 THEN [NewText := FormatFlt(D.Inner, '%.1f'); NewLevel := 1];
          2: [NewText := FormatFlt(D.Shown, '%.1f'); NewLevel := (D.Runs ? 6 : 1)];
          3: NewText := 'Слишком сухо'
        ]
)";

QString TextOf(TProject& project, const QString& field) {
    const TProjectDataLock locked(project);
    const TFB& fb = *project.FindFBByPath(u"K1.A.D");
    return fb.ValueNameHooked(fb.FieldNumberByName(field), TFieldValue::Of(fdtBool, 1));
}

}  // namespace

TEST(AlarmWords, ANodeSaysOnlyWhatItKnowsAndTheCheckNamesWhatIsMissing) {
    RegisterBlocks();
    const TServedPlant served(plant);
    TClientDataCache cache(served.Client());
    cache.Start();
    ASSERT_TRUE(Until([&] { return cache.Session() != nullptr; }));
    TProject& workstation = cache.Session()->Project();
    EXPECT_EQ(TextOf(workstation, u"Hot"_s), u"Перегрев"_s);
    EXPECT_EQ(TextOf(workstation, u"Wet"_s), u"74.5"_s);
    EXPECT_EQ(TextOf(workstation, u"Dry"_s), u"Слишком сухо"_s);

    TProject project;
    LoadPlantText(project, QString::fromUtf8(plant).split(u'\n'), QString());
    const auto archived = LoadProjectFromMemory(project.Save());
    EXPECT_EQ(TextOf(*archived, u"Wet"_s), u"Сырость"_s);
    EXPECT_EQ(TextOf(*archived, u"Dry"_s), u"Слишком сухо"_s);

    const QString findings = project.FindFBByPath(u"K1.A.Words")->CheckConfig();
    EXPECT_TRUE(findings.contains(u"программа читает A.D.Inner") && findings.count(u"читает") == 1);
}

TEST(AlarmWords, ALevelIsJudgedAnewWhileTheAlarmStands) {
    RegisterBlocks();
    const TServedPlant served(plant);
    TClientDataCache cache(served.Client());
    cache.CollectMessages(true);
    cache.Start();
    ASSERT_TRUE(Until([&] { return cache.Session() != nullptr; }));
    const auto write = [&](const QString& name, bool on) {
        cache.WriteData(cache.Session()->Find(u"K1.A.D."_s + name), TFieldValue::Of(fdtBool, on));
        cache.Send();
    };
    const auto saysLevel = [&](int level) {
        return Until([&] {
            const auto message = cache.ExtractMessage();
            return message && message->Value.Raw && message->FieldIndex == 2 && message->Level == level;
        });
    };
    write(u"On"_s, true);
    EXPECT_TRUE(saysLevel(1));
    write(u"Runs"_s, true);
    EXPECT_TRUE(saysLevel(6));
    write(u"Runs"_s, false);
    EXPECT_TRUE(saysLevel(1));
}
