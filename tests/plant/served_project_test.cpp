// Whatever workstations write and programs do, the server's image loads to the server's tags, and the archive's hour
// stays readable.
#include <ctime>
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include "archive/archive_project.h"
#include "base/log.h"
#include "blocks/register.h"
#include "plant/plant_archive.h"
#include "plant/plant_text.h"
#include "st/calc.h"
#include "support/made_archive.h"
#include "support/paths.h"
#include "support/scene.h"

namespace {

constexpr TDateTime servedNoon = 39522.5;

struct ServedProject : testing::Test {
    QStringList log;
    TLogScope logging{[this](const QString& line, quint8) { log << line; }};
    TCollectedMessages messages;
    TSteppedClock clock;
    std::optional<TServedProject> served;
    const quint32 seed = quint32(qEnvironmentVariableIntValue("FUZZ_SEED"));
    QRandomGenerator random{seed};

    void WriteAtRandom(const QString& name, int rounds);
    void Serve(const std::function<void(TProject&)>& load, bool simulate = true) {
        RegisterBlocks();
        served.reset();
        const auto project = std::make_shared<TProject>();
        const TProjectScope bound(project.get());
        project->SimulateOnSU = simulate;
        project->NodeRole = nrClient;
        load(*project);
        project->NodeRole = nrServer;
        served.emplace(project, servedNoon);
    }
    void Serve(const QStringList& lines) {
        Serve([&lines](TProject& project) { LoadPlantText(project, lines, QString()); });
    }
    // As if the project had been saved and the server were started from the file.
    void Restart(bool simulate = true) {
        const QByteArray image = served->Image();
        Serve([&image](TProject& project) { project.Load(image); }, simulate);
        Step();
    }
    void Serve(const QString& members) {
        Serve((u"controller K1\n aggregate A\n"_s + members).split(u'\n'));
        Step();  // a controller spends its first cycle on becoming the master
    }
    void Step() {
        TSteppedClock::Tick += 10;
        served->Step(servedNoon);
    }
    TFB& Block(QStringView name) { return *served->Project().FindFBByPath(u"K1.A."_s + name.toString()); }
    void Point(QStringView block, int reference, TFBAddr target) {
        TFieldsDataBuff package;
        package.AddRaw(Block(block).GlobalId(), quint8(reference), target.Raw());
        served->Execute(package);
    }
    void Point(QStringView block, int reference, QStringView field) {
        const TFBAddr target = served->Project().TextToFieldRef(served->Project().Dev(1), field);
        EXPECT_EQ(bool(target), !field.isEmpty());
        Point(block, reference, target);
    }
    void Write(QStringView field, double number) {
        TFieldsDataBuff package;
        const int tag = served->Tags().Find(u"K1.A."_s + field.toString());
        package.AddField(served->Tags().Addr(tag), TFieldValue::Of(served->Tags().Info(tag).Kind, number), 0);
        served->Execute(package);
    }

    // What a workstation that connects now would find.
    testing::AssertionResult ImageFitsTags() {
        const auto project = LoadProjectFromMemory(served->Image());
        if (!project) return testing::AssertionFailure() << log.last().toStdString();
        const TTagSession loaded(project), &tags = served->Tags();
        for (int tag = 0; tag < std::min(loaded.Count(), tags.Count()); ++tag)
            if (!loaded.Info(tag).SameShape(tags.Info(tag)))
                return testing::AssertionFailure()
                       << tags.FullName(tag).toStdString() << " is " << loaded.FullName(tag).toStdString();
        if (loaded.Count() != tags.Count() || !loaded.SameGrafts(tags))
            return testing::AssertionFailure() << "other fields";
        return testing::AssertionSuccess();
    }
};

TFieldValue RandomFieldValue(QRandomGenerator& random, TStorage kind) {
    constexpr int lengths[] = {0, 1, 300, MaxLongStr, MaxLongStr + 1};
    constexpr float floats[] = {0, -1, 0.5f, 100, 3e38f, -3e38f, 1e-40f, INFINITY, NAN};
    if (kind == fdtStr) return TFieldValue::Of(QString(lengths[random.bounded(int(std::size(lengths)))], u'/'));
    if (kind == fdtFloat) return TFieldValue::Of(kind, floats[random.bounded(int(std::size(floats)))]);
    const quint32 numbers[] = {random.bounded(12u), random.bounded(3u), random.generate(), ~0u, 0x80000000u};
    return {kind, numbers[random.bounded(int(std::size(numbers)))] & RawMask(kind)};
}

// Mostly a field that exists, grafted ones by preference; else a block, nothing, or any four bytes.
TFBAddr RandomTarget(QRandomGenerator& random, const std::vector<TFB*>& blocks) {
    const TFB& fb = *blocks[random.bounded(quint32(blocks.size()))];
    switch (random.bounded(10)) {
        case 0: return {};
        case 1: return TFBAddr::FromRaw(random.generate());
        case 2: return {fb.AgrNo, fb.Index, 0};
        case 3: return {TFBAddr::Global, fb.GlobalId(), random.bounded(fb.FieldCount() + 2)};
        case 4:
        case 5: return {fb.AgrNo, fb.Index, fb.FieldCount()};
        default: return {fb.AgrNo, fb.Index, random.bounded(fb.FieldCount() + 1) + 1};
    }
}

void ServedProject::WriteAtRandom(const QString& name, int rounds) {
    std::vector<TFB*> blocks;
    served->Project().ForEachFB([&blocks](TFB& fb) { blocks.push_back(&fb); });
    for (int round = 0; round < rounds; ++round) {
        TFieldsDataBuff package;
        const TTagSession& tags = served->Tags();
        for (int i = 0; i < 8; ++i) {
            const int tag = random.bounded(tags.Count());
            package.AddField(tags.Addr(tag), RandomFieldValue(random, tags.Info(tag).Kind), 0);
        }
        for (int i = 0; i < 2; ++i)
            if (const TFB& fb = *blocks[random.bounded(quint32(blocks.size()))]; fb.RefCount() > 0)
                package.AddRaw(fb.GlobalId(), quint8(random.bounded(fb.RefCount()) + 1),
                               RandomTarget(random, blocks).Raw());
        const auto start = std::clock();
        served->Execute(package);
        for (int cycle = 0; cycle < 3; ++cycle) {
            served->Tags().Refresh(servedNoon, [](int) {});
            Step();
        }
        EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC) << name.toStdString();
        const testing::AssertionResult fits = ImageFitsTags();
        EXPECT_TRUE(fits) << name.toStdString() << ", round " << round;
        if (!fits) break;
    }
}

}  // namespace

// Every scenario lends its plant, so each new type of block is tried too. FUZZ_SEED gives other writes.
TEST_F(ServedProject, RandomWritesLeaveImageAndTagsInAgreement) {
    QStringList names;
    for (QDirIterator files(SourcePath(u"tests/blocks"_s), {u"*.scn"_s}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();)
        names << files.next();
    names.sort();
    ASSERT_GT(names.size(), 10);
    for (const QString& name : names) {
        const QStringList lines = ReadLines(name);
        Serve(lines.first(lines.indexOf(u"---"_s)));
        random.seed(seed);  // a scenario more changes nothing for the others
        WriteAtRandom(name, 20);
    }
}

// Extenders on each other's fields, on a vector that changes its length, and a calculator that links to both.
TEST_F(ServedProject, RandomWritesToExtenders) {
    QString members =
        uR"(  D : PFBData upper
   @field Count Byte Уставка
   @field On Bool
   @field X Float
  Tons : PFBUniVector upper
   @elements Float 3
  Size : PSCV upper
   @program
     IF D.Count < 6 THEN VSetLen(Tons, D.Count)
  P : PDPoint
)"_s;
    for (int n = 0; n < 3; ++n)
        members += Format(
            u"  M%d : PMinMax\n   >1 = A.D.X\n   >2 = A.Tons.x1\n  I%d : PInvE\n   >1 = A.D.On\n"
            u"  F%d : PFltr\n   >1 = A.D.On\n   >2 = A.D.INV_On\n",
            n, n, n);
    for (int plant = 0; plant < 20; ++plant) {
        Serve(members);
        WriteAtRandom(QString::number(plant), 20);
    }
}

TEST_F(ServedProject, ALockedInputRefusesAnOrderInTheLogAndAWorkstationStillMirrorsIt) {
    Serve(
        uR"(  D : PFBData upper
   @field Lock Bool Уставка
  V : PFBInpFP upper
   >ILock = A.D.Lock)"_s);
    Step();  // an input is locked until it is served
    const auto workstation = std::make_shared<TProject>();
    workstation->NodeRole = nrClient;
    workstation->Load(served->Image());
    TTagSession tags(workstation);
    Write(u"V.EdVal", 6);
    Write(u"D.Lock", 1);
    Step();
    log.clear();
    Write(u"V.EdVal", 7);
    EXPECT_TRUE(log.value(0).contains(u"K1.A.V.EdVal: ФБ не принял")) << log.join(u'\n').toStdString();

    served->Tags().Refresh(servedNoon, [](int) {});
    TFieldsDataBuff all;
    served->Tags().Collect(all, 0);
    tags.Apply(all);
    const TFB& input = *workstation->FindFBByPath(u"K1.A.V");
    EXPECT_EQ(*static_cast<const float*>(input.FieldAddr(input.FieldNumberByName(u"EdVal"))), 6);
}

TEST_F(ServedProject, AProgramResizesAVector) {
    Serve(
        uR"(  Tons : PFBUniVector upper
   @elements Float 3
  Range : PMinMax
   >1 = A.Tons.x1
  D : PFBData upper
   @field Count Int Уставка
   @field Seen Float Статус
  Size : PSCV upper
   @program
     IF D.Count > 0 THEN VSetLen(Tons, D.Count)
  Above : PMinMax
   >1 = A.D.Seen)"_s);
    Point(u"Above", 1, u"A.Tons."_s + Block(u"Tons").FieldName(4));
    const QString input = Block(u"Above").RefTarget(1).Info->Name;
    for (const int count : {2, 5}) {
        const quint32 before = served->Numbering();
        Write(u"D.Count", count);
        Step();
        EXPECT_NE(served->Numbering(), before);
        EXPECT_TRUE(ImageFitsTags());
        EXPECT_EQ(Block(u"Above").RefTarget(1).Info->Name, input);
    }
    EXPECT_EQ(served->Tags().Time(served->Tags().Count() - 1), servedNoon);
}

TEST_F(ServedProject, AnExtenderIsPointedElsewhere) {
    Serve(
        uR"(  D : PFBData
   @field X Float
  C : PFBData
   @field On Bool
   @field Other Float
  M1 : PMinMax
   >1 = A.D.X
  M2 : PMinMax
   >1 = A.C.Other
  I : PInvE
   >1 = A.C.On
  P : PDPoint
   >DI = A.C.INV_On
  Back : PSCV upper
   @program
     SetRef(M1, 1, D, 1))"_s);
    Point(u"M1", 1, u"A.C.Other");
    EXPECT_EQ(Block(u"D").FieldCount(), 1);
    EXPECT_TRUE(ImageFitsTags());
    EXPECT_EQ(Block(u"P").RefTarget(1).Info->Name, u"INV_On"_s);
    Step();
    EXPECT_GT(Block(u"D").FieldCount(), 1);
    EXPECT_TRUE(ImageFitsTags());
}

TEST_F(ServedProject, LinkedFieldsChangeTheirKind) {
    Serve(
        uR"(  Entry : PFBDataInp
  Panel : PFBDataRef
   @field Value Float Уставка
   @field Kind Byte Уставка
   >1 = A.Entry.XT
   >2 = A.Entry.DataType
  Tmpl : PDataClass
  Calc : PDataExample
   >1 = A.Tmpl)"_s);
    for (const TStorage kind : {fdtStr, fdtUnknown}) {
        Write(u"Panel.Kind", kind);
        EXPECT_TRUE(ImageFitsTags());
    }
    Point(u"Panel", 1, u"A.Calc.__Class__");
    EXPECT_NO_THROW(served->Project().Save());
}

TEST_F(ServedProject, AProgramFollowsItsReferencesToOtherTypes) {
    Serve(
        uR"(  Sensor : PFBData upper
   @field Raw Int Наладка
   @field Big Long Наладка
   @field Exact Float Наладка
   @field Title Str Наладка
   @field Seen Float Вычисляемое
   .Raw = 40
   .Big = 70000
   .Exact = 41.5
  P : PFBDataCalc upper
   @field Input Int Вычисляемое
   @field Output Float Вычисляемое
   >Input = A.Sensor.Raw
   @program
     Output := Input * 2
  Above : PFBDataCalc upper
   @field Output Float Вычисляемое
   @program
     Output := P.Input + 1
  Sequence : PFBSFCBlk upper
   >StartStep = A.Watch
  Watch : PFBSFC upper
   @condition Watch "Откат"
   @program
     Sensor.Seen := P.Input
   .ContExe = True)"_s);
    const auto expect = [this](QStringView field, float value) {
        Point(u"P", 1, field);
        Step(), Step();
        for (const auto& [block, n, wanted] :
             {std::tuple{u"P", 2, value * 2}, {u"Above", 1, value + 1}, {u"Sensor", 5, value}})
            EXPECT_EQ(NumberValue(Block(block).FieldAddr(n), fdtFloat), wanted) << field.toUtf8().constData();
        EXPECT_TRUE(ImageFitsTags());
    };
    expect(u"A.Sensor.Big", 70000);
    expect(u"A.Sensor.Exact", 41.5f);
    EXPECT_EQ(messages.Texts, QStringList());
    expect(u"A.Sensor.Title", 41.5f);  // no number: the first two programs and the step's are off
    EXPECT_EQ(messages.Texts.size(), 3);
    expect(u"A.Sensor.Raw", 40);
    EXPECT_EQ(messages.Texts.size(), 3);
}

const QString switchedOff =
    uR"(  Meter : PFBData
   @field Total Int Уставка
   @field By Int Уставка
   @field Part Int Вычисляемое
   @field Limit Int Уставка
   .Total = 100
   .By = 5
  Calc : PSCV upper
   @program
     Meter.Part := Meter.Total DIV Meter.By
  Full : PDCV
   @program
     Meter.Total > Meter.Limit)"_s;

// A program that failed before somebody saved the project runs again after a restart. What it reads is what it read
// before, whatever the text says; the first workstation gets the image with its code.
TEST_F(ServedProject, ARestartCompilesWhatWasSwitchedOff) {
    Serve(switchedOff);
    const auto part = [this] { return NumberValue(Block(u"Meter").FieldAddr(3), fdtInt); };
    Step();
    EXPECT_EQ(part(), 20);
    Point(u"Calc", 3, u"A.Meter.Limit");
    Step();
    EXPECT_EQ(messages.Texts.size(), 1);  // by 0
    Write(u"Meter.Limit", 4);
    Step();
    EXPECT_EQ(part(), 20);
    Restart();
    Step();
    EXPECT_EQ(part(), 25);
    EXPECT_NE(LoadProjectFromMemory(served->Image())->FindFBByPath(u"K1.A.Calc")->GetCalc()->State, 0);
    EXPECT_EQ(messages.Texts.size(), 1);

    Write(u"Meter.Limit", 0);
    Step();
    Block(u"Calc").GetCalc()->Text += u" + Gone.X"_s;
    messages.Texts.clear();
    Restart();
    Step();
    EXPECT_EQ(messages.Texts.size(), 1);
    EXPECT_TRUE(messages.Texts.value(0).contains(u"Gone.X")) << messages.Texts.join(u'\n').toStdString();
    EXPECT_EQ(Block(u"Calc").RefCount(), 3);
}

TEST_F(ServedProject, AProgramWaitsForItsReferences) {
    Serve(switchedOff);
    const auto full = [this] { return bool(*static_cast<TBool*>(Block(u"Full").FieldAddr(1))); };
    const auto isOn = [this] { return Block(u"Full").GetCalc()->State != 0; };
    Point(u"Full", 1, u"");
    Point(u"Full", 2, u"");
    Point(u"Full", 1, u"A.Meter.Total");
    EXPECT_FALSE(isOn());
    Restart();  // which must not bring back what was cleared
    EXPECT_FALSE(isOn());
    EXPECT_FALSE(Block(u"Full").RefAt(2));
    Write(u"Meter.Limit", 200);
    Point(u"Full", 2, u"A.Meter.Limit");
    Step();
    EXPECT_TRUE(isOn());
    EXPECT_FALSE(full());
    Write(u"Meter.Limit", 99);
    Step();
    EXPECT_TRUE(full());
}

// New code would be sent down into the controller, where somebody may have loaded another program.
TEST_F(ServedProject, AControllersProgramIsLeftToTheController) {
    Serve(switchedOff);
    for (const QStringView name : {u"Calc", u"Full"}) Block(name).GetCalc()->State = 0;
    Restart(false);
    EXPECT_NE(Block(u"Calc").GetCalc()->State, 0);
    EXPECT_EQ(Block(u"Full").GetCalc()->State, 0);

    // A template's program runs wherever it has an instance.
    for (const bool lower : {false, true}) {
        Serve((u"controller K1\n aggregate A\n  T : PDataClass\n   @field N Int\n   @instance N\n   @program\n"
               u"     N := N + 1\ncontroller K2"_s +
               (lower ? u" lower"_s : QString()) + u"\n aggregate B\n  I : PDataExample\n   @class K1.A.T"_s)
                  .split(u'\n'));
        Step();
        Block(u"T").GetCalc()->State = 0;
        Restart();
        EXPECT_EQ(Block(u"T").GetCalc()->State != 0, !lower);
    }
    EXPECT_EQ(messages.Texts, QStringList());
}

TEST_F(ServedProject, NobodyStaysBoundToADeletedElement) {
    Serve(
        uR"(  P : PDPoint
  C : PFBData
   @field On Bool
  Inv : PInvE
   >1 = A.C.Filtr_On
  F : PFltr
   >1 = A.C.On)"_s);
    Point(u"P", 1, u"A.C.INV_Filtr_On");
    {
        // As on a workstation, where no regrafting follows.
        const TProjectScope bound(&served->Project());
        SetReferences(served->Project(), {{{Block(u"F").GlobalId(), 1}, 0, 0}});
    }
    Step();
    EXPECT_EQ(Block(u"C").FieldCount(), 1);
    EXPECT_TRUE(ImageFitsTags());
}

// Else an alarm that has stood for hours would seem to have come just now.
TEST_F(ServedProject, ValuesKeepTheirTimesWhenTheFieldsGetOtherNumbers) {
    Serve(u"  C : PFBData\n   @field On Bool\n  D : PFBData\n   @field On Bool\n  F : PFltr\n   >1 = A.C.On"_s);
    const auto time = [this] { return served->Tags().Time(served->Tags().Find(u"K1.A.D.On")); };
    const TDateTime before = time();
    served->Step(servedNoon + 1);
    const TTagSession* tags = &served->Tags();
    Point(u"F", 1, u"A.D.On");
    EXPECT_NE(&served->Tags(), tags);
    EXPECT_EQ(time(), before);
}

// The configurator shows a field for each reader, so a reader that were bound through that field would make it come
// and go.
TEST_F(ServedProject, AFieldThatIsMissingIsNoBlock) {
    Serve(u"  Conf : PFBDataConf\n  R1 : PFBDataLinkRead\n   @link Mill\n  R2 : PFBDataLinkRead\n   @link Mill"_s);
    const TFB& conf = Block(u"Conf");
    const int fields = conf.FieldCount();
    for (const QStringView reader : {u"R1", u"R2"}) {
        Point(reader, 1, TFBAddr(conf.AgrNo, conf.Index, fields + 1));
        Step();
        EXPECT_EQ(conf.FieldCount(), fields);
        EXPECT_TRUE(ImageFitsTags());
    }
}

TEST_F(ServedProject, LogsWhatBlocksAnnounce) {
    Serve(
        uR"(  C : PFBData upper
   @field Due Bool Уставка
  Tell : pFbMessages
   @message 4 set Пора взять пробу
   >1 = A.C.Due)"_s);
    served->LogAnnouncements();
    Step();
    Write(u"C.Due", 1);
    Step();
    Step();
    EXPECT_EQ(log, QStringList{u"K1.A.Tell: Пора взять пробу"_s});
}

TEST_F(ServedProject, BindsAChangedReferenceBetweenTheCycles) {
    Serve(u"  C : PFBData\n   @field On Bool"_s);
    TAgr& agr = *Block(u"C").Aggregate();
    agr.Refs[0] = agr.Device()->ParseFieldRef(u"A.C.On");
    served->Project().RefChanged(agr, 1);
    EXPECT_FALSE(agr.ExecFlag);
    Step();
    EXPECT_TRUE(agr.ExecFlag);
}

TEST_F(ServedProject, AnOutputGoesOffWithTheLastBlockThatWritesIt) {
    Serve(
        uR"(  C : PFBData
   @field On Bool
   @field Other Bool
  M1 : PSetD
   >DISet = True
   >DO1 = A.C.On
  M2 : PSetD
   >DISet = True
   >DO1 = A.C.On)"_s);
    const TBool& on = *static_cast<TBool*>(Block(u"C").FieldAddr(1));
    Step();
    Point(u"M2", 1, u"A.C.Other");
    EXPECT_TRUE(on);
    Point(u"M1", 1, u"");
    EXPECT_FALSE(on);
}

TEST_F(ServedProject, ANewReferenceDoesNotTellAnewWhatFailsInOtherBlocks) {
    Serve(
        uR"(
  D : PFBData
   @field On Bool
  Line : PCrossPort
  Broken : PSavePort
   .PktLen = 4000
   >Port = A.Line
  Lock : PSetD
   >DISet = A.D.On)"_s);
    log.clear();
    Point(u"Lock", Block(u"Lock").TypeInfo().RefNamed(u"DIReset"), u"A.D.On");
    EXPECT_TRUE(Block(u"Lock").RefAt(Block(u"Lock").TypeInfo().RefNamed(u"DIReset")));
    EXPECT_EQ(log, QStringList());
}

TEST_F(ServedProject, AnElementGoesWithTheOneThatWasItsInput) {
    Serve(u"  C : PFBData\n   @field On Bool\n  Inv : PInvE\n   >1 = A.C.On\n   >2 = A.C.On"_s);
    Point(u"Inv", 2, u"A.C.INV_On");
    Point(u"Inv", 1, u"");
    EXPECT_EQ(Block(u"Inv").RefCount(), 0);
    EXPECT_TRUE(ImageFitsTags());
}

TEST_F(ServedProject, TheHourGoesOnOverRestartsAndNewFields) {
    QTemporaryDir folder;
    std::optional<TPlantArchive> archive;
    const auto start = [&](const QString& members) {
        archive.reset();
        Serve(members);
        archive.emplace(folder.path(), *served);
        served->OnRenumbered = [&] { archive->Renumbered(servedNoon); };
        archive->Enter(servedNoon);
    };
    // The hour as a reader gets it, after a write.
    const auto hourAfter = [&](QStringView field, double value) {
        Write(field, value);
        served->Tags().Refresh(servedNoon, [&](int tag) { archive->Note(tag, servedNoon); });
        archive->Save(servedNoon);
        const auto hour = THourFile::Load(HourFileName(folder.path(), servedNoon));
        const auto project = LoadProjectFromArchive(hour->InitSection());
        QStringList told;
        TArcRecords records(hour->Records());
        for (TArcRecord r; records.Next(r);) {
            const TFB& fb = *project->FBByGlobalId(r.GlobalId);
            if (fb.Kind == fkController) continue;
            told << Format(u"%s.%s=%s", fb.Name(), fb.FieldName(r.FieldIndex),
                           TFieldValue::FromBytes(fb.FieldStorageKind(r.FieldIndex), r.Value).ToText());
        }
        return told.join(u' ');
    };
    const QString data = u" : PFBData\n   @field V Float Уставка\n"_s, other = u"  X"_s + data;
    start(u"  D"_s + data);
    EXPECT_EQ(hourAfter(u"D.V", 50), u"D.V=50"_s);
    start(u"  E"_s + data);
    EXPECT_EQ(hourAfter(u"E.V", 7), u"E.V=50 E.V=0 E.V=7"_s);
    start(other + u"  E"_s + data + u"  M : PMinMax\n   >1 = A.X.V"_s);
    Point(u"M", 1, u"A.E.V");
    const QString hour = hourAfter(u"E.Min_V", 3);
    EXPECT_TRUE(hour.startsWith(u"E.V=50 E.V=0 E.V=7 X.V=0 E.V=0 "_s))
        << "what is new begins now; " << hour.toStdString();
    EXPECT_TRUE(hour.endsWith(u" E.Min_V=3 M.Min_A_E_V=3"_s)) << hour.toStdString();

    log.clear();
    start(other);
    EXPECT_EQ(hourAfter(u"X.V", 1), u"X.V=0 X.V=1"_s);
    ASSERT_EQ(log.filter(u"отложен"_s).size(), 1);
    EXPECT_TRUE(THourFile::Load(log.filter(u"отложен"_s)[0].section(u": "_s, -1)));
}

TEST_F(ServedProject, AMeterThatWaitsForItsRecordKeepsItsNameInTheArchive) {
    const QTemporaryDir folder;
    Serve(u"  C : PFBData\n   @field A Bool\n   @field B Bool\n  H : POnTime\n   >1 = A.C.A\n   >2 = A.C.B"_s);
    TPlantArchive archive(folder.path(), *served);
    served->OnRenumbered = [&] { archive.Renumbered(servedNoon); };
    archive.Enter(servedNoon);
    for (const double hours : {100, 101}) {  // the second step is too small to be recorded at once
        const int first = served->Tags().TagsOf(Block(u"H")).first;
        for (const int meter : {0, 1})
            TFieldValue::Of(fdtFloat, hours + 100 * meter).Write(served->Tags().Info(first + meter).Address);
        served->Tags().Refresh(servedNoon, [&](int tag) { archive.Note(tag, servedNoon); });
    }
    Point(u"H", 1, u"");
    archive.Save(servedNoon);
    const auto hour = THourFile::Load(HourFileName(folder.path(), servedNoon));
    TArcRecords records(hour->Records());
    QStringList told;
    for (TArcRecord r; records.Next(r);)
        if (r.GlobalId == Block(u"H").GlobalId()) told << TFieldValue::FromBytes(fdtFloat, r.Value).ToText();
    EXPECT_EQ(told.join(u' '), u"200 201"_s);
}

// As after an update of the programs: the tags behind a block whose type has got a field have other numbers now.
TEST_F(ServedProject, TheHourKeepsItsValuesWhenATypeHasGrown) {
    const QTemporaryDir folder;
    Serve(u"  D : PFBData\n   @field X Float Уставка\n   @field Y Float Уставка\n   .X = 11\n   .Y = 22"_s);
    served->Tags().Refresh(servedNoon, [](int) {});
    TMadeHour hour{.FirstTime = servedNoon, .LastTime = servedNoon, .Project = served->Image()};
    const TTagSession& tags = served->Tags();
    for (int tag = 0; tag < tags.Count(); ++tag) {
        TTagAddr then = tags.Addr(tag);
        then.Tag -= then.FB != 0;
        hour.Slice.AddField(then, tags.Value(tag), servedNoon);
    }
    const QString name = HourFileName(folder.path(), servedNoon);
    QDir().mkpath(QFileInfo(name).path());
    WriteWholeFile(name, hour.Bytes());
    TPlantArchive archive(folder.path(), *served);
    archive.Save(servedNoon);
    const auto file = THourFile::Load(name);
    TArcRecords records(file->Records());
    for (TArcRecord r; records.Next(r);)
        EXPECT_NE(r.GlobalId, Block(u"D").GlobalId()) << "field " << int(r.FieldIndex) << " had another value";
}
