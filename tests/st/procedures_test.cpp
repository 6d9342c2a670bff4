#include "st/procedures.h"

#include <gtest/gtest.h>

#include "base/errors.h"
#include "base/text.h"

namespace {

void Nothing(TStCall&) {}

TStParam FloatValue(const QString& name) {
    return {.Kind = rkFloat, .Name = name, .Mode = pmValue};
}
TStParam Reference(const QString& name) {
    return {.Kind = rkFloat, .Name = name};
}

QString Refusal(TStRow row) {
    row.Run = Nothing;
    try {
        RegisterSt({std::move(row)});
    } catch (const EAssert& e) {
        return e.Message;
    }
    return {};
}

TEST(StProcedures, AFloatByValueStandsBeforeTheLastThreeOthers) {
    TStTableScope table;
    const struct {
        const char16_t* Params;
        bool Accepted;
    } cases[] = {{u"FPPP", true}, {u"PFPPP", true}, {u"FP", true}, {u"PFPP", false}, {u"PPF", false}};
    for (const auto& c : cases) {
        TStRow row{.Slot = 90, .Name = QString::fromUtf16(c.Params), .Module = u"Test"_s};
        for (QChar kind : row.Name) row.Params.push_back(kind == u'F' ? FloatValue(u"Share"_s) : Reference(u"Other"_s));
        const QString refusal = Refusal(row);
        EXPECT_EQ(refusal.isEmpty(), c.Accepted) << row.Name.toStdString();
        EXPECT_EQ(refusal.contains(u"параметр Share в процедуре "_s + row.Name), !c.Accepted);
    }
}

TEST(StProcedures, NamesAreUniqueWithoutCaseAndBlocksComeOnlyFromTheUpperLevel) {
    TStTableScope table;
    EXPECT_EQ(Refusal({.Slot = 91, .Name = u"Найти"_s, .Module = u"Test/"_s, .Result = rkFB}), QString());
    ASSERT_NE(FindStProc(u"НАЙТИ"), nullptr);
    EXPECT_FALSE(FindStProc(u"НАЙТИ")->OnLower());
    EXPECT_TRUE(Refusal({.Slot = 91, .Name = u"найти"_s, .Module = u"Test"_s}).contains(u"уже зарегистрировано"));
    EXPECT_TRUE(
        Refusal({.Slot = 91, .Name = u"Other"_s, .Module = u"Test"_s, .Result = rkFB}).contains(u"На НУ нельзя"));
}

TEST(StProcedures, ATakenSlotIsRefusedWithTheNextFreeOne) {
    TStTableScope table;
    RegisterSt({{.Slot = 98, .Name = u"First"_s, .Run = [](TStCall&) {}}});
    for (const int slot : {3, int(slElements), int(slUnique), 98, 128})
        EXPECT_TRUE(Refusal({.Slot = quint8(slot), .Name = u"Next"_s}).contains(u"свободен 99")) << slot;
    EXPECT_EQ(Refusal({.Slot = 99, .Name = u"Next"_s}), QString());
}

}  // namespace
