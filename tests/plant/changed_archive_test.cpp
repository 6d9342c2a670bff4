// Hours from before a plant was changed: their records belong to the blocks and fields of the same names.
#include <gtest/gtest.h>

#include "archive/arc_reader.h"
#include "base/format.h"
#include "engine/image.h"
#include "plant/plant_archive.h"
#include "support/built_image.h"
#include "support/every_type.h"
#include "support/made_archive.h"

namespace {

// One type before and after an update of its package.
template <int Type>
struct TGauge final : TFBType<TGauge<Type>, TFBObj> {
    float More = 0, In = 0;
    TBool High;

    static TTypeDesc Describe() {
        using T = TGauge;
        std::vector<TFieldRow> rows{F<&T::In>(u"In"_s, u"Вход"_s, dtSetPoint),
                                    F<&T::High>(u"High"_s, u"Много"_s, dtAlarm)};
        if (Type == 2) rows.insert(rows.begin(), F<&T::More>(u"More"_s, u"Ещё"_s, dtSetPoint));
        return {{200, Type}, fbNoFlags, std::move(rows)};
    }
};

}  // namespace

// Which hours belong to one layout is seen without loading their projects, so each record must be passed over unread.
TEST(ChangedArchive, TheLayoutOfEveryTypeIsFoundAndHoldsWhateverTheValues) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    BuildEverything(project);
    project.ForEachFB([](TFB& fb) {
        if (const int names = fb.FieldNumberByName(u"ChanNames")) SetFieldFromText(fb, names, u"\"Fan,Pump\""_s);
    });
    const TImageLayout layout(project.Save());
    TFB& last = *project.FBByGlobalId(project.MaxGlobalId());
    project.ForEachFB([](TFB& fb) {
        for (int n = 1; n <= fb.FieldCount(); ++n)
            if (fb.FieldStorageKind(n) == fdtFloat) TFieldValue::Of(fdtFloat, 42).Write(fb.FieldAddr(n));
    });
    EXPECT_TRUE(layout.Fits(project.Save()));
    last.SetName(u"Other"_s);
    EXPECT_FALSE(layout == TImageLayout(project.Save()));
}

TEST(ChangedArchive, GivesEachRecordToTheBlockThatHadItsName) {
    const QString before =
        uR"(controller K1 (1)
  aggregate A (2)
    Data : PFBData (3)
      @field Temp Float Уставка
      @field Load Float Уставка
      @field Old Float Уставка
    Fan : PFBData (4)
      @field Load Float Уставка
    Gone : PFBData (5)
      @field Load Float Уставка
    Codes : PFBIORealInp (6)
      .ChanNames = "Fan,Pump")"_s;
    const QString after =
        uR"(controller K1 (1)
  aggregate A (2)
    Data : PFBData (3)
      @field New Float Уставка
      @field Load Float Уставка
      @field Temp Float Уставка
    Blower : PFBData (4)
      @field Load Float Уставка
    Pump : PMotor (5)
    Codes : PFBIORealInp (6))"_s;
    const TMadeArchive archive;
    for (int hour = 7; const QString& text : {before, after}) {
        TMadeHour made{.FirstTime = ArcTime(hour), .LastTime = ArcTime(hour, 59), .Project = BuiltImage(text)};
        made.Mark(ArcTime(hour, 1));
        for (const auto& [fb, field] : {std::pair(3, 1), {3, 2}, {3, 3}, {4, 1}, {5, 1}})
            if (hour == 7 || fb < 5)
                made.Record(quint16(fb), quint8(field),
                            TFieldValue::Of(fdtFloat, 100 * hour + 10 * fb + field).ToBytes());
        archive.Put(made);
        ++hour;
    }
    const auto now = std::make_shared<TProject>();
    const TProjectScope bound(now.get());
    now->Load(BuiltImage(after));
    const auto read = [&](bool keepsFormer) {
        TArcReader reader(archive.Root());
        reader.Project = now;
        reader.KeepsFormer = keepsFormer;
        TArcReadData data;
        TDateTime initTime = 0;
        EXPECT_TRUE(reader.ReadData(data, nullptr, ArcTime(7), ArcTime(9), initTime)) << reader.ErrorText.toStdString();
        QStringList told;
        for (const TArcEvent& event : data.Events) {
            const int former = event.GlobalId - now->MaxGlobalId() - 1;
            const TFB& fb = former < 0 ? *now->FBByGlobalId(event.GlobalId) : *data.Former.at(size_t(former));
            told << Format(u"%s.%s=%s", fb.Name(), fb.FieldName(event.FieldIndex),
                           TFieldValue::FromBytes(fdtFloat, data.Value(event)).ToText());
        }
        return told.join(u' ').toStdString();
    };
    const std::string today = " Data.New=831 Data.Load=832 Data.Temp=833 Blower.Load=841";
    EXPECT_EQ(read(false), "Data.Temp=731 Data.Load=732 Blower.Load=741" + today);
    EXPECT_EQ(read(true), "Data.Temp=731 Data.Load=732 Data.Old=733 Blower.Load=741 Gone.Load=751" + today);
}

TEST(ChangedArchive, FollowsATypeThatHasGotAField) {
    RegisterBlocks();
    RegisterFBType<TGauge<1>>({.Name = u"PGauge1", .Caption = u"Прибор"});
    RegisterFBType<TGauge<2>>({.Name = u"PGauge2", .Caption = u"Прибор"});
    const QByteArray before = BuiltImage(
        u"controller K1 (1)\n  aggregate A (2)\n    D : PFBData (3)\n      @field X Float\n    G : PGauge1 (4)"_s);
    const char keys[][5] = {"\xC8\0\1\0", "\xC8\0\2\0"};
    const auto key = [&keys](int n) { return QByteArray(keys[n], 4); };
    const QByteArray image = QByteArray(before).replace(key(0), key(1));
    const auto now = std::make_shared<TProject>();
    const TProjectScope bound(now.get());
    now->Load(image);
    const TFieldNumbersThen numbers(image, *now);
    const TFB& gauge = *now->FBByGlobalId(4);
    const int first = gauge.FieldNumberByName(u"More");
    EXPECT_EQ(numbers.Now(4, first), gauge.FieldNumberByName(u"In"));
    EXPECT_EQ(numbers.Now(4, first + 1), gauge.FieldNumberByName(u"High"));
    EXPECT_EQ(numbers.Now(4, first - 1), first - 1);
    EXPECT_EQ(numbers.Now(3, 1), 1);

    const TMadeArchive archive;
    TMadeHour made{.FirstTime = ArcTime(7), .LastTime = ArcTime(7, 59), .Project = image};
    made.Mark(ArcTime(7, 1));
    made.Record(4, quint8(first), TFieldValue::Of(fdtFloat, 42).ToBytes());
    archive.Put(made);
    for (const bool goesOn : {false, true}) {  // a server goes on with that hour
        if (goesOn) {
            TServedProject served(now, ArcTime(7, 59));
            ASSERT_TRUE(TPlantArchive(archive.Root(), served).Save(ArcTime(7, 59)));
        }
        TArcReader reader(archive.Root());
        reader.Project = now;
        TArcReadData data;
        TDateTime initTime = 0;
        ASSERT_TRUE(reader.ReadData(data, nullptr, ArcTime(7), ArcTime(8), initTime) && !data.Events.empty());
        EXPECT_EQ(data.Events[0].FieldIndex, gauge.FieldNumberByName(u"In"));
    }

    QByteArray damaged = image;
    damaged[damaged.lastIndexOf(QByteArray("\2\0In", 4)) - 1] = 0;  // its number
    EXPECT_EQ(TFieldNumbersThen(damaged, *now).Now(4, first), first);
}
