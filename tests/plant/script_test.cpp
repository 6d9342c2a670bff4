// A CSV script plays a morning into a project; the SQL writer says when its figures are due.
#include <gtest/gtest.h>

#include "base/disk_file.h"
#include "blocks/data/script_player.h"
#include "blocks/data/sql_writer.h"
#include "ports/line_plant.h"
#include "support/served_plant.h"

namespace {

constexpr int minute = 6000;

const QString millText =
    uR"(
    Mill : PFBData
      @field Feed Float Уставка
      @field Cars Byte Уставка
      @field Runs Bool Уставка
      @field Note Str Уставка)"_s;

struct TMillPlant : TLinePlant {
    using TLinePlant::TLinePlant;
    QString Shown(const QString& field) {
        const TFB& mill = Block<TFB>(u"Mill"_s);
        return mill.FieldValueText(mill.FieldNumberByName(field));
    }
    void Set(const QString& field, const QString& value) {
        TFB& mill = Block<TFB>(u"Mill"_s);
        SetFieldFromText(mill, mill.FieldNumberByName(field), value);
    }
};

struct Script : testing::Test {
    ~Script() override { SetTimeScale(0); }
    QString Text(const QString& csv) const {
        WriteWholeFile(file, To1251(csv));
        return millText + u"\n    Play : PFBSimulator\n      .Delimeter = 2\n      .FileName = "_s + Quoted(file);
    }
    // Without the block's name, the file's, and the line that announces each row.
    QString Told(QStringList messages) const {
        messages.removeIf([](const QString& text) { return text.contains(u"выполняем строку"); });
        return messages.join(u'\n').remove(u"K1.A.Play - "_s).replace(file, u"F"_s);
    }

    const QTemporaryDir folder;
    const QString file = folder.filePath(u"morning.csv"_s);
};

const QString faultyScript =
    uR"(Время;Mill.Feed;Mill.Cars;Mill.Gone;Mill.Runs
0:00:01;REL;250
0:00:02;1;REL;;;7
0:00:01;1;10;5;да
полдень;x;-1
TIMESCALE=4
TIMESCALE=быстро)"_s;

}  // namespace

TEST_F(Script, PlaysAMorning) {
    TMillPlant plant(Text(uR"(

Время;Mill.Feed;Mill.Cars;Mill.Runs;Mill.Note;CanImit
0:00:10;5,5;3;true;"Пуск; ""холодный""";запрещена
0:30:00;REL
1:00:00;-0.5;;F

TIMESCALE=2,5;1
2:00:00;ABS
timescale=0
3:00:00;40
stop;;9)"_s) + QString(millText).replace(u"Mill"_s, u"Spare"_s));
    const auto run = [&](int ticks) {
        plant.Step(ticks);
        for (int rows = 0; rows < 3; ++rows) plant.Step(0);
    };
    run(0);
    run(999);
    EXPECT_EQ(plant.Shown(u"Feed"_s), u"0"_s);
    run(1);
    EXPECT_EQ(plant.Shown(u"Feed"_s) + plant.Shown(u"Runs"_s) + plant.Shown(u"Note"_s), u"5.5TrueПуск; \"холодный\""_s);
    EXPECT_FALSE(plant.Project.Dev(1)->CanImit);

    // The names come to stand for other fields; the script keeps its place.
    plant.Block<TFB>(u"Mill"_s).SetName(u"Old"_s);
    plant.Block<TFB>(u"Spare"_s).SetName(u"Mill"_s);
    plant.Set(u"Feed"_s, u"5.5"_s);
    plant.Project.InitAllRefs();
    run(60 * minute - 1000);
    EXPECT_EQ(plant.Shown(u"Feed"_s) + plant.Shown(u"Runs"_s), u"6False"_s);

    run(24 * minute);  // an hour of the script
    run(60 * minute - 1);
    EXPECT_EQ(plant.Shown(u"Feed"_s), u"6"_s);
    run(1);
    EXPECT_EQ(plant.Shown(u"Feed"_s) + plant.Shown(u"Cars"_s), u"409"_s);
    EXPECT_EQ(Told(plant.Messages),
              u"Выполнение проекта остановлено по команде из K1.A.Play\nфайл имитации (F) выполнен до конца"_s);
}

TEST_F(Script, TellsEachFaultOnceAndGoesOnAndACheckFindsTheSame) {
    const QString faults =
        uR"(не удалось найти ссылку Mill.Gone из колонки 4 файла F
в строке 3 значений (5) больше, чем колонок (4)
в строке 4 время (0:00:01) меньше предыдущего
ошибка при установке значения 10 из строки 4 в переменную Mill.Cars типа байт
ошибка при установке значения да из строки 4 в переменную Mill.Runs типа логическое
TimeStrToTime - 'полдень' в строке 5 не является временем
ошибка при установке значения x из строки 5 в переменную Mill.Feed типа вещественное
в строке 7 неверный масштаб времени: 'быстро' не является числом)"_s;
    TMillPlant plant(Text(faultyScript));
    auto& player = plant.Block<TFBSimulator>(u"Play"_s);
    EXPECT_TRUE(player.CheckConfig().endsWith(u"при запущеннм проекте"));
    {
        const TScoped designer(plant.Project.NodeRole, nrNone);
        const TTickSource clock = TickSource;
        EXPECT_EQ(Told(player.CheckConfig().split(u"\r\n"_s)), faults);
        EXPECT_TRUE(TickSource == clock && plant.Shown(u"Cars"_s) == u"0");
        const TScoped commas(player.Delimeter, ckComma);
        EXPECT_TRUE(player.CheckConfig().contains(u"разделитель <,>, а анализ показал, что разделитель <;>."));
    }
    for (int cycles = 0; cycles < 20; ++cycles) plant.Step(100);
    SetTimeScale(0);
    EXPECT_EQ(Told(plant.Messages), faults + u"\nфайл имитации (F) выполнен до конца"_s);
    EXPECT_EQ(plant.Shown(u"Feed"_s) + u' ' + plant.Shown(u"Cars"_s), u"2 249"_s);
}

TEST_F(Script, StopInTheFirstRowEndsTheServerInGoodOrder) {
    TServedPlant plant((u"controller K1\n  aggregate A"_s + Text(u"Время;Mill.Cars\nSTOP;1"_s)).toUtf8());
    EXPECT_TRUE(Until([&] { return plant.Server.state() == QProcess::NotRunning; }));
    EXPECT_TRUE(plant.Server.exitStatus() == QProcess::NormalExit && plant.Server.exitCode() == 0);
}

TEST(SqlWriter, FiresOnceForEachOccasionAndRestartsItsSums) {
    TMillPlant plant(millText +
                     uR"(
      @field Event Bool Уставка
      @field Enable Bool Уставка
      .Runs = True
    Hours : POnTime
      >1 = A.Mill.Runs
    Idle : PSQLWriter
      >Event = A.Mill.Event
    Writer : PSQLWriter
      >Event = A.Mill.Event
      >Enable = A.Mill.Enable
      >3 = A.Mill.OnTime_Runs
      >4 = A.Mill.Feed)"_s);
    int calls = 0;
    const TScoped executor(SqlExecutor, [&calls](const TSQLWriter&) { ++calls; });
    auto& writer = plant.Block<TSQLWriter>(u"Writer"_s);
    plant.Set(u"Event"_s, u"True"_s);
    for (int cycles = 0; cycles < 4; ++cycles) plant.Step(minute);
    EXPECT_EQ(calls, 0);
    EXPECT_NE(plant.Shown(u"OnTime_Runs"_s), u"0"_s);
    plant.Set(u"Enable"_s, u"True"_s);
    plant.Step();
    EXPECT_EQ(plant.Shown(u"OnTime_Runs"_s), u"0"_s);
    plant.Step();
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(plant.Block<TFB>(u"Idle"_s).Ok);

    writer.ExecCond = TSQLWriter::OnInterval;
    for (int cycles = 0; cycles < 13; ++cycles) plant.Step(10 * minute);
    EXPECT_EQ(calls, 3);
    writer.ExecCond = TSQLWriter::OnTimer;
    plant.Step(minute);
    EXPECT_EQ(calls, 3);
    writer.TimerSet = 1;
    EXPECT_TRUE(plant.Until([&] { return calls == 4; }));

    writer.SQLObjName = u"MILL"_s;
    writer.DataFields = u"HOURS, \"Подача, т\""_s;
    EXPECT_EQ(writer.CheckConfig(), QString());
    writer.DataFields += u" THIRD"_s;
    EXPECT_TRUE(writer.CheckConfig().endsWith(u"не соответствует количеству параметров."));
}
