#include "engine/data_container.h"

#include <gtest/gtest.h>

#include "engine/image.h"
#include "engine/name_scope.h"
#include "support/bench.h"
#include "support/hex.h"

namespace {

// A container whose fields stand for the fields that its references name.
class TCommutator final : public TFBType<TCommutator, TFBData> {
public:
    static TTypeDesc Describe() { return {{fkVector, 20}, fbLink}; }
    bool LinksFields() const override { return true; }
    void SetNRefs(int n) override { Refs.resize(size_t(n)); }
};

struct Container : testing::Test {
    TBench bench;
    TFBData& data = bench.Add<TFBData>(u"Data"_s);

    template <class T>
    static void Set(TFB& fb, int n, T value) {
        fb.SetFieldValue(n, TFieldValue::Read(StorageOf<T>(), &value));
    }
};

}  // namespace

TEST_F(Container, DefinitionsKeepTheirNamesOnlyOnTheUpperLevel) {
    data.Define(u"field"_s, u"Level Float Уставка \"Уровень\""_s);
    data.Define(u"field"_s, u"Text Str Редактор \"a'b\""_s);
    data.SetInVectorList(true);
    const auto copy = [&](quint32 flags) -> TFBData& {
        TByteWriter out;
        data.BeforeSaveFields(out, flags);
        TFBData& other = bench.Add<TFBData>(u"Copy"_s);
        other.SetChildCount(data.ChildCount());
        TByteReader in(out.Data());
        other.BeforeLoadFields(in, flags);
        EXPECT_TRUE(in.AtEnd());
        return other;
    };
    const TFBData& named = copy(sfProject);
    EXPECT_EQ(
        named.GetExtraText(),
        u"Level ('Уровень') Тип='Вещественное' Доступ='Уставка'\r\nText ('a''b') Тип='Строка' Доступ='Редактор'"_s);
    EXPECT_TRUE(named.InVectorList());
    EXPECT_TRUE(named.FieldArchiveFlag(1));

    const TFBData& bare = copy(sfRefsFirst);
    EXPECT_EQ(bare.FieldName(2), u"Field2"_s);
    EXPECT_EQ(bare.FieldHint(2), u"Поле2"_s);
    EXPECT_EQ(bare.FieldStorageKind(2), fdtStr);
    EXPECT_FALSE(bare.InVectorList());
}

TEST_F(Container, ReadsTheFormWithoutMarkerAndRefusesWrongLengths) {
    data.SetChildCount(1);
    const auto read = [&](const char* hex) {
        const QByteArray bytes = Hex(hex);
        TByteReader in(bytes);
        data.BeforeLoadFields(in, sfRefsFirst);
    };
    read("ff 0200 06 0a");
    EXPECT_EQ(data.FieldStorageKind(1), fdtFloat);
    EXPECT_EQ(data.FieldDataType(1), dtSetPoint);
    for (const char* damaged : {"fe 0200 06 0a", "ff 0300 06 0a 00", "ff 0100 06", "ff 0200 09 0a", "ff 0200 06 18"})
        EXPECT_THROW(read(damaged), EError) << damaged;
}

TEST_F(Container, ChangesAreMarkedOnceForTheLowerLevel) {
    data.Define(u"field"_s, u"On Bool Уставка"_s);
    data.Define(u"field"_s, u"Name Str Уставка"_s);
    data.Flags |= fbLowerOnly;
    const auto marked = [&] { return std::exchange(data.Flags, quint16(data.Flags & 0xD41F)) & fbSetPointsChanged; };
    Set(data, 1, TBool(true));
    EXPECT_TRUE(marked());
    Set(data, 1, TBool(true));
    Set(data, 2, u"text"_s);
    EXPECT_FALSE(marked());
    EXPECT_THROW(Set(data, 1, 1.5f), EError);  // a value of another kind
    EXPECT_EQ(data.FieldValueText(1), u"True"_s);
}

TEST_F(Container, FieldsKeepTheirValuesWhenOthersComeAndGo) {
    for (const auto* name : {u"A Long", u"B Str", u"C Long"}) data.Define(u"field"_s, QString::fromUtf16(name));
    Set(data, 2, u"text"_s);
    Set(data, 3, qint32(3));
    data.States[2].Archive = true;
    data.DeleteField(1);
    data.SetChildCount(2);
    EXPECT_EQ(data.FieldValueText(1) + data.FieldValueText(2), u"text3"_s);
    EXPECT_TRUE(data.FieldArchiveFlag(2));
    data.SetChildCount(3);
    data.InsertField(2);
    EXPECT_EQ(data.FieldName(1) + data.FieldName(2) + data.FieldName(3), u"BC"_s);
    EXPECT_EQ(data.FieldNumberByName(u"c"), 3);
    EXPECT_EQ(data.States.size(), 3u);
}

TEST_F(Container, LinkedFieldsAreTheFieldsBehindThem) {
    auto& links = bench.Add<TCommutator>(u"Links"_s);
    for (const auto* name : {u"Real48 Float", u"Own Long", u"Loop Byte"})
        links.Define(u"field"_s, QString::fromUtf16(name));
    links.SetNRefs(3);
    links.Refs = {{255, 0, 4}, {}, {1, links.Index, 3}};
    EXPECT_FALSE(links.Field(1).Value == nullptr);  // asked before its turn
    EXPECT_THROW(links.InitRefs(), EError);         // a field that stands for itself
    EXPECT_FALSE(links.RefAt(3));
    links.InitRefs();
    EXPECT_EQ(links.FieldAddr(1), &bench.Dev.Real48);
    EXPECT_EQ(links.FieldStorageKind(1), fdtBool);
    Set(links, 1, TBool(false));
    EXPECT_FALSE(bench.Dev.Real48);
    links.Refs[0] = {255, 0, 32};
    links.InitRefs();
    EXPECT_EQ(links.FieldValueText(1), u"Отключен"_s);
}

TEST_F(Container, NamesAreFoundFromTheNearestOutwards) {
    auto& mine = bench.Add<TFBData>(u"Mine"_s);
    auto& shared = bench.Add<TFBData>(u"Shared"_s);
    data.SetInVectorList(true);
    shared.DataFlagA = 1;
    for (const auto& [fb, names] : std::initializer_list<std::pair<TFBData*, QString>>{
             {&mine, u"Own"_s}, {&data, u"Own Listed"_s}, {&shared, u"Listed Near Real48"_s}})
        for (const QString& name : names.split(u' ')) fb->Define(u"field"_s, name + u" Long"_s);

    const QString dev = bench.Dev.Name();
    const std::tuple<QString, TFBAddr, QString> cases[] = {
        {u"own"_s, {1, mine.Index, 1}, u"Mill.Mine.own"_s},
        {u"Listed"_s, {1, data.Index, 2}, u"Mill.Data.Listed"_s},
        {u"Near"_s, {1, shared.Index, 2}, u"Mill.Shared.Near"_s},
        {u"Status"_s, {255, 0, 32}, u"Status"_s},
        {u"Mill"_s, {1, 0}, u"Mill"_s},
        {u"Shared"_s, {1, shared.Index}, u"Mill.Shared"_s},
        {u"Shared.Near"_s, {1, shared.Index, 2}, u"Mill.Shared.Near"_s},
        {u"Mill.Shared.Near"_s, {1, shared.Index, 2}, u"Mill.Shared.Near"_s},
        {dev + u".Mill.Shared.Near"_s, {1, shared.Index, 2}, dev + u".Mill.Shared.Near"_s},
        {u"Nobody"_s, {}, u"Mill.Nobody"_s},
    };
    for (const auto& [text, address, full] : cases) {
        QString resolved;
        EXPECT_EQ(ResolveFieldRefText(mine, text, &resolved), address) << text.toStdString();
        EXPECT_EQ(resolved, full);
    }
    EXPECT_EQ(ResolveFBRefText(mine, u"Shared"_s), TFBAddr(1, shared.Index));
    EXPECT_EQ(ResolveFBRefText(mine, u"A.B.C"_s), TFBAddr());

    EXPECT_EQ(FindFieldNameClashes(mine).count(u"совпадает"_s), 3);  // Listed and Real48 hide each other without it
    EXPECT_TRUE(FindFieldNameClashes(mine).endsWith(
        u"Имя поля 1 (Own) в ФБ Dev1.Mill.Mine (ФБ типа 18.1, Ref=1.2.0) совпадает с именем поля 1 (Own) в ФБ "
        u"Dev1.Mill.Data (ФБ типа 18.1, Ref=1.1.0)"_s));
}
