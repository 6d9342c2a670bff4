// The project check: a clean plant, and one planted mistake for each message.
#include <QDirIterator>
#include <QPlainTextEdit>
#include <QRegularExpression>

#include "base/disk_file.h"
#include "base/log.h"
#include "blocks/check/project_check.h"
#include "blocks/monitors/monitor.h"
#include "engine/data_container.h"
#include "engine/naming.h"
#include "forms/check/check_form.h"
#include "forms/support.h"
#include "support/every_type.h"
#include "support/paths.h"

namespace {

struct TProbe final : TFBType<TProbe, TFB> {
    TBool Flag, State, Inner, Upper;
    quint8 Mode = 0;
    bool Lost = false;
    std::function<QString()> Config;

    static bool IsWanted(const TFB& fb, QString& refusal) {
        refusal = fb.Comment;
        if (refusal == u"сбой") throw EError(refusal);
        return refusal.isEmpty();
    }
    static void* SpareOf(TFB& fb) { return static_cast<TProbe&>(fb).Lost ? nullptr : &fb.Ok; }
    static TTypeDesc Describe() {
        return {{fkService, 200},
                fbLink,
                {F<&TProbe::Flag>(u"Flag"_s, {}, dtSetPoint), F<&TProbe::State>(u"State"_s, {}, dtStatus),
                 F<&TProbe::Inner>(u"Inner"_s, {}, dtComputed), F<&TProbe::Upper>(u"Upper"_s, {}, dtTuningSU),
                 F<&TProbe::Mode>(u"Mode"_s, {}, dtTuning).Names(NoYes),
                 FieldAt(u"Spare"_s, {}, dtComputed, fdtBool, SpareOf)},
                {Ref(rkBool, u"In"_s, {}, acOptional), Ref(rkBool, u"Out"_s, {}, acOptionalRW),
                 Ref(rkFB, u"Peer"_s, {}, acOptional).Target(fkService).Checked(IsWanted),
                 Ref(rkBool, u"Need"_s, {}, acRequired)}};
    }
    QString CheckConfig() override { return Config ? Config() : QString(); }
};

struct TProbeModule final : TFBType<TProbeModule, TFB> {
    TBool Channel;
    static TTypeDesc Describe() { return {.Key = {fkModule, 200}, .Flags = fbLink, .OutputModule = true}; }
    int FieldLimit() const override { return 254; }
    TTarget ChannelField(int) override { return {this, nullptr, &Channel, fdtBool}; }
    QString ChannelFieldName(int) const override { return u"DO1"_s; }
};

// A container that passes what is written into its field on to its reference.
struct TProbeMirror final : TFBType<TProbeMirror, TFB> {
    TBool Given;
    static TTypeDesc Describe() {
        return {{fkVector, 200},
                fbLink,
                {F<&TProbeMirror::Given>(u"Given"_s, {}, dtSetPoint)},
                {Ref(rkBool, u"To"_s, {}, acOptionalRW)}};
    }
};

const char* const cleanPlant = R"(
controller K1
  aggregate A
    P : PProbe
      >Need = A.P.Flag
    Q : PProbe
      >Need = A.P.Flag
    Io : PProbeModule
    Mirror : PProbeMirror
    Data : PFBData
      @field One Bool Уставка
      @field Two Str Уставка
    Mon : PFBTabMon
    Mon2 : PFBTabMon
    History : PFBArchbMon
  aggregate B upper
    U : PProbe upper
      >Need = A.P.Flag
controller K2
  aggregate A
    P : PProbe
      >Need = A.P.Flag
)";

struct TCheckedPlant {
    TCheckedPlant() {
        RegisterFBType<TProbe>({.Name = u"PProbe", .Caption = u"Проба"});
        RegisterFBType<TProbeModule>({.Name = u"PProbeModule", .Caption = u"Модуль"});
        RegisterFBType<TProbeMirror>({.Name = u"PProbeMirror", .Caption = u"Зеркало"});
        AddFBTypeToGroup(fkVector, 200, grLinkedContainers);
        LoadPlantText(Project, QString::fromUtf8(cleanPlant).split(u'\n'), u"clean.plant"_s);
        Project.NodeRole = nrServer;
        Project.SimulateOnSU = true;
    }
    template <class T = TProbe>
    T& Block(const char* path) {
        return dynamic_cast<T&>(*Project.FindFBByPath(u"K1."_s + QString::fromUtf8(path)));
    }
    void Link(const char* path, int n, const char* target) {
        TFB& fb = Block<TFB>(path);
        if (n > fb.RefCount()) fb.SetNRefs(n);
        fb.Refs[size_t(n - 1)] = Project.TextToFieldRef(fb.Device(), QString::fromUtf8(target));
    }
    // Without the types and addresses of the blocks.
    QString Findings() {
        QStringList lines;
        CheckProject(Project, lines);
        return lines.join(u'|').remove(QRegularExpression(uR"( \([^()]*, Ref=\d+\.\d+\.0\)|\|$)"_s));
    }

    const TRegistryGuard Types;
    TProject Project;
    const TProjectScope Bound{&Project};
};

enum { inRef = 1, outRef, peerRef, needRef };
using P = TCheckedPlant;

const std::pair<void (*)(P&), const char*> mistakes[] = {
    {[](P&) {}, "Как ни удивительно, но в этом проекте ошибок пока не найдено."},
    {[](P& p) { p.Block("A.Q").SetGlobalId(150); },
     "Максимальный GlobalId (150) в 10 или более раз больше количества ФБ (15). Удалите архивы и переустановите "
     "GlobalId."},
    {[](P& p) { p.Block<TFB>("A.Mon").Done(); }, "У монитор K1.A.Mon не установлен GlobalId"},
    {[](P& p) { p.Block("A.Q").SetGlobalId(p.Block("A.P").GlobalId()); },
     "У ФБ K1.A.Q тот же GlobalId, что и у ФБ K1.A.P"},
    {[](P& p) { p.Block("A.Q").SetName(u"QЯё-"_s); }, "В имени ФБ K1.A.QЯё- найден запрещенный символ <ё>"},
    {[](P& p) { p.Block<TFBData>("A.Data").DefineField(1, u"a.b c"_s, {}, dtSetPoint, fdtBool); },
     "В ФБ K1.A.Data в имени поля a.b c найден запрещенный символ < >"},
    {[](P& p) { p.Block<TFBData>("A.Data").DefineField(1, u"TWO"_s, {}, dtSetPoint, fdtBool); },
     "В ФБ K1.A.Data есть два поля с именем Two"},
    {[](P& p) { p.Block("A.Q").SetName(u"p"_s); }, "Имя ФБ K1.A.p совпадает с именем ФБ K1.A.P"},
    {[](P& p) { p.Block("B.U").SetName(u"A"_s); }, "Имя ФБ K1.B.A совпадает с именем агрегат K1.A"},
    {[](P& p) { p.Block("A.Q").SetName(u"ClearCond"_s); },
     "Имя ФБ K1.A.ClearCond совпадает с именем поля K1.A.ClearCond"},
    {[](P& p) { p.Link("A.P", inRef, "K2.A.P.Flag"); },
     "В ФБ K1.A.P Refs[In] ссылается на ФБ K2.A.P.Flag в другом контроллере, что недопустимо на НУ"},
    {[](P& p) { p.Link("A.P", inRef, "A.Q.Mode"); },
     R"(ФБ K1.A.P Refs[In] типа "Логическое" ссылается на поле A.Q.Mode неподходящего типа "Байт")"},
    {[](P& p) { p.Link("A.P", outRef, "A.Q.State"); },
     R"(ФБ K1.A.P Refs[Out] ссылается на поле только для чтения A.Q.State (доступ "Статус"), а должна указывать на )"
     "поле, в которое разрешена запись"},
    {[](P& p) { p.Link("A.P", peerRef, "A.Data"); },
     "ФБ K1.A.P Refs[Peer] ссылается на ФБ неверного типа или подтипа A.Data"},
    {[](P& p) { p.Link("A.P", peerRef, "A.Q"), p.Block("A.Q").Comment = u"занят"_s; },
     "ФБ K1.A.P Refs[Peer] ссылается на A.Q - занят"},
    {[](P& p) { p.Link("A.P", peerRef, "A.Q"), p.Block("A.Q").Comment = u"сбой"_s, p.Link("A.Q", needRef, ""); },
     "При проверке ФБ K1.A.P ошибка - сбой|НЕ назначена обязательная ссылка для ФБ K1.A.Q Refs[Need]"},
    {[](P& p) { p.Link("A.P", inRef, "B.U.Flag"); },
     "ФБ K1.A.P Refs[In] ссылается на ФБ B.U.Flag, отсутствующий на НУ"},
    {[](P& p) { p.Link("A.P", inRef, "A.Q.Upper"); },
     "ФБ K1.A.P Refs[In] ссылается на поле A.Q.Upper, отсутствующее на НУ"},
    {[](P& p) { p.Link("B.U", peerRef, "A.Q"), p.Block("A.Q").Flags = fbLowerOnly, p.Block("A.Q").InitFieldStates(); },
     "ФБ K1.B.U Refs[Peer] ссылается на ФБ A.Q, не выполняющийся на CУ"},
    {[](P& p) { p.Link("B.U", inRef, "A.Q.Inner"); },
     "ФБ K1.B.U Refs[In] ссылается на поле A.Q.Inner, которое не получает значения на СУ"},
    {[](P& p) {
         p.Block("A.P").Refs[0] = {9, 1, 1};
     },
     "ФБ K1.A.P Refs[In] назначена НЕКОРРЕКТНАЯ ссылка на <Error: 9.1.1>"},
    {[](P& p) {
         for (const char* reader : {"A.P", "A.Q", "A.Mon"}) p.Link(reader, inRef, "A.Io.DO1");
     },
     "ФБ K1.A.Q Refs[In] ссылается на канал K1.A.Io.DO1, на который уже ссылается ФБ K1.A.P Refs[In]. Если нужно "
     "ссылаться несколько раз, используйте коммутатор данных."},
    {[](P& p) { p.Link("A.P", outRef, "A.Io.DO1"), p.Link("A.Q", outRef, "A.Io.DO1"); },
     "ФБ K1.A.Q Refs[Out] ПЕРЕЗАПИСЫВАЕТ канал K1.A.Io.DO1 в который уже пишет ФБ K1.A.P Refs[Out]"},
    {[](P& p) { p.Link("A.P", outRef, "A.Mirror.Given"), p.Link("A.Mirror", 1, "A.Io.DO1"); },
     "ФБ K1.A.Mirror Refs[To] ПЕРЕЗАПИСЫВАЕТ на НУ канал K1.A.Io.DO1 в который на СУ уже пишет ФБ K1.A.P Refs[Out]"},
    {[](P& p) { p.Block("A.P").Version = 3; }, "ФБ K1.A.P имеет незарегистрированный модификатор 3."},
    {[](P& p) { p.Block("A.P").Flags = fbLink; },
     "ФБ K1.A.P ОДНОВРЕМЕННО выполняется на СУ и НУ, хотя и не предназначен для этого."},
    {[](P& p) { p.Block("A.P").States[2].Archive = true; },
     "В ФБ K1.A.P поле Inner НЕ передаётся на СУ, однако для него установлен флаг архивации"},
    {[](P& p) { p.Block("A.P").Lost = true; }, "В ФБ K1.A.P у поля Spare адрес значения поля равен <Nil>"},
    {[](P& p) { p.Block("A.P").Flag.Byte = 2, p.Block("A.P").Mode = 7; },
     "В ФБ K1.A.P у поля Flag значение вне диапазона (2)|В ФБ K1.A.P у поля Mode значение вне диапазона (7)"},
    {[](P& p) { p.Block("A.P").Config = [] { return ShowEngineMessage(u"ой"_s), u"раз\r\nдва"_s; }; },
     "В ФБ K1.A.P ОШИБКА: ой||раз|два"},
    {[](P& p) { p.Block("A.P").Config = []() -> QString { throw EError(u"ой"_s); }; },
     "При проверке K1.A.P произошла ошибка <ой>"},
    {[](P& p) { p.Link("A.Mon", 1, "A.Data.Two"), p.Block<TFBMon>("A.Mon").LogFileName = QString(80, u'a'); },
     "В A.Mon длина поля LogFileName для НУ должна быть меньше 80, а не 80 символов.|В A.Mon есть ссылка на строкое "
     "поле A.Data.Two. Мониторы на НУ НЕ МОГУТ показывать строки."},
    {[](P& p) {
         p.Block<TFBMon>("A.Mon").LogFileName = p.Block<TFBMon>("A.Mon2").LogFileName = u"a.log"_s;
         p.Block<TFB>("A.Mon").Flags = fbLowerOnly, p.Block<TFB>("A.Mon").InitFieldStates();
     },
     "В A.Mon на НУ поле LogFileName (a.log) совпадает с A.Mon2.||В A.Mon2 на НУ поле LogFileName (a.log) совпадает с "
     "A.Mon."},
    {[](P& p) { p.Block<TFBMon>("A.Mon").LogFileName = p.Block<TFBMon>("A.History").LogFileName = u"a.log"_s; },
     "В A.Mon на CУ поле LogFileName (a.log) совпадает с A.History.||В A.History на CУ поле LogFileName (a.log) "
     "совпадает с A.Mon."},
};

// As the plant is, and then with times and limits that no check lets pass.
void CompareChecksOfCopies(const std::function<void(TProject&)>& build) {
    TPlantAccess access(std::make_shared<TProject>());
    const auto locked = access.Lock();
    build(access.Project());
    access.Project().NodeRole = nrServer;
    const auto compare = [&](TFB& fb) {
        QStringList own, ofCopy;
        CheckFB(fb, own);
        CheckFB(TFBDraft(access, fb).EditFB(), ofCopy);
        EXPECT_EQ(ofCopy.join(u'|').toStdString(), own.join(u'|').toStdString()) << DescribeFB(&fb).toStdString();
    };
    access.Project().ForEachFB(compare);
    access.Project().ForEachFB([&](TFB& fb) {
        for (int n = 1; n <= fb.OwnFieldCount; ++n)
            if (const TTarget field = fb.Field(n); field.Value && HasProperty(fb.FieldDataType(n), dpSetByUpperLevel) &&
                                                   (field.Storage == fdtLong || field.Storage == fdtFloat))
                TFieldValue::Of(field.Storage, 1).Write(field.Value);
        compare(fb);
    });
    // A sequence whose steps have lost their manager is at fault in both.
    access.Project().ForEachFB([](TFB& fb) {
        if (!fb.Is(kySequenceStep)) return;
        fb.Refs.front() = {};
        fb.InitRefs();
    });
    access.Project().ForEachFB(compare);
}

}  // namespace

TEST(ProjectCheck, EachMistakeGivesItsLineAndNoOther) {
    RegisterBlocks();
    for (const auto& [plant, expected] : mistakes) {
        TCheckedPlant checked;
        plant(checked);
        EXPECT_EQ(checked.Findings(), QString::fromUtf8(expected));
        EXPECT_TRUE(checked.Project.SimulateOnSU && checked.Project.Dev(1)->NotLink);
        EXPECT_EQ(checked.Project.Dev(1)->Status, dsTurnedOff);
    }
}

TEST(ProjectCheck, ATypeOfTheUpperLevelMustStayThere) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    BuildEverything(project);
    TFB* upper = nullptr;
    project.ForEachFB([&](TFB& fb) { upper = IsForLowerLevel(fb) ? upper : &fb; });
    upper->Flags = fbNoFlags;
    QStringList lines;
    CheckFB(*upper, lines);
    EXPECT_EQ(lines.filter(DescribeFB(upper) + u" не предназначен для работы на НУ."_s).size(), 1);
}

// A form checks its working copy. Every scenario lends its plant, so each new type of block is tried too.
TEST(ProjectCheck, ACopyHasTheFindingsOfItsBlock) {
    const TLogScope quietLog([](const QString&, quint8) {});
    const TMutedMessages quiet;
    RegisterBlocks();
    CompareChecksOfCopies([](TProject& project) {
        TProject built;
        {
            const TProjectScope bound(&built);
            BuildEverything(built);
        }
        project.Load(built.Save());
    });
    for (QDirIterator files(SourcePath(u"tests/blocks"_s), {u"*.scn"_s}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        const QString name = files.next();
        SCOPED_TRACE(name.toStdString());
        const QStringList lines = ReadLines(name);
        CompareChecksOfCopies(
            [&](TProject& project) { LoadPlantText(project, lines.first(lines.indexOf(u"---"_s)), name); });
    }
}

TEST(ProjectCheck, ACopyIsJudgedWithTheGraftedFieldsOfItsBlock) {
    TFormStand stand(nrServer, R"(
controller K1
  aggregate A
    Data : PFBData
      @field On Bool Уставка
    Filter : PFltr
      >1 = A.Data.On
)");
    TFB& data = stand.Block(u"K1.A.Data"_s);
    int grafted = data.FieldCount();
    while (data.FieldStorageKind(grafted) != fdtBool) --grafted;
    ASSERT_GT(grafted, data.OwnFieldCount);
    *static_cast<quint8*>(data.FieldAddr(grafted)) = 7;
    QStringList lines;
    CheckFB(TFBDraft(*stand.Access, data).EditFB(), lines);
    EXPECT_EQ(lines.filter(data.FieldName(grafted) + u" значение вне диапазона (7)"_s).size(), 1);
}

// The form of an analog point applies nothing while the check finds something.
TEST(ProjectCheck, TheAnalogPointsOfTheDemoPass) {
    const TLogScope quietLog([](const QString&, quint8) {});
    RegisterBlocks();
    TProject demo;
    const TProjectScope bound(&demo);
    LoadPlantToServe(demo, u"demo/demo.plant"_s, true);
    demo.ForEachFB([](TFB& fb) {
        if (!FBInTypeGroup(fb, grAnalogPoints)) return;
        QStringList findings;
        EXPECT_TRUE(CheckFB(*fb.MakeWorkingCopy(), findings)) << findings.join(u'|').toStdString();
    });
}

TEST(ProjectCheck, ATransferThatWasNeverServedHasNoTimeToJudge) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    LoadPlantText(project,
                  u"controller K1\n aggregate A\n  One : PMotor\n  Two : PMotor\n"
                  u"  Pair : PABP\n   .TCircle = 400000\n   >LU1 = A.One\n   >LU2 = A.Two"_s.split(u'\n'),
                  QString());
    EXPECT_EQ(project.FindFBByPath(u"K1.A.Pair")->CheckConfig(), QString());
}

TEST(ProjectCheck, TheFormShowsWhatItFinds) {
    TFormStand stand(nrServer, "controller K1\n  aggregate A\n    Latch : PSetD\n");
    QString shown;
    QTimer::singleShot(0, [&shown] {
        QWidget* form = QApplication::activeModalWidget();
        shown = form->windowTitle() + u'|' + form->findChild<QPlainTextEdit*>()->toPlainText();
        form->close();
    });
    stand.Open(u"K1.A.Latch"_s).CheckClick();
    EXPECT_TRUE(shown.startsWith(u"Результаты проверки ФБ K1.A.Latch") && shown.contains(u"Refs[DISet]"))
        << shown.toStdString();
}

TEST(ProjectCheck, TheFindingsAreSavedAsText) {
    const TFormStand stand(nrServer, "controller K1\n");
    const QTemporaryDir folder;
    TCheckForm form(nullptr, {}, {u"Первая"_s, u"Вторая"_s});
    QTimer::singleShot(0, [&folder] {
        auto& dialog = dynamic_cast<QDialog&>(*QApplication::activeModalWidget());
        dialog.findChild<QLineEdit*>()->setText(folder.filePath(u"found"_s));
        dialog.accept();
    });
    for (QPushButton* button : form.findChildren<QPushButton*>())
        if (button->text().startsWith(u"Сохранить")) button->click();
    EXPECT_EQ(From1251(ReadWholeFile(folder.filePath(u"found.txt"_s))), u"Первая\r\nВторая\r\n"_s);
}
