// The windows on the system database: the employee, the register and the groups of reports, printing, sets of trends.
#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QThread>
#include <QTimer>

#include "base/disk_file.h"
#include "frames/plant_source.h"
#include "frames/window/frame_window.h"
#include "runner/paperwork/employee_select.h"
#include "runner/paperwork/reports_manager.h"
#include "runner/paperwork/reports_register.h"
#include "runner/paperwork/reports_select.h"
#include "runner/trend_sets/look_graph.h"
#include "startup/plant_link.h"
#include "startup/program.h"
#include "support/served_plant.h"
#include "support/system_db.h"
#include "trends/trend.h"

namespace {

TDateTime May(int day, int hour, int minute = 0) {
    return JoinDateTime({2024, 5, day, hour, minute});
}

TShiftList Shifts(std::initializer_list<std::pair<int, int>> hours) {
    TShiftList shifts;
    for (const auto& [begin, end] : hours) shifts.Add({begin / 24.0, end / 24.0});
    return shifts;
}

struct Paperwork : TSystemDbTest {
    Paperwork() { RegisterStandardClasses(); }

    // Acts once in the next dialog that opens.
    template <class T = QDialog>
    void InDialog(std::function<void(T&)> act) {
        auto* watch = new QTimer(&watches);
        QObject::connect(watch, &QTimer::timeout, [watch, act] {
            auto* dialog = dynamic_cast<T*>(QApplication::activeModalWidget());
            if (!dialog) return;
            watch->stop();
            act(*dialog);
        });
        watch->start(1);
    }
    static void Do(const QWidget& window, const char* action) {
        window.findChild<QAction*>(QLatin1StringView(action))->trigger();
    }
    static void Press(const QWidget& window, const char* button) {
        window.findChild<QAbstractButton*>(QLatin1StringView(button))->click();
    }
    template <class TRow>
    static QString Names(const TRowsGrid<TRow>* grid) {
        QStringList names;
        for (const TRow& row : grid->Rows()) names << row.Name;
        return names.join(u' ');
    }

    QString Template(const QString& name, const QByteArray& text, int day = 1) const {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly | QFile::Unbuffered) && file.write(text) > 0);
        file.setFileTime(ClockOfMoment(May(day, 12)).addMSecs(700), QFile::FileModificationTime);
        return file.fileName();
    }
    void TakeDbAway() const { SystemDataClient.SetDbFileName(folder.filePath(u"gone/system.fdb"_s)); }

    QObject watches;
};

TEST_F(Paperwork, TheShiftIsTheOneThatHoldsTheMoment) {
    const struct {
        TShiftList List;
        TDateTime Moment, From, To;
    } cases[] = {{Shifts({{8, 20}, {20, 8}}), May(2, 21), May(2, 20), May(3, 8)},
                 {Shifts({{8, 20}, {20, 8}}), May(3, 2), May(2, 20), May(3, 8)},
                 {Shifts({{8, 16}, {16, 0}}), May(2, 17), May(2, 16), May(3, 0)},
                 {Shifts({{8, 8}}), May(2, 7), May(1, 8), May(2, 8)},
                 {Shifts({{8, 16}}), May(2, 17), May(2, 0), May(2, 0) + 0.99999}};
    for (const auto& c : cases) {
        EXPECT_NEAR(ShiftAround(c.List, c.Moment).From, c.From, 1e-8);
        EXPECT_NEAR(ShiftAround(c.List, c.Moment).To, c.To, 1e-8);
    }
}

TEST_F(Paperwork, TheEmployeeIsRecordedOnceForHisShift) {
    QString name;
    TDateRange shift{May(2, 20), May(3, 8)};
    const auto present = [&shift] { return shift; };
    Sql(u"INSERT INTO EMPLOYEE VALUES (5, 'Уволен', 0)"_s);
    EXPECT_EQ(SelectShiftEmployee(name, present), dbRefused) << "nobody to choose, no dialog";
    Sql(u"INSERT INTO EMPLOYEE VALUES (7, 'Иванов', 1)"_s);
    Sql(u"INSERT INTO EMPLOYEE VALUES (9, 'Петрова', 1)"_s);
    for (const int place : {0, 1}) {
        InDialog<QDialog>([place](QDialog& dialog) {
            dialog.findChild<QComboBox*>()->setCurrentIndex(place);
            Press(dialog, "btnOK");
        });
        EXPECT_EQ(SelectShiftEmployee(name, present), dbDone);
    }
    EXPECT_EQ(name, u"Петрова"_s);
    // The question for the next shift is answered when that is over, too.
    InDialog<QDialog>([&shift](QDialog& dialog) {
        shift = {May(3, 20), May(4, 8)};
        Press(dialog, "btnOK");
    });
    EXPECT_EQ(SelectShiftEmployee(name, present), dbDone);
    EXPECT_EQ(Column(u"SELECT EMPLOYEEID || ' ' || STARTDATE FROM EMPLOYEE_ARCH ORDER BY STARTDATE"_s),
              (QStringList{u"9 2024-05-02 20:00:00.0000"_s, u"7 2024-05-03 20:00:00.0000"_s}));

    InDialog<QDialog>([this](QDialog& dialog) { TakeDbAway(), Press(dialog, "btnOK"); });
    EXPECT_EQ(SelectShiftEmployee(name, present), dbDone) << "the choice stands";
    EXPECT_TRUE(asked.size() == 1 && asked[0].startsWith(u"Ошибка добавления сотрудника в архив"));
}

TEST_F(Paperwork, ADatabaseThatWasAwayAtTheShiftsBeginIsNoticedWhenItComesBack) {
    TDatabaseWatch away, back;
    const auto comes = [](TDatabaseWatch& watch, int seconds) {
        for (const QDeadlineTimer limit(seconds * 1000); !limit.hasExpired(); QThread::msleep(5))
            if (watch.IsBack()) return true;
        return false;
    };
    EXPECT_FALSE(comes(back, 0)) << "nobody waits";
    const TSystemDataClient here = SystemDataClient;
    TakeDbAway();
    QString name;
    EXPECT_EQ(SelectShiftEmployee(name, [] { return TDateRange(); }), dbUnreachable);
    away.Await(true), back.Await(true);
    EXPECT_FALSE(comes(away, 1));
    SystemDataClient = here;
    EXPECT_TRUE(comes(back, 30));
    EXPECT_FALSE(comes(back, 0)) << "told once";
}

TEST_F(Paperwork, ATemplateIsRegisteredTakenAgainAndGivenBack) {
    TReportsRegister window(nullptr, TReportsRegister::rrManage);
    ASSERT_TRUE(window.RefreshReportsList());
    ASSERT_EQ(window.SetReport(Template(u"A.frf"_s, "first"), TReportsRegister::rsAdd), dbDone);
    answer = anNo;
    EXPECT_EQ(window.SetReport(Template(u"A.frf"_s, "as old"), TReportsRegister::rsReplace), dbRefused);
    EXPECT_TRUE(asked.takeFirst().startsWith(u"Новый отчет имеет ту же"));
    EXPECT_EQ(DbReport(window.Grid->Current()->Id).Body, "first");

    Template(u"A.frf"_s, "newer", 2);
    Template(u"B.FRF"_s, "other");
    window.RefreshFromFolder(folder.path());
    EXPECT_EQ(Names(window.Grid), u"A B"_s);
    Do(window, "nbFirst");
    const QString saved = folder.filePath(u"saved"_s);
    window.SaveReport(saved);
    EXPECT_EQ(ReadWholeFile(saved), "newer");
    EXPECT_EQ(QFileInfo(saved).lastModified(), ClockOfMoment(May(2, 12)));
    EXPECT_EQ(asked, QStringList());
}

TEST_F(Paperwork, AFailedChangeIsToldAndTheListShowsWhatIsStored) {
    const int first = DbAddReport({0, u"A"_s});
    DbAddReport({0, u"B"_s});
    TReportsRegister window(nullptr, TReportsRegister::rrManage);
    ASSERT_TRUE(window.RefreshReportsList());
    DbDeleteReport(first);  // by another workstation
    EXPECT_EQ(window.SetReport(Template(u"C.frf"_s, "c"), TReportsRegister::rsReplace), dbRefused);
    EXPECT_EQ(Names(window.Grid), u"B"_s);
    EXPECT_EQ(asked.size(), 1);

    TakeDbAway();
    Do(window, "Action_DelReport");
    EXPECT_EQ(asked.size(), 3) << "the question and one box";
    EXPECT_EQ(Names(window.Grid), u"B"_s);
    SystemDataClient.SetDbFileName(dbFile);
    Do(window, "Action_DelReport");
    EXPECT_EQ(Names(window.Grid), QString());
    EXPECT_FALSE(window.findChild<QAction*>(u"Action_SaveReport"_s)->isEnabled());
}

TEST_F(Paperwork, ReportsArePutIntoAGroup) {
    ShowReportGroups(nullptr);
    EXPECT_EQ(asked, QStringList{u"Не задано ни одной группы отчетов."_s});
    Sql(u"INSERT INTO SYS_TOPICS SELECT 0, 'Помол' FROM RDB$DATABASE UNION SELECT 4, 'Обжиг' FROM RDB$DATABASE"_s);
    for (const QString& name : {u"A"_s, u"B"_s, u"C"_s}) DbAddReport({0, name});
    TReportsMgr window(nullptr);
    ASSERT_TRUE(window.RefreshReportGroups());
    InDialog<TReportsRegister>([](TReportsRegister& picker) {
        picker.Grid->SetRowMark(2, true);
        Do(picker, "nbFirst");
        picker.accept();
    });
    Do(window, "Action_AddReport");
    EXPECT_EQ(Names(window.Reports), u"A C"_s) << "the marked one and the current one";
    Do(window, "nbLast");
    Do(window, "Action_Default");
    EXPECT_TRUE(window.Reports->Current()->Name == u"C" && window.Reports->Current()->IsDefault);
    Do(window, "Action_DelReport");
    EXPECT_EQ(Names(window.Reports), u"A"_s);

    TakeDbAway();
    window.Groups->GotoId(4);
    ASSERT_TRUE(Until([&] { return asked.last().startsWith(u"Ошибка получения перечня отчетов группы"); }));
    EXPECT_EQ(Names(window.Reports), QString()) << "not those of the group before";
}

TEST_F(Paperwork, ThePeriodBeginsWithNowAndSteps) {
    const TDateTime today = std::floor(Now());
    TReportsSelect byDays(nullptr, {});
    EXPECT_FALSE(byDays.Grid->PopupMenu);
    Do(byDays, "actNextShift");
    EXPECT_TRUE(byDays.Period().From == today && byDays.Period().To == today + 1);

    TShiftList shifts = Shifts({{8, 20}, {20, 8}});
    shifts.UpdateCurrent(May(1, 9));  // when the project was loaded
    TReportsSelect byShifts(nullptr, shifts);
    const TDateRange present = byShifts.Period();
    EXPECT_NEAR((present.From + present.To) / 2, Now(), 0.26);
    Do(byShifts, "actPrevShift");
    EXPECT_NEAR(byShifts.Period().To, present.From, 1e-8);

    const auto session = std::make_shared<TTagSession>(std::make_shared<TProject>());
    TPlantSource plant{session};
    const TDataSourceScope connected(&plant);
    ServerTime = May(2, 9);
    EXPECT_NEAR(TReportsSelect(nullptr, shifts).Period().From, May(2, 8), 1e-8) << "the shift is the plant's";
    ServerTime = 0;

    for (const QString& text : {u"1 запись"_s, u"21 запись"_s, u"3 записи"_s, u"24 записи"_s, u"0 записей"_s,
                                u"11 записей"_s, u"31 записей"_s})
        EXPECT_EQ(RecordCountText(text.section(u' ', 0, 0).toInt()), text);
}

TEST_F(Paperwork, PrintingOffersTheFramesGroupAndGivesThePeriod) {
    PlantSettings.SQLInitStr = u"driver=QSQLITE;db="_s + folder.filePath(u"empty.db"_s);
    WriteWholeFile(folder.filePath(u"empty.db"_s), {});
    MachineSettings(u"SOFTWARE\\Velkor\\Printers").SetStr(u"PdfFolder", folder.filePath(u"printed"_s));
    Sql(u"INSERT INTO SYS_TOPICS VALUES (3, 'Помол')"_s);
    DbAddReport({0, u"A"_s});
    DbAddReportToGroup(3, DbAddReport({0, u"B"_s, 0,
                                       "<report version='1'><query name='q'>SELECT :Date1 AS D</query>"
                                       "<body><rows data='q'><p>[D]</p></rows></body></report>"}));
    const TReportQueryScope queries(QueryDataClients);
    const auto own = New<TQvPrint>();

    InDialog<TReportsSelect>([&](TReportsSelect& window) {
        EXPECT_EQ(Names(window.Grid), u"A B"_s);
        PrintCurrentFrame(*own, nullptr);  // a second command does nothing
        EXPECT_NO_THROW(TechDataClient.Target());
        window.findChild<QLineEdit*>()->setText(u"0"_s);
        Do(window, "actPrint");
    });
    PrintCurrentFrame(*own, nullptr);
    EXPECT_EQ(asked, QStringList{u"Ошибка отчета: '0' не является числом копий"_s});

    const QString frame = Template(u"F.dk"_s, "object F: TForm_TechKadr object P: TQvPrint TopicId = 3 end end");
    const TQvPrint* printer = As<TQvPrint>(LoadTechKadr(frame, true)->Frame().Find(u"P"));
    TDateRange period;
    InDialog<TReportsSelect>([&](TReportsSelect& window) {
        EXPECT_EQ(Names(window.Grid), u"B"_s);
        period = window.Period();
        Do(window, "actPrint");
    });
    PrintCurrentFrame(*own, nullptr);
    EXPECT_TRUE(printer->Params.Find(u"Date1") == TReportValue(TReportMoment{period.From}));
    EXPECT_TRUE(printer->Params.Find(u"Date2") == TReportValue(TReportMoment{period.To}));
    EXPECT_EQ(asked.mid(1), QStringList());
    EXPECT_EQ(QDir(folder.filePath(u"printed"_s)).entryList({u"*.pdf"_s}).size(), 1);
    EXPECT_THROW(TechDataClient.Target(), EError);
    CloseAllFrames();
}

TEST_F(Paperwork, ASetOfTrendsIsMadeFoundAgainAndShown) {
    LookGraphics(nullptr);
    EXPECT_TRUE(asked.takeFirst().startsWith(u"Для просмотра графиков необходимо соединение"));

    const TServedPlant plant(
        "project Motor\ncontroller K upper\n  aggregate A (2) \"Mill\"\n    L : PIAPoint (3) \"Level\"\n");
    PlantSettings.Project = plant.Client().Project;
    PlantSettings.PartnerPort = plant.Client().BasePort;
    PlantSettings.SearchAddress = plant.Client().SearchAddress;
    auto link = std::make_unique<TPlantLink>();
    link->Cache.Start();
    ASSERT_TRUE(Until(IsConnected));
    {
        TTrendsFilter dialog(nullptr, {});
        dialog.RefreshGroupList({});
        EXPECT_FALSE(dialog.Curves->isEnabled() || dialog.Curves->PopupMenu);
        dialog.AddSet(u"Deleted"_s);
        dialog.InsertTrend(u"K.A.L.XI"_s);
        Do(dialog, "Action_DelGraph");
        dialog.AddSet(u"New"_s);
        dialog.RenameSet(u"O'Hara"_s);
        dialog.InsertTrend(u"K.A.L.XI"_s);
        dialog.EditTrend(u"K.A.L.XT"_s);
        dialog.InsertTrend(u"K.A.Gone.XT"_s);
        EXPECT_TRUE(asked.size() == 2 && asked[1].startsWith(u"Ошибка добавления графика в набор"));
    }
    DbAddCurve(DbTrendSets().at(0).Id, {.FbId = 900, .FieldNo = 1});
    EXPECT_EQ(Column(u"SELECT FBID FROM GRAPH_ITEMS ORDER BY ITEMID"_s).join(u' '), u"3 900"_s);

    InDialog<TTrendsFilter>([](TTrendsFilter& dialog) {
        const auto text = [&](int curve, int column) { return dialog.Curves->Items.Column(column).GetCellData(curve); };
        EXPECT_EQ(text(0, 0).Text() + text(0, 1).Text(), u"Mill (A)Level (L)"_s);
        EXPECT_EQ(text(1, 2).Text(), u"<Нет данных (GlobalId = 900)>"_s);
        for (auto* button : dialog.findChildren<QAbstractButton*>())
            if (button->text() == u"Текущие графики") button->click();
        Press(dialog, "btn_Choice");
    });
    LookGraphics(nullptr);
    QPointer<TForm_LookGraph> viewer;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* found = dynamic_cast<TForm_LookGraph*>(window)) viewer = found;
    ASSERT_TRUE(viewer);
    EXPECT_EQ(viewer->windowTitle(), u"Текущие графики  [O'Hara]"_s);
    EXPECT_EQ(viewer->Trend()->NamesList, QStringList{u"K.A.L.XT"_s});
    EXPECT_EQ(viewer->Trend()->Charts().size(), 1u);

    InDialog<TTrendsFilter>([&](TTrendsFilter& dialog) {
        link.reset();
        Press(dialog, "btn_Choice");
        EXPECT_TRUE(dialog.isVisible() && viewer->Trend()->Charts().size() == 1);
        dialog.reject();
    });
    LookGraphics(nullptr);
    EXPECT_FALSE(viewer) << "leaving the dialog closes the window";

    EXPECT_TRUE(ArchiveGraphCaption({}, {May(1, 8), May(2, 10, 5)}).endsWith(u" (1 суток  02:05:00)"));
    EXPECT_TRUE(ArchiveGraphCaption({}, {May(1, 8), May(1, 10)}).endsWith(u"10:00:00  (02:00:00)"));
}

}  // namespace
