// The framework, by the motor's form and the default one.
#include <csignal>
#include <sys/wait.h>

#include <QMenu>

#include "blocks/drives/motor.h"
#include "forms/core/commands.h"
#include "forms/support.h"
#include "support/built_image.h"

namespace {

const char* const mill = R"(
controller K1
  aggregate Mill
    Relay : PFBData
      @field On Bool Уставка
      @field Other Bool Уставка
      @field Speed Word Уставка
      @field Seen Bool Статус
    Filter : PFltr
      >1 = Mill.Relay.On
    M1 : PMotor "Главный привод"
      >RS = Mill.Relay.On
      .CTm = 800
    Pid : PPID
    Basin : PAgitatorSilo
)";
const QString m1 = u"K1.Mill.M1"_s, relay = u"K1.Mill.Relay"_s, basin = u"K1.Mill.Basin"_s;

class Apply : public testing::TestWithParam<TNodeRole> {
protected:
    bool Becomes(const QString& block, const QString& field, const QString& text) {
        return Until([&] { return stand.Text(block, field) == text; });
    }
    void WriteBeside(const QString& field, double value) {
        TFB& fb = stand.Block(m1);
        const int n = fb.FieldNumberByName(field);
        stand.Access->Write(fb, n, TFieldValue::Of(fb.FieldStorageKind(n), value));
    }
    TFormStand stand{GetParam(), mill};
};

// The first grafted tuning of the relay.
QString GraftedTuning(const TFB& fb) {
    for (const TExtField& field : fb.ExtFields())
        if (HasProperty(field.Info.DataType, dpSetByUpperLevel) && field.Info.Storage != fdtBool)
            return field.Info.Name;
    return {};
}

// Leaves the editor of the cell open.
QLineEdit& BeginToType(TFormStand& stand, const QString& page, const QString& row, QStringView ident,
                       const QString& text) {
    stand.Form->activateWindow();
    EXPECT_TRUE(Until([&] { return stand.Form->isActiveWindow(); }));
    TTabListGrid& grid = *stand.GoTo(page).findChild<TTabListGrid*>();
    for (const int item : grid.Items.VisibleItems())
        if (grid.Items.Column(0).GetDisplayText(item, {}) == row)
            grid.GotoCell(grid.Items.RowOfItem(item), grid.Items.IndexOf(grid.FindColumn(ident)));
    grid.OpenEditor(TTabListGrid::opPlain);
    auto* editor = grid.findChild<QLineEdit*>();
    Assert(editor);
    editor->insert(text);
    return *editor;
}

// As the mouse does it: the keyboard goes to the button first, if that takes it.
void Click(TFormStand& stand, const QString& caption) {
    for (QPushButton* button : stand.Form->findChildren<QPushButton*>()) {
        if (button->text() != caption) continue;
        if (button->focusPolicy() & Qt::ClickFocus) button->setFocus(Qt::MouseFocusReason);
        button->click();
    }
}

}  // namespace

TEST_P(Apply, WritesWhatWasEditedAndLeavesTheRest) {
    stand.Open(m1);
    stand.Type(u"CTm"_s, u"7x00"_s);  // the letter is not taken
    WriteBeside(u"ImpulsTime"_s, 55);
    ASSERT_TRUE(Becomes(m1, u"ImpulsTime"_s, u"55"_s));
    stand.Form->Tick();
    EXPECT_EQ(stand.Control<QLineEdit>(u"CTm"_s).text(), u"700"_s);
    EXPECT_EQ(stand.Text(m1, u"CTm"_s), u"800"_s);
    stand.Apply();
    EXPECT_TRUE(Becomes(m1, u"CTm"_s, u"700"_s));
    EXPECT_EQ(stand.Text(m1, u"ImpulsTime"_s), u"55"_s);

    // What has been applied is no edit any more.
    WriteBeside(u"CTm"_s, 650);
    stand.Control<QCheckBox>(u"AutoBaseSt"_s).click();
    stand.Apply(true);
    EXPECT_TRUE(Becomes(m1, u"AutoBaseSt"_s, u"True"_s));
    EXPECT_EQ(stand.Text(m1, u"CTm"_s), u"650"_s);
    EXPECT_EQ(stand.Form->result(), QDialog::Accepted);
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST_P(Apply, ARowFollowsThePlantUntilSomebodyTypesAndThatIsSent) {
    stand.Open(m1);
    stand.GoTo(u"Настройки"_s);
    const QLineEdit& time = stand.Control<QLineEdit>(u"CTm"_s);
    WriteBeside(u"CTm"_s, 650);
    EXPECT_TRUE(Until([&] { return stand.Form->Tick(), time.text() == u"650"; }));
    stand.Type(u"CTm"_s, u"800"_s);  // as it was when the form opened ...
    stand.Apply();
    EXPECT_TRUE(Becomes(m1, u"CTm"_s, u"800"_s));
    stand.Type(u"CTm"_s, u"800"_s);  // ... and as it is
    WriteBeside(u"CTm"_s, 650);
    ASSERT_TRUE(Becomes(m1, u"CTm"_s, u"650"_s));
    stand.Form->Tick();
    EXPECT_EQ(time.text(), u"800"_s);
    stand.Apply();
    EXPECT_TRUE(Becomes(m1, u"CTm"_s, u"800"_s));
}

TEST_P(Apply, TheListOfFieldsShowsWhatThePlantMadeOfAnEdit) {
    const TSteppedClock clock;
    stand.Open(basin);
    const auto cell = [&](const QString& row) {
        TTabListGrid& grid = *stand.GoTo(u"Настройки"_s).findChild<TTabListGrid*>();
        for (const int item : grid.Items.VisibleItems())
            if (grid.Items.Column(0).GetDisplayText(item, {}) == row)
                return std::pair(grid.FindColumn(u"Value")->GetDisplayText(item, {}),
                                 grid.FindColumn(u"Value")->CanEdit(item));
        return std::pair(QString(), false);
    };
    stand.TypeCell(u"Настройки"_s, u"MaxX"_s, u"Value", u"0.5"_s);
    stand.Apply();
    EXPECT_EQ(cell(u"MaxX"_s).first, u"0.500"_s);  // at once, though a workstation is told a moment later
    EXPECT_TRUE(Becomes(basin, u"MaxX"_s, u"0.5"_s));
    stand.TypeCell(u"Настройки"_s, u"MaxX"_s, u"Value", u"50"_s);  // a share is 1 at most
    stand.Apply();
    EXPECT_TRUE(Becomes(basin, u"MaxX"_s, u"1"_s));
    EXPECT_EQ(cell(u"MaxX"_s).first, u"1.000"_s);
    stand.TypeCell(u"Настройки"_s, u"MaxX"_s, u"Value", u"50"_s);  // of which no server tells anything new
    stand.Apply();
    TSteppedClock::Tick += 300;
    EXPECT_EQ(cell(u"MaxX"_s).first, u"1.000"_s);
    EXPECT_EQ(cell(u"Command"_s).second, GetParam() == nrRunner) << "an apply gives no command";
}

TEST_P(Apply, TakesGraftedFieldsLikeOwnOnes) {
    const QString grafted = GraftedTuning(stand.Block(relay)), before = stand.Text(relay, grafted);
    stand.Open(relay);
    stand.TypeCell(u"Настройки"_s, grafted, u"Value", u"123"_s);
    stand.TypeCell(u"Настройки"_s, u"Speed"_s, u"Value", u"$10"_s);
    EXPECT_EQ(stand.Text(relay, grafted), GetParam() == nrRunner ? u"123"_s : before);
    stand.Apply();
    EXPECT_TRUE(Becomes(relay, grafted, u"123"_s) && Becomes(relay, u"Speed"_s, u"16"_s));
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST_P(Apply, IsStoppedByABadTextWhichKeepsTheKeyboard) {
    stand.Open(m1);
    stand.GoTo(u"Настройки"_s);
    for (const auto& [text, told] : {std::pair(u"65536"_s, u"от 0 до 65535"_s), {u"-"_s, u"не является числом"_s}}) {
        stand.Type(u"ImpulsTime"_s, text);
        stand.GoTo(u"Состояние"_s);
        EXPECT_TRUE(stand.Pages().startsWith(u"[Настройки]"_s));
        stand.TakeTold();
        stand.Apply(true);
        EXPECT_TRUE(stand.TakeTold().contains(told));
        EXPECT_TRUE(stand.Form->isVisible());
        EXPECT_EQ(stand.Form->focusWidget(), &stand.Control<QLineEdit>(u"ImpulsTime"_s));
    }
    EXPECT_EQ(stand.Text(m1, u"ImpulsTime"_s), u"100"_s);
}

TEST_P(Apply, TakesTheCellThatIsBeingTypedOrStopsAtIt) {
    stand.Open(relay);
    QLineEdit& editor = BeginToType(stand, u"Настройки"_s, u"Speed"_s, u"Value", u"65536"_s);
    Click(stand, u"Сохранить"_s);
    EXPECT_TRUE(stand.TakeTold().contains(u"от 0 до 65535"));
    ASSERT_TRUE(stand.Form->isVisible() && !stand.Form->IsWaiting());
    ASSERT_EQ(stand.Form->focusWidget(), &editor);
    editor.insert(u"42"_s);
    Click(stand, u"Сохранить"_s);
    EXPECT_TRUE(Becomes(relay, u"Speed"_s, u"42"_s));
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST_P(Apply, CancelDropsAHalfTypedCell) {
    stand.Open(relay);
    BeginToType(stand, u"Настройки"_s, u"Speed"_s, u"Value", u"4"_s);
    Click(stand, u"Отмена"_s);
    EXPECT_FALSE(stand.Form->isVisible());
    stand.SetLevel(smAdmin);  // by then all that was sent before has come back
    EXPECT_EQ(stand.Text(relay, u"Speed"_s), u"0"_s);
}

TEST_P(Apply, JudgesByTheLevelOfThatMoment) {
    stand.Open(m1);
    stand.Type(u"CTm"_s, u"700"_s);
    stand.SetLevel(smOper);
    stand.Apply(true);
    EXPECT_EQ(stand.TakeTold(),
              u"Нельзя изменять значение поля CTm (наладка) в ФБ Mill.M1, потому что текущий уровень "
              u"доступа по умолчанию (оператор) запрещает это."_s);
    EXPECT_EQ(stand.Text(m1, u"CTm"_s), u"800"_s);
    stand.SetLevel(smTuning);
    stand.Apply();
    EXPECT_TRUE(Becomes(m1, u"CTm"_s, u"700"_s));
}

TEST_P(Apply, EachLevelHasItsRowsAndPages) {
    const QString refs = GetParam() == nrRunner ? QString() : u" Ссылки"_s;
    const QString flags = GetParam() == nrServer ? u" Флаги"_s : QString();
    const QString simulated = GetParam() == nrClient ? QString() : u" Имитатор"_s;  // this server does not simulate
    const struct {
        QString Pages, Rows;
    } levels[] = {
        {u"[Настройки] Состояние"_s + refs, {}},
        {u"Настройки Состояние [Имитатор]"_s + refs, u"BaseMode ImpulsTime CTm AutoBaseSt"_s},
        {{}, u"BaseMode ImpulsTime CTm AutoBaseSt"_s},
        {u"Настройки Состояние"_s + flags + u" [Имитатор]"_s + refs, u"BaseMode ImpulsTime CTm AutoBaseSt"_s},
        {u"Настройки Состояние"_s + flags + u" [Имитатор]"_s + refs,
         u"BaseSt ILP OutTyp BaseMode ImpulsTime CTm AutoBaseSt"_s},
    };
    for (int level = smOper; level <= smEditor; ++level) {
        SCOPED_TRACE(level);
        stand.SetLevel(level);
        stand.Open(m1);
        if (level == smAdmin)
            EXPECT_EQ(stand.Pages().remove(u'[').remove(u']'), u"Настройки Состояние"_s + flags + simulated + refs);
        else
            EXPECT_EQ(stand.Pages(), levels[level].Pages);
        QStringList enabled;
        for (const QString& name : u"BaseSt ILP OutTyp BaseMode ImpulsTime CTm AutoBaseSt"_s.split(u' '))
            if (stand.Control<QWidget>(name).isEnabled()) enabled << name;
        EXPECT_EQ(enabled.join(u' '), levels[level].Rows);
        // This server does not permit simulation.
        EXPECT_EQ(stand.Control<QWidget>(u"Sim"_s).isEnabled(), level >= smSimulate && GetParam() != nrClient);

        QSet<QString> reached;
        const qsizetype pages = stand.Pages().count(u' ') + 1;
        for (qsizetype i = 0; i < pages; ++i) {
            QKeyEvent nextPage(QEvent::KeyPress, Qt::Key_Tab, Qt::ControlModifier);
            QApplication::sendEvent(&stand.Tabs(), &nextPage);
            reached << stand.Pages();
        }
        EXPECT_EQ(reached.size(), pages) << "hidden pages hold nobody up";
    }
}

TEST_P(Apply, ACommandOfTheMenuReachesThePlant) {
    const auto step = [&] { return stand.Cycle ? stand.Cycle->Step() : void(); };
    stand.Access->Write(stand.Block(relay), 1, TFieldValue::Of(fdtBool, 1));
    ASSERT_TRUE(Until([&] { return step(), stand.Text(m1, u"Mode"_s) == u"Автомат"; }));
    QMenu menu;
    ASSERT_TRUE(Until([&] {
        BuildFBCommandMenu(menu, *stand.Access, stand.Block(m1));
        return menu.actions()[ucManual - 1]->isEnabled();
    }));
    menu.actions()[ucManual - 1]->trigger();
    EXPECT_TRUE(Until([&] { return step(), stand.Text(m1, u"Mode"_s) == u"Ручной"; }));

    // And back by the page of commands.
    TFbControlProp page(*stand.Access, stand.Block(m1));
    page.findChild<QComboBox*>()->setCurrentIndex(ucAuto);
    page.findChild<QPushButton*>()->click();
    EXPECT_TRUE(Until([&] { return step(), stand.Text(m1, u"Mode"_s) == u"Автомат"; }));
}

INSTANTIATE_TEST_SUITE_P(AtRole, Apply, testing::Values(nrRunner, nrServer, nrClient));

TEST(FbProps, SaveAfterApplyMakesTheServerSave) {
    TFormStand stand(nrClient, BuiltImage(mill), u"Motor.QXP"_s);
    const QString saved = stand.Served->Folder.filePath(u"Motor.BAK"_s);
    stand.Open(m1);
    stand.Type(u"CTm"_s, u"700"_s);
    stand.Apply();
    EXPECT_FALSE(QFile::exists(saved));
    stand.Apply(true);
    EXPECT_TRUE(Until([&] { return QFile::exists(saved); }));
    EXPECT_FALSE(stand.Form->isVisible());
}

TEST(FbProps, WaitsForASlowServerAndSendsOnce) {
    TFormStand stand(nrClient, mill);
    TFB& motor = stand.Block(m1);
    stand.Open(m1);
    stand.Type(u"CTm"_s, u"700"_s);
    stand.Form->SaveClick();
    // A second write of the form would come behind this one and undo it.
    stand.Access->Write(motor, FieldNo<&TUlu::CTm>(), TFieldValue::Of(fdtLong, 555));
    stand.Form->SaveClick();
    stand.Form->reject();
    EXPECT_TRUE(stand.Form->isVisible() && !stand.Tabs().isEnabled());
    ASSERT_TRUE(Until([&] { return !stand.Form->isVisible(); }));
    stand.SetLevel(smAdmin);  // by then all that was sent before has come back
    EXPECT_TRUE(Until([&] { return stand.Text(m1, u"CTm"_s) == u"555"; }));
}

TEST(FbProps, AnApplyThatIsNotAnsweredInTimeIsToldAndKeepsTheForm) {
    TFormStand stand(nrClient, mill);
    const auto server = pid_t(stand.Served->Server.processId());
    stand.SetLevel(smAdmin);
    const auto readyIs = [&stand](int field) {
        const auto locked = stand.Access->Lock();
        return stand.Block<TMotor>(m1).RSIn.Get() == stand.Block(relay).FieldAddr(field);
    };
    stand.Open(m1);
    stand.TypeCell(u"Ссылки"_s, u"RS"_s, u"Name", u"Relay.Other"_s);
    stand.Type(u"CTm"_s, u"700"_s);
    siginfo_t stopped;
    kill(server, SIGSTOP);
    waitid(P_PID, id_t(server), &stopped, WSTOPPED | WNOWAIT);
    stand.Apply(true);
    EXPECT_TRUE(stand.TakeTold().contains(u"не подтвердил изменения: K1.Mill.M1"));
    ASSERT_TRUE(stand.Form->isVisible() && stand.Tabs().isEnabled());
    EXPECT_EQ(stand.Control<QLineEdit>(u"CTm"_s).text(), u"700"_s);

    // The server carries the first apply out after all, so what is taken back is a change too.
    stand.Type(u"CTm"_s, u"800"_s);
    stand.TypeCell(u"Ссылки"_s, u"RS"_s, u"Name", u"Relay.On"_s);
    kill(server, SIGCONT);
    EXPECT_TRUE(Until([&] { return stand.Text(m1, u"CTm"_s) == u"700" && readyIs(2); }));
    stand.Apply(true);
    EXPECT_TRUE(Until([&] { return stand.Text(m1, u"CTm"_s) == u"800" && readyIs(1); }));
    EXPECT_EQ(stand.TakeTold(), QString());
    EXPECT_EQ(stand.Form->result(), QDialog::Accepted);
}

TEST(FbProps, AnApplyGivesNoCommandAndKeepsTheLocksThatOthersSet) {
    TFormStand stand(nrServer, mill);
    TMotor& motor = stand.Block<TMotor>(m1);
    TFBDraft draft(*stand.Access, motor);
    const int command = motor.CommandFieldInfo()->Number, time = FieldNo<&TUlu::CTm>();
    draft.Store(command, TFieldValue::Of(motor.FieldStorageKind(command), ucStart));
    draft.Store(time, TFieldValue::Of(fdtLong, 700));
    draft.SetRefLocked(1, true);
    motor.RefLockMask = 2;
    draft.WriteChanges();
    EXPECT_EQ(motor.FieldValue(command).Number(), 0);
    EXPECT_EQ(motor.CTm, 700);
    EXPECT_EQ(motor.RefLockMask, 3);
}

TEST(FbProps, ALostLinkClosesTheFormAndWhatStandsAboveIt) {
    TFormStand stand(nrClient, mill);
    int boxResult = -1;
    QTimer::singleShot(0, [&] {
        QDialog box(QApplication::activeModalWidget());
        stand.Served->Server.kill();
        boxResult = box.exec();
    });
    EXPECT_EQ(ShowDetail(stand.Access, stand.Block(m1)), QDialog::Rejected);
    EXPECT_EQ(boxResult, QDialog::Rejected);
    EXPECT_EQ(stand.TakeTold(), u"Форма детализации будет закрыта по причине разрыва связи с сервером."_s);
    EXPECT_THROW(stand.Access->Command(stand.Block(m1), ucStart), EAbort);
}

TEST(FbProps, ReferencesAndTrustModesWaitForTheApply) {
    TFormStand stand(nrServer, mill);
    stand.SetLevel(smAdmin);
    TMotor& motor = stand.Block<TMotor>(m1);
    const int ready = motor.ReadyRef(), key = motor.LocalKeyRef();
    const TFBAddr before = motor.RefAt(ready);
    stand.Open(m1);
    stand.TypeCell(u"Ссылки"_s, u"RS"_s, u"Name", u"Relay.Other"_s);
    for (const QString& wrong : {u"Relay.Oter"_s, u"Relay.Speed"_s, u"Relay"_s}) {
        stand.TypeCell(u"Ссылки"_s, u"RS"_s, u"Name", wrong);
        EXPECT_EQ(stand.TakeTold(), u"Неверная ссылка или не того типа"_s);
    }
    stand.TypeCell(u"Ссылки"_s, u"LS"_s, u"Trust", u"Всегда On"_s);
    stand.SetLevel(smTuning);
    stand.Apply();
    EXPECT_EQ(stand.TakeTold(), u"Нет прав на изменение ссылки RS."_s);
    EXPECT_TRUE(motor.RefAt(ready) == before && motor.RefTrustMode(key) == tmReal);
    stand.SetLevel(smAdmin);
    stand.Apply();
    EXPECT_EQ(motor.RSIn.Get(), stand.Block(relay).FieldAddr(2));
    EXPECT_TRUE(motor.RefTrustMode(key) == tmTrue && *motor.LSIn);

    motor.Refs[size_t(ready - 1)] = before;  // by somebody else
    stand.Form->Tick();
    const TTabListGrid& grid = *stand.GoTo(u"Ссылки"_s).findChild<TTabListGrid*>();
    EXPECT_EQ(grid.FindColumn(u"Name")->GetDisplayText(ready - 1, {}), u"Relay.On"_s);
}

TEST(FbProps, AReferenceReachesTheServerAndIsNoEditAfterwards) {
    TFormStand stand(nrClient, mill);
    stand.SetLevel(smAdmin);
    TMotor& motor = stand.Block<TMotor>(m1);
    stand.Open(m1);
    stand.TypeCell(u"Ссылки"_s, u"RS"_s, u"Name", u"Relay.Other"_s);
    stand.Apply();
    EXPECT_TRUE(Until([&] {
        const auto locked = stand.Access->Lock();
        return motor.RSIn.Get() == stand.Block(relay).FieldAddr(2);
    }));
    stand.SetLevel(smTuning);  // which may send no reference
    stand.Apply();
    EXPECT_EQ(stand.TakeTold(), QString());
}

TEST(FbProps, ACommandThatAsksIsNotGivenOnNo) {
    TFormStand stand(nrServer, mill);
    TFB& pid = stand.Block(u"K1.Mill.Pid"_s);
    pid.MenuMask = pid.SureMenuMask = 0xFFFF;
    const int field = pid.CommandFieldInfo()->Number;
    const TFieldValue before = pid.FieldValue(field);
    QMenu menu;
    BuildFBCommandMenu(menu, *stand.Access, pid);
    stand.Agrees = anNo;
    menu.actions().last()->trigger();
    EXPECT_EQ(stand.TakeTold(), u"Вы уверены?"_s);
    EXPECT_TRUE(pid.FieldValue(field) == before);
}

TEST(FbProps, AMistypedReferenceStopsTheSave) {
    TFormStand stand(nrServer, mill);
    stand.SetLevel(smAdmin);
    stand.Open(m1);
    BeginToType(stand, u"Ссылки"_s, u"RS"_s, u"Name", u"Relay.Oter"_s);
    Click(stand, u"Сохранить"_s);
    EXPECT_EQ(stand.TakeTold(), u"Неверная ссылка или не того типа"_s);
    EXPECT_TRUE(stand.Form->isVisible() && !stand.Project().SavePrj);
}

TEST(FbProps, TheSimulatorMayOverrideARefusal) {
    TFormStand stand(nrServer, mill);
    stand.SetLevel(smSimulate);
    stand.Open(relay);
    for (const int answer : {anNo, anOk}) {
        stand.Agrees = answer;
        stand.TypeCell(u"Состояние"_s, u"Seen"_s, u"Value", u"t"_s);
        EXPECT_EQ(stand.TakeTold(),
                  u"Нельзя изменять значение поля Seen в ФБ Mill.Relay, потому что поля типа <статус> не редактируются "
                  u"вообще.\r\n\r\nИзменить значения поля невзирая на запрет?"_s);
        EXPECT_EQ(stand.Text(relay, u"Seen"_s), answer == anOk ? u"True"_s : u"False"_s);
    }
}

TEST(FbProps, AWorkstationMayNotOverrideOne) {
    TFormStand stand(nrClient, mill);
    stand.SetLevel(smSimulate);
    stand.Open(relay);
    stand.Agrees = anOk;
    stand.TypeCell(u"Состояние"_s, u"Seen"_s, u"Value", u"t"_s);
    EXPECT_TRUE(stand.TakeTold().endsWith(u"не редактируются вообще."));
}

TEST(FbProps, ThePidIsOfferedTheCommandsThatItsMaskMeans) {
    TFormStand stand(nrServer, mill);
    TFB& pid = stand.Block(u"K1.Mill.Pid"_s);
    pid.MenuMask = 1 | 1 << 2;
    QMenu menu;
    BuildFBCommandMenu(menu, *stand.Access, pid);
    QStringList offered;
    for (const QAction* item : menu.actions())
        if (item->isEnabled()) offered << item->text();
    EXPECT_EQ(offered, QStringList{pid.CommandName(2, cmdCaptions)});
}

TEST(UnitForm, TheSimulationPageWritesIntoTheLiveUnit) {
    TFormStand stand(nrServer, mill);
    stand.SetLevel(smSimulate);
    TMotor& motor = stand.Block<TMotor>(m1);
    stand.Open(m1);
    QSlider& slider = *stand.Form->findChild<QSlider*>();
    EXPECT_TRUE(slider.minimum() == -80 && slider.maximum() == 1200 && !slider.isEnabled());
    stand.Control<QCheckBox>(u"Sim"_s).click();
    EXPECT_TRUE(motor.Sim == 1 && slider.isEnabled());
    slider.setValue(300);
    EXPECT_EQ(motor.PosTicks, 300);

    for (QPushButton* button : stand.Form->findChildren<QPushButton*>())
        if (button->text() == u"Тормоз") button->click();
    for (int tick = 0; tick < 8; ++tick) {
        ++motor.PosTicks;
        stand.Form->Tick();
    }
    EXPECT_EQ(motor.PosTicks, 306);
}

TEST(UnitForm, TheImpulseTimeIsNamedAfterTheChosenControl) {
    TFormStand stand(nrServer, mill);
    stand.SetLevel(smEditor);
    stand.Open(m1);
    stand.Choose(stand.Control<QComboBox>(u"OutTyp"_s), otReversing);
    EXPECT_TRUE(std::ranges::any_of(stand.Form->findChildren<QLabel*>(), [](const QLabel* label) {
        return label->text() == u"Длительность паузы в тиках таймера";
    }));
    EXPECT_EQ(stand.Block<TMotor>(m1).OutTyp, otSolenoid);
}

TEST(FbProps, EachGridOfFieldsKeepsItsOwnLayout) {
    TFormStand stand(nrServer, mill);
    const auto names = [&](const QString& page) -> TColumnData& {
        return *stand.GoTo(page).findChild<TTabListGrid*>()->FindColumn(u"Name");
    };
    stand.Open(relay);
    const int usual = names(u"Настройки"_s).Width();
    names(u"Состояние"_s).SetWidth(usual + 30);
    stand.Open(relay);
    EXPECT_EQ(names(u"Состояние"_s).Width(), usual + 30);
    EXPECT_EQ(names(u"Настройки"_s).Width(), usual);
}
