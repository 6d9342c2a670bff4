#include "engine/field_vector.h"

#include <gtest/gtest.h>

#include "engine/data_container.h"
#include "support/bench.h"

namespace {

struct TLimit : TInput<qint32> {
    qint32 Max = 0;
    TBool Over;
};
class TLimits final : public TFBVector<TLimits, TLimit> {
public:
    static TVectorDesc Describe() {
        return {
            {fkVector, 13},
            fbLink,
            rkLong,
            u"Вход"_s,
            {E<&TLimit::Max>(u"Max_"_s, u"Граница "_s, dtTuning), E<&TLimit::Over>(u"Over_"_s, u"Выше "_s, dtStatus)}};
    }
    void ServeElement(TLimit& e) { e.Over = *e.Source > e.Max; }
};

struct TOpposite : TInput<TBool> {
    TBool Result;
};
class TOpposites final : public TFBVector<TOpposites, TOpposite> {
public:
    static TVectorDesc Describe() {
        return {
            {fkVector, 9}, fbLink, rkBool, u"Вход"_s, {E<&TOpposite::Result>(u"INV_"_s, u"Инверсия от "_s, dtStatus)}};
    }
    void ServeElement(TOpposite& e) { e.Result = !*e.Source; }
};

struct Extenders : testing::Test {
    TBench bench;
    // The inverter stands before the vector whose field it takes.
    TOpposites& inverter = bench.Add<TOpposites>(u"Inv"_s);
    TFBData& a = Host(u"A"_s);
    TFBData& b = Host(u"B"_s);
    TLimits& limits = bench.Add<TLimits>(u"Limits"_s);
    TFBData& reader = bench.Add<TFBData>(u"Reader"_s);

    TFBData& Host(const QString& name) {
        auto& fb = bench.Add<TFBData>(name);
        fb.Define(u"field"_s, u"X Long"_s);
        fb.Define(u"field"_s, u"Y Long"_s);
        return fb;
    }
    static QString Names(const TFB& fb) {
        QStringList names;
        for (int n = fb.OwnFieldCount + 1; n <= fb.FieldCount(); ++n) names << fb.FieldName(n);
        return names.join(u' ');
    }
    template <class T>
    static T& Value(TFB& fb, const QString& name) {
        return *static_cast<T*>(fb.FieldAddr(fb.FieldNumberByName(name)));
    }
};

}  // namespace

TEST_F(Extenders, HostsShowTheFieldsOfTheirElements) {
    auto& second = bench.Add<TLimits>(u"Second"_s);
    limits.AddElement(a, 1);
    limits.AddElement(b, 1);
    second.AddElement(a, 1);
    second.AddElement(a, 2);
    EXPECT_EQ(Names(a), u"Max_X Over_X Max_X_1 Over_X_1 Max_Y Over_Y"_s);
    EXPECT_EQ(second.FieldName(1), u"Max_Mill_A_X_1"_s);
    Value<qint32>(a, u"X"_s) = 5;
    Value<qint32>(a, u"Max_X_1"_s) = 5;
    limits.Serve();
    second.Serve();
    EXPECT_TRUE(Value<TBool>(a, u"Over_X"_s));
    EXPECT_FALSE(Value<TBool>(a, u"Over_X_1"_s));

    // Own fields come and go before the grafted ones.
    a.SetChildCount(3);
    EXPECT_EQ(a.FldInfoByIndex(4)->Number, 4);
    EXPECT_EQ(a.States.size(), 9u);
    EXPECT_EQ(&Value<qint32>(a, u"Max_X"_s), limits.FieldAddr(1));

    auto& far = bench.Project.AddDevice(2);
    EXPECT_THROW(limits.AddElement(far, 5), EError);
    EXPECT_THROW(limits.AddElement(limits, 1), EError);
}

TEST_F(Extenders, ElementsLeaveWithTheirValuesAndReferencesFollow) {
    for (TFBData* host : {&a, &b})
        for (int n : {1, 2}) limits.AddElement(*host, n);
    reader.Refs = {{1, a.Index, 3}, {1, a.Index, 5}, {253, b.GlobalId(), 6}, {1, limits.Index, 8}};
    Value<qint32>(a, u"Max_Y"_s) = 7;
    a.States[4].Archive = false;

    limits.RemoveElement(a.ExtFields()[0].VectorKey);
    EXPECT_EQ(Names(a), u"Max_Y Over_Y"_s);
    EXPECT_EQ(Value<qint32>(a, u"Max_Y"_s), 7);
    EXPECT_EQ(reader.Refs, (std::vector<TFBAddr>{{}, {1, a.Index, 3}, {253, b.GlobalId(), 6}, {1, limits.Index, 6}}));

    // An input that moves takes its fields along: their flags, and whoever refers to them.
    limits.Refs[0] = {1, b.Index, 1};
    bench.Project.InitAllRefs();
    EXPECT_EQ(Names(a), QString());
    EXPECT_EQ(Names(b), u"Max_X Over_X Max_Y Over_Y Max_X_1 Over_X_1"_s);
    EXPECT_FALSE(b.FieldArchiveFlag(7));
    bench.Project.FixVectorRefs();
    EXPECT_EQ(reader.Refs[1], TFBAddr(1, b.Index, 7));

    bench.Agr->SetMember(b.Index, nullptr);
    EXPECT_EQ(limits.RefCount(), 0);
}

TEST_F(Extenders, SurviveTheFileWithNamesFlagsAndReferences) {
    limits.AddElement(b, 1);
    limits.AddElement(a, 1);
    inverter.AddElement(a, a.FieldNumberByName(u"Over_X"));
    EXPECT_EQ(Names(a), u"Max_X Over_X INV_Over_X"_s);
    a.States[2].Archive = false;
    a.States[2].Level = smAdmin;
    Value<qint32>(a, u"Max_X"_s) = 7;
    bench.Agr->Refs[0] = {1, a.Index, 5};

    TProject loaded;
    loaded.Load(bench.Project.Save());
    TFB& host = *loaded.FindFBByPath(u"Dev1.Mill.A");
    EXPECT_EQ(Names(host), u"Max_X Over_X INV_Over_X"_s);
    EXPECT_EQ(Value<qint32>(host, u"Max_X"_s), 7);
    EXPECT_FALSE(host.FieldArchiveFlag(3));
    EXPECT_EQ(host.States[2].Level, smAdmin);
    EXPECT_EQ(loaded.Dev(1)->RefToText(loaded.Dev(1)->Agr(1)->RefAt(1)), u"Mill.A.INV_Over_X"_s);
    EXPECT_EQ(loaded.FindFBByPath(u"Dev1.Mill.Inv")->FieldName(1), u"INV_Mill_A_Over_X"_s);
}

TEST_F(Extenders, FullOnesRefuse) {
    for (int i = 0; i < 127; ++i) limits.AddElement(i % 2 ? a : b, 1);
    EXPECT_EQ(limits.FieldCount(), 254);
    try {
        limits.AddElement(a, 1);
        FAIL();
    } catch (const EError& e) {
        EXPECT_EQ(e.Message, u"Расширитель Dev1.Mill.Limits заполнен, добавлять в него больше нельзя"_s);
    }
    EXPECT_EQ(limits.FieldCount(), 254);
}
