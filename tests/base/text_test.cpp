#include "base/text.h"

#include <gtest/gtest.h>

#include "base/bytes.h"
#include "base/crc32.h"
#include "base/format.h"
#include "base/text_stream.h"

TEST(Text, EveryByteSurvivesBothPages) {
    QByteArray all;
    for (int i = 0; i < 256; ++i) all.append(char(i));
    EXPECT_EQ(To1251(From1251(all)), all);
    EXPECT_EQ(ToOem(FromOem(all)), all);
    EXPECT_EQ(To1251(u"Ёж №1 ≠"), QByteArray("\xA8\xE6 \xB9"
                                             "1 ?"));
}

TEST(Text, WordsBetweenAnySeparators) {
    EXPECT_EQ(SplitWords(u" ab;  cd\t", u" ;\t"), (QStringList{u"ab"_s, u"cd"_s}));
    EXPECT_EQ(SplitWords(u" ; ", u" ;"), QStringList());
}

TEST(Text, LinesEndInThreeWays) {
    const QByteArray longLine(40000, 'x');
    TTextStream in("a\r\nb\rc\n\r12\n" + longLine);
    QStringList lines;
    int n = 0;
    for (QString line; lines.size() < 4 && in.ReadLn(line);) lines += line;
    EXPECT_EQ(lines, (QStringList{u"a"_s, u"b"_s, u"c"_s, u""_s}));
    EXPECT_TRUE(in.ReadInt(n));
    EXPECT_EQ(n, 12);
    EXPECT_THROW(in.ReadInt(n), EConvertError);
    EXPECT_TRUE(in.Eof());
    EXPECT_FALSE(in.ReadInt(n));
}

TEST(Format, PlacesOfAllKinds) {
    EXPECT_EQ(Format(u"%s: %d (%.8X) %3.2f%% [%5d|%-3s]", u"Мотор"_s, -7, 0x3F, 2.5, 42, u"a"_s),
              u"Мотор: -7 (0000003F) 2.50% [   42|a  ]"_s);
    EXPECT_EQ(Format(u"%.2d.%.2d", 5, 11), u"05.11"_s);
    EXPECT_THROW(Format(u"%s"), EError);
    EXPECT_THROW(Format(u"%s", 1), EError);
}

TEST(CRC32, IsNotInverted) {
    EXPECT_EQ(CalcCRC32(""), 0xFFFFFFFF);
    EXPECT_EQ(CalcCRC32("abc"), 0xCADBBE3D);
    EXPECT_EQ(CalcCRC32("123456789"), 0x340BC6D9);
}

TEST(Bytes, Real48Saturates) {
    for (const float v : {1.8e38f, -3e38f}) {
        TByteWriter w;
        w.Real48(v);
        EXPECT_FLOAT_EQ(TByteReader(w.Data()).Real48(), v > 0 ? 0x1p127f : -0x1p127f);
    }
}

TEST(Bytes, StringsAndReal48) {
    TByteWriter w;
    w.LongStr(u"Пуск");
    w.ShortStr(QString(300, u'x'));
    for (float v : {0.f, 1.f, -2.5f, 0.1f, 1e-20f}) w.Real48(v);
    TByteReader r(w.Data());
    EXPECT_EQ(r.LongStr(), u"Пуск"_s);
    EXPECT_EQ(r.ShortStr().size(), 255);
    for (float v : {0.f, 1.f, -2.5f, 0.1f, 1e-20f}) EXPECT_EQ(r.Real48(), v);
    EXPECT_THROW(r.U8(), EInOutError);
    EXPECT_THROW(TByteWriter().LongStr(QString(16385, u'x')), EAssert);
}
