// Values as texts, the words of refusals, the grid of fields, the table of values and the picker of references.
#include <QMenu>

#include "blocks/drives/motor.h"
#include "forms/fields/edit_rules.h"
#include "forms/fields/field_grid.h"
#include "forms/fields/ref_picker.h"
#include "forms/fields/value_table.h"
#include "forms/support.h"
#include "grid/model/search.h"
#include "widgets/tree_view.h"

namespace {

const char* const mill = R"(
controller K1
  aggregate Mill
    Relay : PFBData
      @field On Bool Уставка
      @field Seen Bool Статус
      @field Speed Word Уставка
    Filter : PFltr
    M1 : PMotor
    M2 : PMotor
)";
const QString m1 = u"K1.Mill.M1"_s, relay = u"K1.Mill.Relay"_s;

// "Mill(M1 M2)": the whole tree, with everything opened.
QString Outline(QTreeWidgetItem* parent, int depth) {
    QStringList nodes;
    for (int i = 0; i < parent->childCount(); ++i) {
        QTreeWidgetItem* node = parent->child(i);
        node->setExpanded(true);
        const QString below = depth > 1 ? Outline(node, depth - 1) : QString();
        nodes << (below.isEmpty() ? node->text(0) : node->text(0) + u'(' + below + u')');
    }
    return nodes.join(u' ');
}

QAction* MenuItem(QMenu& menu, const QString& beginning) {
    emit menu.aboutToShow();
    for (QAction* item : menu.actions())
        if (item->isVisible() && item->text().startsWith(beginning)) return item;
    return nullptr;
}

}  // namespace

TEST(Codec, TakesOnlyWhatTheFieldCanHold) {
    const struct {
        TCodec Codec;
        TStorage Kind;
        QString Text;
        std::optional<double> Stored;
    } cases[] = {
        {{}, fdtByte, u"255"_s, 255},
        {{}, fdtByte, u"300"_s, {}},
        {{}, fdtWord, u"-1"_s, {}},
        {{}, fdtLong, u"1.5"_s, {}},
        {{}, fdtLong, {}, {}},
        {{}, fdtFloat, u" 3,25"_s, 3.25},
        {{}, fdtFloat, u"1e39"_s, {}},
        {TCodec().NotNegative(), fdtLong, u"-1"_s, {}},
        {TCodec::Scaled(100, u"0.00"_s), fdtLong, u"60.004"_s, 6000},
        {TCodec::Scaled(360000, u"0"_s), fdtLong, u"6000"_s, {}},
    };
    for (const auto& c : cases) {
        std::optional<double> stored;
        try {
            stored = c.Codec.FromText(c.Text, c.Kind).Number();
        } catch (const EError&) {
        }
        EXPECT_EQ(stored, c.Stored) << c.Text.toStdString();
    }
}

TEST(Codec, NamesOnlyALimitThatThereIs) {
    try {
        TCodec().Range(-INFINITY, 100).FromText(u"170"_s, fdtFloat);
        ADD_FAILURE();
    } catch (const ERangeError& e) {
        EXPECT_EQ(e.Message, u"Значение 170 больше допустимого (100)");
    }
}

TEST(EditRules, EachRefusalHasItsReason) {
    TFormStand stand(nrServer, mill);
    TFB& motor = stand.Block(m1);
    const int time = FieldNo<&TUlu::CTm>();
    TFieldState& state = motor.States[size_t(time - 1)];
    const auto reason = [&] { return FieldRefusal(motor, time).section(u"потому что "_s, 1); };
    EXPECT_EQ(reason(), QString());
    state.Level = smAdmin;
    state.StateFlags |= 4;
    EXPECT_EQ(reason(), u"это запрещено проектантом для текущего уровня доступа (наладчик)."_s);
    state.Level = smOper;
    state.Transfer = false;
    stand.Project().NodeRole = nrClient;
    EXPECT_EQ(reason(), u"такие поля нельзя менять на ВУ или СУ-слейве."_s);
}

TEST(EditRules, ALockedReferenceIsForTheDesignerAlone) {
    TFormStand stand(nrServer, mill);
    TMotor& motor = stand.Block<TMotor>(m1);
    motor.RefLockMask = quint16(1 << (motor.ReadyRef() - 1));
    QString allowed;
    for (int level = smOper; level <= smEditor; ++level) {
        stand.SetLevel(level);
        for (const int ref : {motor.LocalKeyRef(), motor.ReadyRef(), RefNo<&TUlu::S0In>()})
            allowed += CanEditRefLink(motor, ref) ? u'+' : u'-';
        allowed += u' ';
    }
    EXPECT_EQ(allowed, u"--- --- +-- +-- ++- "_s);
}

TEST(FieldGrid, GraftsFieldsAndSetsFlags) {
    TFormStand stand(nrRunner, mill);
    stand.SetLevel(smEditor);
    TFB& data = stand.Block(relay);
    TFBGridForm form(*stand.Access, data);
    QMenu& menu = *form.Grid->PopupMenu;
    form.Grid->GotoItem(2);
    EXPECT_FALSE(MenuItem(menu, u"Добавить расширение"_s));  // the filter takes no words
    form.Grid->GotoItem(0);
    MenuItem(menu, u"Добавить расширение для On"_s)->menu()->actions().first()->trigger();
    EXPECT_TRUE(data.FieldCount() > 3 && form.Grid->ItemCount() == data.FieldCount());
    form.Grid->GotoItem(3);
    MenuItem(menu, u"Удалить расширение"_s)->trigger();
    EXPECT_EQ(form.Grid->ItemCount(), 3);

    EXPECT_EQ(SearchColumn(*form.Grid->FindColumn(u"Value"), u"0"_s, false, true, 0, {}), 2);

    TColumnData& archive = *form.Grid->FindColumn(u"Archive");
    archive.SetEditText(0, u"Нет"_s, {});
    EXPECT_EQ(archive.OnItemHint(0), u"Нет (принудительно)"_s);
    form.Grid->FindColumn(u"Permit")->SetEditText(0, u"админ"_s, {});
    archive.SetEditText(0, u"По умолчанию"_s, {});
    EXPECT_EQ(archive.OnItemHint(0), u"Да (умолчание)"_s);
    EXPECT_EQ(data.States[0].Level, smAdmin);
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST(ValueTable, GivesTheLevelOfEachValueAndLeavesTheBlockAlone) {
    TFormStand stand(nrServer, mill);
    TMotor& motor = stand.Block<TMotor>(m1);
    const TValueForm table({&motor, FieldNo<&TUlu::AlarmNo>()}, nullptr);
    const auto row = [&](int item) {
        QStringList cells;
        for (const auto* ident : {u"Value", u"Text", u"Level"})
            cells << table.Grid->FindColumn(ident)->GetDisplayText(item, {});
        return cells.join(u'|');
    };
    EXPECT_EQ(table.Grid->ItemCount(), 6);
    EXPECT_EQ(row(0), u"0|Нет аварии|Норма"_s);
    EXPECT_EQ(row(4), u"4|Нет пуска|Предупреждение"_s);
    EXPECT_EQ(motor.AlarmNo, 0);
}

TEST(RefPicker, ShowsWhatTheReferenceMayPointAt) {
    TFormStand stand(nrServer, mill);
    const auto outline = [&](const TRefInfo& info, int depth) {
        const TTreeViewForm picker(nullptr, stand.Block(m1), {}, info);
        return Outline(picker.Tree->invisibleRootItem(), depth);
    };
    EXPECT_EQ(outline({rkFB, {}, {}, fkUlu}, 9), u"K1(Mill(M1 M2))"_s);
    EXPECT_EQ(outline({rkFB, {}, {}}, 9), u"K1(Mill(Мотор(M1 M2) Relay Filter))"_s);
    EXPECT_EQ(outline({rkFB, {}, {}, fkController}, 9), u"K1"_s);
    EXPECT_EQ(outline({rkBool, {}, {}, fkVector, 0, acOptional}, 9), u"K1(Mill(Relay(On Seen) Filter))"_s);
    EXPECT_EQ(outline({rkBool, {}, {}, fkVector, 0, acOptionalRW}, 9), u"K1(Mill(Relay(On) Filter))"_s);
    EXPECT_EQ(outline({rkBoolIn, {}, {}}, 9), u"K1(Mill)"_s);
}

TEST(RefPicker, OpensTheAggregateOfItsBlockBesideTheTarget) {
    TFormStand stand(nrServer,
                     QByteArray(mill) + "  aggregate Far\n    M3 : PMotor\n  aggregate Idle\n    M4 : PMotor\n");
    const TTreeViewForm picker(nullptr, stand.Block(relay), u"Far.M3"_s, {rkFB, {}, {}});
    EXPECT_EQ(picker.ChosenText(), u"K1.Far.M3"_s);
    for (const auto& [name, open] : {std::pair(u"Mill"_s, true), {u"Far"_s, true}, {u"Idle"_s, false}})
        EXPECT_EQ(picker.Tree->findItems(name, Qt::MatchRecursive).first()->isExpanded(), open);
}

TEST(RefPicker, StartsAtThePresentTargetAndGivesItsValues) {
    TFormStand stand(nrServer, mill);
    TTreeViewForm picker(nullptr, stand.Block(relay), u"Mill.M2.Mode"_s, {rkCalc, {}, {}});
    EXPECT_EQ(picker.ChosenText(), u"K1.Mill.M2.Mode"_s);
    stand.Choose(*picker.findChild<QComboBox*>(), 2);
    QTreeWidgetItem* mode = picker.Tree->currentItem();
    EXPECT_EQ(picker.ChosenText(), u"K1.Mill.M2.Mode"_s);
    mode->setExpanded(true);
    picker.Activate(mode->parent());  // a block is no choice here
    EXPECT_EQ(picker.result(), QDialog::Rejected);
    QString handed;
    picker.OnChoose = [&] { handed = picker.ChosenText(); };
    picker.Activate(mode);
    EXPECT_TRUE(handed == u"K1.Mill.M2.Mode" && picker.result() == QDialog::Rejected);
    picker.OnChoose = {};
    picker.Activate(mode->child(umAuto));
    EXPECT_EQ(picker.result(), QDialog::Accepted);
    EXPECT_EQ(picker.ChosenText(), u"K1.Mill.M2.Mode!Auto"_s);
}
