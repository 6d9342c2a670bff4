#include "blocks/opc/variants.h"

#include <gtest/gtest.h>

namespace {

TEST(OPCVariants, AValueArrivesInTheRequestedTypeOrAsZero) {
    const struct {
        TOPCVariant Sent;
        TVarType Requested;
        QVariant Stored;
    } cases[] = {
        {{varUI1, 200}, varUI1, 200},    {{varR8, 2.5}, varI2, 2},         {{varI4, 40000}, varI2, 0},
        {{varI4, 40000}, varUI2, 40000}, {{varText, QString()}, varI4, 0}, {{varText, u"12"_s}, varR4, 12.f},
        {{varI2, -1}, varBool, true},    {{varI4, 7}, varText, u"7"_s},    {{varCurrency, 1.5}, varCurrency, {}},
    };
    for (const auto& c : cases) EXPECT_EQ(ConvertVariant(c.Sent, c.Requested), c.Stored) << &c - cases;
}

TEST(OPCVariants, TheCanonicalTypeComesFromTheFirstPropertyThatTellsIt) {
    const auto type = [](TOPCVariant value, THResult error = hrOk) {
        return TItemProperty{.Id = 1, .ValueType = value.Type, .Value = value, .Error = error};
    };
    const TItemProperty value{.Id = 2, .ValueType = varBool, .Value = {varBool, true}};
    const std::pair<TItemProperties, TVarType> cases[] = {
        {{}, varNull},
        {{type({varI2, 4}), value}, varR4},
        {{type({varI2, 4}, hrFail), value}, varBool},
        {{type({varText, u"Double"_s})}, varR8},
        {{type({varText, u"double"_s}), value}, varBool},
        {{type({varText, u"decimal"_s})}, varNull},
    };
    for (const auto& c : cases) EXPECT_EQ(CanonicalTypeOf(c.first), c.second) << &c - cases;
    EXPECT_TRUE(VarTypesCompatible(varR8, VarTypeOf(fdtFloat)));
    EXPECT_FALSE(VarTypesCompatible(varDate, VarTypeOf(fdtFloat)));
}

}  // namespace
