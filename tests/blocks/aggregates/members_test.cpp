// Aggregates that look at their members: rows of a table, modules of a basket; a controller that looks at its ports.
#include <gtest/gtest.h>

#include "blocks/aggregates/module_basket.h"
#include "blocks/architecture/architectures.h"
#include "blocks/operator/menus.h"
#include "blocks/register.h"
#include "engine/project.h"
#include "engine/registry.h"

namespace {

struct TRow final : TFBType<TRow, TFB> {
    static TTypeDesc Describe() { return {{99, 1}}; }
    std::span<const TTableColumn> GetTableRef() const override {
        static const TTableColumn columns[] = {{1, u"L"_s, u"м"_s, 0}};
        return columns;
    }
};
struct TOther final : TFBType<TOther, TFB> {
    static TTypeDesc Describe() { return {{99, 2}}; }
};
struct TModule final : TFBType<TModule, TFB> {
    TBool Slow;
    static TTypeDesc Describe() { return {{fkModule, 99}, 0, {F<&TModule::Slow>(u"AL_SlowServ"_s, {}, dtAlarm)}}; }
};

struct Members : testing::Test {
    static void SetUpTestSuite() {
        RegisterBlocks();
        if (FindFBType({99, 1})) return;
        RegisterFBType<TRow>();
        RegisterFBType<TOther>();
        RegisterFBType<TModule>();
    }
    template <class T>
    T& Aggregate() {
        TFBPtr made = CreateRegisteredFB(dev, {1, 0}, T::StaticInfo().Key);
        T& agr = static_cast<T&>(*made);
        dev.SetAgr(1, TFBOwner<TAgr>(static_cast<TAgr*>(made.release())));
        return agr;
    }
    template <class T>
    T& Add(const QString& name = {}) {
        TAgr& agr = *dev.Agr(1);
        TFB* fb = agr.AddMember(CreateRegisteredFB(dev, {1, agr.ChildCount() + 1}, T::StaticInfo().Key));
        fb->SetName(name);
        return static_cast<T&>(*fb);
    }
    TProject project;
    TDevice& dev = project.AddDevice(1);
};

}  // namespace

TEST_F(Members, OfOneTypeAreTheRowsOfATable) {
    TTableAgr& table = Aggregate<TTableAgr>();
    Add<TOther>(u"Head"_s);
    Add<TRow>(u"B1"_s);
    Add<TOther>(u"Between"_s);
    Add<TRow>(u"B2"_s).Comment = u" Бассейн 2 "_s;
    TFBMenuDin& menu = Add<TFBMenuDin>();
    menu.Refs[2] = {1, 0};
    menu.InitRefs();
    dev.Start();
    EXPECT_EQ(table.Rows().size(), 2u);

    menu.Serve();
    EXPECT_EQ(menu.Items, u"B1/Бассейн 2/"_s);
    menu.Chs = 2;
    menu.Command = 1;
    menu.ExecCommand(1);
    menu.Serve();
    EXPECT_EQ(menu.SelectedItem, u"Бассейн 2"_s);
    EXPECT_EQ(table.iRow, 2);

    table.Command = 0x0105;  // command 5 for row 1
    table.ExecCommand(1);
    EXPECT_EQ(table.iRow, 1);
    EXPECT_EQ(table.Command, 5);
}

TEST_F(Members, ThatDoNotAnswerAreCounted) {
    TIOAgr& basket = Aggregate<TIOAgr>();
    Add<TOther>();
    TModule* modules[6];
    for (TModule*& module : modules) module = &Add<TModule>();
    dev.NotLink = false;
    for (const int slow : {3, 4, 0}) {
        for (int i = 0; i < 6; ++i) modules[i]->Slow = i < slow;
        basket.Serve();
        EXPECT_EQ(basket.SlowServs, slow);
        EXPECT_EQ(basket.IsHalfDown, slow == 4);
    }
}

TEST_F(Members, APortThatWasRemovedIsNoChannelAnyMore) {
    TAgr& agr = Aggregate<TAgr>();
    TArchGremt& architecture = Add<TArchGremt>();
    constexpr TFBKey transport{fkPort, 7};
    agr.AddMember(CreateRegisteredFB(dev, {1, 2}, transport))->Flags = fbUpperOnly;
    dev.Start();
    architecture.PresServe();
    EXPECT_TRUE(dev.NotLink);

    agr.SetMember(2, nullptr);
    architecture.PresServe();
    EXPECT_FALSE(dev.NotLink);
}
