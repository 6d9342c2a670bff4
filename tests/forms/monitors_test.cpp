// The windows of the monitors, where the plant runs and in a workstation.
#include <QClipboard>
#include <QMenu>

#include "base/disk_file.h"
#include "base/log.h"
#include "forms/monitors/archive_monitor_form.h"
#include "forms/monitors/list_monitor_form.h"
#include "forms/monitors/table_monitor_form.h"
#include "forms/support.h"

namespace {

const char* const watchedPlant = R"(
controller K1
  aggregate A
    Lines : PFBStrMon
      .ShowTime = False
      >1 = A.Data.Speed
    Table : PFBTabMon
      >1 = A.Data.Speed
      >2 = A.Data.Level
    History : PFBArchbMon
      >1 = A.Data.Speed
      >2 = A.Data.Level
    Data : PFBData
      @field Speed Word Уставка "Скорость"
      @field Level Float Уставка "Уровень"
      @field Jam Bool Аларм "Затор"
      @field On Bool Уставка
      .Level = 1.5
    Filter : PFltr
      >1 = A.Data.On
controller K2
  aggregate B
    Far : PFBData
      @field Hot Bool Аларм "Перегрев"
    Imit : PFBDispImit
    In : PFBIOBoolInp
      >Disp = B.Imit
      .Channels = 2
)";

struct TMonitorStand : TFormStand {
    explicit TMonitorStand(TNodeRole role) : TFormStand(role, watchedPlant) {
        if (Cycle) Windows.emplace(Access);
    }
    ~TMonitorStand() { CloseMonitorForms(); }

    template <class T>
    T& Show(const QString& name) {
        ShowDetail(Access, Block(u"K1.A."_s + name));
        return MonitorFormOf<T>(Access, Block(u"K1.A."_s + name));
    }
    bool Comes(const std::function<bool()>& state) {
        return Until([&] {
            if (Cycle) Cycle->Step();
            return state();
        });
    }
    std::optional<TMonitorWindowsScope> Windows;
};

// "a b|c d": the rows, from a column on.
QString CellsOf(const TTabListGrid& grid, int first, int count = 99) {
    QStringList rows;
    for (int item = 0; item < grid.ItemCount(); ++item) {
        QStringList cells;
        for (int i = first; i < std::min(first + count, grid.Items.ColumnCount()); ++i)
            cells << grid.Items.Column(i).GetDisplayText(item, {});
        rows << cells.join(u' ');
    }
    return rows.join(u'|');
}

void RunMenuItem(TGridMonitorForm& form, const QString& caption) {
    for (QAction* item : form.Grid->PopupMenu->actions())
        if (item->text() == caption) item->trigger();
    QApplication::processEvents();
}

class Monitors : public testing::TestWithParam<TNodeRole> {};

}  // namespace

TEST_P(Monitors, AllThreeFollowAValueThatIsTypedIntoTheTable) {
    TMonitorStand stand(GetParam());
    auto& lines = stand.Show<TListMonitorForm>(u"Lines"_s);
    auto& table = stand.Show<TGUIMonitorForm>(u"Table"_s);
    auto& history = stand.Show<TArchMonitorForm>(u"History"_s);
    ASSERT_TRUE(stand.Comes([&] { return history.Grid->ItemCount() == 1 && !lines.Memo->document()->isEmpty(); }));
    table.Grid->FindColumn(u"Value")->SetEditText(0, u"70"_s, {});
    ASSERT_TRUE(stand.Comes([&] { return history.Grid->ItemCount() == 2 && lines.Memo->blockCount() == 2; }));
    EXPECT_EQ(lines.Memo->toPlainText(), u"K1.A.Data.Speed=0 (Скорость)\nK1.A.Data.Speed=70 (Скорость)"_s);
    EXPECT_EQ(CellsOf(*table.Grid, 0), u"1 Data.Speed 70 Скорость|2 Data.Level 1.500 Уровень"_s);
    EXPECT_EQ(CellsOf(*history.Grid, 1), u"0 1.500|70 "_s);
    EXPECT_TRUE(CellsOf(*history.Grid, 0).startsWith(u"00:00:00.0"));

    stand.Access->Lose();
    EXPECT_FALSE(lines.isVisible() || table.isVisible() || history.isVisible());
    EXPECT_TRUE(Until([] { return TMonitorForm::All().empty(); }));
    EXPECT_EQ(stand.TakeTold(), u"Окна мониторов будут закрыты по причине разрыва связи с сервером."_s);
}

INSTANTIATE_TEST_SUITE_P(AtRole, Monitors, testing::Values(nrRunner, nrServer, nrClient));

TEST(MonitorList, IsEditedInTheTable) {
    TMonitorStand stand(nrServer);
    auto& table = stand.Show<TGUIMonitorForm>(u"Table"_s);
    const auto names = [&] { return CellsOf(*table.Grid, 1, 1); };
    table.AddFields(stand.Block(u"K2.B.Far"_s), 1 << dtAlarm);
    table.AddFields(stand.Block(u"K1.A.Data"_s), 1 << dtAlarm);
    table.AddFields(stand.Block(u"K1.A.Data"_s), 1 << dtAlarm);
    EXPECT_EQ(stand.TakeTold(), u"Поля Jam ФБ A.Data не добавлены потому, что они уже присутствуют в списке."_s);
    table.Grid->GotoItem(1);
    RunMenuItem(table, u"Вставить строку"_s);
    EXPECT_EQ(names(), u"K2.B.Far.Hot|<Nil>|Data.Jam|Data.Speed|Data.Level"_s);

    TColumnData& name = *table.Grid->FindColumn(u"Name");
    for (const auto& wrong : {u"Data.Sped"_s, u"Data"_s}) {
        name.SetEditText(0, wrong, {});
        EXPECT_EQ(stand.TakeTold(), u"Неверная ссылка или не того типа"_s);
    }
    table.Grid->Items.SortByColumn(name, false);
    for (const int item : {1, 3}) table.Grid->SetRowMark(table.Grid->Items.RowOfItem(item), true);
    table.Grid->DeleteRows();
    EXPECT_EQ(names(), u"K2.B.Far.Hot|Data.Jam|Data.Level"_s);
    RunMenuItem(table, u"Удалить все"_s);
    EXPECT_EQ(table.Monitor.RefCount() + table.Grid->ItemCount(), 0);
}

TEST(MonitorList, TakesNamesFromTheClipboardAndOrdersNothing) {
    TMonitorStand stand(nrServer);
    auto& table = stand.Show<TGUIMonitorForm>(u"Table"_s);
    table.Grid->CopyVisibleRows();
    RunMenuItem(table, u"Удалить все"_s);
    table.Grid->PasteRows();
    EXPECT_EQ(CellsOf(*table.Grid, 1, 1), u"Data.Speed|Data.Level"_s);
    QApplication::clipboard()->setText(u"Имя\tЗначение\nK2.B.Far.Hot\tTrue\nData.Speed\t40\n"_s);
    table.Grid->PasteRows();
    EXPECT_EQ(CellsOf(*table.Grid, 1, 1), u"Data.Speed|Data.Level|K2.B.Far.Hot"_s);
    EXPECT_EQ(stand.Text(u"K1.A.Data"_s, u"Speed"_s), u"0"_s);
    EXPECT_EQ(stand.TakeTold().toStdString(), "");
}

TEST(MonitorList, TakesTheChannelsOfAModuleAndTheAlarmsOfADispatcher) {
    TMonitorStand stand(nrServer);
    auto& table = stand.Show<TGUIMonitorForm>(u"Table"_s);
    table.AddChannels(stand.Block(u"K2.B.In"_s));
    EXPECT_EQ(table.Grid->ItemCount(), 4);
    for (int time = 0; time < 2; ++time) table.AddDispatcherFields(stand.Block(u"K2.B.Imit"_s));
    const QString names = CellsOf(*table.Grid, 1, 1);
    EXPECT_TRUE(names.count(u"K2.B.Imit.TimeOuts") == 1 && names.count(u"K2.B.In.Al_TimeOut") == 1);
    EXPECT_EQ(stand.Told.size(), 1);
}

TEST(MonitorList, AGraftedFieldStaysWatchedThroughANewLayoutAndTheFile) {
    TMonitorStand stand(nrServer);
    const TFB& data = stand.Block(u"K1.A.Data"_s);
    const QString grafted = u"A.Data."_s + data.FieldName(data.FieldCount());
    auto& table = stand.Show<TGUIMonitorForm>(u"Table"_s);
    table.Grid->FindColumn(u"Name")->SetEditText(0, grafted, {});
    stand.Project().Regraft();
    stand.Project().InitAllRefs();
    TProject loaded;
    const QByteArray image = stand.Project().Save();
    const TProjectScope bound(&loaded);
    loaded.Load(image);
    EXPECT_EQ(loaded.Dev(1)->RefToText(loaded.FindFBByPath(u"K1.A.Table")->RefAt(1)), grafted);
}

TEST(MonitorList, TheHistoryFollowsItsColumns) {
    TMonitorStand stand(nrServer);
    auto& history = stand.Show<TArchMonitorForm>(u"History"_s);
    ASSERT_TRUE(stand.Comes([&] { return history.Grid->ItemCount() == 1; }));
    auto& list = MonitorFormOf<TGUIMonitorForm>(stand.Access, history.Monitor);
    list.AddFields(stand.Block(u"K1.A.Data"_s), 1 << dtAlarm);
    QApplication::processEvents();
    EXPECT_EQ(CellsOf(*history.Grid, 1), u" 0 1.500"_s);
    list.Grid->OnDelete({1});
    QApplication::processEvents();
    EXPECT_EQ(CellsOf(*history.Grid, 1), u" 1.500"_s);
    EXPECT_EQ(history.Grid->Items.Column(2).Caption, u"Data.Level"_s);
}

TEST(MonitorLog, HoldsTheLinesAndAFullDiskIsToldOnce) {
    QStringList told;
    const TMessageScope sink([&told](const QString& text) { told << text; });
    const TSteppedClock clock;
    TMonitorStand stand(nrServer);
    stand.Block<TFBMon>(u"K1.A.Table"_s).LogFileName = u"table.log"_s;
    stand.Block<TFBMon>(u"K1.A.Lines"_s).LogFileName = u"/dev/full"_s;
    for (int cycle = 0; cycle < 3; ++cycle) stand.Cycle->Step();
    TSteppedClock::Tick = 1234;
    stand.Access->Write(stand.Block(u"K1.A.Data"_s), 1, {fdtWord, 7});
    stand.Cycle->Step();
    EXPECT_EQ(From1251(ReadWholeFile(QFileInfo(stand.Project().FileName).dir().filePath(u"table.log"_s))),
              u"Time=0.00\r\nA.Data.Speed=0\r\nA.Data.Level=1.50\r\nTime=12.34\r\nA.Data.Speed=7\r\n"_s);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told[0].startsWith(u"В мониторе K1.A.Lines при открытии (Flush) файла /dev/full произошла ошибка 28"));
    auto& lines = stand.Show<TListMonitorForm>(u"Lines"_s);  // what came before it opened was kept for it
    EXPECT_TRUE(stand.Comes([&] { return lines.Memo->blockCount() == 2; }));
}

TEST(MonitorLines, StayAtTheNewestInASmallerWindow) {
    TMonitorStand stand(nrRunner);
    auto& lines = stand.Show<TListMonitorForm>(u"Lines"_s);
    for (int i = 0; i < 100; ++i) lines.Memo->appendPlainText(u"Speed=1"_s);
    lines.resize(lines.size() / 2);
    QApplication::processEvents();
    const QScrollBar& bar = *lines.Memo->verticalScrollBar();
    EXPECT_TRUE(bar.maximum() > 50 && bar.value() == bar.maximum());
}

TEST(MonitorDocking, ComesBackInWhateverOrderTheWindowsOpen) {
    TMonitorStand stand(nrServer);
    const auto show = [&](const QString& name) -> TMonitorForm& {
        ShowDetail(stand.Access, stand.Block(u"K1.A."_s + name));
        return *TMonitorForm::All().back();
    };
    TMonitorForm& first = show(u"Table"_s);
    first.setGeometry(40, 50, 500, 300);
    const QRect place = first.frameGeometry();
    show(u"Lines"_s).DockInto(first);
    show(u"History"_s).DockInto(first);
    stand.Show<TListMonitorForm>(u"Lines"_s);
    CloseMonitorForms();

    QStringList order{u"History"_s, u"Lines"_s, u"Table"_s};
    do {
        for (const QString& name : order) show(name);
        TDockWindow& host = TMonitorForm::All().back()->Outermost();
        EXPECT_EQ(host.PageNames().join(u' '), u"K1.A.Table K1.A.Lines K1.A.History"_s);
        EXPECT_EQ(host.ActivePageName(), u"K1.A.Lines"_s);
        EXPECT_EQ(host.frameGeometry(), place);
        CloseMonitorForms();
    } while (std::ranges::next_permutation(order).found);

    TMonitorForm& host = show(u"Table"_s);
    TMonitorForm& guest = show(u"Lines"_s);
    guest.Float();
    EXPECT_TRUE(guest.isWindow() && guest.isVisible() && host.PageNames().size() == 1);
}
