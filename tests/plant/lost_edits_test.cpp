// Whoever builds a plant anew is told what people have saved at workstations since the last build.
#include "plant/lost_edits.h"

#include <gtest/gtest.h>

#include "blocks/register.h"
#include "engine/project_loader.h"
#include "support/built_image.h"

namespace {

const QString crusher =
    uR"(controller K1 (1) upper
  aggregate A (2)
    Io : PFBData (3)
      @field On Bool Рабочие данные (RW)
      @field Trip Bool Рабочие данные (RW)
      @field Load Float Уставка
    Temp : PIAPoint (4)
      .XBH = 70
      .XBL = 10
    M : PMotor (5)
      >DO0 = A.Io.On
    Words : PAlm (6)
      @watch A.Temp.XAHH
      @watch A.Temp.XALL
)"_s;

std::shared_ptr<TProject> Crusher(const std::vector<std::pair<QString, QString>>& changes) {
    QString text = crusher;
    for (const auto& [from, to] : changes) text.replace(from, to);
    return LoadProjectFromMemory(BuiltImage(text));
}

}  // namespace

TEST(LostEdits, AreTuningsAndReferencesThatTheNewTextLacks) {
    RegisterBlocks();
    const QString interlock = u"A.Io.On\n      >IL0 = A.Io.Trip"_s;
    const auto built = Crusher({});
    const auto saved =
        Crusher({{u"XBH = 70"_s, u"XBH = 60"_s}, {u"A.Io.On"_s, interlock}, {u"XBL = 10"_s, u"XBL = 5"_s}});
    // The engineer has taken over one of the edits, changed what nobody else has, and renamed a block.
    const auto next = Crusher(
        {{u"XBL = 10"_s, u"XBL = 5"_s}, {u"A.Io.On"_s, u"A.Io.On\n      .CTm = 300"_s}, {u" M : "_s, u" Main : "_s}});
    ASSERT_TRUE(built && saved && next);
    const QString lost = LostEdits(*built, *saved, *next).join(u'\n');
    EXPECT_TRUE(lost.contains(u"K1.A.Temp.XBH: в проекте 60")) << lost.toStdString();
    EXPECT_TRUE(lost.contains(u"K1.A.M.IL0: в проекте ")) << lost.toStdString();
    EXPECT_EQ(lost.count(u'\n'), 1) << "neither what is in the text nor the codes of the limits\n"
                                    << lost.toStdString();
    EXPECT_TRUE(LostEdits(*built, *built, *next).isEmpty());
}

TEST(LostEdits, AreFramesThatWouldShowAnotherMachine) {
    RegisterBlocks();
    const auto built = Crusher({}),
               next = Crusher({{u" M : PMotor (5)"_s, u" Pump : PMotor (5)\n    Main : PMotor"_s}}),
               moved = Crusher({{u" Temp : PIAPoint (4)"_s, u" Hot : PIAPoint (4)\n    Temp : PIAPoint"_s},
                                {u"      @field Trip"_s, u"      @field Slow Bool\n      @field Trip"_s},
                                {u" M : "_s, u" Pump : "_s}}),
               other = Crusher({{u"aggregate A"_s, u"aggregate B"_s}, {u" A."_s, u" B."_s}});
    EXPECT_EQ(TakenNumbers(*built, *next), QStringList{u"K1.A.Pump получает номер 5, который был у K1.A.M"_s});
    const QString taken = TakenNumbers(*built, *moved).join(u'\n');
    EXPECT_TRUE(taken.contains(u"K1.A.Hot получает номер 4, который был у K1.A.Temp")) << "which is still there";
    EXPECT_TRUE(taken.contains(u"K1.A.Io.Slow получает номер поля 2, который был у Trip")) << taken.toStdString();
    EXPECT_TRUE(taken.startsWith(u"K1.A.Pump")) << "whose frames would start another machine";
    EXPECT_EQ(TakenNumbers(*built, *other).size(), 1) << "only the aggregate has another name";
}
