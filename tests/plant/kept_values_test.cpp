// What people have set outlives the server, also into a plant that an engineer has changed, and nothing starts by it.
#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "base/crc32.h"
#include "base/disk_file.h"
#include "base/log.h"
#include "blocks/register.h"
#include "engine/image.h"
#include "plant/plant_text.h"
#include "plant/served_project.h"
#include "plant/settings_keeper.h"
#include "support/every_type.h"
#include "support/scene.h"

namespace {

// A server that is started and ended on the image in its folder, as "plant serve" does.
struct KeptValues : testing::Test {
    KeptValues() { RegisterBlocks(); }
    void Build(const QString& text) {
        TProject project;
        const TProjectScope bound(&project);
        BuildPlant(project, text.split(u'\n'), QString());
        WriteDiskFile(file, project.Save());
    }
    void Start(bool isTrial = false) {
        log.clear();
        const auto project = std::make_shared<TProject>();
        const TProjectScope bound(project.get());
        project->IsTrial = isTrial;
        LoadPlantToServe(*project, file, true);
        served.emplace(project, Now());
        keeper.emplace(*project);
    }
    void Keep() { keeper->Keep(*std::make_unique<TFileWriter>()); }
    void End() {
        Keep();
        served.reset();
    }
    void SetAge(int seconds) {
        QByteArray settings = ReadDiskFile(Settings());
        const quint32 stamp = UtcSecondsStamp(QDateTime::currentSecsSinceEpoch() - seconds);
        std::memcpy(settings.data() + 5, &stamp, sizeof stamp);
        settings.chop(sizeof(quint32));
        TByteWriter checksum;
        checksum.U32(CalcCRC32(settings));
        WriteWholeFile(Settings(), settings + checksum.Data());
    }
    QString Settings() const { return folder.filePath(u"Works_Settings.qxs"_s); }
    TFB& Block(const QString& path) { return *served->Project().FindFBByPath(path); }
    void Set(const QString& path, const QString& value) {
        TFB& fb = Block(path.section(u'.', 0, -2));
        SetFieldFromText(fb, fb.FieldNumberByName(path.section(u'.', -1)), value);
    }
    QString Value(const QString& path) {
        const TFB* fb = served->Project().FindFBByPath(path.section(u'.', 0, -2));
        const int n = fb ? fb->FieldNumberByName(path.section(u'.', -1)) : 0;
        if (n == 0) return u"gone"_s;
        return fb->FieldStorageKind(n) == fdtFB ? fb->FieldValueText(n) : fb->FieldValue(n).ToText();
    }
    std::string Log() const { return log.join(u'\n').toStdString(); }

    const QTemporaryDir folder;
    const QString file = folder.filePath(u"Works.QXP"_s);
    QStringList log;
    TLogScope logging{[this](const QString& line, quint8) { log << line; }};
    TCollectedMessages messages;
    std::optional<TServedProject> served;
    std::optional<TSettingsKeeper> keeper;
};

const QString works =
    uR"(controller K1 (1) upper
  aggregate Grades : PTableAgr (2)
    M400 : PMark (3) "ПЦ 400"
    M500 : PMark (4) "ПЦ 500"
  aggregate Mill (5)
    Fan : PFBData (6)
      @field Load Float Уставка
      @field Limit Float Уставка
      @field Hours Float Сохраняемый статус
      @field Source FB Сохраняемый статус
      .Load = 5
      .Limit = 100
    Pump : PFBData (7)
      @field Load Float Уставка
    Motor : PMotor (8)
      >RS = !True
    Grade : PFBMenuDin (9)
      >Items = K1.Grades
    Slurry : PFBUniVector (10)
      @elements Float "Ca,Si"
    Queue : PFBPortion (11)
      >Vector = K1.Mill.Slurry
    Worked : POnTime (12)
      >1 = K1.Mill.Motor.SSF
controller K2 (13) upper
  aggregate Store (14)
    Silo : PFBData (15)
      @field Load Float Уставка
controller K7 (30) upper
  .SaveSettingsPeriod = 0                  # keeps nothing
  aggregate Fixed (31)
    D : PFBData (32)
      @field V Long Уставка
      .V = 1
)"_s;

}  // namespace

TEST_F(KeptValues, FindTheirPlacesInAChangedPlant) {
    Build(works);
    Start();
    const std::pair<QString, QString> entered[] = {
        {u"K1.Mill.Fan.Load"_s, u"42"_s},         {u"K1.Mill.Fan.Hours"_s, u"7"_s}, {u"K1.Mill.Pump.Load"_s, u"22"_s},
        {u"K1.Mill.Fan.Source"_s, u"K7.Fixed"_s}, {u"K1.Mill.Grade.Chs"_s, u"2"_s}, {u"K2.Store.Silo.Load"_s, u"3"_s},
        {u"K1.Mill.Motor.OnTime_SSF"_s, u"0.5"_s}};
    for (const auto& [path, value] : entered)
        if (path.endsWith(u"Source"))
            *static_cast<TFB**>(Block(u"K1.Mill.Fan"_s).FieldAddr(4)) = &Block(value);
        else
            Set(path, value);
    for (const auto& [ca, si] : {std::pair(40, 10), {44, 12}}) {
        Set(u"K1.Mill.Slurry.Ca"_s, QString::number(ca));
        Set(u"K1.Mill.Slurry.Si"_s, QString::number(si));
        Set(u"K1.Mill.Queue.Command"_s, u"1"_s);
    }
    Set(u"K7.Fixed.D.V"_s, u"9"_s);
    Block(u"K1.Mill.Motor"_s).SetKeptTrustMode(4, tmFalse);  // «В ремонт»
    End();
    const QByteArray kept = ReadDiskFile(Settings());

    const struct {
        const char* What;
        std::vector<std::pair<QString, QString>> Text;  // each is replaced by the other
        std::vector<std::pair<QString, QString>> Values;
        QStringList Told;
        bool Renamed = false;  // the paths change with the text
    } cases[] = {
        {"nothing", {}, {}, {}},
        {"a field more, and two have changed places",
         {{u"      @field Load Float Уставка\n      @field Limit Float Уставка\n"_s,
           u"      @field New Float Уставка\n      @field Limit Float Уставка\n      @field Load Float Уставка\n"_s}},
         {{u"K1.Mill.Fan.New"_s, u"0"_s}, {u"K1.Mill.Fan.Limit"_s, u"100"_s}},
         {}},
        {"a field has gone, another is of another kind",
         {{u"      @field Hours Float Сохраняемый статус\n"_s, {}},
          {u"@field Load Float Уставка\n    Motor"_s, u"@field Load Long Уставка\n    Motor"_s}},
         {{u"K1.Mill.Fan.Hours"_s, u"gone"_s}, {u"K1.Mill.Pump.Load"_s, u"0"_s}},
         {u"K1.Mill.Fan.Hours = 7"_s, u"K1.Mill.Pump.Load = 22"_s, u"Works_Settings.qxs."_s}},
        {"a block more, and the numbers have moved",
         {{u"    Fan : PFBData (6)"_s,
           u"    New : PFBData (20)\n      @field Load Float Уставка\n    Fan : PFBData (21)"_s},
          {u"PFBData (7)"_s, u"PFBData (6)"_s}},
         {{u"K1.Mill.New.Load"_s, u"0"_s}},
         {}},
        {"a block, an aggregate and a controller have other names",
         {{u"Fan"_s, u"Blower"_s}, {u"Mill"_s, u"Grinding"_s}, {u"K2"_s, u"K3"_s}},
         {},
         {u"K1.Grinding.Blower: раньше этот ФБ назывался K1.Mill.Fan"_s, u"K1.Grinding: раньше"_s, u"K3: раньше"_s},
         true},
        {"a block has gone, and another has its number",
         {{u"    Pump : PFBData (7)"_s, u"    Other : PFBDataCalc (7)"_s}},
         {{u"K1.Mill.Other.Load"_s, u"0"_s}, {u"K1.Mill.Pump.Load"_s, u"gone"_s}},
         {u"K1.Mill.Pump.Load = 22"_s}},
        {"the text has another limit, and another value for what people have entered",
         {{u".Limit = 100"_s, u".Limit = 60"_s}, {u".Load = 5"_s, u".Load = 6"_s}},
         {{u"K1.Mill.Fan.Limit"_s, u"60"_s}},
         {u"K1.Mill.Fan.Load = 42 (в проекте 6)"_s}},
        {"a grade more, and the chosen one is called otherwise",
         {{u"    M400 :"_s, u"    M300 : PMark (16)\n    M400 :"_s},
          {u"M500 : PMark (4) \"ПЦ 500\""_s, u"M550 : PMark (4)"_s}},
         {{u"K1.Mill.Grade.Chs"_s, u"3"_s}},
         {u"раньше этот ФБ назывался K1.Grades.M500"_s}},
        {"the chosen grade has gone",
         {{u"    M500 : PMark (4) \"ПЦ 500\"\n"_s, {}}},
         {{u"K1.Mill.Grade.Chs"_s, u"0"_s}},
         {u"K1.Mill.Grade.Chs = K1.Grades.M500"_s}},
        {"the analysis has its oxides in another order, and one more", {{u"\"Ca,Si\""_s, u"\"Si,Mg,Ca\""_s}}, {}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.What);
        QString text = works;
        for (const auto& [from, to] : c.Text) {
            EXPECT_TRUE(text.contains(from)) << from.toStdString();
            text.replace(from, to);
        }
        Build(text);
        WriteWholeFile(Settings(), kept);
        Start();
        const auto today = [&c](QString path) {
            for (const auto& [from, to] : c.Text)
                if (c.Renamed) path.replace(from, to);
            return path;
        };
        std::map<QString, QString> wanted(std::begin(entered), std::end(entered));
        for (const auto& [path, value] : c.Values) wanted[path] = value;
        for (const auto& [path, value] : wanted) {
            EXPECT_EQ(Value(today(path)), today(value)) << path.toStdString() << '\n' << Log();
        }
        for (const QString& told : c.Told)
            EXPECT_TRUE(log.join(u'\n').contains(told)) << told.toStdString() << '\n' << Log();
        EXPECT_EQ(log.isEmpty(), c.Told.isEmpty()) << Log();

        EXPECT_EQ(Value(u"K7.Fixed.D.V"_s), u"1"_s);
        EXPECT_EQ(Block(today(u"K1.Mill.Motor"_s)).RefTrustMode(4), tmFalse);
        Set(today(u"K1.Mill.Queue.Command"_s), u"9"_s);  // the second portion
        EXPECT_EQ(Value(today(u"K1.Mill.Slurry.Ca"_s)), u"44"_s);
        EXPECT_EQ(Value(today(u"K1.Mill.Slurry.Si"_s)), u"12"_s);
    }
}

// A line may have a twin, come from a program or be somebody's entry itself.
TEST_F(KeptValues, ChooseTheSameLineOfAMenu) {
    const QString text =
        uR"(controller K1 upper
  aggregate A
    Rows : PFBDataCalc
      @field Program Str Рабочие данные (RW)
      @field Typed Str Уставка
      @program
        Program := 'Глина;Мергель;Огарки'
      .Typed = "Утро"
    Stuff : PFBStrMenu
      >Items = A.Rows.Program
    Shift : PFBStrMenu
      >Items = A.Rows.Typed
    Silo : PFBMenuDin
      .ItemsPrj = "Силос 1/Резерв/Резерв/Силос 4"
)"_s;
    Build(text);
    Start();
    served->Step(Now());
    Set(u"K1.A.Rows.Typed"_s, u"\"Ночь;Утро;Вечер\""_s);
    for (const QString& menu : {u"Stuff"_s, u"Shift"_s, u"Silo"_s}) Set(u"K1.A."_s + menu + u".Chs"_s, u"3"_s);
    for (const bool isNewBuild : {false, true}) {
        End();
        if (isNewBuild) Build(text + u"  aggregate New\n"_s);
        Start();
        for (const QString& menu : {u"Stuff"_s, u"Shift"_s, u"Silo"_s})
            EXPECT_EQ(Value(u"K1.A."_s + menu + u".Chs"_s), u"3"_s) << menu.toStdString() << '\n' << Log();
        served->Step(Now());
    }
}

// What is typed may be a recipe or an order to start.
TEST_F(KeptValues, AreMeasuresAndTextsOfWhatIsTyped) {
    const std::pair<int, QString> typed[] = {
        {fdtFloat, u"2.5"_s}, {fdtStr, u"\"M400\""_s}, {fdtBool, u"1"_s}, {fdtByte, u"1"_s}, {fdtLong, u"1"_s}};
    QString text = u"controller K1 upper\n  aggregate A\n"_s;
    for (const auto& [kind, value] : typed)
        text += Format(u"    In%d : PFBDataInp\n      .DataType = %d\n", kind, kind);
    Build(text);
    Start();
    std::vector<QString> untouched;
    for (const auto& [kind, value] : typed) {
        const QString path = Format(u"K1.A.In%d.XT", kind);
        untouched.push_back(Value(path));
        Set(path, value);
    }
    End();
    Start();
    for (size_t i = 0; i < std::size(typed); ++i) {
        const auto& [kind, value] = typed[i];
        const bool isKept = kind == fdtFloat || kind == fdtStr;
        EXPECT_EQ(Value(Format(u"K1.A.In%d.XT", kind)) == untouched[i], !isKept) << kind;
    }
}

TEST_F(KeptValues, FollowTheLastAggregateWhenItGetsANameAndABlock) {
    const auto build = [this](const QString& name, const QStringList& blocks) {
        QString text = u"controller K1 upper\n  aggregate "_s + name + u'\n';
        for (const QString& block : blocks)
            text += u"    "_s + block + u" : PFBData\n      @field Load Float Уставка\n"_s;
        Build(text);
    };
    build(u"Mill"_s, {u"Fan"_s, u"Pump"_s});
    Start();
    Set(u"K1.Mill.Fan.Load"_s, u"42"_s);
    Set(u"K1.Mill.Pump.Load"_s, u"7"_s);
    End();
    build(u"Grinding"_s, {u"Extra"_s, u"Fan"_s, u"Pump"_s});
    Start();
    EXPECT_EQ(Value(u"K1.Grinding.Extra.Load"_s), u"0"_s);
    EXPECT_EQ(Value(u"K1.Grinding.Fan.Load"_s), u"42"_s);
    EXPECT_EQ(Value(u"K1.Grinding.Pump.Load"_s), u"7"_s);
}

TEST_F(KeptValues, GoToNobodyByANumberThatHasMovedOn) {
    const auto build = [this](const QStringList& names) {
        QString text = u"controller K1 upper\n  aggregate A\n"_s;
        for (const QString& name : names) text += u"    "_s + name + u" : PFBData\n      @field Load Float Уставка\n"_s;
        Build(text);
    };
    build({u"Fan"_s, u"Pump"_s});
    Start();
    Set(u"K1.A.Fan.Load"_s, u"42"_s);
    End();
    build({u"Extra"_s, u"Blower"_s, u"Pump"_s});
    Start();
    EXPECT_EQ(Value(u"K1.A.Extra.Load"_s), u"0"_s);
    EXPECT_EQ(Value(u"K1.A.Blower.Load"_s), u"0"_s);
    EXPECT_TRUE(log.join(u'\n').contains(u"K1.A.Fan.Load = 42")) << Log();
}

// Nobody enters what most of these fields hold, so any number will do.
TEST_F(KeptValues, OfEveryTypeFollowTheirBlocksIntoARenamedAggregate) {
    const auto build = [this](const QString& name) {
        TProject project;
        const TProjectScope bound(&project);
        BuildEverything(project);
        project.Dev(1)->Agr(project.Dev(1)->ChildCount())->SetName(name);
        WriteDiskFile(file, project.Save());
    };
    const auto forEach = [this](const std::function<void(const QString& name, const TFieldInfo&, void*)>& fn) {
        served->Project().ForEachFB([&](TFB& fb) {
            ForEachSetting(fb, [&](const TFieldInfo& info, void* field) {
                if (info.Storage != fdtFB) fn(Format(u"%d.%s", fb.GlobalId(), info.Name), info, field);
            });
        });
    };
    build(u"Before"_s);
    Start();
    quint32 next = 0;
    forEach([&](const QString&, const TFieldInfo& info, void* field) {
        const quint32 number = ++next % 100;
        WriteRaw(info.Storage, field,
                 info.Storage == fdtBool    ? number & 1
                 : info.Storage == fdtFloat ? std::bit_cast<quint32>(float(number))
                                            : number);
    });
    std::map<QString, quint32> entered;
    forEach([&](const QString& name, const TFieldInfo& info, void* field) {
        entered[name] = ReadRaw(info.Storage, field);
    });
    End();
    build(u"After"_s);
    Start();
    forEach([&](const QString& name, const TFieldInfo& info, void* field) {
        EXPECT_EQ(ReadRaw(info.Storage, field), entered.at(name)) << name.toStdString();
    });
    EXPECT_EQ(log.filter(u"After"_s).filter(u"уставк"_s).size(), 1) << Log();

    served.reset();
    QFile::remove(Settings());
    build(u"Before"_s);
    Start();
    End();
    build(u"After"_s);
    Start();
    EXPECT_EQ(log.filter(u"введено"_s) + log.filter(u"нет места"_s), QStringList()) << "nobody has entered anything";
}

// A project that somebody saves at a workstation holds their entries. They stay entries all the same, and one that was
// taken back later isn't found again in the file.
TEST_F(KeptValues, AnEntryStaysOneWhenTheProjectIsSavedWithIt) {
    Build(works);
    Start();
    Set(u"K1.Mill.Fan.Load"_s, u"42"_s);
    Set(u"K1.Mill.Pump.Load"_s, u"22"_s);
    const QByteArray image = served->Project().Save();
    keeper->BeforeSave(image, *std::make_unique<TFileWriter>());
    WriteDiskFile(file, image);
    Set(u"K1.Mill.Pump.Load"_s, u"0"_s);
    End();
    Start();
    EXPECT_EQ(Value(u"K1.Mill.Fan.Load"_s), u"42"_s);
    EXPECT_EQ(Value(u"K1.Mill.Pump.Load"_s), u"0"_s);
    EXPECT_FALSE(served->Project().IsNewBuild);
    End();
    EXPECT_TRUE(log.isEmpty()) << Log();
    Build(works + u"  aggregate New (20)\n"_s);
    Start();
    EXPECT_TRUE(served->Project().IsNewBuild);
    EXPECT_EQ(Value(u"K1.Mill.Fan.Load"_s), u"42"_s);
}

// The running project may have other fields than the one on the disk, with which a restart begins.
TEST_F(KeptValues, OutliveAnEditThatNobodySaved) {
    Build(
        uR"(controller K1 upper
  aggregate A
    Fan : PFBData
      @field On Bool Уставка
      @field Speed Float Уставка
    Mill : PFBData
      @field Speed Float Уставка
    Pump : PFBData
      @field On Bool
    Switches : PLCnt
      >1 = A.Fan.On)"_s);
    Start();
    Set(u"K1.A.Fan.Speed"_s, u"80"_s);
    Keep();
    TFieldsDataBuff package;
    package.AddRaw(Block(u"K1.A.Switches"_s).GlobalId(), 1,
                   served->Project().TextToFieldRef(served->Project().Dev(1), u"A.Pump.On").Raw());
    served->Execute(package);
    EXPECT_EQ(Value(u"K1.A.Fan.LCnt_On"_s), u"gone"_s);
    Set(u"K1.A.Fan.Speed"_s, u"90"_s);
    Set(u"K1.A.Mill.Speed"_s, u"12"_s);
    End();
    Start();
    EXPECT_EQ(Value(u"K1.A.Fan.Speed"_s), u"90"_s);
    EXPECT_EQ(Value(u"K1.A.Mill.Speed"_s), u"12"_s);
}

TEST_F(KeptValues, OfAnHourThatNobodyKnowsBeginAnew) {
    Build(works);
    Start();
    Set(u"K1.Mill.Motor.OnTime_SSF"_s, u"0.5"_s);
    Set(u"K1.Mill.Fan.Hours"_s, u"7"_s);
    End();
    SetAge(-7200);  // the clock has been put back
    Start();
    EXPECT_EQ(Value(u"K1.Mill.Motor.OnTime_SSF"_s), u"0"_s);
    EXPECT_EQ(Value(u"K1.Mill.Fan.Hours"_s), u"7"_s);
}

// The plant's old server left bare numbers.
TEST_F(KeptValues, WithoutNamesFitTheProjectWhoseTheyAre) {
    Build(works);
    Start();
    Set(u"K1.Mill.Fan.Load"_s, u"42"_s);
    Set(u"K2.Store.Silo.Load"_s, u"3"_s);
    const QByteArray settings = WriteSettingsImage(served->Project(), false);
    served.reset();
    WriteWholeFile(Settings(), settings);
    Start();
    EXPECT_EQ(Value(u"K1.Mill.Fan.Load"_s), u"42"_s);
    EXPECT_EQ(Value(u"K2.Store.Silo.Load"_s), u"3"_s);
    EXPECT_TRUE(log.isEmpty()) << Log();
}

TEST_F(KeptValues, AreLeftToTheServerThatRunsThePlant) {
    Build(works);
    Start();
    Set(u"K1.Mill.Fan.Load"_s, u"42"_s);
    End();
    const QByteArray settings = ReadDiskFile(Settings());
    Build(QString(works).replace(u"@field Load"_s, u"@field Weight"_s).remove(u"      .Load = 5\n"_s));
    const QStringList files = QDir(folder.path()).entryList(QDir::Files);
    Start(true);
    EXPECT_TRUE(log.join(u'\n').contains(u"K1.Mill.Fan.Load = 42")) << "a trial shows what the new build would lose";
    Set(u"K1.Mill.Fan.Weight"_s, u"1"_s);
    End();
    EXPECT_EQ(ReadDiskFile(Settings()), settings);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), files);
}

TEST_F(KeptValues, AfterALongStopNothingReturnsThatCouldSetAMachineGoing) {
    Build(
        uR"(controller K1 upper
  aggregate A
    Line : PFBData
      @field Run Bool Уставка
      @field Limit Float Уставка
      @field Tons Float Сохраняемый статус
      @field Speed Word
      .Limit = 5
    Heat : PPID
      .KP = 2
    Fan : PMotor
    Hand : PMotor
      .BaseMode = 3
    Ramp : PIAOut
      .XBmax = 100
      .TM = 1000
      >SP = A.Line.Limit
      >AO = A.Line.Speed
    Damper : PAsp
    Fuel : PPIDLow)"_s);
    const struct {
        QString Field, Entered, Project;
        bool SetsGoing;
    } cases[] = {
        {u"K1.A.Line.Run"_s, u"True"_s, u"False"_s, true},
        {u"K1.A.Line.Limit"_s, u"42"_s, u"5"_s, false},
        {u"K1.A.Line.Tons"_s, u"7"_s, u"0"_s, false},
        {u"K1.A.Heat.EdValOP"_s, u"100"_s, u"0"_s, true},
        {u"K1.A.Heat.KP"_s, u"3"_s, u"2"_s, false},
        {u"K1.A.Fan.SaveMode"_s, u"1"_s, u"0"_s, false},  // by hand, and so off
        {u"K1.A.Hand.SaveMode"_s, u"4"_s, u"0"_s, true},  // handed to a program
        {u"K1.A.Ramp.Cmd"_s, u"52428"_s, u"0"_s, false},
        {u"K1.A.Damper.PV"_s, u"1000"_s, u"0"_s, true},
        {u"K1.A.Fuel.OP"_s, u"40"_s, u"0"_s, true},
    };
    for (const int secondsOff : {170, 190, 30 * 86400})
        for (const bool isSaved : {false, true}) {
            Start();
            for (const auto& c : cases) Set(c.Field, c.Entered);
            for (const auto& [block, field] : {std::pair(u"K1.A.Damper"_s, u"PV"_s), {u"K1.A.Fuel"_s, u"OP"_s}})
                Block(block).KeepField(Block(block).FieldNumberByName(field));  // as they do in their first cycle
            const QByteArray image = served->Project().Save();
            if (isSaved) keeper->BeforeSave(image, *std::make_unique<TFileWriter>());
            End();
            const QByteArray built = ReadDiskFile(file);
            if (isSaved) WriteDiskFile(file, image);
            SetAge(secondsOff);
            Start();
            const bool isLong = secondsOff > 180;
            for (const auto& c : cases)
                EXPECT_EQ(Value(c.Field), isLong && c.SetsGoing ? c.Project : c.Entered) << c.Field.toStdString();
            for (const auto& c : cases)
                EXPECT_EQ(log.join(u'\n').contains(c.Field), isLong && c.SetsGoing) << c.Field.toStdString() << '\n'
                                                                                    << Log();
            for (int cycle = 0; cycle < 2; ++cycle)
                served->Step(Now());  // in the first, a controller becomes the master
            EXPECT_EQ(Value(u"K1.A.Line.Speed"_s).toInt() < 1000, isLong) << "the ramp begins anew";
            WriteDiskFile(file, built);
            QFile::remove(Settings());
        }
}

// The form of the first version that plants have. A later one must read it too, or its update costs them what people
// have set.
TEST_F(KeptValues, AreReadFromTheFirstFormOfTheFile) {
    Build(u"controller K1 upper\n  aggregate A\n    Io : PFBData\n      @field Sp Float Уставка\n    M : PMotor"_s);
    WriteWholeFile(
        Settings(),
        QByteArray::fromBase64(
            "AVNYUQGocGRYAQQAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA5yx35yKm5kCnDt8mAAAAAAFTWFEBqHBkWAAAAAAAAAAA"
            "AAAqQgABcwAAAAAAAJd4AWNhYGBgAmJvQ0YGdjCbC0j65JcHJ5alOueVMAN5DLwQoaDU4tQS5/xSqCgLUNTbUM+RiYGNgRHIBmkH"
            "8fU885kZhIBCTGCTgwvYgBJgpns+SB1QOVShLwtQFQhyAEVAFvrmp6SCXMMAAMiKEssAAAAAAAAAAAEAAACbo5UThwAAAE5TWFEU"
            "jbOX"));
    Start();
    EXPECT_EQ(Value(u"K1.A.Io.Sp"_s), u"42.5");
    EXPECT_EQ(Value(u"K1.A.M.SaveMode"_s), u"1");
}
