#include "exchange/tag_session.h"

#include <cmath>
#include <gtest/gtest.h>

#include "base/log.h"
#include "engine/data_container.h"
#include "engine/project_loader.h"
#include "exchange/tag_tree.h"
#include "support/bench.h"

namespace {

struct Tags : testing::Test {
    TBench bench;
    TFBData& data = bench.Add<TFBData>(u"Data"_s);
    std::unique_ptr<TTagSession> tags;

    void SetUp() override {
        for (const char16_t* field : {u"Level Float Статус", u"Alarm Bool Аларм", u"Note Str Уставка",
                                      u"Set Int Уставка", u"Gain Float Уставка", u"Two.Parts Word Статус"})
            data.Define(u"field"_s, QString::fromUtf16(field));
        tags = std::make_unique<TTagSession>(std::shared_ptr<TProject>(std::shared_ptr<void>(), &bench.Project));
    }
    int Tag(const char16_t* name) const { return tags->Find(u"Dev1.mill.DATA."_s + QString::fromUtf16(name)); }
    template <class... T>
    void Put(TFieldsDataBuff& package, const char16_t* name, T... value) {
        package.AddField(tags->Addr(Tag(name)), TFieldValue::Of(value...), 39522.5);
    }
};

}  // namespace

TEST_F(Tags, StandInATreeWhoseBranchesAreTheBlocksWithTags) {
    data.Comment = u"Данные"_s;
    bench.Add<TFBData>(u"Empty"_s);
    const TTagSession session(std::shared_ptr<TProject>(std::shared_ptr<void>(), &bench.Project));
    const TItemTree tree(session);
    int leaves = 0;
    const std::function<void(const TBranchNode&)> walk = [&](const TBranchNode& node) {
        for (const int tag : node.Leaves)
            EXPECT_EQ(node.GetFullName() + u'.' + session.Name(tag), session.FullName(tag));
        leaves += int(node.Leaves.size());
        for (const TBranchNode& branch : node.Branches) walk(branch);
    };
    walk(tree.Root());
    EXPECT_EQ(leaves, session.Count());
    EXPECT_EQ(tree.Root().Branches.size(), 2u);
    ASSERT_TRUE(tree.FindBranch(u"dev1.MILL.data"));
    EXPECT_EQ(tree.FindBranch(u"dev1.MILL.data")->Hint, u"Данные"_s);
    EXPECT_FALSE(tree.FindBranch(u"Dev1.Mill.Empty"));
}

TEST_F(Tags, WhatTheServerSaysReachesTagsAndBlocks) {
    EXPECT_EQ(tags->Find(u"SYSTEM.simprj"), stSimPrj);
    EXPECT_EQ(tags->Find(u"Dev1.Mill.Data"), -1);
    EXPECT_EQ(tags->FullName(Tag(u"Two.Parts")), u"Dev1.Mill.Data.Two.Parts"_s);

    TFieldsDataBuff package;
    Put(package, u"Level", fdtFloat, 12.5);
    Put(package, u"Alarm", fdtBool, 1);
    Put(package, u"Note", u"смена 2"_s);
    const quint32 before = tags->Version(Tag(u"Level"));
    std::vector<int> alarms;
    tags->Apply(package, &alarms);
    const quint32 after = tags->Version(Tag(u"Level"));
    EXPECT_NE(after, before);
    EXPECT_EQ(alarms, std::vector{Tag(u"Alarm")});
    EXPECT_EQ(tags->Value(Tag(u"Note")).Text, u"смена 2"_s);
    EXPECT_EQ(tags->Time(Tag(u"Note")), 39522.5);
    EXPECT_EQ(data.FieldValueText(1), u"12.5"_s);
    EXPECT_EQ(data.FieldValueText(3), u"смена 2"_s);

    // The same again changes nothing that anybody would have to draw. A quotient by 0 does.
    tags->Apply(package);
    EXPECT_EQ(tags->Version(Tag(u"Level")), after);
    package.Clear();
    Put(package, u"Level", fdtFloat, std::nan(""));
    tags->Apply(package);
    EXPECT_NE(tags->Version(Tag(u"Level")), after);
    EXPECT_TRUE(std::isnan(tags->Value(Tag(u"Level")).Number()));

    // A text without its line costs that one item. The last line may be missing when it is empty.
    package.Clear();
    package.Add({tags->Addr(Tag(u"Note")), 0, 0});
    Put(package, u"Level", fdtFloat, 12.5);
    tags->Apply(package);
    EXPECT_EQ(tags->Value(Tag(u"Note")).Text, QString());
    EXPECT_TRUE(tags->FitsServer());

    // Items of another numbering are left out, and told once.
    package.Clear();
    for (const qint32 tag : {Tag(u"Level"), -2, tags->Count(), INT32_MAX}) package.Add({{1, 1, tag}, 0, 0});
    Put(package, u"Set", fdtInt, 5);
    package.Add({tags->Addr(Tag(u"Note")), 0, 99});
    Put(package, u"Alarm", fdtBool, 0);
    EXPECT_TRUE(tags->FitsServer());
    EXPECT_THROW(tags->Apply(package), EError);
    EXPECT_FALSE(tags->FitsServer());
    EXPECT_EQ(tags->Value(Tag(u"Alarm")).Raw, 0u);
    EXPECT_EQ(tags->Value(Tag(u"Level")).Number(), 12.5);
    EXPECT_EQ(tags->Value(Tag(u"Set")).Number(), 5);
    tags->Apply(package);
}

TEST_F(Tags, HaveNoValueInAWorkstationUntilItComes) {
    *static_cast<TBool*>(data.FieldAddr(2)) = true;  // as the project was saved
    tags =
        std::make_unique<TTagSession>(std::shared_ptr<TProject>(std::shared_ptr<void>(), &bench.Project), std::nullopt);
    EXPECT_EQ(tags->Value(Tag(u"Alarm")), TFieldValue());
    TFieldsDataBuff package;
    Put(package, u"Alarm", fdtBool, 1);
    Put(package, u"Note", QString());
    tags->Apply(package);
    EXPECT_TRUE(tags->HasCome(data, 2) && tags->HasCome(data, 3)) << "also a value that the project had";
    EXPECT_FALSE(tags->HasCome(data, 1));
    EXPECT_EQ(tags->Value(Tag(u"Alarm")).Raw, 1u);

    // Another server has one tag more before the three status words of this controller. Two of them seem to fit.
    const auto [first, count] = tags->TagsOf(bench.Dev);
    package.Clear();
    for (int tag = first + count - 2; tag <= first + count; ++tag) package.Add({{bench.Dev.GlobalId(), 0, tag}, 0, 7});
    EXPECT_THROW(tags->Apply(package), EError);
    for (int tag = first; tag < first + count; ++tag) EXPECT_FALSE(tags->HasCome(tag)) << tag;

    // And one that tells too little.
    tags =
        std::make_unique<TTagSession>(std::shared_ptr<TProject>(std::shared_ptr<void>(), &bench.Project), std::nullopt);
    EXPECT_TRUE(tags->FitsServer());
    tags->ExpectAll();
    EXPECT_FALSE(tags->FitsServer());
}

TEST_F(Tags, AnImageWithOneGlobalIdTwiceIsRefusedAndARepairedOneIsLogged) {
    QStringList log;
    const TLogScope scope([&log](const QString& line, quint8) { log << line; });
    TAgr& mill = *data.Aggregate();
    mill.MasterId = mill.GlobalId();
    EXPECT_TRUE(LoadProjectFromMemory(bench.Project.Save()));
    bench.Add<TFBData>(u"Twin"_s).SetGlobalId(data.GlobalId());
    EXPECT_FALSE(LoadProjectFromMemory(bench.Project.Save()));
    ASSERT_EQ(log.size(), 2);
    EXPECT_TRUE(log[0].contains(u"мастер-агрегат"));
    EXPECT_TRUE(log[1].contains(u"Dev1.Mill.Data и Dev1.Mill.Twin"));
}

TEST_F(Tags, TheServerDoesWhatMayBeDoneAndTellsWhatChanged) {
    TFieldsDataBuff asked, told;
    std::vector<TFieldItem> references;
    Put(asked, u"Level", fdtFloat, 99);
    Put(asked, u"Set", fdtInt, 7);
    Put(asked, u"Note", u"новое"_s);
    Put(asked, u"Note", QString(MaxLongStr + 1, u'x'));
    Put(asked, u"Gain", fdtFloat, std::nan(""));
    EXPECT_EQ(tags->Execute(asked, references).size(), 2);
    const quint32 seen = tags->Newest();
    std::vector<int> changed;
    tags->Refresh(39522.5, [&](int tag) { changed.push_back(tag); });
    EXPECT_EQ(changed, (std::vector{Tag(u"Note"), Tag(u"Set")}));
    tags->Refresh(39523.5, [&](int) { FAIL(); });

    tags->Collect(told, seen);
    ASSERT_EQ(told.Count(), 2);
    EXPECT_EQ(told.Value(0, fdtStr).Text, u"новое"_s);
    EXPECT_EQ(told.Item(1).Addr.Tag, Tag(u"Set"));
    EXPECT_EQ(told.Item(1).Time, 39522.5);
    told.Clear();
    tags->Collect(told, 0);
    EXPECT_EQ(told.Count(), tags->Count());
}

TEST_F(Tags, ProjectsThatDifferAreTold) {
    const auto copy = LoadProjectFromMemory(bench.Project.Save());
    ASSERT_TRUE(copy);
    EXPECT_EQ(CompareProjects(bench.Project, *copy), QStringList());
    copy->FBByGlobalId(data.GlobalId())->SetName(u"Other"_s);
    EXPECT_EQ(CompareProjects(bench.Project, *copy, pcAllButNames), QStringList());
    EXPECT_EQ(CompareProjects(bench.Project, *copy),
              QStringList{u"[Middle]: У ФБ c GlobalId = 3 не совпадают имена."_s});
    copy->FBByGlobalId(data.GlobalId())->States[0].Transfer = false;
    EXPECT_EQ(CompareProjects(bench.Project, *copy, pcAllButNames).size(), 1);
    copy->Dev(1)->Incarn = 1;
    EXPECT_EQ(CompareProjects(bench.Project, *copy).size(), 1);

    const QByteArray image = bench.Project.Save();
    for (qsizetype n : {qsizetype(0), qsizetype(5), image.size() / 2, image.size() - 1})
        EXPECT_FALSE(LoadProjectFromMemory(image.first(n))) << n;
}
