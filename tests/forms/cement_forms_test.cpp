// What is their own in the forms of the dosers, the basins and the lists of the cement blocks.
#include <QListWidget>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QTimeEdit>

#include "base/log.h"
#include "blocks/cement/basins/tech_card.h"
#include "blocks/cement/laboratory/time_cut_offs.h"
#include "blocks/cement/manager/participant_queue.h"
#include "blocks/cement/messages.h"
#include "blocks/check/project_check.h"
#include "blocks/dosers/feeder.h"
#include "forms/cement/list_window.h"
#include "forms/support.h"
#include "support/basin_plant.h"
#include "widgets/screen_locale.h"

namespace {

const char* const cementBlocks = R"(
  aggregate Cem : 6/10
    Silo : PCemSilsDemo
  aggregate A
    W : PFBData
      @field Yes Bool Уставка
      @field No Bool Уставка
      @field Act Bool Уставка
      @field Speed Word Уставка
      .Yes = True
    Feeder : PFeeder
    Driver : PDriver
    Air : PAirMtr
    Mill : PCemMillDemo
    Doses : PDosesHistory
    Analyses : pAnalysManager
    Due : PFbTimeCutOffs
      @time 06:00
    Tell : pFbMessages
      @message 4 set Первое
      @message 2 reset Второе
      @message 3 reset Третье
      >1 = A.W.Yes
      >2 = A.W.Act
      >3 = A.W.No
    Queue : PSequence
      >StartCond = A.W.No
      .QueNo1 = 9
)";

QByteArray CementPlant() {
    QString text = BasinPlantText().join(u'\n') + QString::fromUtf8(cementBlocks);
    for (const auto& [n, place] : {std::pair(3, 2), {7, 1}, {12, 2}})
        text += Format(
            u".MemberName%d = \"P%d\"\n.QueNo%d = %d\n>IsMember_%d = A.W.Yes\n>OnControl_%d = A.W.Act\n>OperDone_%d = "
            u"A.W.No\n",
            n, n, n, place, n, n, n);
    return text.toUtf8();
}

template <class T>
T& Captioned(const QWidget& window, const QString& caption) {
    for (T* control : window.findChildren<T*>())
        if (control->text() == caption) return *control;
    throw EError(u"no control "_s + caption);
}

// "x-x": the marks that a page shows.
QString MarksOf(const QWidget& part) {
    QString marks;
    for (const QCheckBox* mark : part.findChildren<QCheckBox*>())
        if (mark->isVisibleTo(&part)) marks += mark->isChecked() ? u'x' : u'-';
    return marks;
}

QString RowText(const TTabListGrid& grid, int item) {
    QStringList cells;
    for (const TColumnData* column : grid.ShownColumns()) cells << column->GetDisplayText(item, {});
    return cells.join(u';');
}

class CementForms : public testing::Test {
protected:
    explicit CementForms(TNodeRole role = nrServer) : stand(role, CementPlant()) {}

    TListWindow& OpenList(const QString& path) {
        list = CreateDetailDialog(stand.Access, stand.Block(path));
        list->show();
        return dynamic_cast<TListWindow&>(*list);
    }
    void TypeInto(TTabListGrid& grid, int item, QStringView column, const QString& text) {
        Guarded([&] { grid.FindColumn(column)->SetEditText(item, text, {}); });
    }
    bool Becomes(const QString& block, const QString& field, const QString& text) {
        return Until([&] { return stand.Text(block, field) == text; });
    }

    const TMutedMessages quiet;  // blocks without references complain when they start
    TFormStand stand;
    std::unique_ptr<QDialog> list;
};

class CementFormsInAWorkstation : public CementForms {
protected:
    CementFormsInAWorkstation() : CementForms(nrClient) {}
};

}  // namespace

TEST_F(CementForms, AlarmsOfAFeederAndAnAirMeter) {
    stand.Block<TFeeder>(u"K1.A.Feeder"_s).St = 0x25;
    stand.Open(u"K1.A.Feeder"_s);
    EXPECT_EQ(MarksOf(stand.GoTo(u"Тревоги"_s)), u"x-xx"_s);

    TFB& air = stand.Block(u"K1.A.Air"_s);
    TFieldValue::Of(fdtByte, 3).Write(air.FieldAddr(air.FieldNumberByName(u"XAlBounds")));
    stand.Open(air);
    EXPECT_EQ(MarksOf(stand.GoTo(u"Тревоги"_s)), u"---x--"_s);  // two more with a point for the drop of pressure
}

TEST_F(CementForms, TheDriversTimesNeedTheAdministratorAndMustFit) {
    stand.Open(u"K1.A.Driver"_s);
    EXPECT_FALSE(stand.Control<QLineEdit>(u"TMdl"_s).isEnabled());
    EXPECT_TRUE(stand.Control<QCheckBox>(u"SaveToFlash"_s).isEnabled());
    stand.SetLevel(smAdmin);
    stand.Form->Tick();
    const QString before = stand.Text(u"K1.A.Driver"_s, u"TMdl"_s);
    stand.Type(u"TMdl"_s, u"70000"_s);
    stand.Apply();
    EXPECT_TRUE(stand.TakeTold().contains(u"от 0 до 65535"));
    EXPECT_EQ(stand.Text(u"K1.A.Driver"_s, u"TMdl"_s), before);
}

TEST_F(CementForms, ABasinShowsTheTuningsOfItsKindAndOpensWithAnyKind) {
    const std::pair<int, QString> cases[] = {{basVertical, u"MinSinkVolume StopVol CLF"_s},
                                             {basHorizontal, u"VO CLF"_s},
                                             {basAgitator, u"VO CLF"_s},
                                             {basCalculated, {}},
                                             {200, {}}};
    auto& basin = stand.Block<TRawSilo>(u"K1.Slurry.B1"_s);
    for (const auto& [kind, expected] : cases) {
        basin.BasType = TBasType(kind);
        stand.Open(basin);
        QStringList found;
        for (const QString& field : {u"MinSinkVolume"_s, u"StopVol"_s, u"VO"_s, u"CLF"_s})
            if (stand.Form->findChild<QLineEdit*>(field)) found << field;
        EXPECT_EQ(found.join(u' '), expected) << kind;
    }
}

TEST_F(CementForms, ABasinInRepairTrustsNoSensorAndABadTuningStopsTheApply) {
    stand.Open(u"K1.Slurry.B1"_s);
    EXPECT_TRUE(stand.Control<QCheckBox>(u"IsLA"_s).isEnabled());
    EXPECT_FALSE(stand.Control<QCheckBox>(u"IsLS"_s).isEnabled());  // it has no such sensor
    stand.Control<QCheckBox>(u"Repair"_s).click();
    EXPECT_FALSE(stand.Control<QCheckBox>(u"IsLA"_s).isEnabled());
    stand.Type(u"DLcntHB"_s, u"65536"_s);
    stand.Apply();
    EXPECT_TRUE(stand.TakeTold().startsWith(u"Ошибка сохранения Настроек"));
    EXPECT_FALSE(stand.Block<TRawSilo>(u"K1.Slurry.B1"_s).Repair);
}

TEST_F(CementForms, TheCheckOfACopyFindsWhatThatOfTheBlockFinds) {
    for (const QString& name : {u"B1"_s, u"B2"_s}) stand.Block<TRawSilo>(u"K1.Slurry."_s + name).EngName = u"same"_s;
    for (const QString& path : {u"K1.Slurry.B1"_s, u"K1.Slurry"_s}) {
        const TFBDraft draft(*stand.Access, stand.Block(path));
        QStringList own, ofCopy;
        CheckFB(draft.FB, own);
        CheckFB(draft.EditFB(), ofCopy);
        EXPECT_EQ(ofCopy, own);
    }
}

TEST_F(CementForms, TheSimulatedEmptinessCreepsToItsEndAndIsNotSetByALook) {
    const auto& basin = stand.Block<TRawSilo>(u"K1.Slurry.B1"_s);
    stand.Open(u"K1.Slurry.B1"_s);
    QWidget& page = stand.GoTo(u"Отладка"_s);
    stand.Form->Tick();
    EXPECT_FALSE(basin.SimEmptiness);
    page.findChild<QSlider*>()->setValue(20798);
    Captioned<QRadioButton>(page, u"Слив"_s).click();
    for (const float expected : {20.799f, 20.8f, 20.8f}) {
        stand.Form->Tick();
        EXPECT_EQ(basin.SimEmptiness, expected);
    }
}

TEST_F(CementForms, TheComplexShowsAnEventForTenSecondsAndItsBasinsByTheirBits) {
    const TSteppedClock clock;
    auto& complex = stand.Block<TBasComplex>(u"K1.Slurry"_s);
    stand.SetLevel(smOper);
    stand.Open(complex);
    EXPECT_EQ(stand.Pages(), u"[Состояние]"_s);
    const auto shownAfter = [&](quint32 ticks) {
        TSteppedClock::Tick += ticks;
        stand.Form->Tick();
        return Captioned<QCheckBox>(*stand.Form, u"Рассчет смеси"_s).isChecked();
    };
    EXPECT_FALSE(shownAfter(0));
    complex.OnVIM(vmCalcDoses);
    EXPECT_TRUE(shownAfter(900));
    complex.OnVIM(vmCalcDoses);
    EXPECT_TRUE(shownAfter(900));
    complex.SinkVBs = 0b10001, complex.SinkCandidats = 0b10000, complex.GBLoad = 1 << 6;
    EXPECT_FALSE(shownAfter(200));
    EXPECT_EQ(MarksOf(stand.GoTo(u"Состояние"_s)).left(14),
              u"x---x"
              "----x"
              "-x--"_s);
    stand.Form.reset();
    EXPECT_FALSE(complex.OnVIM);
}

TEST_F(CementForms, TheQueueIsReorderedUnlessItRuns) {
    stand.Cycle->Step();
    auto& queue = stand.Block<TFBSequence>(u"K1.A.Queue"_s);
    stand.Open(queue);
    EXPECT_EQ(stand.Pages(), u"[Основные]"_s);
    auto& names = *stand.Form->findChild<QListWidget*>();
    ASSERT_EQ(names.count(), 3);
    EXPECT_EQ(names.item(0)->text() + names.item(1)->text() + names.item(2)->text(), u"P7P3P12"_s);
    names.model()->moveRow({}, 2, {}, 0);
    EXPECT_EQ(queue.QueNo[11], 2);
    stand.Apply();
    EXPECT_EQ((std::array{queue.QueNo[11], queue.QueNo[6], queue.QueNo[2], queue.QueNo[0]}),
              (std::array<quint8, 4>{1, 2, 3, 9}));
    queue.XT = true;
    stand.Form->Tick();
    EXPECT_FALSE(names.isEnabled());
}

TEST_F(CementForms, CutOffsReachTheBlockAtTheApplyOnly) {
    const TTimeCutOffs& times = stand.Block<TFbTimeCutOffs>(u"K1.A.Due"_s).CutOffs;
    stand.Open(u"K1.A.Due"_s);
    auto& grid = *stand.GoTo(u"Настройки"_s).findChild<TTabListGrid*>();
    EXPECT_TRUE(grid.PopupMenu && grid.PopupMenuMark);
    QPushButton& setInterval = Captioned<QPushButton>(*stand.Form, u"Установить интервал"_s);
    setInterval.click();
    EXPECT_EQ(grid.ItemCount(), 96);
    stand.Form->findChild<QTimeEdit*>()->setTime({22, 0});
    stand.Form->findChild<QSpinBox*>()->setValue(30);
    setInterval.click();
    ASSERT_EQ(grid.ItemCount(), 4);
    stand.TakeTold();

    TypeInto(grid, 3, u"ClmnReglTime", u"25:00"_s);
    EXPECT_TRUE(stand.TakeTold().contains(u"не является временем суток"));
    TypeInto(grid, 3, u"ClmnReglTime", u"6:00"_s);
    EXPECT_EQ(RowText(grid, 0) + u' ' + RowText(grid, 3), u"06:00:00 23:00:00"_s);
    EXPECT_TRUE(grid.AddRow());
    EXPECT_FALSE(grid.AddRow());
    EXPECT_EQ(RowText(grid, 4), u"Неопределено"_s);
    EXPECT_EQ(times.Count(), 1);
    stand.Apply();
    EXPECT_EQ(times.Count(), 4);
    EXPECT_EQ(grid.ItemCount(), 4);
}

TEST_F(CementForms, MessagesAreEditedInTheBlockItself) {
    auto& tell = stand.Block<TFbMessages>(u"K1.A.Tell"_s);
    stand.SetLevel(smAdmin);
    ShowDetail(stand.Access, tell);
    EXPECT_TRUE(stand.TakeTold().contains(u"форма детализации отсутствует"));

    stand.SetLevel(smSimulate);
    TTabListGrid& grid = *OpenList(u"K1.A.Tell"_s).Grid;
    TypeInto(grid, 2, u"ColMessage", u"a||||b||"_s);
    EXPECT_EQ(tell.Message(3).Text, u"a\r\n\r\nb"_s);
    for (const QString& wrong : {u"A.W.Speed"_s, u"A.W.Nothing"_s}) {
        TypeInto(grid, 2, u"ColRef", wrong);
        EXPECT_EQ(stand.TakeTold(), u"Неверная ссылка или не того типа"_s);
    }
    const TFBAddr third = tell.RefAt(3);
    tell.SetRefTrustMode(3, tmTrue);
    grid.GotoItem(1);
    grid.DeleteRows();
    EXPECT_EQ(tell.RefCount(), 2);
    EXPECT_TRUE(third && tell.RefAt(2) == third);
    EXPECT_EQ(tell.RefTrustMode(2), tmTrue);
    EXPECT_TRUE(RowText(grid, 1).endsWith(u";a||||b;Информация;При сбросе"));

    ASSERT_TRUE(grid.AddRow());
    EXPECT_TRUE(RowText(grid, 2).endsWith(u";;Не определено;При установке"));
    TypeInto(grid, 2, u"ColRef", u"A.W.Yes"_s);
    EXPECT_TRUE(tell.Message(3).Value.Or(false));
    while (grid.AddRow()) {
    }
    EXPECT_EQ(tell.RefCount(), TFbMessages::MaxMessages);

    stand.SetLevel(smOper);
    TypeInto(grid, 0, u"ColMessage", u"другое"_s);
    EXPECT_EQ(tell.Message(1).Text, u"Первое"_s);
}

TEST_F(CementForms, TheHistoriesShowWhatTheirButtonsAdd) {
    stand.SetLevel(smEditor);
    TListWindow& doses = OpenList(u"K1.A.Doses"_s);
    Captioned<QPushButton>(doses, u"Добавить"_s).click();
    EXPECT_TRUE(RowText(*doses.Grid, 0).endsWith(u";1.00;1.000"));
    EXPECT_EQ(RowText(*doses.Grid, 1), u";;"_s);
    stand.SetLevel(smAdmin);
    doses.Tick();
    EXPECT_EQ(RowText(*doses.Grid, 0), u";;"_s);
    EXPECT_FALSE(Captioned<QPushButton>(doses, u"Добавить"_s).isVisible());

    TListWindow& analyses = OpenList(u"K1.A.Analyses"_s);
    Captioned<QPushButton>(analyses, u"Добавить"_s).click();
    const QString row = RowText(*analyses.Grid, 0);
    EXPECT_TRUE(row.startsWith(u"Новый анализ;Mill;Silo;") && row.endsWith(u";<Не введено>")) << row.toStdString();
    EXPECT_EQ(RowText(*analyses.Grid, 1), u"  ;;;;  ;; "_s);
}

TEST_F(CementFormsInAWorkstation, TheCardAndItsChoiceReachTheServer) {
    const TScoped comma(ScreenLocale.Decimal, QChar(u','));
    stand.Open(u"K1.Cards.Card"_s);
    stand.TypeCell(u"Настройки"_s, u"Модуль P"_s, u"Value", u"1,5"_s);
    stand.TypeCell(u"Настройки"_s, u"Модуль P"_s, u"Value", u"2.5"_s);
    stand.Apply();
    EXPECT_TRUE(Until([&] {
        const auto locked = stand.Access->Lock();
        return stand.Block<TBCTechCard>(u"K1.Cards.Card"_s).prP == 1.5f;
    }));

    stand.Open(u"K1.Slurry"_s);
    auto& cards = stand.Control<QComboBox>(u"TechCardIndex"_s);
    EXPECT_EQ(cards.currentText(), u"Card"_s);
    stand.Choose(cards, 0);
    stand.Apply();
    EXPECT_TRUE(Becomes(u"K1.Slurry"_s, u"TechCardIndex"_s, u"0"_s));
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST_F(CementFormsInAWorkstation, WhatHasNoRoadToTheServerIsOnlyShown) {
    stand.SetLevel(smSimulate);
    stand.Open(u"K1.Slurry.B1"_s);
    EXPECT_FALSE(stand.GoTo(u"Отладка"_s).findChild<QSlider*>()->isEnabled());
    stand.Open(u"K1.Slurry"_s);
    EXPECT_EQ(MarksOf(stand.GoTo(u"Состояние"_s)).size(), 5 + 5 + 4);  // basins, and no events
    stand.Open(u"K1.A.Due"_s);
    auto& times = *stand.GoTo(u"Настройки"_s).findChild<TTabListGrid*>();
    EXPECT_EQ(RowText(times, 0), u"06:00:00"_s);
    EXPECT_FALSE(times.AddRow() || (times.Options() & goEditing));
    EXPECT_FALSE(Captioned<QPushButton>(*stand.Form, u"Очистить"_s).isEnabled());
    EXPECT_FALSE(Captioned<QPushButton>(OpenList(u"K1.A.Analyses"_s), u"Очистить"_s).isEnabled());

    TListWindow& messages = OpenList(u"K1.A.Tell"_s);
    EXPECT_TRUE(RowText(*messages.Grid, 0).endsWith(u"Yes;Первое;Предупреждение;При установке"));
    EXPECT_FALSE(messages.Grid->AddRow() || (messages.Grid->Options() & goEditing));
    stand.Access->Lose();
    EXPECT_FALSE(messages.isVisible());
}
