// The archive viewer on hour files that the test makes, and on those of the real master server.
#include "runner/archive_viewer/archive_viewer.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStatusBar>
#include <QTimer>

#include "base/folders.h"
#include "base/log.h"
#include "blocks/register.h"
#include "exchange/plant_settings.h"
#include "grid/model/filter.h"
#include "grid/model/search.h"
#include "plant/plant_archive.h"
#include "plant/plant_text.h"
#include "reports/pages/prepared_report.h"
#include "runner/archive_viewer/set_editor.h"
#include "runner/archive_viewer/value_text.h"
#include "support/made_archive.h"
#include "support/served_plant.h"
#include "widgets/screen_locale.h"
#include "widgets/time_span_edit.h"

namespace {

enum TBlockId : quint16 { idAgr = 2, idMotor, idLevel, idFirstCalc, idSecondCalc, idShifts, idUnknown = 900 };

const QString plantText =
    uR"(project Works
controller K1 (1)
  aggregate Mill (2) "Мельница"
    M1 : PMotor (3) "Привод"
    Level : PIAPoint (4) "  "
      .EU = "м"
    A : PFBDataCalc (5)
      @field Zeta Float
      @field Mask Word
      @field Delta Int
      @field Flag Bool
      @field Note Str
    B : PFBDataCalc (6)
      @field Alpha Float
)"_s;
const QString shiftsText = u"    Shifts : PShift (7)\n      @shift 08:00 20:00\n      @shift 20:00 08:00\n"_s;

struct ArchiveViewer : testing::Test {
    ArchiveViewer() {
        RegisterBlocks();
        SetSettingsFolder(settings.path());
        PlantSettings.Key = u"Works"_s;
        PlantSettings.ArcPath = archive.Root();
        Load(plantText);
    }
    ~ArchiveViewer() override {
        CloseArchiveViewer();
        PlantSettings = {};
    }

    void Load(const QString& text) {
        project = std::make_shared<TProject>();
        const TProjectScope bound(project.get());
        LoadPlantText(*project, text.split(u'\n'), u"Works.plant"_s);
    }
    TFB& Block(int id) const { return *project->FBByGlobalId(id); }
    quint8 No(int id, QStringView field) const { return quint8(Block(id).FieldNumberByName(field)); }
    TMadeHour Hour(int hour) const {
        TMadeHour made{.FirstTime = ArcTime(hour), .LastTime = ArcTime(hour, 59), .Project = project->Save()};
        made.Slice.AddField({idLevel, No(idLevel, u"XI")}, TFieldValue::Of(fdtFloat, 77), made.FirstTime);
        made.Mark(ArcTime(hour, 1));
        return made;
    }
    void Note(TMadeHour& hour, int id, QStringView field, double value, quint8 type = evSetPoint) const {
        const quint8 n = No(id, field);
        hour.Record(quint16(id), n, TFieldValue::Of(Block(id).FieldStorageKind(n), value).ToBytes(), type);
    }
    void PutHours(int first, int last) const {  // each with its number as the only event
        for (int h = first; h <= last; ++h) {
            TMadeHour hour = Hour(h);
            Note(hour, idFirstCalc, u"Delta", h);
            archive.Put(hour);
        }
    }

    static void Wait() {
        ASSERT_TRUE(Until([] { return !ShowArchiveViewer().Busy(); }));
    }
    static void Do(const char* action) {
        Wait();
        ShowArchiveViewer().findChild<QAction*>(QLatin1StringView(action))->trigger();
        Wait();
    }
    static TEventGrid& Grid() { return *ShowArchiveViewer().ArchGrid; }
    static QString Shown(QStringView column = u"ColumnFldVal", const TLocale& locale = {}) {
        Wait();
        QStringList texts;
        for (const int item : Grid().Items.VisibleItems())
            texts += Grid().FindColumn(column)->GetDisplayText(item, locale);
        return texts.join(u'|');
    }
    static void ShowAllTypes() { Grid().Items.ClearAllFilters(); }

    // Works the next dialog that opens, and then closes it.
    void InDialog(QDialog::DialogCode result, std::function<void(QDialog&)> work) {
        auto* timer = new QTimer(&timers);
        QObject::connect(timer, &QTimer::timeout, [=, before = QApplication::activeModalWidget()] {
            auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            if (!dialog || dialog == before) return;
            timer->stop();
            work(*dialog);
            auto* buttons = dialog->findChild<QDialogButtonBox*>(QString(), Qt::FindDirectChildrenOnly);
            result == QDialog::Accepted ? emit buttons->accepted() : emit buttons->rejected();
        });
        timer->start(1);
    }
    void Filter(TDateRange span, int set = 0) {
        Wait();
        InDialog(QDialog::Accepted, [=](QDialog& dialog) {
            static_cast<TTimeSpanEdit*>(dialog.findChild<QWidget*>(u"TimeFrom"_s)->parent())->SetSpan(span);
            auto* sets = dialog.findChild<QComboBox*>(u"cbxCollections"_s);
            sets->setCurrentIndex(set);
            emit sets->activated(set);
        });
        Do("ActionCallFilter");
    }
    void StoreSet(const std::vector<std::pair<quint16, quint8>>& fields) const {
        TItemsCollection set{u"Ночь"_s};
        for (const auto& [id, field] : fields) set.Items.emplace_back(*project, id, field);
        TSettings key = UserSettings(ItemSetsKey()), first = ItemSetKey(key, 0);
        key.SetInt(u"Count", 1);
        set.SaveToRegistry(first);
    }

    QTemporaryDir settings;
    TMadeArchive archive;
    std::shared_ptr<TProject> project;
    QObject timers;
    QStringList asked;
    TAskScope ask{[this](TAskKind, const QString& text, int buttons) {
        asked += text;
        return CarefulAnswer(buttons);
    }};
    TLogScope log{[](const QString&, quint8) {}};
};

TEST_F(ArchiveViewer, ShowsEachEventInTheWordsOfItsOwnProject) {
    constexpr int idMean = 7;
    constexpr qint32 secondOfRow = qint32(0x80000002);  // ordered in a table of blocks
    Load(plantText + u"    Mean : PAIntegr (7)\n"_s);
    TMadeHour hour = Hour(7);
    Note(hour, idMotor, u"Command", 1, evCommand);
    Note(hour, idMotor, u"Command", 0, evCommand);  // in the same group
    Note(hour, idLevel, u"XI", 3, evAnalogStatus);
    hour.Record(idUnknown, 1, "x").Record(idFirstCalc, No(idFirstCalc, u"Zeta"), "x", evSetPoint);
    hour.Record(idFirstCalc, No(idFirstCalc, u"Note"), TFieldValue::Of(u"ёж"_s).ToBytes(), evSetPoint);
    Note(hour, idMean, u"Command", secondOfRow, evCommand);
    Note(hour, idSecondCalc, u"Alpha", 42.63);
    archive.Put(hour);
    const QString start = Block(idMotor).CommandName(1, cmdCaptions);
    Load(QString(plantText).replace(u"Привод"_s, u"Вентилятор"_s));
    const TProjectScope live(project.get());

    EXPECT_EQ(Shown(), start + u"|<Нет команды>||ёж|Откат|42.63"_s);
    ShowAllTypes();
    EXPECT_EQ(Shown(u"ColumnFB"), u"Привод|Привод|Level||A|A|Mean|B"_s);
    EXPECT_EQ(Shown(u"ColumnAgr").section(u'|', 2, 3), u"Мельница|"_s);
    EXPECT_EQ(Shown(u"ColumnEventType").section(u'|', 3, 3), u"Пустое событие"_s);
    EXPECT_EQ(ShowArchiveViewer().windowTitle(), u"Технологический архив с 15.03.2008 06:59 по 15.03.2008 07:59 "_s);
    EXPECT_EQ(asked, QStringList());

    // Neither the slice nor the rows that were shown get into the saved project.
    const QString file = settings.filePath(u"Saved.QXP"_s);
    ShowArchiveViewer().SaveProject(file);
    EXPECT_EQ(ReadWholeFile(file), hour.Project);
    ShowArchiveViewer().ExportText(file);
    EXPECT_TRUE(From1251(ReadWholeFile(file)).startsWith(u"15-03-2008 07:01:00.000 Привод "));
}

TEST_F(ArchiveViewer, NamesWhatOnlyAnEarlierProjectHad) {
    constexpr int idGone = 7;  // the shifts have that number now
    Load(plantText + u"    Gone : PFBData (7) \"Старый бункер\"\n      @field Load Float Уставка\n"_s);
    TMadeHour hour = Hour(7);
    Note(hour, idGone, u"Load", 12.5);
    archive.Put(hour);
    Load(plantText + shiftsText);
    archive.Put(Hour(8));
    EXPECT_EQ(Shown(u"ColumnFB"), u"Старый бункер"_s);
    EXPECT_EQ(Shown(u"ColumnFld"), u"Load"_s);
    EXPECT_EQ(Shown(), u"12.5"_s);
}

TEST_F(ArchiveViewer, ItsReportHoldsTheRowsThatAreShown) {
    TMadeHour hour = Hour(7);
    Note(hour, idLevel, u"XI", 3, evAnalogStatus);  // which the first filter hides
    Note(hour, idFirstCalc, u"Mask", 26);
    Note(hour, idSecondCalc, u"Alpha", 12.5);
    archive.Put(hour);
    Wait();

    const TDateRange interval = ShowArchiveViewer().Interval();
    TDMReport module(Grid(), interval);
    const auto column = [&](size_t n) {
        QStringList texts;
        const TReport::TPrepared prepared = module.Report.Prepare();
        for (const TReportRow& row : prepared->Filled->Body)
            if (n < row.Cells.size()) texts += row.Cells[n].Text();
        return texts.join(u'|');
    };
    const QString heads = u"Архив технологических сообщений с 15.03.08 06:59:00 по 15.03.08 07:59:00|Время и дата"_s;
    EXPECT_EQ(column(0), heads + u"|15.03.08 07:01:00|15.03.08 07:01:00"_s);
    EXPECT_EQ(column(1), u"Узел|A|B"_s);
    EXPECT_EQ(column(3), u"Значение|$001A|12.50"_s);
    Grid().ShowEvents(nullptr);
    EXPECT_EQ(column(0), heads);
}

TEST_F(ArchiveViewer, WhatIsShownIsFoundAndPrinted) {
    TLocale comma;
    comma.Decimal = u',';
    const TScoped screen(ScreenLocale, comma);
    TMadeHour hour = Hour(7);
    Note(hour, idLevel, u"XI", 12.5);
    Note(hour, idSecondCalc, u"Alpha", 42.63);
    hour.Record(idFirstCalc, No(idFirstCalc, u"Note"), TFieldValue::Of(u"42.5Н"_s).ToBytes(), evSetPoint);
    archive.Put(hour);
    EXPECT_EQ(Shown(u"ColumnFldVal", comma), u"12,50|42,63|42.5Н"_s) << "the sample is called so";
    EXPECT_EQ(Shown(), u"12.50|42.63|42.5Н"_s) << "in a file with points";
    TColumnData& state = *Grid().FindColumn(u"ColumnFldVal");
    EXPECT_EQ(SearchColumn(state, u"12,5"_s, false, true, 2, comma), 0);
    EXPECT_EQ(SearchColumn(state, u"42.5"_s, false, true, 0, comma), 2);
    static_cast<TGridStringFilter*>(state.GetFilter())->Apply(u"12,50"_s, false, false);
    EXPECT_EQ(Shown(u"ColumnFldVal", comma), u"12,50"_s);
    EXPECT_EQ(Grid().Events()->FieldVal(0), u"12,50 м"_s);
}

TEST_F(ArchiveViewer, SortsByNamesWithUnknownEventsLast) {
    TMadeHour hour = Hour(7);
    hour.Record(idUnknown, 1, "x").Record(idMotor, 250, "x");
    Note(hour, idFirstCalc, u"Zeta", 1);
    Note(hour, idMotor, u"Command", 1);
    Note(hour, idSecondCalc, u"Alpha", 1);  // the same type and number as Zeta
    archive.Put(hour);
    Wait();
    ShowAllTypes();
    Grid().Items.SortByColumn(*Grid().FindColumn(u"ColumnFld"), true);
    EXPECT_EQ(Shown(u"ColumnFld"), u"Alpha|Command|Zeta||"_s);
    Grid().Items.SortByColumn(*Grid().FindColumn(u"ColumnFB"), true);
    EXPECT_EQ(Shown(u"ColumnFB"), u"A|B|Привод||"_s);

    // The sort and the lifted filter outlive the window.
    CloseArchiveViewer();
    EXPECT_EQ(Shown(u"ColumnFB"), u"A|B|Привод||"_s);
}

TEST_F(ArchiveViewer, ValuesInWords) {
    const struct {
        int Id;
        QStringView Field;
        quint8 Type;
        double Value;
        QString Text;
    } cases[] = {
        {idFirstCalc, u"Mask", evOther, 26, u"$001A"_s},
        {idFirstCalc, u"Delta", evOther, -5, u"-5"_s},
        {idFirstCalc, u"Zeta", evOther, 0.125, u"0.125"_s},
        {idFirstCalc, u"Zeta", evOther, 42.62, u"42.62"_s},
        {idLevel, u"XI", evAnalogStatus, 12.5, u"12.50 м"_s},
        {idFirstCalc, u"Flag", evAlarm, 1, u"Есть"_s},
        {idFirstCalc, u"Flag", evInterlock, 0, u"Неактивна"_s},
        {idFirstCalc, u"Flag", evTuningChange, 1, u"Установлена"_s},
        {idFirstCalc, u"Flag", evCommand, 1, u"1"_s},
        {idMotor, u"Command", evCommand, 2, Block(idMotor).CommandName(2, cmdCaptions)},
        {idMotor, u"Command", evCommand, 256, u"256"_s},
        {idMotor, u"Command", evCommand, 200, u"200"_s},
        {idMotor, u"Command", evOther, 2, u"2"_s},
    };
    const TScoped plain(ScreenLocale, TLocale());
    for (const auto& c : cases) {
        const quint8 n = No(c.Id, c.Field);
        const QByteArray bytes = TFieldValue::Of(Block(c.Id).FieldStorageKind(n), c.Value).ToBytes();
        EXPECT_EQ(ArchivedValueText(Block(c.Id), n, c.Type, bytes), c.Text);
    }
}

TEST_F(ArchiveViewer, AFilterOfTimeIsForgottenAndHiddenRowsAreCounted) {
    TMadeHour hour = Hour(10);
    Note(hour, idFirstCalc, u"Zeta", 0.125), Note(hour, idLevel, u"XI", 12.5);
    archive.Put(hour);
    ShowArchiveViewer();
    TLocale comma;
    comma.Decimal = u',';
    EXPECT_EQ(Shown(u"ColumnFldVal", comma), u"0,125|12,50");
    const auto status = [] {
        QStringList texts;
        for (const QLabel* label : ShowArchiveViewer().statusBar()->findChildren<QLabel*>()) texts += label->text();
        return texts.join(u' ');
    };
    static_cast<TGridDateTimeFilter*>(Grid().Items.Column(0).GetFilter())
        ->Apply({.HaveDateTo = true, .DateTo = 1}, true);
    EXPECT_EQ(Shown(), u"");
    CloseArchiveViewer();
    EXPECT_EQ(Shown(), u"0.125|12.50");
    Grid().Items.Column(0).GetFilter()->SetActive(true);
    Do("ActionReRead");
    EXPECT_TRUE(status().contains(u"записей 0, скрыто фильтрами 2")) << status();
}

TEST_F(ArchiveViewer, StepsShiftByShiftAlsoThroughAGap) {
    Load(plantText + shiftsText);
    PutHours(18, 21);
    PutHours(45, 46);
    EXPECT_EQ(Shown(), u"45|46"_s);
    Do("ActionMoveBackWard");
    EXPECT_TRUE(asked.join(u'|').endsWith(u"отсутствуют архивные файлы."));
    Do("ActionMoveBackWard");
    EXPECT_EQ(Shown(), u"20|21"_s);
    Do("ActionMoveBackWard");
    EXPECT_EQ(Shown(), u"18|19"_s);

    Do("ActionMoveBackWard");
    EXPECT_TRUE(asked.last().endsWith(u"находится за границами архива."));
    EXPECT_EQ(ShowArchiveViewer().windowTitle(), u"Технологический архив с 14.03.2008 20:00 по 15.03.2008 08:00 "_s);
    EXPECT_EQ(Shown(), u"18|19"_s);
    Do("ActionMoveForward");
    EXPECT_EQ(Shown(), u"20|21"_s);
}

TEST_F(ArchiveViewer, AStepForwardFromItsLastHourShowsThePresentShift) {
    Load(plantText + shiftsText);
    PutHours(43, 46);
    EXPECT_EQ(Shown(), u"45|46"_s);
    Do("ActionMoveForward");
    EXPECT_EQ(Shown(), u"44|45|46"_s);
    Do("ActionMoveForward");
    EXPECT_TRUE(asked.last().endsWith(u"находится за границами архива."));
}

TEST_F(ArchiveViewer, WhatCannotBeReadIsToldAndLeavesTheWindowUsable) {
    Wait();
    EXPECT_TRUE(asked.value(0).startsWith(u"Архив по указанному пути"));
    archive.Put(Hour(7));
    Do("ActionReRead");
    EXPECT_TRUE(asked.value(1).endsWith(u"события в архиве отсутствуют."));
    TMadeHour broken = Hour(7);
    broken.Records.U16(idMotor);
    archive.Put(broken);
    Do("ActionReRead");
    EXPECT_TRUE(asked.value(2).startsWith(u"Ошибка чтения архива:"));

    PutHours(6, 8);
    Do("ActionMoveForward");  // without shifts, by an hour
    EXPECT_EQ(Shown(), u"7|8"_s);
    EXPECT_EQ(asked.size(), 3);
}

TEST_F(ArchiveViewer, OnlyTheProgramsEndClosesItDuringARead) {
    PutHours(7, 7);
    TFormArchGrid& viewer = ShowArchiveViewer();
    QEventLoop loop;
    while (viewer.ArchGrid->isEnabled() && !viewer.ArchGrid->Events())
        loop.processEvents(QEventLoop::WaitForMoreEvents);
    if (viewer.Busy()) {
        EXPECT_FALSE(viewer.close());
    }
    CloseArchiveViewer();
    EXPECT_EQ(Shown(), u"7"_s);
}

TEST_F(ArchiveViewer, ASetRestrictsTheReadUntilAnotherIsConfirmed) {
    TMadeHour hour = Hour(7);
    Note(hour, idFirstCalc, u"Delta", 1);
    Note(hour, idSecondCalc, u"Alpha", 2);
    archive.Put(hour);
    StoreSet({{idUnknown, 3}, {idSecondCalc, No(idSecondCalc, u"Alpha")}});
    for (int i = 0; i < 2; ++i) Filter({ArcTime(7), ArcTime(8)}, 1);
    EXPECT_EQ(Shown(), u"2"_s);

    for (int i = 0; i < 2; ++i) {
        InDialog(QDialog::Rejected, [](QDialog& dialog) {
            EXPECT_EQ(dialog.findChild<QComboBox*>(u"cbxTimeHistory"_s)->count(), 1);
            auto* sets = dialog.findChild<QComboBox*>(u"cbxCollections"_s);
            EXPECT_EQ(sets->currentText(), u"Ночь"_s);
            sets->setCurrentIndex(0);
            emit sets->activated(0);
        });
        Do("ActionCallFilter");
    }
    Do("ActionReRead");
    EXPECT_EQ(Shown(), u"2"_s);
    Filter({ArcTime(7), ArcTime(8)});
    EXPECT_EQ(Shown(), u"1|2"_s);
}

TEST_F(ArchiveViewer, TheEditorKeepsMissingItemsAndAFullDiskKeepsTheOldSets) {
    StoreSet({{idUnknown, 3}, {idLevel, No(idLevel, u"XI")}});
    const auto stored = [&] { return LoadItemSets(UserSettings(ItemSetsKey()), *project).at(0); };
    TCollectionCreater editor(nullptr, ItemSetsKey(), *project, TFieldsTable::ColumnsForOperators, true);
    const auto choose = [&](const QString& name) {
        editor.Tree->setCurrentItem(editor.Tree->findItems(name, Qt::MatchRecursive).at(0));
    };
    choose(u"M1"_s);
    editor.Fields->MarkVisible();
    const int archived = editor.Fields->Items.Marks.Count();
    EXPECT_TRUE(archived > 0 && archived < Block(idMotor).FieldCount());
    choose(u"Level"_s);
    EXPECT_EQ(editor.Fields->Items.Marks.Count(), 0);
    choose(u"M1"_s);
    for (int i = 0; i < 2; ++i) editor.findChild<QAction*>(u"ActionAddItems"_s)->trigger();

    SetSettingsFolder(u"/dev/full"_s);
    QString logged;
    const TLogScope log([&](const QString& text, quint8) { logged += text; });
    EXPECT_THROW(editor.OnApply(), EInOutError);
    EXPECT_TRUE(logged.contains(u"TItemsCollection.SaveToRegistry: "));
    SetSettingsFolder(settings.path());
    EXPECT_EQ(stored().Count(), 2);
    editor.OnApply();
    EXPECT_EQ(stored().Count(), 2 + archived);
    EXPECT_TRUE(stored().Items[0].Missing);
    EXPECT_EQ(stored().Items[0].GlobalId, idUnknown);
    EXPECT_EQ(stored().Items[1].FullName, u"K1.Mill.Level.XI"_s);

    editor.Sets->DeleteActive();
    editor.OnApply();
    EXPECT_FALSE(UserSettings(ItemSetsKey()).Exists());
}

TEST_F(ArchiveViewer, ASetTakesTheFieldsThatItLacks) {
    TItemsCollection set{u"Ночь"_s, {{*project, idMotor, 2}, {*project, idLevel, 1}}};
    set.AddFields({&Block(idMotor)});
    ASSERT_EQ(set.Count(), Block(idMotor).FieldCount() + 1);
    EXPECT_EQ(std::pair(+set.Items[2].FieldIndex, +set.Items[3].FieldIndex), std::pair(1, 3));
}

TEST_F(ArchiveViewer, ADamagedSetIsLoggedAndHoldsNoOtherBack) {
    StoreSet({{idLevel, 1}, {idLevel, 2}, {idLevel, 3}});
    QStringList logged;
    const TLogScope log([&](const QString& text, quint8) { logged += text.section(u':', 0, 0); });
    TSettings key = UserSettings(ItemSetsKey());
    key.SetInt(u"Count", 2);
    ItemSetKey(key, 0).SetStr(u"Item1", u"junk"_s);
    const auto sets = LoadItemSets(key, *project);
    ASSERT_EQ(sets.size(), 2u);
    EXPECT_EQ(sets[0].Count(), 1);
    key.SetStr(u"Count", u"many"_s);
    EXPECT_TRUE(LoadItemSets(key, *project).empty());
    EXPECT_EQ(logged.join(u' '), u"TItemsCollection.LoadFromRegistry TCollectionsContainer.LoadFromRegistry");
}

TEST_F(ArchiveViewer, OnlyTypesWithSeveralBlocksGetAGroup) {
    TPrjTreeView tree(*project);
    tree.SetOptions({.AlphaSort = true, .ViewComment = true, .GroupMode = TPrjTreeView::gmByType});
    const auto parentOf = [&](const QString& text) { return tree.findItems(text, Qt::MatchRecursive).at(0)->parent(); };
    EXPECT_EQ(parentOf(u"Привод"_s)->text(0), u"Мельница"_s);
    EXPECT_EQ(parentOf(u"A"_s)->childCount(), 2);
}

TEST_F(ArchiveViewer, TheTreePutsAnAggregateUnderItsMasterWhenAsked) {
    Load(plantText + u"  aggregate Feed (8)\n"_s);
    static_cast<TAgr&>(Block(8)).SetMasterAgr(idAgr);
    TPrjTreeView tree(*project);
    for (const bool nested : {false, true}) {
        tree.SetOptions({.ViewSubAgrs = nested});
        const QList<QTreeWidgetItem*> found = tree.findItems(u"Feed"_s, Qt::MatchRecursive);
        ASSERT_EQ(found.size(), 1);
        EXPECT_EQ(found[0]->parent()->text(0), nested ? u"Mill"_s : u"K1"_s);
    }
}

TEST_F(ArchiveViewer, TheProjectIsOfferedUnderTheNameOfItsHour) {
    PutHours(7, 7);
    Wait();
    QString offered;
    InDialog(QDialog::Rejected, [&](QDialog& d) { offered = static_cast<QFileDialog&>(d).selectedFiles().value(0); });
    Do("ActionSavePrj");
    EXPECT_TRUE(offered.endsWith(u".07.QXP")) << offered.toStdString();
}

TEST_F(ArchiveViewer, ARestartOfTheServerNotesNoValueFromBeforeItsFirstCycle) {
    for (const int minute : {10, 20}) {
        Load(plantText);
        const TProjectScope bound(project.get());
        const TDateTime now = ArcTime(7, minute);
        TServedProject served(project, now);
        TPlantArchive written(archive.Root(), served);
        TFieldValue::Of(fdtFloat, minute).Write(Block(idLevel).FieldAddr(No(idLevel, u"XI")));  // as a cycle would
        project->Dev(1)->NotLink = false;
        written.Enter(now);
        served.Tags().Refresh(now, [&](int tag) { written.Note(tag, now); });
        written.Save(now);
    }
    Wait();
    ShowAllTypes();
    EXPECT_EQ(Shown(), u"20.00"_s);
}

TEST_F(ArchiveViewer, ListsWhatTheServerWroteAcrossTheEndOfAYear) {
    const TDateTime midnight = JoinDateTime({2009, 1, 1}), second = 1.0 / 86400;
    {
        const TProjectScope bound(project.get());
        TServedProject served(project, midnight - 3 * second);
        TPlantArchive written(archive.Root(), served);
        for (int i = -2; i <= 2; ++i) {
            const TDateTime now = midnight + i * second;
            written.Enter(now);
            TFieldValue::Of(fdtFloat, 50.25 + 10 * i).Write(Block(idLevel).FieldAddr(No(idLevel, u"XI")));
            served.Tags().Refresh(now, [&](int tag) { written.Note(tag, now); });
            written.Save(now);
        }
    }
    Wait();
    const TEventTable& events = *Grid().Events();
    QStringList read;
    for (int i = 0; i < events.Count(); ++i)
        if (events.Event(i).GlobalId == idLevel && events.Name(i, srField) == u"XI")
            read += FormatDateTime(u"yy ss ", events.Event(i).Time) + events.FieldVal(i).left(2);
    EXPECT_EQ(read.join(u'|'), u"08 58 30|08 59 40|09 00 50|09 01 60|09 02 70"_s);
}

}  // namespace
