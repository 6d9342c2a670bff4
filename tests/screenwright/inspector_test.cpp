// The inspector under mouse and keys: what is typed, when it is set, and for whom.
#include <QComboBox>
#include <QListView>
#include <QTableView>

#include "frames/elements/library/label.h"
#include "frames/kernel/registry.h"
#include "screenwright/editors/bindings_dialog.h"
#include "screenwright/editors/design_errors.h"
#include "screenwright/editors/value_editors.h"
#include "screenwright/inspector_desk.h"

namespace {

struct TNamedItem : TObj {
    static const TClassInfo Info;

    TFbName Block;
    qint32 Number = 0;
};
const TClassInfo TNamedItem::Info =
    PublishedObject("TNamedItem", {P<&TNamedItem::Block>("Block"), P<&TNamedItem::Number>("Number")});

// Properties of kinds that no element on the palette has.
struct TRareKinds : TGraphicElem {
    static const TClassInfo Info;

    quint8 Byte = 7;
    quint16 ShortCut = 0;
    qint32 ModalResult = 0;
    float Single = 0.1f;
    TValue Other;
    std::vector<TNamedItem> Items;
};
const TClassInfo TRareKinds::Info = Published<TRareKinds>(
    "TRareKinds", TGraphicElem::Info,
    {P<&TRareKinds::Byte>("Byte"), P<&TRareKinds::ShortCut>("ShortCut"), P<&TRareKinds::ModalResult>("ModalResult"),
     P<&TRareKinds::Single>("Single"), P<&TRareKinds::Other>("Other"), P<&TRareKinds::Items>("Items")});

class Inspector : public TInspectorDesk {
protected:
    Inspector() { RegisterClass(TRareKinds::Info); }
    ~Inspector() override { UnregisterClass(TRareKinds::Info); }

    void OpenTwoLabels() {
        Open(u"object A: TLabel Left = 10 Top = 10 Caption = 'a' end object B: TLabel Left = 10 Top = 50 end"_s);
        Inspect(u"A");
    }
    TLabel& Label(QStringView name) { return Elem<TLabel>(Frame(), name); }
    QComboBox& Box() { return *TopWindow<TQvObjectInspector>().findChild<QComboBox*>(u"CB1"_s); }
};

TEST_F(Inspector, ATextIsTakenOrRefusedAndTheOldValueShown) {
    Open(u"object R: TRareKinds end object Taken: TLabel end"_s);
    Inspect(u"R");
    const struct {
        const char16_t *Row, *Typed, *Shown;
        bool IsRefused = false;
    } cases[] = {
        {u"Byte", u"300", u"7", true},
        {u"Byte", u"abc", u"7", true},
        {u"Byte", u" $FF", u"255"},
        {u"Single", u"1e39", u"0.1", true},
        {u"Single", u"2.50", u"2.5"},
        {u"Color", u"clred", u"clRed"},
        {u"Color", u"$a89078", u"$00A89078"},
        {u"Color", u"$FF00000F", u"clBtnFace"},
        {u"Cursor", u"-21", u"crHandPoint"},
        {u"Align", u"alMiddle", u"alNone", true},
        {u"Anchors/akRight", u"true", u"True"},
        {u"ShortCut", u"ctrl+shift+q", u"Shift+Ctrl+Q"},
        {u"ShortCut", u"word", u"Shift+Ctrl+Q", true},
        {u"ShortCut", u"(none)", u"(None)"},
        {u"ModalResult", u"mrcancel", u"mrCancel"},
        {u"ModalResult", u"11", u"11"},
        {u"Other", u"1", u"[*Editor not defined*]", true},
        {u"PopupMenu", u"Taken", u"", true},
        {u"Name", u"taken", u"R", true},
        {u"Name", u"Имя", u"R", true},
        {u"Name", u"Zed", u"Zed"},
    };
    for (const auto& c : cases) {
        Enter(QString::fromUtf16(c.Row), QString::fromUtf16(c.Typed));
        EXPECT_EQ(EditLine().text(), QString::fromUtf16(c.Shown)) << QString::fromUtf16(c.Typed);
        EXPECT_EQ(std::exchange(Told, {}).size(), c.IsRefused) << QString::fromUtf16(c.Typed);
    }
    EXPECT_EQ(Shown(u"Anchors"_s), u"[akLeft, akTop, akRight]"_s);
    EXPECT_EQ(Row(u"ShortCut"_s).GetValues().size(), 109);
    EXPECT_EQ(Box().currentText(), u"Zed  TRareKinds"_s);
}

TEST_F(Inspector, AChangeInOneItemKeepsTheNumbersOfTheBlocksInAll) {
    Plant->Connected = Plant->Loaded = false;
    Open(u"object R: TRareKinds Items = <item Block = 'K.A.B 7' end item Block = 'K.A.C 8' end> end"_s);
    Inspect(u"R");
    Enter(u"Items/Number"_s, u"5"_s);
    const QByteArray file = WriteTextForm(StoreFile(Frame()));
    for (const char* kept : {"Number = 5", "'K.A.B 7'", "'K.A.C 8'"}) EXPECT_TRUE(file.contains(kept)) << kept;
}

TEST_F(Inspector, ADoubleClickStepsThroughTheValuesAndAfterTheLastComesTheFirst) {
    OpenTwoLabels();
    Enter(u"Alignment"_s, u"taCenter"_s);
    DoubleClick();
    EXPECT_EQ(Label(u"A").Alignment, taLeftJustify);
    Row(u"Cursor"_s);
    DoubleClick();
    EXPECT_EQ(EditLine().text(), u"crNone"_s);
}

TEST_F(Inspector, WhatIsHalfTypedGoesToItsOwnObjectAndSurvivesARefresh) {
    OpenTwoLabels();
    Row(u"Left"_s);
    Type(u"33"_s);
    MoveComponent(Label(u"A"), {5, 5});
    Surface().RefreshValues();
    EXPECT_EQ(EditLine().text(), u"33"_s);
    Inspect(u"B");
    EXPECT_EQ(Label(u"A").Left, 33);
    EXPECT_EQ(Label(u"B").Left, 10);

    Row(u"Top"_s);
    Type(u"60"_s);
    ASSERT_TRUE(Work().SaveFrame(Window()));
    EXPECT_TRUE(Read(u"A.dk"_s).contains("Top = 60"));

    Type(u"70"_s);
    PressKey(EditLine(), Qt::Key_Escape);
    EXPECT_EQ(EditLine().text(), u"60"_s);
    Row(u"Color"_s);
    Type(u"no colour"_s);
    PressKey(EditLine(), Qt::Key_Down);
    EXPECT_TRUE(Told.isEmpty());
    EXPECT_FALSE(Window().Document().IsModified()) << "ParentColor holds";
}

TEST_F(Inspector, WhatIsHalfTypedIsAskedAboutWhenTheFrameCloses) {
    Open(u"object S: TShape end"_s);
    Inspect(u"S");
    Row(u"Tag"_s);
    Type(u"77"_s);
    Answers = {anYes};
    Window().close();
    EXPECT_TRUE(Read(u"A.dk"_s).contains("Tag = 77"));
}

TEST_F(Inspector, ARowThatWasOnlyLookedAtFollowsADragAndDoesNotTakeItBack) {
    OpenTwoLabels();
    Row(u"Left"_s);
    DragMouse(Sheet(), {12, 12}, {42, 12});
    EXPECT_TRUE(WaitFor([&] { return EditLine().text() == u"40"; }));
    MoveComponent(Label(u"A"), {1, 0});
    Designer::CommitTyping();
    EXPECT_EQ(Label(u"A").Left, 41);
}

TEST_F(Inspector, ACaptionIsSetAtEveryKeyAndEscapeTakesItBack) {
    OpenTwoLabels();
    Row(u"Caption"_s);
    Type(u"Мельница"_s);
    EXPECT_EQ(Label(u"A").Caption, u"Мельница"_s);
    PressKey(EditLine(), Qt::Key_Escape);
    EXPECT_EQ(Label(u"A").Caption, u"a"_s);
}

TEST_F(Inspector, TheListShowsSixValuesAndGoesWithItsObject) {
    OpenTwoLabels();
    const auto drop = [&](const QString& row) -> QListView& {
        Row(row);
        Surface().findChild<QAbstractButton*>(u"ComboBtn"_s)->click();
        return *Surface().findChild<QListView*>();
    };
    QListView& list = drop(u"Visible"_s);
    EXPECT_EQ(list.viewport()->height(), 2 * TPropertySurface::RowHeight);
    ClickMouse(*list.viewport(), {20, 5});
    EXPECT_FALSE(Label(u"A").Visible);
    EXPECT_EQ(drop(u"Color"_s).viewport()->height(), 6 * TPropertySurface::RowHeight);

    DeleteComponent(Label(u"A"));
    EXPECT_FALSE(list.isVisible());
    EXPECT_EQ(Box().count(), 2);
    EXPECT_EQ(Shown(u"Name"_s), u"F"_s);
    emit Box().activated(0);
    EXPECT_EQ(Sheet().Outlined(), std::vector<TComponent*>{&Label(u"B")});
}

TEST_F(Inspector, TheDividerKeepsBothColumnsInSight) {
    OpenTwoLabels();
    QWidget& rows = *Surface().viewport();
    const int middle = Surface().Split();
    DragMouse(rows, {middle + 2, 5}, {10, 5});
    EXPECT_EQ(Surface().Split(), middle);
    DragMouse(rows, {middle, 5}, {rows.width() - 15, 5});
    EXPECT_EQ(Surface().Split(), rows.width() - 15);
}

TEST_F(Inspector, RowsAreSortedAndWhatOnlyTheFileNeedsHasNone) {
    Open(u"object M: TDataMotor end"_s);
    Inspect(u"M");
    QStringList sorted = Rows();
    sorted.sort(Qt::CaseInsensitive);
    EXPECT_EQ(Rows(), sorted);
    EXPECT_FALSE(Rows().contains(u"BitMaps"));
    Inspect(u"F");
    EXPECT_FALSE(Rows().contains(u"DesignScreenWidth") || Rows().contains(u"Width"));
    Row(u"KadrFileName"_s);
    EXPECT_TRUE(EditLine().isReadOnly());
}

TEST_F(Inspector, TheMostSpecificRegistrationHoldsAndAmongEqualsTheLatest) {
    static const TClassInfo base("TBase", nullptr, nullptr, {}), heir("THeir", &base, nullptr, {});
    static const TType baseType{tkObject, "TBase", 0, 0, {}, &base}, heirType{tkObject, "THeir", 0, 0, {}, &heir};
    const TProp prop{"P", []() -> const TType& { return heirType; }};
    const TEditorClass first = &EditorOf<TStringProperty>, second = &EditorOf<TEnumProperty>;

    RegisterPropertyEditor(baseType, nullptr, "Ignored", first);
    EXPECT_EQ(GetEditorClass(prop, TLabel::Info), first);
    RegisterPropertyEditor(heirType, nullptr, nullptr, second);
    RegisterPropertyEditor(baseType, nullptr, nullptr, first);
    EXPECT_EQ(GetEditorClass(prop, TLabel::Info), second);
    RegisterPropertyEditor(heirType, &TControl::Info, "p", nullptr);
    RegisterPropertyEditor(heirType, nullptr, nullptr, first);
    EXPECT_EQ(GetEditorClass(prop, TLabel::Info), nullptr);
    EXPECT_EQ(GetEditorClass(prop, TComponent::Info), first);
}

TEST_F(Inspector, DesignErrorsGatherUntilTheirWindowIsClosed) {
    auto& window = TopWindow<TFormDesignErrors>();
    Designer::ReportError(u"1"_s);
    Designer::ReportError(u"2"_s);
    EXPECT_EQ(window.toPlainText(), u"1\n2"_s);
    window.close();
    Designer::ReportError(u"3"_s);
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(window.toPlainText(), u"3"_s);
}

TEST_F(Inspector, TheListOfBindingsFollowsTheFrames) {
    Run(u"Action_ShowBindings");  // it stays open, and knows no frame yet
    Open(u"object M: TDataMotor FbName = 'K.A.M' end object L: TLabel end object V: TData_Valve end"_s);
    Run(u"Action_ShowBindings");
    const QAbstractItemModel& grid = *TopWindow<TForm_ReNameBindings>().findChild<QTableView*>()->model();
    ASSERT_EQ(grid.rowCount(), 2);
    DeleteComponent(*Frame().Find(u"V"));
    Inspect(u"M");
    Enter(u"FbName"_s, u"K.A.N"_s);
    ASSERT_EQ(grid.rowCount(), 1);
    EXPECT_EQ(grid.index(0, 2).data(), u"K.A.N"_s);
    EXPECT_EQ(grid.index(0, 3).data(), u"K.A.N"_s) << "The next replacement must not bring the old one back";
}

// A frame that was copied for the next mill, beside the original.
TEST_F(Inspector, TypedBindingsReplaceTheOldOnesTogether) {
    const QString objects =
        u"object M: TDataMotor FbName = 'K.A.M' end "
        u"object L: TDataAnalogField FieldIdentity.FieldName = 'K.A.M.XT' end object Free: TDataAnalogField end "
        u"object E: TDataEdit DataLink.DataPath = 'K.A.M.SP' end "
        u"object T: TRTTrend NamesList.Strings = ('K.A.M.XT' 'K.A.N.XT K.A.M.SP') end"_s;
    Write(u"B.dk"_s, To1251(u"object F: TForm_TechKadr "_s + objects + u" end"_s));
    Open(objects);
    ASSERT_TRUE(Work().OpenFrame(Path(u"B.dk"_s)));
    Run(u"Action_ShowBindings");
    auto& window = TopWindow<TForm_ReNameBindings>();
    QAbstractItemModel& grid = *window.findChild<QTableView*>()->model();
    const auto column = [&](int number) {
        QStringList texts;
        for (int row = 0; row < grid.rowCount(); ++row) texts << grid.index(row, number).data().toString();
        return texts.join(u'|');
    };
    const auto typeNextMill = [&] {
        for (int row = 0; row < grid.rowCount(); ++row)
            if (grid.index(row, 0).data() == u"B"_s)
                grid.setData(grid.index(row, 3), grid.index(row, 2).data().toString().replace(u".M"_s, u".M2"_s));
    };
    const QString names = u"K.A.M|K.A.M.XT|K.A.M.SP|K.A.M.XT|K.A.N.XT K.A.M.SP"_s;
    const QString next = u"K.A.M2|K.A.M2.XT|K.A.M2.SP|K.A.M2.XT|K.A.N.XT K.A.M2.SP"_s;
    EXPECT_EQ(column(0), u"A|A|A|A|A|B|B|B|B|B");
    EXPECT_EQ(column(2), names + u'|' + names);

    typeNextMill();
    PushButton(window, u"Восстановить");
    EXPECT_EQ(column(3), names + u'|' + names);
    typeNextMill();
    Answers = {anCancel};
    EXPECT_FALSE(window.close());
    EXPECT_FALSE(Window().Document().IsModified());
    PushButton(window, u"Групповая замена");
    EXPECT_EQ(column(2), names + u'|' + next);
    EXPECT_EQ(Frame().Find(u"M")->Get(u"FbName").Text(), u"K.A.M2");
    EXPECT_TRUE(Window().Document().IsModified() && !Work().WindowOf(Path(u"A.dk"_s))->Document().IsModified());
    EXPECT_TRUE(window.close());
}

// What an element opens belongs to its mill as well.
TEST_F(Inspector, OnePartIsReplacedInAllNamesAndFrames) {
    Open(
        u"object M: TDataMotor FbName = 'K.Mill.M' DetailFramePath = 'Mill.dk' end "
        u"object Two: TDataMotor FbName = 'K.Mill2.M' end "
        u"object S: TDataSignalForms InvokedItems = <item FormName = 'Sub\\mill.dk' "
        u"FieldIdentity.FieldName = 'K.Mill.M.SSF' end> end "
        u"object T: TRTTrend NamesList.Strings = ('K.N.XT K.Mill.M.XT') end"_s);
    Run(u"Action_ShowBindings");
    auto& window = TopWindow<TForm_ReNameBindings>();
    auto& grid = *window.findChild<QTableView*>();
    const auto lines = window.findChildren<QLineEdit*>();
    lines.at(0)->setText(u"Mill"_s);
    lines.at(1)->setText(u"Mill3"_s);
    PushButton(window, u"Заменить во всех именах");
    lines.at(0)->setText(u"K."_s);
    lines.at(1)->setText(u"K2."_s);
    PressKey(*lines.at(1), Qt::Key_Return);
    PushButton(window, u"Групповая замена");
    QStringList names;
    for (int row = 0; row < grid.model()->rowCount(); ++row) names << grid.model()->index(row, 2).data().toString();
    names.sort();
    EXPECT_EQ(names.join(u'|'), u"K2.Mill2.M|K2.Mill3.M|K2.Mill3.M.SSF|K2.N.XT K2.Mill3.M.XT|Mill3.dk|Sub\\Mill3.dk");

    // Typed one below the other.
    grid.setCurrentIndex(grid.model()->index(0, 3));
    for (const QString& name : {u"A"_s, u"B"_s}) {
        PressKey(grid, Qt::Key_A, {}, name);
        auto* editor = grid.findChild<QLineEdit*>();
        ASSERT_TRUE(editor);
        PressKey(*editor, Qt::Key_Return);
        QApplication::processEvents();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(grid.model()->index(0, 3).data().toString() + grid.model()->index(1, 3).data().toString(), u"AB");
    Answers = {anNo};
    window.close();
}

}  // namespace
