#include "engine/param_vector.h"

#include <gtest/gtest.h>

#include "support/bench.h"

namespace {

class TVector final : public TFBType<TVector, TFBVectorBase> {
public:
    static TTypeDesc Describe() { return {{fkParamVector, 1}}; }
    void SetChildCount(int n) override { SetElementCount(n); }
};

}  // namespace

TEST(ParamVector, HoldsElementsOfOneKind) {
    TBench bench;
    auto& v = bench.Add<TVector>(u"V"_s);
    v.SetChildCount(3);
    v.At<float>(3) = 2.5f;
    EXPECT_EQ(v.FieldAddr(3), static_cast<std::byte*>(v.Element(1)) + 8);
    EXPECT_THROW(v.At<float>(4), EError);
    EXPECT_THROW(v.At<quint8>(1), EError);
    v.SetElemType(fdtByte);
    EXPECT_EQ(v.At<quint8>(3), 0);

    v.SetElemType(fdtStr);
    v.At<QString>(3) = u"text"_s;
    v.SetChildCount(2);
    v.SetChildCount(3);
    EXPECT_EQ(v.At<QString>(3), QString());
    EXPECT_EQ(v.States.size(), 3u);
    EXPECT_TRUE(v.CheckConfig().contains(u"НЕЛЬЗЯ использовать на НУ строковый вектор"_s));
    v.Flags |= fbUpperOnly;
    EXPECT_EQ(v.CheckConfig(), QString());
}
