#include "frames/kernel/forms.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

#include <QFile>

#include "base/text.h"
#include "support/paths.h"

namespace {

QByteArray TestFile(const char* name) {
    QFile file(SourcePath(u"tests/frames/data/"_s + QString::fromUtf8(name)));
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    return file.readAll();
}

TNode WithValue(TValue v) {
    TNode node;
    node.Class = u"TLabel"_s;
    node.Props.push_back({u"Caption"_s, std::move(v)});
    return node;
}

QString ValueText(const TValue& v) {
    const QString file = From1251(WriteTextForm(WithValue(v)));
    return file.sliced(27, file.size() - 27 - 7);  // between "Caption = " and the last "end"
}

TEST(Forms, SampleFrameKeepsEveryByte) {
    const QByteArray file = TestFile("sample.dk");
    const TNode tree = ReadTextForm(file);
    EXPECT_EQ(WriteTextForm(tree), file);
    EXPECT_EQ(ReadBinaryForm(WriteBinaryForm(tree)), tree);
    EXPECT_EQ(ReadTextForm(WriteTextForm(WithValue(-HUGE_VAL))).Props[0].Value.Real(), -HUGE_VAL);
    EXPECT_EQ(tree.Kids[2].Find(u"hint")->Text().size(), 73);
}

TEST(Forms, TextsAreWrittenInLettersOnlyBesideCyrillic) {
    const std::pair<QString, QString> cases[] = {
        {u"5 °C"_s, u"'5 '#176'C'"_s},
        {u"Темп. °C"_s, u"'Темп. °C'"_s},
        {u"It's Ж"_s, u"'It'#39's Ж'"_s},
        {u"Т13\r\nещё"_s, u"'Т13'#13#10'ещё'"_s},
        {u"Ж漢"_s, u"'Ж'#28450"_s},  // no letter of the code page: stays a code
        {u""_s, u"''"_s},
        {QString(64, u'a'), u"'%1'"_s.arg(QString(64, u'a'))},
        {QString(65, u'a'), u"\r\n    '%1' +\r\n    'a'"_s.arg(QString(64, u'a'))},
    };
    for (const auto& [value, written] : cases) {
        EXPECT_EQ(ValueText(value), written);
        EXPECT_EQ(ReadTextForm(WriteTextForm(WithValue(value))), WithValue(value));
    }
}

TEST(Forms, EveryKindOfValueSurvivesBothForms) {
    TNode inner = WithValue(true);
    inner.Name = u"Button1"_s;
    inner.Form = TNode::nfInline;
    inner.Place = 3;
    const TValue values[] = {
        0,
        -129,
        70000,
        qint64(1) << 40,
        0.1,
        -1.0 / 3,
        1e-30,
        6.02e23,
        std::numeric_limits<double>::denorm_min(),
        TReal{0.1f, 's'},
        TReal{25000, 'c'},
        TReal{39522.5, 'd'},
        QString(300, u'я'),
        u"漢"_s,
        true,
        TIdent{u"nil"_s},
        TIdent{u"Form1.Pics"_s},
        TIdentSet{},
        TIdentSet{{u"akLeft"_s, u"akTop"_s}},
        TValueList{},
        TValueList{{u"a"_s, 5, TValueList{{u"b"_s}}}},
        QByteArray(),
        QByteArray("\x01\x02"),
        QByteArray(33, '\xFF'),
        TItems{},
        TItems{{{inner.Props, 2}, {}}},
        TObjects{{inner, inner}},
    };
    for (const TValue& v : values) {
        const TNode node = WithValue(v);
        EXPECT_EQ(ReadTextForm(WriteTextForm(node)), node) << v.Show();
        EXPECT_EQ(ReadBinaryForm(WriteBinaryForm(node)), node) << v.Show();
    }
}

TEST(Forms, ReaderTakesOldAndForeignSpellings) {
    const TNode node = ReadTextForm(
        "OBJECT TPanel\n A.b=#$416#1078'\xE6' + 'x'\n L=('a' 'b'#13)\n N = $ff M = 2 R = 5S\n"
        " list = (\n #1040'=1' )\n inherited X : TLabel [2] END end\n");
    EXPECT_EQ(node.Find(u"a.B")->Text(), u"Жжжx"_s);
    EXPECT_EQ(node.Find(u"L")->Texts(), (QStringList{u"a"_s, u"b\r"_s}));
    EXPECT_EQ(node.Find(u"N")->Int(), 255);
    EXPECT_EQ(node.Find(u"R")->Real(), 5);
    EXPECT_EQ(node.Find(u"list")->Texts(), QStringList{u"А=1"_s});
    EXPECT_EQ(node.Kids[0].Place, 2);
}

TEST(Forms, DamagedFilesAreRefused) {
    const QByteArray texts[] = {
        "",
        "TLabel end",
        "object A: TLabel",
        "object A: TLabel\n X = \nend",
        "object TLabel X = 'a\n' end",
        "object TLabel X = {123} end",
        "object TLabel X = #99999 end",
        "object TLabel X = < item end",
        "object T end x",
        QByteArray("object T ").repeated(100000),
        "object T X = " + QByteArray("(").repeated(100000),
    };
    for (const QByteArray& text : texts) EXPECT_THROW(ReadTextForm(text), EForm) << text.left(40).constData();

    const QByteArray whole = WriteBinaryForm(ReadTextForm(TestFile("sample.dk")));
    for (qsizetype n = 0; n < whole.size(); ++n) EXPECT_THROW(ReadBinaryForm(whole.left(n)), EForm);
    EXPECT_THROW(ReadBinaryForm(QByteArray("TPF0\x01T\x00\x01X\x0A\xFF\xFF\xFF\xFF", 14)), EForm);
}

}  // namespace
