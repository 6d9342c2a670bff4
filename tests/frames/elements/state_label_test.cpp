#include "frames/elements/indicators/state_label.h"

#include <gtest/gtest.h>

#include "base/scoped.h"
#include "frames/stage.h"

namespace {

quint32 now = 0;

struct TLook {
    QString Text;
    QColor Paper;
    bool operator==(const TLook&) const = default;
};
TLook LookOf(TLabel& label) {
    return {label.Caption, Picture(label).pixelColor(label.Width - 1, 0)};
}

TEST(SmartLabel, AnAlarmBlinksAndStaysUntilItsReceipt) {
    const TScoped clock(
        TickSource, +[] { return now; });
    TFakePlant plant;
    plant.Set(u"K1.A.Hot"_s, 0, fdtBool);
    plant.Set(u"K1.A.New"_s, 0, fdtBool);
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object L: TDataSmartLabel FbName = 'K1.A.Hot' Flash = 'K1.A.New' AlarmAlg = True\n"
        "TextWhenTRUE = 'hot ' TextWhenFALSE = 'well ' ColorWhenTRUE = clRed PaperColor = clWhite end end");
    auto& label = Elem<TDataSmartLabel>(*frame, u"L");
    const QColor paper = Qt::white, inverse = Qt::red;
    struct {
        bool Hot, New;
        int Ticks;
        TLook Look;
    } const steps[] = {
        {false, false, 200, {u"well "_s, paper}}, {true, true, 0, {u"hot "_s, inverse}},
        {true, true, 60, {u"hot "_s, inverse}},   {true, true, 60, {u"hot "_s, paper}},
        {true, true, 99, {u"hot "_s, inverse}},   {false, true, 500, {u"hot "_s, paper}},
        {false, false, 0, {u"well "_s, paper}},   {true, false, 500, {u"hot "_s, paper}},
    };
    for (const auto& s : steps) {
        now += quint32(s.Ticks);
        plant.Set(u"K1.A.Hot"_s, s.Hot, fdtBool);
        plant.Set(u"K1.A.New"_s, s.New, fdtBool);
        RefreshAll(*frame);
        EXPECT_EQ(LookOf(label), s.Look) << &s - steps;
    }
}

TEST(AlarmViewer, SaysWhatTheCodeMeans) {
    TFakePlant plant;
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object V: TDataAlarmViewer FbName = 'K1.A.M1.Alarm 3' ColorWhen7 = clMaroon "
        "TextWhenOther = '?' end end");
    auto& viewer = Elem<TDataAlarmViewer>(*frame, u"V");
    EXPECT_EQ(viewer.Caption, u"Аварий нет");
    QStringList problems;
    viewer.CheckDesign(problems);
    EXPECT_EQ(problems, QStringList{u"K1.A.M1.Alarm - неверная привязка."_s});

    plant.Set(u"K1.A.M1.Alarm"_s, 7, fdtByte);
    BindAll(*frame);
    EXPECT_EQ(viewer.Caption, u"Самопроизвольный сход с КВ0");
    plant.Set(u"K1.A.M1.Alarm"_s, 16, fdtByte);
    RefreshAll(*frame);
    EXPECT_EQ(viewer.Caption, u"?");
    const TNode stored = StoreFile(*frame).Kids[0];
    EXPECT_EQ(stored.Find(u"ColorWhen7")->Ident(), u"clMaroon");
    EXPECT_EQ(stored.Find(u"TextWhen7"), nullptr);
}

}  // namespace
