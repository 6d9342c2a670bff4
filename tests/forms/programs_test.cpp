// The editors of programs: calculators, templates and the steps of a sequence.
#include <QRadioButton>
#include <QToolButton>

#include "blocks/calc/calc_template.h"
#include "forms/fields/ref_picker.h"
#include "forms/programs/calc_frame.h"
#include "forms/programs/calculator_editor.h"
#include "forms/programs/condition_dialog.h"
#include "forms/programs/st_help.h"
#include "forms/support.h"
#include "widgets/tree_view.h"

namespace {

const char* const tank = R"(
controller K1
  aggregate Tank
    Data : PFBData upper
      @field Level Int Вычисляемое
      @field Count Int Вычисляемое
      @field Other Int Вычисляемое
    Calc : PSCV upper
      @program
        Data.Count := 1
    Manager : PFBSFCBlk upper
      >StartStep = Tank.Fill
    Fill : PFBSFC upper
      @condition Halt "Откат"
      @condition Halt
        Data.Level < 0
      @condition Halt "На шаг" 0 "Можно разрешить"
        Data.Level >= 10
    Halt : PFBSFC upper
      @condition Halt "Откат"
      @condition Fill "Иначе" 1000
    Watch : PFBDataCalc upper
      @field Pause Byte Вычисляемое
    Twice : PDataClass upper
      @field Gain Int Уставка
      @program
        Data.Other := 2
    Empty : PDataClass upper
    One : PDataExample upper
      @class Tank.Twice
  aggregate Far
    Manager : PFBSFCBlk upper
      >StartStep = Far.Wait
    Wait : PFBSFC upper
      @condition Wait "Откат"
      @condition Wait "Иначе" 1000
)";

QTreeWidgetItem* NodeOf(TTreeViewForm& picker, QTreeWidgetItem* parent, const QString& path) {
    parent->setExpanded(true);
    for (int i = 0; i < parent->childCount(); ++i) {
        picker.Tree->setCurrentItem(parent->child(i));
        if (picker.ChosenText() == path) return parent->child(i);
        if (QTreeWidgetItem* below = NodeOf(picker, parent->child(i), path)) return below;
    }
    return nullptr;
}

void ChooseInNextPicker(const QString& path) {
    QTimer::singleShot(0, [path] {
        auto& picker = dynamic_cast<TTreeViewForm&>(*QApplication::activeModalWidget());
        picker.Activate(NodeOf(picker, picker.Tree->invisibleRootItem(), path));
        EXPECT_FALSE(picker.isVisible()) << path.toStdString() << " is not offered";
        if (picker.isVisible()) picker.reject();
    });
}

class Programs : public testing::TestWithParam<TNodeRole> {
protected:
    TCalcFrame& Open(const QString& name, const QString& page = u"Калькулятор"_s) {
        stand.Open(u"K1.Tank."_s + name);
        return dynamic_cast<TCalcFrame&>(*stand.GoTo(page).findChild<QPlainTextEdit*>()->parentWidget());
    }
    TTabListGrid& Conditions() { return *stand.Tabs().currentWidget()->findChild<TTabListGrid*>(); }
    void SetCell(int row, QStringView ident, const QString& text) {
        Guarded([&] { Conditions().FindColumn(ident)->SetEditText(row, text, {}); });
    }
    QString AfterACycle(const QString& field) {
        for (int i = 0; i < 3; ++i) stand.Cycle->Step();
        return stand.Text(u"K1.Tank.Data"_s, field);
    }
    TFormStand stand{GetParam(), tank};
};

}  // namespace

TEST_P(Programs, AMistakeIsMarkedAndRefusedAndTheMendedTextRuns) {
    QPlainTextEdit& memo = *Open(u"Calc"_s).Memo;
    memo.setPlainText(u"Data.Level := 3;\nData.Count := 4;\nData.Count := Nonsense + 1"_s);
    stand.GoTo(u"Настройки"_s);
    stand.Apply(true);
    EXPECT_TRUE(stand.TakeTold().contains(u"Nonsense"_s, Qt::CaseInsensitive));
    EXPECT_TRUE(memo.isVisible());
    EXPECT_EQ(memo.textCursor().selectedText().trimmed(), u"Data.Count := Nonsense + 1"_s);
    EXPECT_EQ(AfterACycle(u"Count"_s), u"1"_s);  // the old program goes on

    memo.insertPlainText(u"Data.Count := Data.Level + 1"_s);
    stand.Project().Dev(1)->SUChanged = false;
    stand.Apply(true);
    EXPECT_EQ(stand.TakeTold(), QString());
    EXPECT_FALSE(stand.Form->isVisible());
    EXPECT_EQ(AfterACycle(u"Count"_s), u"4"_s);
    EXPECT_EQ(stand.Text(u"K1.Tank.Data"_s, u"Level"_s), u"3"_s);
    EXPECT_TRUE(stand.Block(u"K1.Tank.Calc"_s).GetCalc()->Text.contains(u";\r\n"_s));
    EXPECT_TRUE(stand.Project().Dev(1)->SUChanged);
}

TEST_P(Programs, AnEditIsRefusedOnceTheCycleRuns) {
    QPlainTextEdit& memo = *Open(u"Calc"_s).Memo;
    memo.setPlainText(u"Data.Count := 2"_s);
    stand.Project().OnlineMode = true;
    stand.Form->Tick();
    EXPECT_TRUE(memo.isReadOnly());
    stand.Apply();
    EXPECT_NE(stand.TakeTold(), QString());
    stand.Form->reject();
    EXPECT_EQ(AfterACycle(u"Count"_s), u"1"_s);
}

TEST_P(Programs, CancelKeepsTheTextOnlyWhereTheBlockItselfIsEdited) {
    Open(u"Calc"_s).Memo->setPlainText(u"Data.Count := 2"_s);
    stand.Form->reject();
    EXPECT_EQ(AfterACycle(u"Count"_s), GetParam() == nrRunner ? u"2"_s : u"1"_s);
}

TEST_P(Programs, ClosingOnAMistakeLeavesARunningProgramAlone) {
    stand.Block(u"K1.Tank.Calc"_s).GetCalc()->Flags |= cfOnline;
    stand.Project().OnlineMode = true;
    QPlainTextEdit& memo = *Open(u"Calc"_s).Memo;
    ASSERT_FALSE(memo.isReadOnly());
    memo.setPlainText(u"Data.Count := "_s);
    stand.Form->reject();
    EXPECT_EQ(AfterACycle(u"Count"_s), u"1"_s);
}

TEST_P(Programs, AnApplyBringsBackAProgramThatWasSwitchedOff) {
    TCalc& calc = *stand.Block(u"K1.Tank.Calc"_s).GetCalc();
    calc.ClearCode();
    calc.Link();
    EXPECT_EQ(AfterACycle(u"Count"_s), u"0"_s);
    Open(u"Calc"_s);
    stand.Apply();
    EXPECT_EQ(AfterACycle(u"Count"_s), u"1"_s);
}

TEST_P(Programs, InstancesFollowTheirTemplate) {
    Open(u"Twice"_s).Memo->setPlainText(u"Data.Level := 7; Data.Other := 5"_s);
    stand.Apply();
    EXPECT_EQ(AfterACycle(u"Other"_s), u"5"_s);
    TCalcFrame& frame = Open(u"One"_s);
    EXPECT_TRUE(frame.Memo->isReadOnly());
    EXPECT_EQ(frame.Text(), u"Data.Level := 7; Data.Other := 5"_s);
    if (GetParam() != nrRunner) return;

    int changes = 0;
    const TScoped<decltype(StructureChangeHook)> hook(StructureChangeHook, [&changes](QWidget&) { ++changes; });
    ChooseInNextPicker(u"K1.Tank.Empty"_s);
    frame.parentWidget()->findChild<QToolButton*>()->click();
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(frame.Text(), QString());
    EXPECT_EQ(stand.Block(u"K1.Tank.One"_s).FieldNumberByName(u"Gain"), 0);
    stand.GoTo(u"Настройки"_s);
    stand.Apply();
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST_P(Programs, ConditionsReachTheStepWholeAndReferencesFollowThem) {
    auto& fill = stand.Block<TFBSfc>(u"K1.Tank.Fill"_s);
    TFB& watch = stand.Block(u"K1.Tank.Watch"_s);
    watch.Refs[0] = {fill.AgrNo, fill.Index, fill.FieldNumberByName(u"Cond003.GoOn")};
    stand.Project().InitAllRefs();
    const auto watched = [&] { return fill.FieldName(int(watch.RefAt(1).Field)); };
    Open(u"Fill"_s, u"Шаг"_s);
    Conditions().GotoCell(1, 1);
    Conditions().DeleteRows();
    ASSERT_TRUE(Conditions().AddRow() && Conditions().AddRow());
    SetCell(2, u"Step", u"Fill"_s);
    SetCell(2, u"Calc", u"Data.Other = 77"_s);
    SetCell(3, u"Mode", u"С задержкой"_s);
    SetCell(3, u"Ctm", u"250"_s);
    SetCell(3, u"Step", u"Halt"_s);
    stand.TakeTold();
    stand.Apply();
    EXPECT_TRUE(stand.TakeTold().startsWith(u"Условие шага 4 не скомпилировано"_s));
    EXPECT_EQ(fill.ChildCount(), 3);
    EXPECT_EQ(watched(), u"Cond003.GoOn"_s);

    SetCell(3, u"Calc", u"Data.Count > 5"_s);
    stand.Apply();
    EXPECT_EQ(stand.TakeTold(), QString());
    ASSERT_EQ(fill.ChildCount(), 4);
    EXPECT_EQ(watched(), u"Cond002.GoOn"_s);
    EXPECT_EQ(fill.Condition(2).GoOn, goCanAllow);
    EXPECT_EQ(fill.Condition(3).Step, fill.Index);
    EXPECT_EQ(fill.Condition(4).Kind, skDelayed);
    EXPECT_EQ(fill.Condition(4).Delay, 250u);
    EXPECT_NE(fill.Condition(4).Calc.State, 0);
    EXPECT_EQ(fill.Device()->RefToText(fill.RefAt(TFBSfc::FixedRefs() + 4)), u"Tank.Halt"_s);
    for (const QString& page : {u"Настройки"_s, u"Состояние"_s, u"Ссылки"_s}) stand.GoTo(page);
    stand.Apply();
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST_P(Programs, AStepAndItsManagerArePickedInItsOwnAggregate) {
    auto& fill = stand.Block<TFBSfc>(u"K1.Tank.Fill"_s);
    Open(u"Fill"_s, u"Шаг"_s);
    for (const QString& step : {u"K1.Tank.Fill"_s, u"K1.Far.Wait"_s}) {
        ChooseInNextPicker(step);
        Conditions().FindColumn(u"Step")->OnEditButtonClick(1);
    }
    const auto pickers = stand.Tabs().currentWidget()->findChildren<QToolButton*>();
    for (QToolButton* picker : pickers.last(2)) {  // its own manager, then that of a subordinate sequence
        ChooseInNextPicker(u"K1.Far.Manager"_s);
        picker->click();
    }
    EXPECT_EQ(stand.TakeTold(),
              u"Можно выбрать шаг только в своём агрегате.|Можно выбрать SFC-менеджер только в своём агрегате."_s);
    stand.Apply();
    const auto named = [&](QStringView ref) { return fill.RefTarget(TFBSfc::StaticInfo().RefNamed(ref)).FB; };
    EXPECT_EQ(fill.Condition(2).Step, fill.Index);
    EXPECT_EQ(named(u"Blk"), &stand.Block(u"K1.Tank.Manager"_s));
    EXPECT_EQ(named(u"SubMgr"), &stand.Block(u"K1.Far.Manager"_s));
    EXPECT_EQ(stand.TakeTold(), QString());
}

INSTANTIATE_TEST_SUITE_P(AtRole, Programs, testing::Values(nrRunner, nrServer));

namespace {
class ProgramEditor : public Programs {};
}  // namespace

TEST_P(ProgramEditor, TheOrderOfConditionsIsKept) {
    Open(u"Halt"_s, u"Шаг"_s);
    EXPECT_FALSE(Conditions().AddRow());
    SetCell(0, u"Mode", u"Иначе"_s);
    SetCell(1, u"Mode", u"Откат"_s);
    Conditions().GotoCell(1, 1);
    Conditions().DeleteRows();
    EXPECT_EQ(stand.TakeTold(),
              u"Нельзя добавлять условия после условия типа <иначе>|Условие <иначе> должно быть последним условием|"
              u"Условие отката должно быть первым условием|Нельзя удалять первые два условия"_s);
    SetCell(1, u"Mode", u"На шаг"_s);
    while (Conditions().AddRow()) {
    }
    EXPECT_EQ(stand.TakeTold(), u"Нельзя добавлять слишком много условий"_s);
    EXPECT_EQ(Conditions().ItemCount(), 61);
}

TEST_P(ProgramEditor, TheWindowOfAConditionKeepsTheSameRules) {
    TOneStepForm window(nullptr, *stand.Access, stand.Block<TFBSfc>(u"K1.Tank.Fill"_s),
                        {.Kind = skDelayed, .GoOn = goAlways, .Text = u"Data.Level > 1"_s}, false, true);
    const auto kinds = window.findChildren<QRadioButton*>();
    kinds[skRollback]->click();
    EXPECT_EQ(stand.TakeTold(), u"Условие отката должно быть первым условием"_s);
    EXPECT_TRUE(kinds[skToStep]->isChecked());
    EXPECT_EQ(window.Condition().Text, u"Data.Level > 1"_s);
    kinds[skElse]->click();
    EXPECT_EQ(window.Condition(), (TEditedCondition{.Kind = skElse, .GoOn = goNever}));
}

TEST_P(ProgramEditor, TabPutsAFieldInThePlaceOfTheSelection) {
    TCalcFrame& frame = Open(u"Calc"_s);
    frame.FindNext(u"data.count"_s);
    QTimer::singleShot(0, [] {
        auto& picker = dynamic_cast<TTreeViewForm&>(*QApplication::activeModalWidget());
        picker.Activate(picker.Tree->itemBelow(picker.Tree->currentItem()));
        if (picker.isVisible()) picker.reject();
    });
    QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
    QApplication::sendEvent(frame.Memo, &tab);
    EXPECT_TRUE(frame.Text() == u"Other := 1" || frame.Text() == u"Data.Other := 1") << frame.Text().toStdString();
}

TEST_P(ProgramEditor, ALongTextIsCutOnlyWithConsent) {
    TCalcFrame& frame = Open(u"Calc"_s);
    for (const auto& [answer, length] : {std::pair(anNo, 20000), {anYes, 16384}}) {
        stand.Agrees = answer;
        frame.Memo->selectAll();
        frame.Memo->insertPlainText(QString(20000, u'x'));
        EXPECT_EQ(stand.TakeTold(), u"Текст длиннее 16384 символов. Выполнить обрезание?"_s);
        EXPECT_EQ(frame.Text().size(), length);
    }
}

INSTANTIATE_TEST_SUITE_P(AtRole, ProgramEditor, testing::Values(nrServer));

TEST(ProgramHelp, DeclaresAProcedure) {
    EXPECT_EQ(STProcDeclaration({.Name = u"P"_s}), u"Procedure P();"_s);
    const TStRow function{
        .Name = u"F"_s,
        .Result = rkFloat,
        .Params = {{.Kind = rkFloat, .Name = u"X"_s, .Mode = pmValue}, {.Kind = rkFB, .Name = u"V"_s}}};
    EXPECT_EQ(STProcDeclaration(function), u"Function F(In X: Float; Var V: PFB): Float;"_s);
}

TEST(ProgramInAWorkstation, IsOnlyShown) {
    TFormStand stand(nrClient, tank);
    stand.Open(u"K1.Tank.Fill"_s);
    QWidget& page = stand.GoTo(u"Шаг"_s);
    EXPECT_TRUE(page.findChild<QPlainTextEdit*>()->isReadOnly());
    EXPECT_FALSE(page.findChild<TTabListGrid*>()->Options() & (goEditing | goRowAdding | goRowDeleting));
    stand.SetLevel(smOper);
    stand.Form->Tick();
    EXPECT_FALSE(stand.Pages().contains(u"Шаг"_s));
}
