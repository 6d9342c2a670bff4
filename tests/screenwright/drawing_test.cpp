// Mouse and keys on a design frame, and the tools that work on what they have selected.
#include <QListWidget>
#include <QMenu>
#include <QScrollBar>

#include "screenwright/desk.h"
#include "screenwright/glyph.h"
#include "screenwright/windows/frame_check.h"

namespace {

struct Drawing : TDesk {
    QString Names(const TComponent& parent) {
        QStringList names;
        for (const auto& c : parent.Children()) names << c->Name;
        return names.join(u' ');
    }
    void Move(QPoint to) {
        QMouseEvent e(QEvent::MouseMove, to, Sheet().mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&Sheet(), &e);
    }
};

const QString threeShapes =
    uR"(
    object A: TShape Left = 50 Top = 60 Width = 100 Height = 20 end
    object B: TShape Left = 10 Top = 100 Width = 31 Height = 41 end
    object C: TShape Left = 201 Top = 201 Width = 50 Height = 30 end)"_s;
const QString filledPanel =
    uR"(
    object Panel1: TPanel Left = 100 Top = 100 Width = 200 Height = 150 TabOrder = 0
      object Shape1: TShape Left = 20 Top = 20 Width = 40 Height = 40 Visible = False end
    end)"_s;

TEST_F(Drawing, AButtonPlacesOnceAndNamesFillTheGaps) {
    Open();
    for (int i : {0, 1, 2}) Place(u"TLabel"_s, {13, 17 + 40 * i});
    EXPECT_EQ(BoundsOf(u"Label1").topLeft(), QPoint(13, 17));
    EXPECT_EQ(Frame().Find(u"Label3")->Get(u"Caption"), TValue(u"Label3"_s));
    Click({15, 60});
    PressKey(Sheet(), Qt::Key_Delete);
    EXPECT_EQ(SelectedName(), u"F");
    Place(u"TLabel"_s, {200, 200});
    EXPECT_EQ(Names(Frame()), u"Label1 Label3 Label2");
}

TEST_F(Drawing, NoToolGoesWhileTheFrameIsWorkedOn) {
    Open();
    for (QStringView tool : {u"Action_AlignPanel", u"Action_CheckProj", u"Action_ShowBindings"}) Run(tool);
    for (const QWidget* window : QApplication::topLevelWidgets())
        EXPECT_NE(window->windowType(), Qt::Tool) << "some desktops hide those: " << window->windowTitle();
}

TEST_F(Drawing, AToolComesBackFromAScreenThatIsGone) {
    Run(u"Action_AlignPanel");
    const QWidgetList windows = QApplication::topLevelWidgets();
    QWidget& panel = **std::ranges::find(windows, u"Выравнивание"_s, &QWidget::windowTitle);
    panel.move(5000, 100);
    Run(u"Action_AlignPanel");
    EXPECT_TRUE(panel.screen()->geometry().contains(panel.frameGeometry()));
}

TEST_F(Drawing, OnlyTheFrameAndPanelsTakeChildren) {
    Open(filledPanel);
    Place(u"TDataInpFP"_s, {125, 127});  // on the shape
    Place(u"TDataInpFP"_s, {130, 130});  // on the first input
    Place(u"TTimer"_s, {250, 200});
    EXPECT_EQ(Names(*Frame().Find(u"Panel1")), u"Shape1 DataInpFP1 DataInpFP2");
    EXPECT_EQ(BoundsOf(u"DataInpFP1").topLeft(), QPoint(25, 27));
    EXPECT_EQ(Elem<TWindowElem>(Frame(), u"DataInpFP2").TabOrder, 1);
    EXPECT_EQ(Names(Frame()), u"Panel1 Timer1");

    DragMouse(Sheet(), {274, 224}, {304, 234});  // an icon has no edges to size it by
    EXPECT_EQ(DeskBounds(*Frame().Find(u"Timer1")), QRect(280, 210, 26, 26));
}

TEST_F(Drawing, EveryButtonHasItsOwnGlyphAndItsElementComesBackFromTheFile) {
    Open();
    QList<QImage> glyphs{ClassGlyph(TComponent::Info).pixmap(GlyphSize).toImage()};
    for (const TClassRow& row : Palette()) {
        if (!row.IsSelectable) continue;
        const QImage glyph = ClassGlyph(*row.Info).pixmap(GlyphSize).toImage();
        EXPECT_FALSE(glyph.isNull() || glyphs.contains(glyph)) << row.Info->Name;
        glyphs << glyph;
        Place(QString::fromLatin1(row.Info->Name), {2, 2});
        ASSERT_EQ(&Designer::Selected()->Class(), row.Info) << row.Info->Name;
        MoveComponent(*Designer::Selected(), {40, 40});
    }
    Run(u"Action_Save");
    EXPECT_EQ(StoreFile(TDesignFrame::Load(Path(u"A.dk"_s))->Frame()), StoreFile(Frame()));
    EXPECT_EQ(Errors.Lines + Told, QStringList());
}

TEST_F(Drawing, TheMouseMovesAndSizesToThePixel) {
    const struct {
        QPoint From, To;
        QRect Then;
    } cases[] = {
        {{60, 65}, {62, 63}, {50, 60, 100, 20}},      // a click that trembles
        {{60, 65}, {63, 66}, {53, 61, 100, 20}},      // a drag
        {{60, 65}, {-90, 65}, {-10, 60, 100, 20}},    // the point that was taken stays on the frame
        {{145, 65}, {150, 65}, {50, 60, 105, 20}},    // the right edge
        {{144, 65}, {149, 65}, {55, 60, 100, 20}},    // a pixel before it
        {{100, 81}, {103, 281}, {50, 60, 103, 220}},  // the bottom edge follows sideways too
        {{151, 81}, {0, 0}, {50, 60, 1, 1}},
    };
    Open(threeShapes);
    for (const auto& c : cases) {
        SetDesignedBounds(*Frame().Find(u"A"), {50, 60, 100, 20});
        Click({60, 65});
        DragMouse(Sheet(), c.From, c.To);
        EXPECT_EQ(BoundsOf(u"A"), c.Then) << c.From.x() << " to " << c.To.x();
    }
}

TEST_F(Drawing, ADragThatIsCutShortLeavesNoTrace) {
    Open(threeShapes);
    QEvent deactivate(QEvent::WindowDeactivate);
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, {});
    for (QEvent* cut : {&deactivate, static_cast<QEvent*>(&escape)}) {
        Send(Sheet(), QEvent::MouseButtonPress, {60, 65});
        Move({90, 95});
        EXPECT_EQ(BoundsOf(u"A").topLeft(), QPoint(80, 90));
        QCoreApplication::sendEvent(&Sheet(), cut);
        Move({120, 95});
        Send(Sheet(), QEvent::MouseButtonRelease, {120, 95});
        EXPECT_FALSE(Window().Document().IsModified());
    }
}

TEST_F(Drawing, TheOutlineIsRedOrBlueAndAClickOnASelectedPanelReachesItsChildren) {
    Open(filledPanel);
    const auto shown = [&](int x) { return Window().viewport()->grab().toImage().pixelColor(x, 175); };
    Click({250, 200});
    EXPECT_EQ(SelectedName(), u"Panel1");
    for (int x = 97; x <= 101; ++x) EXPECT_EQ(shown(x) == Qt::red, x >= 98 && x <= 100) << x;
    Click({130, 130});
    EXPECT_EQ(SelectedName(), u"Shape1");
    Click({250, 200}, Qt::ControlModifier);
    EXPECT_EQ(shown(98), QColor(Qt::blue));
}

TEST_F(Drawing, KeysMoveAndDeleteEachSelectedElementOnce) {
    Open(filledPanel + threeShapes);
    for (QPoint at : {QPoint(130, 130), {280, 120}, {130, 130}, {60, 65}}) Click(at, Qt::ControlModifier);
    PressKey(Sheet(), Qt::Key_Right);
    PressKey(Sheet(), Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(BoundsOf(u"A"), QRect(51, 60, 100, 19));
    EXPECT_EQ(DeskBounds(*Frame().Find(u"Shape1")), QRect(121, 120, 40, 39));
    PressKey(Sheet(), Qt::Key_Delete);
    EXPECT_EQ(Names(Frame()), u"B C");

    Run(u"Action_EditDelete");
    EXPECT_EQ(Told, QStringList{u"Удаление формы невозможно"_s});
}

TEST_F(Drawing, TheAlignPanelLinesUpWithTheFirstSelected) {
    const std::pair<QStringView, QStringView> cases[] = {
        {u"По левому краю", u"10,100 10,60 10,201"},
        {u"Центрировать по горизонтали", u"10,100 -25,60 0,201"},
        {u"Расставить равномерно по горизонтали", u"10,100 105,60 200,201"},
        {u"По правому краю", u"10,100 -59,60 -9,201"},
        {u"По верхнему краю", u"10,100 50,100 201,100"},
        {u"Центрировать по вертикали", u"10,100 50,110 201,105"},
        {u"Расставить равномерно по вертикали", u"10,60 50,130 201,200"},
        {u"По нижнему краю", u"10,100 50,121 201,111"},
    };
    Open(threeShapes);
    for (QPoint at : {QPoint(15, 110), {60, 65}, {210, 210}}) Click(at, Qt::ControlModifier);
    Run(u"Action_AlignPanel");
    const QWidgetList windows = QApplication::topLevelWidgets();
    QWidget& panel = **std::ranges::find(windows, u"Выравнивание"_s, &QWidget::windowTitle);
    for (const auto& [hint, corners] : cases) {
        std::vector<std::pair<TComponent*, QRect>> before;
        for (TComponent* c : Sheet().Outlined()) before.emplace_back(c, DesignedBounds(*c));
        PushButton(panel, hint);
        QStringList found;
        for (const auto& [c, was] : before) {
            found << Format(u"%d,%d", DeskBounds(*c).left(), DeskBounds(*c).top());
            SetDesignedBounds(*c, was);
        }
        EXPECT_EQ(found.join(u' '), corners.toString());
    }
}

TEST_F(Drawing, FrontAndBackChangeTheFileOrder) {
    Open(threeShapes + filledPanel);
    Click({15, 110});
    Run(u"Action_SendToBack");
    Click({280, 120});
    Run(u"Action_SendToBack");
    Click({60, 65});
    Run(u"Action_BringToFront");
    EXPECT_EQ(Names(Frame()), u"Panel1 B C A");
    Click({210, 210});  // the shape there is later in the file, and lies under the panel all the same
    EXPECT_EQ(SelectedName(), u"Panel1");
}

TEST_F(Drawing, WhatIsPastedGetsFreeNamesAndCanBeSeen) {
    Open(filledPanel);
    Click({250, 200});
    Run(u"Action_EditCopy");
    Click({5, 5});
    Sheet().Paste(Sheet().mapToGlobal(QPoint(7, 9)));
    EXPECT_EQ(BoundsOf(u"Panel2"), QRect(7, 9, 200, 150));
    EXPECT_EQ(Names(*Frame().Find(u"Panel2")), u"Shape2");

    Click({30, 35});
    Run(u"Action_EditCut");
    Click({280, 230});
    Sheet().Paste(Sheet().mapToGlobal(QPoint(900, -900)));
    EXPECT_EQ(Names(*Frame().Find(u"Panel1")), u"Shape1 Shape2");
    EXPECT_EQ(BoundsOf(u"Shape2"), QRect(160, 0, 40, 40));
}

TEST_F(Drawing, APastedPanelRefersToItsOwnParts) {
    Open(
        uR"(
        object P: TPanel Left = 10 Top = 10 Width = 99 Height = 99
          object M: TDataMenuSt end
          object Bar: TDataBarGraph PopupMenu = M end
        end)"_s);
    Click({105, 105});
    Run(u"Action_EditCopy");
    Click({5, 5});
    Sheet().Paste(Sheet().mapToGlobal(QPoint(200, 200)));
    const auto& parts = Designer::Selected()->Children();
    ASSERT_EQ(parts.size(), 2);
    EXPECT_NE(parts[0]->Name, u"M"_s);
    EXPECT_EQ(parts[1]->Get(u"PopupMenu"), TValue(TIdent{parts[0]->Name}));
}

TEST_F(Drawing, ASelectedBasinOrPictureTakesWhatIsPasted) {
    Open(
        uR"(
        object Mark: TShape Left = 5 Top = 5 Width = 10 Height = 10 end
        object Basin: TDataPool2 Left = 100 Top = 20 Width = 100 Height = 60 end
        object Image: TMetaImage Left = 100 Top = 120 Width = 100 Height = 60 end)"_s);
    Click({8, 8});
    Run(u"Action_EditCopy");
    for (const QStringView name : {u"Basin", u"Image"}) {
        const QPoint middle = BoundsOf(name).center();
        Click(middle);
        Sheet().Paste(Sheet().mapToGlobal(middle));
        EXPECT_EQ(Frame().Find(name)->Children().size(), 1);
    }
}

TEST_F(Drawing, APastedElementKeepsItsBlockNumberAndTellsOfALostReference) {
    Plant->Connected = Plant->Loaded = false;
    Open(
        u"object M: TDataMenuSt end object Bar: TDataBarGraph Left = 200 Top = 200 FbName = 'K.A.B 17' "
        u"PopupMenu = M end"_s);
    Click({202, 202});
    Run(u"Action_EditCopy");
    Work().NewFrame();
    Run(u"Action_EditPaste");
    EXPECT_EQ(*StoreFile(*Designer::Selected()).Find(u"FbName"), TValue(u"K.A.B 17"_s));
    ASSERT_EQ(Errors.Lines.size(), 1);
    EXPECT_TRUE(Errors.Lines[0].startsWith(u"Bar.PopupMenu"));
    PasteComponent(Frame(), {u"TDataMenuSt"_s, u"M"_s}, {});
    EXPECT_EQ(Frame().Find(u"Bar")->Get(u"PopupMenu"), TValue(TIdent{u"M"_s})) << "The file links it too";
}

TEST_F(Drawing, TheTabOrderDialogRenumbersTheSiblings) {
    Open(u"object P: TPanel TabOrder = 7 end object Q: TPanel TabOrder = 2 end object R: TPanel end"_s);
    InNextDialog([](QDialog& dialog) {
        auto& list = *dialog.findChild<QListWidget*>();
        EXPECT_EQ(list.currentItem()->text(), u"Q :    TPanel");
        PushButton(dialog, u"В конец");
        PushButton(dialog, u"Вверх");
        PushButton(dialog, u"Закрыть");
    });
    Run(u"Action_TabOrder");
    for (int place = 0; QStringView name : {u"P", u"Q", u"R"})
        EXPECT_EQ(Elem<TWindowElem>(Frame(), name).TabOrder, place++);
}

TEST_F(Drawing, ALineOfTheCheckLeadsToItsElementAndGoesWithIt) {
    Open(u"object Far: TStranger Left = 3000 Top = 2000 end"_s);
    TFrmCheckMessages check;
    check.Check(Frame());
    auto& list = *check.findChild<QListWidget*>();
    ASSERT_EQ(list.count(), 1);
    EXPECT_EQ(list.item(0)->text(), u"[F.Far]  Класс TStranger не найден");
    emit list.itemDoubleClicked(list.item(0));
    EXPECT_EQ(SelectedName(), u"Far");
    EXPECT_GT(Window().horizontalScrollBar()->value(), 2000);
    PressKey(Sheet(), Qt::Key_Delete);
    EXPECT_EQ(list.count(), 0);
}

TEST_F(Drawing, TheFrameFollowsItsWindowOnlyWhenTheEngineerMovesIt) {
    Open(threeShapes);
    EXPECT_FALSE(Window().frameGeometry().intersects(Main->frameGeometry()));
    ASSERT_TRUE(WaitFor([&] { return Window().HasStood(); }));
    Designer::CommitTyping();
    EXPECT_EQ(Frame().Bounds(), QRect(0, 0, 400, 300));

    Window().move(310, 220);
    Window().resize(Window().size() + QSize(-15, 5));
    EXPECT_TRUE(WaitFor([&] { return Frame().Bounds() == QRect(310, 220, 385, 305); }));
}

}  // namespace
