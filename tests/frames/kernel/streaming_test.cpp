#include "frames/kernel/streaming.h"

#include <gtest/gtest.h>

#include "frames/elements/indicators/bar_graph.h"
#include "frames/elements/library/label.h"
#include "frames/elements/library/panel.h"
#include "frames/kernel/registry.h"
#include "frames/stage.h"
#include "support/hex.h"

namespace {

QByteArray Lines(QByteArray text) {
    return text.replace('\n', "\r\n");
}

// As the designer saves it: nothing that has its default.
const QByteArray plain = Lines(R"(object Kadr: TForm_ProtoTechKadr
  Left = 0
  Top = 96
  Color = clWhite
  Font.Charset = RUSSIAN_CHARSET
  Font.Height = -13
  Caption = 'Mill'
  ClientHeight = 600
  ClientWidth = 800
  RefreshInterval = 500
  DesignScreenWidth = 1280
  DesignScreenHeight = 1024
  PixelsPerInch = 96
  object Panel1: TPanel
    Left = 8
    Top = 8
    Width = 300
    Height = 200
    Anchors = [akLeft, akTop, akRight]
    BevelOuter = bvLowered
    object Label1: TLabel
      Left = 4
      Top = 4
      Width = 60
      Height = 16
      Font.Style = [fsBold]
      ParentFont = False
      Caption = 'Level'
    end
  end
  object Bar: TDataBarGraph
    Left = 320
    Top = 8
    Width = 25
    Height = 200
    Max = 250.000000000000000000
    FbName = 'K1.A.P1 17'
    FieldName.FieldName = ''
  end
end
)");

TEST(Streaming, AFrameIsWrittenAsItWasRead) {
    auto frame = ReadFrame(plain, {true, {}});
    EXPECT_EQ(WriteTextForm(StoreFile(*frame)), plain);
    EXPECT_EQ(Elem<TPanel>(*frame, u"Panel1").Font.Height, -13);
    EXPECT_EQ(Elem<TLabel>(*frame, u"Label1").Color, clBtnFace);

    frame->Set(u"Font.Height", -20);
    EXPECT_EQ(Elem<TPanel>(*frame, u"Panel1").Font.Height, -20);
    EXPECT_EQ(Elem<TLabel>(*frame, u"Label1").Font.Height, -11);
}

// Whatever a class publishes must come back from both written forms.
TEST(Streaming, EveryPropertyOfEveryClassSurvives) {
    for (const TClassRow& row : TClasses(RegisteredClasses())) {
        const TClassInfo* info = row.Info;
        if (!info->CanMake()) continue;
        SCOPED_TRACE(info->Name);
        auto first = New<TFrame>(), second = New<TFrame>();
        TComponent& made = first->Add(info->New());
        made.Name = u"Elem"_s;
        made.SetDesigning(true);
        TNode tree = StoreTree(made);
        tree.Props.clear();
        std::function<void(TObj&, const TClassInfo&, const QString&)> all = [&](TObj& o, const TClassInfo& c,
                                                                                const QString& prefix) {
            for (const TProp* p : c.Props()) {
                const QString name = prefix + QLatin1StringView(p->Name);
                if (p->Inner) {
                    all(p->Inner(o), *p->Type().Class, name + u'.');
                } else if (TValue v = p->Get(o); !v.IsNull() && p->Store != psOld) {
                    tree.Props.push_back({name, std::move(v)});
                }
            }
        };
        all(made, *info, {});
        EXPECT_EQ(ReadTextForm(WriteTextForm(tree)), tree);
        QStringList problems;
        const TComponent& read =
            ReadInto(*second, ReadBinaryForm(WriteBinaryForm(tree)), {true, [&](const QString& p) { problems << p; }});
        EXPECT_EQ(problems, QStringList());
        for (const TNodeProp& p : StoreTree(made).Props) EXPECT_EQ(*StoreTree(read).Find(p.Name), p.Value) << p.Name;
    }
}

TEST(Streaming, ProblemsAreToldByName) {
    const QByteArray text =
        "object TForm_TechKadr\n"
        "object A: TBarGraph Orientation = bgDiagonal Max = 'x' Colour = 5 OnClick = AClick ItemHeight = 13 end\n"
        "object B: TNobody end object C: TLabel Caption = 'c' ShadowData = Data1 end end";
    EXPECT_THROW(
        try { ReadFrame(text); } catch (const EUnknownClass& e) {
            EXPECT_TRUE(e.Message.contains(u"TNobody"));
            throw;
        },
        EUnknownClass);

    QStringList problems;
    auto frame = ReadFrame(text, {true, [&](const QString& p) { problems << p; }});
    ASSERT_EQ(problems.size(), 4) << problems.join(u'\n');
    EXPECT_TRUE(problems[0].contains(u"TNobody"));
    EXPECT_TRUE(problems[1].startsWith(u"A.Orientation"));
    EXPECT_TRUE(problems[2].startsWith(u"A.Max"));
    EXPECT_TRUE(problems[3].contains(u"Colour"));
    EXPECT_EQ(Elem<TLabel>(*frame, u"C").Caption, u"c");

    const TNode stored = StoreTree(*frame);
    EXPECT_TRUE(stored.Kids[0].Find(u"Colour"));  // without effect here, and still there after saving
    EXPECT_FALSE(stored.Kids[2].Find(u"ShadowData"));
}

// A picture of another kind may name further files or, like this one of 45 bytes, claim gigabytes.
TEST(Streaming, OnlyTheTwoKindsOfPicturesThatFramesHoldAreDecoded) {
    const QByteArray png =
        Hex("89504e47 0d0a1a0a 0000000d 49484452 0000ea60 0000ea60 08020000 000fb0e2 15000000 00494441 5435af06 1e");
    try {
        TBitmap().ReadFile(png);
        FAIL();
    } catch (const EValue& e) {
        EXPECT_EQ(e.Message, u"Рисунок повреждён");  // and not that it is too large
    }
}

TEST(Streaming, AReferenceMayPointForwardAndEmptiesItself) {
    auto frame = ReadFrame("object TForm_TechKadr object A: TLabel PopupMenu = B end object B: TTimer end end");
    auto& label = Elem<TLabel>(*frame, u"A");
    EXPECT_EQ(label.PopupMenu.Get(), frame->Find(u"B"));
    frame->Take(*frame->Find(u"B"));
    EXPECT_FALSE(label.PopupMenu);
}

TEST(Names, ARenamedBlockIsFoundByItsNumber) {
    struct {
        const char* Stored;
        QString Name, Written;
    } const cases[] = {
        {"K1.A.Old 17", u"K1.A.New"_s, u"K1.A.New 17"_s},
        {"K1.A.Other 17", u"K1.A.Other"_s, u"K1.A.Other 18"_s},  // the name goes first
        {"K1.A.Gone 99", u"K1.A.Gone"_s, u"K1.A.Gone 65535"_s},
        {"K1.A.Gone x", u"K1.A.Gone"_s, u"K1.A.Gone 65535"_s},
        {"K1.A.Gone 70000", u"K1.A.Gone"_s, u"K1.A.Gone 65535"_s},
        {" ", u""_s, u""_s},
    };
    for (const auto& c : cases) {
        auto frame =
            ReadFrame(QByteArray("object TForm_TechKadr object B: TDataBarGraph FbName = '") + c.Stored + "' end end");
        TFakePlant plant;  // the connection comes after the frame
        plant.Blocks = {{17, {u"K1.A.New"_s, {u"XT"_s}}}, {18, {u"K1.A.Other"_s}}};
        BindAll(*frame);
        EXPECT_EQ(Elem<TDataBarGraph>(*frame, u"B").FbName.Name, c.Name);
        EXPECT_EQ(
            StoreFile(*frame).Kids[0].Find(u"FbName") ? StoreFile(*frame).Kids[0].Find(u"FbName")->Text() : QString(),
            c.Written);
    }
    auto frame =
        ReadFrame("object TForm_TechKadr object B: TDataBarGraph FieldName.FieldName = 'K1.A.Old.xt 17' end end");
    EXPECT_EQ(StoreFile(*frame).Kids[0].Find(u"FieldName.FieldName")->Text(),
              u"K1.A.Old.xt 17");  // no project: as read
    TFakePlant plant;
    plant.Blocks = {{17, {u"K1.A.New"_s, {u"XT"_s}}}};
    BindAll(*frame);
    EXPECT_EQ(StoreFile(*frame).Kids[0].Find(u"FieldName.FieldName")->Text(), u"K1.A.New.XT 17");
}

TEST(Layout, ChildrenFollowTheSizeOfTheirParent) {
    auto frame = ReadFrame(R"(object TForm_TechKadr ClientWidth = 400 ClientHeight = 300
        object Head: TLabel Align = alTop Height = 20 AutoSize = False end
        object Side: TShape Align = alRight Left = 350 Width = 50 end
        object Rest: TShape Align = alClient end
        object Near: TShape Left = 10 Top = 30 Width = 50 Height = 40 end
        object Far: TShape Left = 300 Top = 250 Width = 50 Height = 40 Anchors = [akRight, akBottom] end
        object Wide: TShape Left = 10 Top = 100 Width = 380 Height = 40 Anchors = [akLeft, akTop, akRight] end
        object Free: TShape Left = 180 Top = 130 Width = 40 Height = 40 Anchors = [] end
        end)");
    frame->SetBounds({0, 0, 200, 100});  // and back again: nothing creeps
    frame->SetBounds({0, 0, 800, 600});
    const std::pair<QStringView, QRect> places[] = {
        {u"Head", {0, 0, 800, 20}},    {u"Side", {750, 20, 50, 580}}, {u"Rest", {0, 20, 750, 580}},
        {u"Near", {10, 30, 50, 40}},   {u"Far", {700, 550, 50, 40}},  {u"Wide", {10, 100, 780, 40}},
        {u"Free", {380, 280, 40, 40}},
    };
    for (const auto& [name, place] : places) EXPECT_EQ(Elem<TControl>(*frame, name).Bounds(), place) << name;
}

TEST(Streaming, SizesOfNoScreenAreTold) {
    for (const char* prop : {"Left", "Width"})
        for (const char* value : {"2147483647", "-2147483648"}) {
            QStringList problems;
            auto frame = New<TFrame>();
            ReadTree(*frame,
                     ReadTextForm(QByteArray("object F: TForm_TechKadr ClientWidth = ") + value + " object E: TShape " +
                                  prop + " = " + value + " end end"),
                     {.Problem = [&](const QString& p) { problems << p; }});
            EXPECT_EQ(problems.size(), 2);
            Picture(*frame);
        }
}

}  // namespace
