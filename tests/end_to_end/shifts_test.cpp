// A shift of an operator and one of an engineer: runner and screenwright as they are shipped, on a screen, with a
// master server, its archive and both databases. The test stands in for the sensors, and asks the server, the database
// and the files what came of each click.
#include <QDir>
#include <QTime>

#include "archive/arc_reader.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/text.h"
#include "blocks/register.h"
#include "end_to_end/desktop.h"
#include "support/built_image.h"
#include "support/served_plant.h"
#include "support/system_db.h"

namespace {

constexpr QStringView pumpHouse =
    uR"(project Motor
controller K1
  aggregate House "Насосная"
    Shifts : PShift
      @shift %s %s
      @shift %s %s
    Io : PFBData
      @field Run Bool Рабочие данные (RW)
      @field Dry Bool Уставка
      @field Level Word Уставка
    Pump : PMotor "Шламовый насос"
      .BaseMode = OnlyMan
      .CTm = 100
      >DO0 = House.Io.Run
      >S1 = House.Io.Run
    Rate : PFBInpFP "Задание"
      .XBH = 100
    Level : PIAPoint "Уровень"
      .XBmax = 100
      .ADMax = 100
      >AIACP = House.Io.Level
    Dry : PDPoint "Сухой ход"
      .AlarmIf = 2
      .AlarmLevel = 6
      .FilterTime = 0
      >DI = House.Io.Dry
)";

constexpr QStringView machineSettings =
    uR"([SOFTWARE\Velkor\QMV\Motor]
DefaultPrj=1
SearchAddress=127.0.0.1
PartnerPort=%d
MenuPath=Menu.mnu
ArcPath=archive
SysDbFileName=system.fdb
SysDbUser=SYSDBA
SQLInitStr=driver=QSQLITE;db=technological.db
ShowAlerter=1
AutoPopup=1
SetNewPos=1
[SOFTWARE\Velkor\Printers]
PdfFolder=printed
)";

constexpr QStringView menuFile =
    uR"(object TMenuItem
  object TStoredItem Caption = 'Меню'
    object TStoredItem Caption = 'Насосы' KadrName = 'Pumps.dk' end
    object TStoredItem Caption = 'Новое' KadrName = 'Новый кадр 1.dk' end
    object TStoredItem Caption = 'События' ProcIndex = 800 end
    object TStoredItem Caption = 'Отчет' ProcIndex = 700 end
    object TStoredItem Caption = 'Конец' ProcIndex = 1000 end
  end
end)";

constexpr QStringView pumpsFrame =
    uR"(object F: TForm_TechKadr
  Caption = 'Насосная' RefreshInterval = 100
  object Pump: TDataMotor Left = 20 Top = 20 FbName = 'K1.House.Pump' end
  object Rate: TDataInpFP Left = 120 Top = 20 FbName = 'K1.House.Rate' end
  object Level: TDataLabel Left = 320 Top = 20 FbName = 'K1.House.Level' ValueFormat = '0' end
  object Live: TRTTrend Left = 20 Top = 100 Width = 600 Height = 400 NamesList.Strings = ('K1.House.Level.XT') end
  object Past: THistTrend Left = 640 Top = 100 Width = 600 Height = 400 NamesList.Strings = ('K1.House.Level.XI') end
end)";

const QString strip = u"Система управления"_s;

QByteArray OutputOf(const QString& program, const QStringList& arguments) {
    TChildProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished(-1) && process.exitCode() == 0) << process.readAllStandardError().constData();
    return process.readAllStandardOutput();
}

// Whenever the test runs, it runs in the middle of a shift.
QByteArray PlantText() {
    const auto inHours = [now = QTime::currentTime()](int hours) {
        return now.addSecs(hours * 3600).toString(u"hh:00");
    };
    return Format(pumpHouse, inHours(-6), inHours(6), inHours(6), inHours(-6)).toUtf8();
}

class Shift : public TSystemDbTest {
protected:
    void SetUp() override {
        RegisterBlocks();
        OutputOf(SourcePath(u"tools/demo_databases"_s), {folder.path()});
        WriteWholeFile(Path(u"machine.conf"_s), Format(machineSettings, server.Client().BasePort).toUtf8());
        WriteWholeFile(Path(u"Menu.mnu"_s), To1251(menuFile));
        plant.Start();
        ASSERT_TRUE(Eventually([this] { return plant.Session() != nullptr; }));
        SetLevel(20);
    }

    QString Path(const QString& name) const { return folder.filePath(name); }
    QStringList Folders() const { return {u"--settings"_s, folder.path(), u"--data"_s, folder.path()}; }

    // ── The plant, through a connection of the test's own
    double Value(QStringView path) const {
        const auto& tags = plant.Session();
        Assert(tags && tags->Find(path) >= 0, path.toString());
        return tags->Value(tags->Find(path)).Number();
    }
    bool Becomes(QStringView path, double value) const {
        return Eventually([&] { return std::abs(Value(path) - value) < 0.5; });
    }
    void Set(QStringView path, double value) {
        const int tag = plant.Session()->Find(path);
        plant.WriteData(tag, TFieldValue::Of(plant.Session()->Info(tag).Kind, value));
        plant.Send();
        ASSERT_TRUE(Becomes(path, value)) << path.toString();
    }
    void SetLevel(int percent) {
        Set(u"K1.House.Io.Level", percent);
        ASSERT_TRUE(Becomes(u"K1.House.Level.XI", percent));
    }
    void WaitForTheArchive() const {
        const TDateTime now = Now();
        ASSERT_TRUE(Eventually([&] { return TArcReader(Path(u"archive/"_s)).GetArcBounds().To > now; }));
    }

    // ── The workstation
    void SignIn() {
        runner.emplace(desktop, u"runner"_s, Folders());
        runner->Click({u"Выбор сотрудника"_s, u"Иванов А. П."_s});
        runner->Click({{}, u"Петрова Е. С."_s});
        runner->Click({u"Выбор сотрудника"_s, u"Выбрать"_s});
        runner->See({strip, u"lbl_Employee"_s}, u"Петрова Е. С."_s);
    }
    void FromMenu(const QString& line) {
        runner->Click({strip, u"Меню"_s});
        runner->Click({{}, line});
    }
    void GoHome() {
        FromMenu(u"Конец"_s);
        runner->EndBy({u"Предупреждение"_s, u"Да"_s});
    }

    TServedPlant server{BuiltImage(PlantText()), u"Motor.QXP"_s, {u"--simulate"_s, u"--archive"_s, Path(u"archive"_s)}};
    TClientDataCache plant{server.Client()};
    TDesktop desktop;
    std::optional<TProgramOnScreen> runner;
};

class OperatorsShift : public Shift {
protected:
    void GiveOrders() {
        EXPECT_EQ(Value(u"K1.House.Pump.SSF"), 0);
        runner->Choose({frame, u"Pump"_s}, u"Включить"_s);
        ASSERT_TRUE(Becomes(u"K1.House.Pump.SSF", 1));
        runner->Click({frame, u"Rate"_s});
        runner->Retype(u"37"_s);
        runner->Keys(u"Return"_s);
        ASSERT_TRUE(Becomes(u"K1.House.Rate.EdVal", 37));
    }
    void WatchTheLevel() {
        for (const int level : {20, 80}) {
            SetLevel(level);
            runner->See({frame, u"Level"_s}, QString::number(level));
            runner->See({frame, u"Уровень(XT)"_s}, Format(u"*%d", level));
        }
        // The jump is an alarm, and its list would close a menu that opens at that moment.
        runner->See({u"Просмотр сообщений"_s, u"*Слишком быстрое*"_s});
    }
    // An alarm goes when it is over and answered, not before. It can be answered while a dialog locks the frames.
    void AnswerAnAlarm() {
        const TSought alarm{u"Просмотр сообщений"_s, u"*Сухой ход*"_s}, closeForm{u"Pump"_s, u"Отмена"_s};
        runner->Choose({frame, u"Pump"_s}, u"Детальная информация"_s);
        runner->See(closeForm);
        Set(u"K1.House.Io.Dry", true);
        runner->Click(alarm);
        runner->Click({alarm.In, u"btnAckCurMess"_s});
        runner->See(alarm);
        Set(u"K1.House.Io.Dry", false);
        runner->SeeNo(alarm);
        runner->Click(closeForm);
        runner->SeeNo(closeForm);
    }
    void LookBack() {
        WaitForTheArchive();
        runner->Choose({frame, u"Past"_s}, u"Загрузить архив"_s);
        runner->Click({u"Просмотр архива"_s, u"OK"_s});
        runner->See({frame, u"Уровень(XI)"_s}, u"*20*80*"_s);

        const QString archive = u"Технологический архив"_s;
        FromMenu(u"События"_s);
        for (const QString& event : {u"*Шламовый насос*Включить*"_s, u"*Задание*37*"_s, u"*Сухой ход*"_s})
            runner->See({archive, event});
        runner->Click({archive, u"Закрыть"_s});
    }
    QString PrintTheReport() {
        const QString reports = u"Отчетный период"_s;
        FromMenu(u"Отчет"_s);
        runner->Click({reports, u"Сменный отчет"_s});
        runner->Click({reports, u"Печать"_s});
        const auto printed = [this] { return QDir(Path(u"printed"_s)).entryInfoList({u"*.pdf"_s}); };
        EXPECT_TRUE(Eventually([&] { return !printed().isEmpty(); }));
        return printed().value(0).filePath();
    }

    const QString frame = u"Насосная"_s;
};

class EngineersShift : public Shift {
protected:
    void SetProperty(const QString& property, const QString& text) {
        designer->Click({inspector, property});
        designer->Retype(text);
        designer->Keys(u"Return"_s);
        designer->See({inspector, property}, text);
    }
    void Place(const QString& className, const QString& name, QPoint fromMiddle) {
        designer->Click({mainWindow, u"Технолог. эл-ты"_s});
        designer->Click({mainWindow, className});
        designer->Click({{}, u"frame"_s}, fromMiddle);
        designer->See({inspector, u"Name"_s}, className.mid(1) + u'1');
        SetProperty(u"Name"_s, name);
    }
    void PickBlock(const QStringList& way) {
        const QString picker = u"Выбор"_s;
        designer->Click({inspector, u"FbName"_s});
        designer->Click({inspector, u"EditBtn"_s});
        for (const QString& branch : way) {
            designer->Click({picker, branch});
            designer->Keys(u"plus"_s);
        }
        designer->Click({picker, u"OK"_s});
        designer->See({inspector, u"FbName"_s}, way.join(u'.'));
    }
    void FromDesignersMenu(const QString& menu, const QString& line) {
        designer->Click({mainWindow, menu});
        designer->Click({{}, line});
    }

    void DrawAndBind() {
        designer->Click({u"Менеджер проекта"_s, u"Создать новый кадр"_s});
        Place(u"TDataLabel"_s, u"Level"_s, {-100, -100});
        SetProperty(u"FbName"_s, u"K1.House.Level"_s);
        SetProperty(u"ValueFormat"_s, u"0"_s);
        designer->See({{}, u"Level"_s}, u"20"_s);
        Place(u"TDataMotor"_s, u"Pump"_s, {50, 50});
        PickBlock({u"K1"_s, u"House"_s, u"Pump"_s});
        FromDesignersMenu(u"Файл"_s, u"Сохранить кадр"_s);
    }
    void TuneThePump() {
        const QString form = u"Pump"_s;
        Set(u"SYSTEM.SecureMode", smTuning);
        FromDesignersMenu(u"Инструменты"_s, u"Тест кадра"_s);
        designer->Choose({u"Тест кадра"_s, u"Pump"_s}, u"Детальная информация"_s);
        designer->Click({form, u"Настройки"_s});
        designer->See({form, u"CTm"_s}, u"100"_s);
        designer->Click({form, u"CTm"_s});
        designer->Retype(u"250"_s);
        designer->Click({form, u"Сохранить"_s});
        ASSERT_TRUE(Becomes(u"K1.House.Pump.CTm", 250));
        designer->SeeNo({form, u"CTm"_s});
    }

    const QString mainWindow = u"Генератор технологических кадров"_s, inspector = u"Инспектор объектов"_s;
    std::optional<TProgramOnScreen> designer;
};

}  // namespace

TEST_F(OperatorsShift, FromHerNameToTheReportThatBearsIt) {
    WriteWholeFile(Path(u"Pumps.dk"_s), To1251(pumpsFrame));
    SignIn();
    FromMenu(u"Насосы"_s);
    ASSERT_NO_FATAL_FAILURE(GiveOrders());
    ASSERT_NO_FATAL_FAILURE(WatchTheLevel());
    ASSERT_NO_FATAL_FAILURE(AnswerAnAlarm());
    ASSERT_NO_FATAL_FAILURE(LookBack());
    const QString pdf = PrintTheReport();
    GoHome();

    const QString report = QString::fromUtf8(OutputOf(u"pdftotext"_s, {u"-layout"_s, pdf, u"-"_s})).simplified();
    EXPECT_TRUE(report.contains(u"Петрова Е. С.") && !report.contains(u"Иванов")) << report;
    EXPECT_TRUE(report.contains(QRegularExpression(u"Всего [1-9]"_s))) << "sums of the technological database";
    SystemDataClient.SetDbFileName(Path(u"system.fdb"_s));
    EXPECT_EQ(Column(u"SELECT EMPLOYEENAME FROM EMPLOYEE_ARCH JOIN EMPLOYEE USING (EMPLOYEEID)"_s),
              QStringList{u"Петрова Е. С."_s});
}

TEST_F(EngineersShift, FromAnEmptyProjectToAFrameOnTheWorkstation) {
    WriteWholeFile(Path(u"Works.kpr"_s), "[MAIN]\nPRJNAME=Works\n");
    designer.emplace(desktop, u"screenwright"_s, Folders() << Path(u"Works.kpr"_s));
    DrawAndBind();
    ASSERT_NO_FATAL_FAILURE(TuneThePump());
    FromDesignersMenu(u"Файл"_s, u"Сохранить"_s);
    designer->Click({mainWindow, u"Файл"_s});
    designer->EndBy({{}, u"Выход"_s});

    EXPECT_TRUE(From1251(ReadWholeFile(Path(u"Works.kpr"_s))).contains(u"KADR1=Новый кадр 1.dk"));
    const QByteArray project =
        OutputOf(ProgramPath(u"plant"_s), {u"show"_s, server.Folder.filePath(u"Motor.QXP"_s), u"--fields"_s});
    EXPECT_TRUE(project.contains("CTm = 250")) << "the tuning outlives the server";

    SetLevel(80);
    SignIn();
    FromMenu(u"Новое"_s);
    runner->See({{}, u"Level"_s}, u"80"_s);
    runner->Choose({{}, u"Pump"_s}, u"Включить"_s);
    EXPECT_TRUE(Becomes(u"K1.House.Pump.SSF", 1));
    GoHome();
}
