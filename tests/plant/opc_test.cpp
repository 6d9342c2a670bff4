// The OPC blocks against the stand-in server.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "base/folders.h"
#include "base/settings.h"
#include "blocks/opc/opc_plant.h"
#include "blocks/opc/variants.h"
#include "engine/image.h"

namespace {

struct OPC : testing::Test {
    OPC() {
        works.Add(u"Level"_s, varR8, 1.5);
        works.Add(u"Speed"_s, varI4, 10);
        works.Add(u"Limit"_s, varI4, 20);
        works.Add(u"Go"_s, varBool, false);
        quarry.Add(u"Load"_s, varI4, 7);
    }
    void TearDown() override { EXPECT_EQ(plant ? plant->Messages : QStringList(), QStringList()); }

    void Build(const QString& groups) {
        plant.emplace(OPCServerText(u"Works"_s) + OPCServerText(u"Quarry"_s, u"pit"_s) + groups);
    }
    void Run(int ticks = 50) {
        for (int i = 0; i < ticks; i += 10) {
            works.Settle();
            quarry.Settle();
            plant->Step(10);
        }
    }

    TFB& Block(const QString& path) { return plant->Block<TFB>(path.section(u'.', 0, 0)); }
    int FieldNo(const QString& path) { return Block(path).FieldNumberByName(path.section(u'.', 1)); }
    void Set(const QString& path, const QString& value) { SetFieldFromText(Block(path), FieldNo(path), value); }
    // The values of these fields with blanks between.
    QString Values(const QString& paths) {
        QStringList values;
        for (const QString& path : paths.split(u' ')) {
            const TTarget field = Block(path).Field(FieldNo(path));
            values << (path.endsWith(u".State")
                           ? Block(path).ValueName(FieldNo(path), Block(path).FieldValue(FieldNo(path)))
                           : FieldToVariant(field.Value, field.Storage).toString());
        }
        return values.join(u' ');
    }
    // Takes the messages that hold this text, and counts them.
    qsizetype Told(const QString& text) {
        return plant->Messages.removeIf([&](const QString& message) { return message.contains(text); });
    }

    TStandInOPCServer works{u"Works.OPC"_s}, quarry{u"Quarry.OPC"_s, u"pit"_s};
    std::optional<TLinePlant> plant;
};

}  // namespace

TEST_F(OPC, EveryKindOfFieldCrossesBothWays) {
    const std::tuple<QString, TVarType, QVariant, QString> kinds[] = {
        {u"Bool"_s, varBool, true, u"False"_s},      {u"Byte"_s, varUI1, 200, u"255"_s},
        {u"Word"_s, varUI2, 40000, u"65535"_s},      {u"Int"_s, varI2, -300, u"-32768"_s},
        {u"Long"_s, varUI4, 100000, u"-100001"_s},   {u"Float"_s, varR8, 2.5, u"-0.25"_s},
        {u"Str"_s, varText, u"шлам"_s, u"клинкер"_s}};
    QStringList tags;
    for (const auto& [kind, type, first, second] : kinds) {
        works.Add(u"A"_s + kind, type, first);
        tags << Format(u"A%0:s %0:s both", kind);
    }
    Build(OPCGroupText(u"G"_s, 15, tags.join(u", ")));
    Run();
    EXPECT_EQ(Values(u"G.State G.Inited Works.State Works.Connected Works.Inited Quarry.Connected"_s),
              u"All Good true All Good true true false"_s);
    EXPECT_EQ(works.Groups().at(0).RequestedUpdateRate, 100u);
    EXPECT_EQ(works.TakeWrites(), QStringList());
    for (const auto& [kind, type, first, second] : kinds) {
        EXPECT_EQ(Values(u"G.A"_s + kind), first.toString());
        Set(u"G.A"_s + kind, type == varText ? Quoted(second) : second);
        Run();
        EXPECT_EQ(works.TakeWrites(), QStringList{u"A"_s + kind + u'=' + second.toLower()});
        EXPECT_EQ(Values(u"G.A"_s + kind), second.toLower());
    }
}

TEST_F(OPC, ABadOrSilentTagKeepsItsValueAndLowersTheState) {
    QStringList tags;
    for (int i = 0; i < 10; ++i) {
        works.Add(Format(u"T%d", i), varR4, i);
        tags << Format(u"T%d Float read", i);
    }
    Build(OPCGroupText(u"G"_s, 14, tags.join(u", ")) + u"\n      .RefreshTimeout = 1000"_s);
    Run();
    works.Set(u"T1"_s, 99, 0x40);  // uncertain
    Run();
    EXPECT_EQ(Values(u"G.T1 G.State"_s), u"1 Some Bad"_s);
    works.Set(u"T2"_s, qQNaN());
    Run();
    EXPECT_EQ(Values(u"G.T2 G.State Works.State"_s), u"2 Many Bad Many Bad"_s);
    works.Set(u"T1"_s, 11);
    works.Set(u"T2"_s, QString());
    Run();
    EXPECT_EQ(Values(u"G.T1 G.T2 G.State"_s), u"11 0 All Good"_s);
    Run(1000);
    EXPECT_EQ(Values(u"G.T1 G.State G.Inited"_s), u"11 All Bad true"_s);
}

TEST_F(OPC, DataIsWrittenWhenItDiffersAndACommandEachTime) {
    Build(OPCGroupText(u"G"_s, 15, u"Limit Long data, Go Bool command"_s) + u"\n      .Limit = 5"_s);
    Run(500);
    EXPECT_EQ(works.TakeWrites(), QStringList{u"Limit=5"_s});
    works.Set(u"Limit"_s, 6);  // by somebody else
    Run();
    EXPECT_EQ(works.TakeWrites(), QStringList{u"Limit=5"_s});
    for (int i = 0; i < 2; ++i) {
        Set(u"G.Go"_s, u"True"_s);
        Run();
        EXPECT_EQ(works.TakeWrites(), QStringList{u"Go=true"_s});
    }
    Set(u"G.Limit"_s, u"7"_s);
    Run(10);
    Set(u"G.Limit"_s, u"8"_s);  // while the write is on its way
    Run();
    EXPECT_EQ(works.TakeWrites(), (QStringList{u"Limit=7"_s, u"Limit=8"_s}));
    EXPECT_EQ(Values(u"G.State G.Inited"_s), u"All Good true"_s);

    works.Misbehave(omRefusesWrites);
    Set(u"G.Limit"_s, u"9"_s);
    Run(500);
    EXPECT_EQ(works.TakeWrites(), QStringList{u"Limit=9"_s});
    EXPECT_EQ(Values(u"G.Limit G.State"_s), u"9 Many Bad"_s);
}

TEST_F(OPC, ATrialWritesNothingToThePlant) {
    Build(OPCGroupText(u"G"_s, 15, u"Limit Long data, Go Bool command"_s));
    plant->Project.IsTrial = true;
    Run();
    Set(u"G.Go"_s, u"True"_s);
    Run();
    EXPECT_EQ(works.TakeWrites(), QStringList());
    EXPECT_EQ(Told(u"Тэг Go не записан"_s), 1);
}

TEST_F(OPC, AWriteThatFailsIsBadAndTheServersValueReturns) {
    Build(OPCGroupText(u"G"_s, 15, u"Speed Long both, Level Float read"_s));
    Run();
    const std::pair<TOPCMisdeed, int> cases[] = {
        {omRefusesWrites, 50}, {omSwallowsCompletions, 250}, {omFailsWrites, 1300}};
    for (const auto& [misdeed, ticks] : cases) {
        SCOPED_TRACE(misdeed);
        works.Misbehave(misdeed);
        Set(u"G.Speed"_s, u"55"_s);
        Run(ticks);
        EXPECT_EQ(Values(u"G.Speed G.State"_s), u"10 Many Bad"_s);
        EXPECT_EQ(works.TakeWrites().size(), misdeed != omFailsWrites);
        EXPECT_EQ(Told(u"(группа G) - запись не удалась"_s), misdeed == omFailsWrites);
        works.Misbehave(omNone);
        Set(u"G.Speed"_s, u"10"_s);
        Run();
        EXPECT_EQ(Values(u"G.State"_s), u"All Good"_s);
        EXPECT_EQ(works.TakeWrites(), QStringList{u"Speed=10"_s});
    }
}

TEST_F(OPC, ALostServerIsBadAtOnceForAllItsGroupsAndComesBack) {
    Build(OPCGroupText(u"R"_s, 14, u"Level Float read"_s) + OPCGroupText(u"Q"_s, 14, u"Load Long read"_s, u"Quarry"_s) +
          OPCGroupText(u"W"_s, 15, u"Limit Long data"_s) + u"\n      .Limit = 5"_s +
          OPCGroupText(u"S"_s, 14, u"Speed Long read"_s));
    Run();
    works.Drop();
    while (Values(u"R.Inited"_s) == u"true" && TSteppedClock::Tick < 200) Run(10);
    EXPECT_EQ(Values(u"R.Level R.State W.State S.State"_s), u"1.5 All Bad All Bad All Bad"_s);
    quarry.Set(u"Load"_s, 8);
    Run(150);
    EXPECT_EQ(Values(u"Works.Connected Works.Inited Q.Load Quarry.State"_s), u"false false 8 All Good"_s);
    EXPECT_EQ(Told(u"сервер недоступен ($800706BA)"_s), 3 * 2);

    works.Set(u"Level"_s, 3);
    works.Set(u"Limit"_s, 0);
    works.Return();
    Run(150);
    EXPECT_EQ(Values(u"R.Level Works.State Works.Inited"_s), u"3 All Good true"_s);
    EXPECT_EQ(works.Value(u"Limit"_s), 5);
}

TEST_F(OPC, AServerMayComeLaterAndAnotherRestartUnnoticed) {
    quarry.Drop();
    Build(OPCGroupText(u"Q"_s, 14, u"Load Long read"_s, u"Quarry"_s) + OPCGroupText(u"G"_s, 15, u"Speed Long both"_s));
    Run(110);
    EXPECT_EQ(Values(u"Works.State Quarry.Connected"_s), u"All Good false"_s);
    EXPECT_EQ(Told(u"сервер недоступен"_s), 1);
    quarry.Return();
    Run(10);
    // The newcomer's activation is the first to meet the new process, before any check of the connection.
    works.Drop();
    works.Set(u"Speed"_s, 11);
    works.Return();
    Run();
    EXPECT_EQ(Values(u"Q.Load Quarry.State G.Speed Works.State"_s), u"7 All Good 11 All Good"_s);
}

TEST_F(OPC, ALyingServerCostsOnlyThatExchange) {
    Build(OPCGroupText(u"G"_s, 15, u"Speed Long both, Level Float read"_s));
    Run();
    for (const TOPCMisdeed lie : {omLiesAboutItemHandles, omLiesAboutGroupHandles}) {
        works.Misbehave(lie);
        works.Set(u"Level"_s, 99);
        Set(u"G.Speed"_s, u"12"_s);
        Run(300);
        EXPECT_EQ(Values(u"G.Level G.State"_s), u"1.5 Many Bad"_s) << lie;
    }
}

TEST_F(OPC, AGroupThatTheServerDidNotStartIsToldOnceAndTriedAgain) {
    const std::pair<TOPCMisdeed, QString> cases[] = {{omRefusesGroups, u"не создал группу G"_s},
                                                     {omLiesAboutCounts, u"не создал тэги: Level"_s}};
    for (const auto& [misdeed, message] : cases) {
        SCOPED_TRACE(misdeed);
        works.Misbehave(misdeed);
        Build(OPCGroupText(u"G"_s, 14, u"Level Float read"_s));
        Run();
        EXPECT_EQ(Values(u"G.State G.Inited"_s), u"All Bad false"_s);
        EXPECT_EQ(Told(u"OPC-сервер .\\Works.OPC "_s + message), 1);
        works.Misbehave(omNone);
        Run(150);
        EXPECT_EQ(Values(u"G.Level G.State"_s), u"1.5 All Good"_s);
    }
    works.Misbehave(omThrows);
    Run(110);
    EXPECT_EQ(Values(u"G.State Works.Inited"_s), u"All Bad false"_s);
    Told(u"не создал группу"_s);
    works.Drop();  // with the group that could not be removed
}

TEST_F(OPC, BlocksOfOneNameShareAGroupUntilTheLastLeaves) {
    Build(OPCGroupText(u"G"_s, 14, u"Level Float read"_s) + u"\n  aggregate B"_s +
          OPCGroupText(u"G"_s, 14, u"Speed Long read"_s));
    Run();
    EXPECT_EQ(works.GroupCount(), 1);
    auto& first = plant->Block<TFBOPCRead>(u"G"_s);
    TFB& second = *plant->Project.Dev(1)->FindByPath(u"B.G"_s);
    first.Refs[0] = {};
    plant->Project.InitAllRefs();
    works.Set(u"Speed"_s, 11);
    works.Set(u"Level"_s, 2);
    Run();
    EXPECT_EQ(Values(u"G.Level G.State Works.State"_s), u"1.5 All Bad All Good"_s);
    EXPECT_EQ(*static_cast<qint32*>(second.FieldAddr(second.FieldNumberByName(u"Speed"))), 11);
    second.Start();
    EXPECT_EQ(works.GroupCount(), 0);
}

TEST_F(OPC, AFieldByReferenceFollowsItsReferenceAndItsKind) {
    Build(u"\n    D : 18/1\n      @field X Long\n      @field Y Long\n      @field Z Long"_s +
          OPCGroupText(u"G"_s, 19, u"Speed Long read, Limit Long data"_s) + u"\n      >6 = A.D.X\n      >7 = A.D.Z"_s);
    Set(u"D.Z"_s, u"4"_s);
    Run();
    EXPECT_EQ(Values(u"D.X D.Y G.State"_s), u"10 0 All Good"_s);
    EXPECT_EQ(works.Value(u"Limit"_s), 4);

    Block(u"G"_s).Refs[5].Field = quint8(FieldNo(u"D.Y"_s));
    plant->Project.InitAllRefs();
    works.Set(u"Speed"_s, 11);
    Run();
    EXPECT_EQ(Values(u"D.X D.Y G.State"_s), u"10 11 All Good"_s);

    plant->Block<TFBData>(u"D"_s).DefineField(FieldNo(u"D.Y"_s), u"Y"_s, {}, dtStatus, fdtStr);
    plant->Project.InitAllRefs();
    Set(u"D.Z"_s, u"5"_s);
    Run();
    EXPECT_EQ(Told(u"тэг Speed имеет тип VT_I4 несовместимый с типом"_s), 1);
    EXPECT_EQ(works.Value(u"Limit"_s), 5);
}

TEST_F(OPC, ACopyOfTheProjectKeepsTheTagNamesAndLeavesTheServerAlone) {
    Build(OPCGroupText(u"R"_s, 14, u"Level Float read"_s) + OPCGroupText(u"G"_s, 15, u"Speed Long both"_s) +
          OPCGroupText(u"F"_s, 19, u"Copy Float read"_s) + u"\n      @tag Copy \"Level\"\n      >6 = A.R.Level"_s);
    Run();
    works.Misbehave(omRefusesGroups);  // a group that was removed would not come back
    {
        const QByteArray image = WriteProjectImage(plant->Project);
        TByteReader file(image);
        TProject copy;
        ReadProjectImage(copy, file);
        EXPECT_EQ(WriteProjectImage(copy), image);
        const QString text = copy.Dev(1)->FindByPath(u"A.F"_s)->GetExtraText();
        EXPECT_TRUE(text.contains(QRegularExpression(u"\nCopy \\('.*'\\) Тип='.*' OPCтэг=Level$"_s)))
            << text.toStdString();
        copy.Start();
        Block(u"G"_s).MakeWorkingCopy();
    }
    works.Set(u"Speed"_s, 11);
    Run();
    EXPECT_EQ(Values(u"G.Speed Works.State"_s), u"11 All Good"_s);
}

TEST_F(OPC, TheCheckNamesEveryTagThatCannotWorkAndWritesNothing) {
    works.Add(u"Stamp"_s, varDate, 39522.5);
    Build(OPCGroupText(u"G"_s, 15, u"Limit Long data, Lost Long read, Stamp Float read"_s) +
          u"\n      @field Speed Long\n      @tag Speed \"Speed\""_s);
    TFB& group = Block(u"G"_s);
    QStringList found = group.MakeWorkingCopy()->CheckConfig().split(u'\n');
    ASSERT_EQ(found.size(), 3) << found.join(u'\n').toStdString();
    EXPECT_TRUE(found[0].trimmed().endsWith(u"ошибка OPC - тэг Lost отсутвует"));
    EXPECT_TRUE(found[1].contains(u"тэг Stamp имеет тип VT_DATE несовместимый с типом <"));
    EXPECT_TRUE(found[2].endsWith(u")НЕЛЬЗЯ использовать в ФБ OPC"));
    works.Misbehave(omHidesProperties);
    EXPECT_FALSE(group.CheckConfig().contains(u"тэг"));
    EXPECT_EQ(Told(u"не создал тэги: Lost"_s), 1);
    EXPECT_EQ(works.GroupCount(), 0);
    EXPECT_EQ(works.TakeWrites(), QStringList());

    works.Drop();
    EXPECT_TRUE(group.CheckConfig().endsWith(u"сервер недоступен ($800706BA)"));
    Set(u"Works.ServerName"_s, Quoted(u"<Не выбрано>"_s));
    EXPECT_TRUE(group.CheckConfig().endsWith(u"не задано имя OPC-сервера"));
    group.Refs[0] = {};
    plant->Project.InitAllRefs();
    EXPECT_TRUE(group.CheckConfig().endsWith(u"не задана ссылка на блок параметров OPC-сервера"));
    plant->Project.RefEditMode = true;
    EXPECT_TRUE(group.CheckConfig().endsWith(u"при запущеннм проекте"));
}

TEST_F(OPC, TheMachinesSettingsCanDescribeAClient) {
    const QTemporaryDir folder;
    const auto restore = qScopeGuard([before = SettingsFolder()] { SetSettingsFolder(before); });
    SetSettingsFolder(folder.path());
    const TLogScope unlogged{[](const QString&, quint8) {}};
    TSettings server = MachineSettings(u"SOFTWARE\\Maker\\OPC\\Clients\\Panel\\Works.OPC");
    server.Sub(u"Fast").SetInt(u"RequestedUpdateRate", 50);
    server.Sub(u"Fast\\Speed").SetInt(u"RequestedDataType", varI4);
    server.Sub(u"Plain\\Tank").SetStr(u"ItemID", u"Level"_s);
    server.Sub(u"Wrong\\Go").SetInt(u"RequestedDataType", varUI8);
    server.Sub(u"Wrong").SetInt(u"TimeBias", 1);
    server.Save();

    TOPCDAClient client(u"Maker"_s, u"Panel"_s);
    EXPECT_FALSE(client.LoadFromRegistry());  // for the last group, which is undone
    client.SetActive(true);
    const std::vector<TOPCGroupDef> groups = works.Groups();
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups[0].RequestedUpdateRate, 50u);
    EXPECT_TRUE(groups[1].Active && groups[1].RequestedUpdateRate == 1000);
    EXPECT_TRUE(client.Servers.At(0)->Groups.At(1)->Items.At(0)->Added());
    works.Set(u"Speed"_s, 11);
    works.Settle();
    EXPECT_EQ(client.Servers.At(0)->Groups.At(0)->Items.At(0)->ReadBuffer, 11);
}
