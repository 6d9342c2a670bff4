// What scenarios cannot say of modules: the project check, the engineer's lists, and a bus under abuse.
#include <gtest/gtest.h>

#include <QRandomGenerator>

#include "base/format.h"
#include "base/scoped.h"
#include "blocks/modules/dcon_bus.h"
#include "blocks/modules/isa_boards.h"
#include "engine/cycle_hooks.h"
#include "engine/line_work.h"
#include "engine/registry.h"
#include "plant/master.h"
#include "ports/line_plant.h"
#include "ports/null_modem.h"
#include "support/free_port.h"

namespace {

// Each item is a module's type and its settings: "BoolInp .UnitNo=3". They become M1, M2 and so on, on the dispatcher
// D, which is written in the same way.
QString Rack(const QString& dispatcher, const QStringList& modules) {
    const auto lines = [](const QString& item) {
        return QString(item)
            .replace(u" ."_s, u"\n      ."_s)
            .replace(u" @"_s, u"\n      @"_s)
            .replace(u" >"_s, u"\n      >"_s)
            .replace(u'=', u" = "_s);
    };
    QString text = u"\n    D : PFBDisp"_s + lines(dispatcher);
    for (int n = 1; const QString& module : modules)
        text += Format(u"\n    M%d : PFBIO%s\n      >Disp = A.D", n++, lines(module));
    return text;
}

void ExpectFindings(TFB& fb, const QStringList& wanted) {
    const QString text = fb.CheckConfig();
    const QStringList found = text.split(u"\r\n"_s, Qt::SkipEmptyParts);
    ASSERT_EQ(found.size(), wanted.size()) << text.toStdString();
    for (qsizetype i = 0; i < found.size(); ++i) EXPECT_TRUE(found[i].contains(wanted[i])) << found[i].toStdString();
}

// Two buses. The first has every kind of module, two of them on address 1.
QString BusyBus(bool checksum) {
    return Rack(Format(u"7188 >Port=A.Line .UseCheckSum=%d", int(checksum)),
                {u"BoolInp @model 7044 .UnitNo=1"_s, u"BoolOut @model 7044 .UnitNo=1 .MaxWatchDog=30"_s,
                 u"FltInp @model 7033 .UnitNo=2 .Prop1=4"_s, u"FltInp @model 7017 .UnitNo=3 .Channels=2"_s,
                 u"BoolInp @model 7012 .UnitNo=4"_s, u"FltOut @model 7021 .UnitNo=5"_s}) +
           u"\n    Line : PCrossPort\n    Other : PFBDisp7188"_s;
}

QByteArray SoundAnswer(const QByteArray& command) {
    if (command.startsWith("~**")) return {};
    if (command.startsWith('~')) return '!' + command.mid(1, 2);
    const std::pair<QByteArray, QByteArray> answers[] = {
        {"@01", ">0005"}, {"#02", ">+012.34-005.00+1,5"}, {"$03A", ">7FFF8000"}, {"@04DI", "!0400001"}};
    for (const auto& [asked, answer] : answers)
        if (command == asked) return answer;
    return ">";
}

class TAnsweredBus : public TLinePlant {
public:
    explicit TAnsweredBus(bool checksum) : TLinePlant(BusyBus(checksum)), checksum(checksum) {}

    void Run(int cycles, const std::function<void(QByteArray&)>& damage = {}) {
        for (; cycles > 0; --cycles) {
            Answer(damage);
            Step();
        }
    }

    int Answer(const std::function<void(QByteArray&)>& damage = {}) {
        int answers = 0;
        for (const QByteArray& line : std::exchange(Peer.Sent, {})) {
            QByteArray answer = SoundAnswer(line.chopped(checksum ? 3 : 1));
            if (answer.isEmpty()) continue;
            answer = DconLine(answer, checksum);
            if (damage) damage(answer);
            Peer.Incoming.push_back(answer);
            ++answers;
        }
        return answers;
    }

    TFarEnd& Peer = Block<TCrossPort>(u"Line"_s).FarEnd.emplace();
    TFBDisp7188& Bus = Block<TFBDisp7188>(u"D"_s);

private:
    bool checksum;
};

}  // namespace

TEST(Dispatchers, NameWhatIsSetUpWrongly) {
    const struct {
        QString Dispatcher;
        QStringList Modules, Findings;
    } cases[] = {
        {u"7188 .Main8000=1 .UseCheckSum=1"_s,
         {u"BoolInp .Speed=9600"_s, u"BoolOut .Speed=1200"_s, u"FltInp .UnitNo=1"_s},
         {u"одинаковую скорость"_s, u"нельзя одновременно"_s}},
        {u"8000"_s, {u"BoolInp @model 8042"_s, u"BoolOut @model 8042"_s, u"BoolInp @model 8040 .UnitNo=1"_s}, {}},
        {u"8000"_s,
         {u"FltInp"_s, u"BoolInp .UnitNo=8"_s, u"BoolInp"_s, u"BoolInp @model 8051 .Prop1=2"_s},
         {u"только логический"_s, u"номер слота (0-7)"_s, u"тип платы"_s, u"номер группы"_s}},
        {u"8000"_s,
         {u"BoolInp @model 8051"_s, u"BoolInp @model 8052"_s, u"BoolOut @model 8042"_s,
          u"BoolOut @model 8055 .UnitNo=2"_s},
         {u"(дубликатный) номер слота (0)"_s, u"(0) или тип платы (8042)"_s, u"Для слота 2 (8055)"_s}},
        {u"8017"_s, {u"FltOut"_s, u"FltInp .UnitNo=7"_s, u"FltInp .UnitNo=7"_s}, {u"только УСО АЦП"_s, u"слота (7)"_s}},
        {u"DO32 upper"_s, {}, {u"только на НУ"_s}},
        {u"A821"_s, {u"FltOut"_s, u"RealInp .UnitNo=1"_s}, {u"для A821 не может быть типа"_s, u"должен быть 0"_s}},
        {u"P48D .PetType=3"_s,
         {u"BoolInp .UnitNo=9"_s, u"BoolOut .UnitNo=9"_s, u"BoolOut .UnitNo=10"_s},
         {u"(сейчас оба 9)."_s, u"для PET-72DIO должен быть от 1 до 9, а не 10"_s}},
        {u"DI32"_s, {u"FltInp .UnitNo=3"_s}, {u"для DI32-5 D00 должен быть 5"_s}},
        {u"7122 .AclType=5"_s, {}, {}},
        {u"7122 .AclType=5 .BaseAddr=708"_s, {}, {u"для ACL-712x 120 DIO должен быть кратен $20"_s}},
        {u"AI16"_s, {u"FltInp .Prop1=8"_s, u"FltInp .Prop1=16"_s}, {u"дочерних AIMUX"_s, u"разные типы ФБ"_s}},
        {u"AI16"_s,
         {u"BoolOut"_s, u"FltInp .UnitType=2 .UnitNo=16"_s, u"FltInp .UnitType=2 .UnitNo=17"_s},
         {u"Один из ФБ АЦП"_s, u"нельзя иметь"_s, u"AIMUX-32C должен быть от 1 до 16, а не 17"_s}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Dispatcher.toStdString());
        TLinePlant plant(Rack(c.Dispatcher, c.Modules), true);
        ExpectFindings(plant.Block<TFB>(u"D"_s), c.Findings);
        ExpectFindings(*plant.Block<TFB>(u"D"_s).MakeWorkingCopy(), c.Findings);
    }
}

TEST(Dispatchers, ProposeModulesThatPassTheirOwnCheck) {
    const std::pair<QString, QString> boards[] = {{u"A821"_s, u"I0 O0 A0 U0"_s},
                                                  {u"P48D .PetType=3"_s, u"O1 O2 O3 I4 I5 I6 O7 O8 O9"_s},
                                                  {u"7122 .AclType=1"_s, u"O1 O2 O3"_s},
                                                  {u"DO32"_s, u"O1 O2 O3 O4"_s},
                                                  {u"DI32"_s, u"I1 I2 I3 I4 A5"_s},
                                                  {u"U96"_s, u"O1 O2 O3 O4 O5 O6 I7 I8 I9 I10 I11 I12 A13"_s},
                                                  {u"AI16"_s, u"A0 U0 A1"_s}};
    for (const auto& [dispatcher, wanted] : boards) {
        SCOPED_TRACE(dispatcher.toStdString());
        TLinePlant plant(Rack(dispatcher, {}), true);
        auto& board = plant.Block<TFBDispISA>(u"D"_s);
        QStringList made;
        board.CreateDefaultModules([&](TModuleType type, int unitNo) -> TFBIO& {
            made << QChar(u" IOAU"[type]) + QString::number(unitNo);
            TAgr& rack = *board.Aggregate();
            auto& module = static_cast<TFBIO&>(*rack.AddMember(
                CreateRegisteredFB(*board.Device(), {board.AgrNo, rack.ChildCount() + 1}, {fkModule, type})));
            module.InitFields();
            module.UnitNo = quint8(unitNo);
            board.AddModule(module);
            return module;
        });
        EXPECT_EQ(made.join(u' '), wanted);
        ExpectFindings(board, {});
        for (const TFBIO* module : board.Modules()) {
            if (module->Type != ioAI) continue;
            EXPECT_NE(board.UnitTypeList(module).TextOf(module->UnitType), QString());
            EXPECT_EQ(module->Prop1, board.Prop1Values(*module).Default);
            EXPECT_EQ(module->Prop2, board.Prop2Values(*module).Default);
            if (board.MaxChannels(*module) > 1) {
                EXPECT_EQ(module->Channels, module->Prop1);
            }
        }
    }
}

TEST(Dispatchers, OfferTheirAddressesAndKinds) {
    const struct {
        QString Dispatcher, KindField, Kind;
        size_t Addresses, DefaultAt;
    } boards[] = {{u"A821"_s, {}, {}, 32, 2},
                  {u"P48D"_s, u"PetType"_s, u"PET-48DIO"_s, 512, 384},
                  {u"DO32"_s, {}, {}, 64, 17},
                  {u"U96 .AntiFlood=2"_s, u"AntiFlood"_s, u"2 мс"_s, 64, 17},
                  {u"AI16 .AType=3"_s, u"AType"_s, u"AI16-5A-4"_s, 64, 21},
                  {u"7122"_s, u"AclType"_s, u"ACL-7122 144 DIO"_s, 128, 48}};
    for (const auto& b : boards) {
        SCOPED_TRACE(b.Dispatcher.toStdString());
        TLinePlant plant(Rack(b.Dispatcher, {}), true);
        auto& board = plant.Block<TFBDispISA>(u"D"_s);
        ASSERT_EQ(board.BaseAddrValues().Items.size(), b.Addresses);
        EXPECT_EQ(board.BaseAddrValues().Items[b.DefaultAt].Value, board.BaseAddr);
        const TBoardKinds kinds = board.BoardKindValues();
        ASSERT_EQ(kinds.Field, b.KindField.isEmpty() ? nullptr : board.FieldAddr(board.FieldNumberByName(b.KindField)));
        EXPECT_EQ(kinds.Choices.TextOf(kinds.Field ? *kinds.Field : 0), b.Kind);
    }
}

TEST(Modules, NameTheirModelOnAFormWithoutJoiningTheBus) {
    TLinePlant plant(Rack(u"7188"_s, {u"FltOut @model 7024 .Prop1=6"_s}));
    const TFBPtr copy = plant.Block<TFB>(u"M1"_s).MakeWorkingCopy();
    const auto shown = [&](QStringView field) {
        const int n = copy->FieldNumberByName(field);
        return copy->ValueName(n, copy->FieldValue(n));
    };
    EXPECT_EQ(shown(u"UnitType"), u"7024"_s);
    EXPECT_EQ(shown(u"Prop1"), u"4-20 ma"_s);
    copy->InitRefs();
    EXPECT_EQ(plant.Block<TFBDisp>(u"D"_s).ModuleCount(), 1);
}

TEST(Dispatchers, NameChannelsAndRanges) {
    {
        TLinePlant plant(Rack(u"8000"_s, {u"BoolInp @model 8040 .Prop1=1 .ChanNames=\"Run\""_s}));
        auto& upperHalf = plant.Block<TFBIO>(u"M1"_s);
        EXPECT_EQ(upperHalf.FieldName(240), u"DI32"_s);
        EXPECT_EQ(upperHalf.FieldAddr(239), nullptr);
        ExpectFindings(upperHalf, {u"не для всех 16 каналов, а только для 1"_s});
    }
    TLinePlant plant(
        Rack(u"AI16 .AType=1 .Amp1=0x40"_s, {u"FltInp @model AI16-5A"_s, u"FltInp @model AIMUX-32C-2 .UnitNo=4"_s}));
    auto& board = plant.Block<TFBDispAI16>(u"D"_s);
    EXPECT_EQ(plant.Block<TFBIO>(u"M1"_s).ChannelName(4), QString());
    EXPECT_EQ(plant.Block<TFBIO>(u"M1"_s).ChannelName(5), u"AI5"_s);
    const TModuleChoices ranges = board.Prop2Values(plant.Block<TFBIO>(u"M2"_s));
    EXPECT_EQ(ranges.TextOf(0), u"-1V  -  +1V"_s);
    EXPECT_EQ(ranges.TextOf(3), u"-125mV  -  +125mV"_s);
    EXPECT_EQ(board.BaseAddrValues().Items.at(1).Text, u"$010"_s);
    EXPECT_EQ(board.BaseAddrValues().Items.back().Text, u"$3F0"_s);
}

TEST(Modules, GiveTheirRangeToTheCheckOfPointsAndSimulators) {
    for (const QString& type : {u"PIAPoint"_s, u"PSimAP"_s}) {
        TLinePlant plant(
            Rack(u"8017"_s, {u"FltInp"_s}) +
            Format(u"\n    P : %s\n      >AIACP = A.M1.AI8\n      .ADMin = 24575\n      .ADMax = 40960", type));
        const QString text = plant.Block<TFB>(u"P"_s).CheckConfig();
        EXPECT_TRUE(text.contains(u"(24576)") && text.contains(u"(40959)")) << text.toStdString();
    }
}

TEST(Modules, ComeBackFromTheImageWithTheirChannels) {
    TLinePlant plant(Rack(u"7188"_s, {u"BoolInp @model 7053 .Inverse=2 .ChanNames=\"Run,Stop\" .FstChanNum=4"_s,
                                      u"FltInp @model 7017 .Prop1=1"_s}) +
                     u"\n    Lamp : PDPoint\n      >DI = A.M1.Stopi\n    P : PIAPoint\n      >AIACP = A.M2.AI3"_s);
    TProject copy;
    copy.Load(plant.Project.Save());
    EXPECT_EQ(copy.FindFBByPath(u"K1.A.Lamp")->RefTarget(1).Value, copy.FindFBByPath(u"K1.A.M1")->FieldAddr(254));
    EXPECT_EQ(copy.FindFBByPath(u"K1.A.M1")->FieldName(240), u"DI20"_s);
    EXPECT_EQ(copy.FindFBByPath(u"K1.A.P")->RefTarget(1).Storage, fdtWord);
    EXPECT_EQ(plant.Messages, QStringList());
}

TEST(Dcon, WritesEveryAnalogFormat) {
    const struct {
        int Format, Code;
        QByteArray Text;
    } cases[] = {{0, 0xABCD, "#050ABC"},     {1, 0, "#05+000.00"},     {1, 32768, "#05+050.00"},
                 {2, 0, "#0504.000"},        {3, 65535, "#0520.000"},  {4, 6554, "#0501.000"},
                 {5, 0, "#05+04.000"},       {8, 32767, "#05+10.000"}, {9, 65535, "#05+05.000"},
                 {10, -32768, "#05-05.000"}, {11, -256, "$059-0100"},  {11, 256, "$059+0100"}};
    TLinePlant plant(Rack(u"7188"_s, {u"FltOut @model 7021"_s}));
    auto& module = plant.Block<TFBIOFlt>(u"M1"_s);
    for (const auto& c : cases) {
        module.Prop1 = quint16(c.Format);
        module.Values[0] = quint16(c.Code);
        EXPECT_EQ(DconDataCommand(module, 5).Text, c.Text);
    }
}

TEST(Dcon, OutlivesMutatedAnswers) {
    for (const bool checksum : {false, true}) {
        TAnsweredBus plant(checksum);
        QRandomGenerator random(14);
        plant.Run(30'000, [&](QByteArray& bytes) {
            const QByteArray likely = "!>?+-.,0F\r";
            for (int n = random.bounded(3); n > 0; --n)
                bytes[random.bounded(int(bytes.size()))] =
                    random.bounded(2) ? likely[random.bounded(int(likely.size()))] : char(random.generate());
            if (random.bounded(8) == 0) bytes.insert(1, bytes.mid(1).chopped(1).repeated(random.bounded(9)));
            if (random.bounded(8) == 0) bytes.truncate(random.bounded(int(bytes.size())));
            if (random.bounded(8) == 0) bytes.append(random.bounded(3000), char(random.generate()));
        });
        EXPECT_GT(checksum ? plant.Bus.NChecksum : plant.Bus.NError, 100);

        plant.Block<TFBIO>(u"M2"_s).MaxWatchDog = 2500;
        plant.Run(3000);
        EXPECT_EQ(plant.Messages, QStringList());
        EXPECT_EQ(plant.Bus.NoDatas + plant.Bus.Errors + plant.Bus.TimeOuts + plant.Bus.WatchDogs + plant.Bus.NoServs,
                  0);
        EXPECT_EQ(plant.Block<TFBIOBool>(u"M1"_s).Word, 5);
        EXPECT_EQ(plant.Block<TFBIOBool>(u"M5"_s).Word, 1);
        const auto& codes = plant.Block<TFBIOFlt>(u"M3"_s).Values;
        EXPECT_EQ(std::vector<qint16>(codes.begin(), codes.begin() + 4), (std::vector<qint16>{123, -49, 2, 0}));
    }
}

// A pair of wires may give one more byte when a module lets go of it.
TEST(Dcon, TakesAnswersWithNoiseBehindThem) {
    TAnsweredBus plant(false);
    plant.Run(300, [](QByteArray& bytes) { bytes += '\xFF'; });
    EXPECT_EQ(plant.Bus.NoDatas, 0);
    EXPECT_EQ(plant.Block<TFBIOBool>(u"M1"_s).Word, 5);
}

TEST(Dcon, IsAsFastAsBeforeSoonAfterADisturbedAnswer) {
    TAnsweredBus plant(false);
    plant.Run(200);
    bool disturbed = false;
    plant.Run(100, [&](QByteArray& bytes) {
        if (bytes.startsWith(">000") && !std::exchange(disturbed, true)) bytes[2] = 'g';
    });
    ASSERT_TRUE(disturbed);
    int answers = 0;
    for (int cycle = 0; cycle < 100; ++cycle) {
        answers += plant.Answer();
        plant.Step();
    }
    EXPECT_GE(answers, 90);
}

// A cycle of the served plant lasts a tenth of a second.
TEST(Dcon, AsksItsModulesBetweenTheCyclesToo) {
    TAnsweredBus plant(false);
    plant.Run(50);
    const auto& input = plant.Block<TFBIO>(u"M3"_s);
    int answers = 0;
    const auto runCycles = [&](int cycles, bool arrived) {
        for (int tick = 1; tick <= cycles * 10; ++tick) {
            if (arrived) answers += plant.Answer();
            if (tick % 10 == 0) {
                plant.Step();
                EXPECT_EQ(bool(input.DataArrived), arrived);
            } else {
                ++TSteppedClock::Tick;
                EXPECT_TRUE(DoLineWork());
            }
        }
    };
    runCycles(10, true);
    EXPECT_GE(answers, 95);
    plant.Peer.Incoming.clear();
    runCycles(3, false);
}

// What was on when the last server ended goes on, but nobody could stop what only the build before has named.
TEST(Dcon, SwitchesOffWhatANewBuildNoLongerNames) {
    for (const bool isNewBuild : {false, true}) {
        TLinePlant plant(
            Rack(u"7188 >Port=A.Line"_s, {u"BoolInp @model 7044 .UnitNo=1"_s, u"BoolOut @model 7044 .UnitNo=1"_s}) +
            u"\n    Line : PCrossPort\n    Fan : PMotor\n      >DO0 = A.M2.DO1\n    Conf : PFBDataConf"
            u"\n    Mill : PFBDataLinkRefRead\n      @link Mill\n      @field Run Bool\n      >DataConf = A.Conf"
            u"\n      >3 = A.M2.DO3"_s);
        plant.Project.IsNewBuild = isNewBuild;
        TFarEnd& module = plant.Block<TCrossPort>(u"Line"_s).FarEnd.emplace();
        const auto& inputs = plant.Block<TFBIOBoolInp>(u"M1"_s);
        for (int n = 0; n < 50 && !inputs.DataArrived; ++n) {
            plant.Step();
            for (const QByteArray& line : std::exchange(module.Sent, {}))
                module.Incoming.push_back(line.startsWith('@') ? ">0705\r" : "!01\r");
        }
        const auto& outputs = plant.Block<TFBIOBoolOut>(u"M2"_s);
        EXPECT_TRUE(outputs.Values[0]);
        EXPECT_TRUE(outputs.Values[2]) << "another plant writes it";
        EXPECT_EQ(bool(outputs.Values[1]), !isNewBuild);
    }
}

TEST(Dcon, GoesOnWhenTheAwaitedModuleMovesToAnotherBusAndBack) {
    TAnsweredBus plant(false);
    auto& module = plant.Block<TFBIOBoolInp>(u"M1"_s);
    plant.Run(100);
    for (int n = 0; n < 100 && module.PollState != plAwaited; ++n) plant.Run(1);
    ASSERT_EQ(module.PollState, plAwaited);
    const TFBAddr home = std::exchange(module.Refs[0], plant.Block<TFB>(u"Other"_s).AddrAs({}, 0));
    plant.Project.InitAllRefs();
    plant.Run(200);
    EXPECT_TRUE(module.Al_NoData);
    EXPECT_EQ(plant.Bus.NError + plant.Bus.NoDatas, 0);

    module.Refs[0] = home;
    plant.Project.InitAllRefs();
    plant.Run(100);
    EXPECT_FALSE(module.Al_NoData);
    EXPECT_EQ(plant.Block<TFBDisp>(u"Other"_s).WatchDogs, 0);
    EXPECT_EQ(plant.Messages, QStringList());
}

TEST(Dcon, AsksWhoeverIsAwayEachSecondHoweverBusyTheLineIs) {
    TAnsweredBus plant(false);
    int asked = 0;
    const auto isAway = [&](QByteArray& answer) {
        if (answer.startsWith("!05")) ++asked, answer.clear();
    };
    plant.Run(2000, isAway);
    asked = 0;
    plant.Run(1000, isAway);
    EXPECT_GE(asked, 9);
}

// Four inputs share a line that carries a command a tick: each is due two ticks after its last one and waits two more,
// so three are ready. The sums are whole numbers, and a mean that comes down from the start stops just short of one
// more.
TEST(Dcon, TellsHowManyModulesWaitAndForHowLong) {
    TAnsweredBus plant(false);
    for (TFBIO* module : plant.Bus.Modules()) module->MinNoServe = 0;
    plant.Run(800);
    EXPECT_EQ(plant.Bus.AveReady, 4);
    EXPECT_EQ(plant.Bus.AveWait, 30);
}

TEST(Dcon, CollectsTheAnswerToACommandThatWaitsForItsTurn) {
    TAnsweredBus plant(false);
    plant.Project.RefEditMode = true;
    plant.Bus.SendDebugStr = u"@04DI"_s;
    plant.Bus.ExecCommand(TFBDisp7188::FieldNo<&TFBDisp7188::SendDebugStr>());
    plant.Run(5);
    EXPECT_EQ(plant.Bus.RecvDebugStr, u"!0400001\r"_s);
}

TEST(LineWork, IsDoneByTheServerBetweenItsCycles) {
    struct TWorker : TLineWorker {
        void Ask() { AskForLineWork(); }
        void WorkOnLine() override {
            if (++Works == 50) Stop.Wake();
        }
        int Works = 0;
        TWaker Stop;
    } worker;
    int cycles = 0;
    const TScoped hook(CycleHook, std::function<void()>([&] {
                           ++cycles;
                           worker.Ask();
                       }));
    const auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    TServeOptions options;
    options.BasePort = FreePlantPort();
    TMasterServer server(project, options);
    server.Run(worker.Stop);
    EXPECT_LT(cycles, worker.Works);
}
