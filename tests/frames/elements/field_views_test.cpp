#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QMessageBox>
#include <QTemporaryDir>

#include "base/bytes.h"
#include "base/disk_file.h"
#include "base/log.h"
#include "base/ticks.h"
#include "frames/elements/indicators/informer.h"
#include "frames/elements/indicators/pool.h"
#include "frames/elements/library/label.h"
#include "frames/pictures/avi_clip.h"
#include "frames/stage.h"
#include "frames/window/frame_window.h"
#include "support/paths.h"

namespace {

quint32 now = 0;

// A frame with the element E, and the block K.A.B behind it.
struct FieldView : testing::Test {
    ~FieldView() override {
        frame.reset();
        CloseAllFrames();
    }

    TFakePlant plant;
    TScoped<TTickSource> clock{TickSource, +[] { return now; }};
    QTemporaryDir folder;
    std::unique_ptr<TFrame> frame;

    template <class T = TControl>
    T& Open(QByteArray element) {
        frame = ReadFrame("object F: TForm_TechKadr object E: " + element.replace("@", "K.A.B") + " end end");
        return Elem<T>(*frame, u"E");
    }
    void Set(QStringView field, double v, TStorage kind = fdtBool) {
        plant.Set(u"K.A.B."_s + field.toString(), v, kind);
        if (frame) RefreshAll(*frame);
    }
    QString Problems() {
        QStringList problems;
        frame->Find(u"E")->CheckDesign(problems);
        return problems.join(u'|');
    }
    QByteArray File(const QString& name, const QByteArray& bytes) {  // its quoted path
        WriteWholeFile(folder.filePath(name), bytes);
        return "'" + folder.filePath(name).toUtf8() + "' ";
    }
};

TEST_F(FieldView, LabelsShowTheirFields) {
    const TScoped comma(ScreenLocale.Decimal, QChar(u','));
    Set(u"R", 12.375, fdtFloat), Set(u"Zero", 0, fdtFloat), Set(u"N", -7, fdtLong), Set(u"Off", 0);
    plant.Set(u"K.A.B.T"_s, u"П&Ц"_s);
    const QByteArray analog = "TDataAnalogField FieldIdentity.FieldName = ", any = "TDataLabel2 DataLink.FieldName = ";
    const struct {
        QByteArray Element;
        QStringView Caption, Problems = u"";
    } cases[] = {
        {analog + "'@.R' EU = 't'", u" 12,38 t "},
        {analog + "'@.Zero' ZeroAsEmpty = True", u""},
        {analog + "'@.Gone' Caption = ' 0.00 '", u"---", u"K.A.B.Gone - неверное имя поля."},
        {analog + "'@.N'", u"---", u"Поле K.A.B.N имеет несовместимый тип."},
        {"TDataStringField FieldName = 'old' FieldIdentity.FieldName = '@.T'", u"П&&Ц"},  // which shows one "&"
        {any + "'@.T' DataType = fdtStr DataFormat = '%s.'", u"П&&Ц."},
        {any + "'@.R' DataType = fdtFloat DataFormat = 'n. %.1f %% max.'", u"n. 12,4 % max."},
        {any + "'@.R'", u"12,375", u"Не задан тип данных."},
        {any + "'@.N' DataType = fdtLong DataFormat = '%s'", u"Ошибка формата данных", u"Ошибка формата данных."},
        {any + "'@.Off' DataType = fdtBool TextTrue = 'on'", u"False"},
        {any + "'@.Off' DataType = fdtBool TextFalse = 'off'", u"off"},
        {any + "'@.Gone' DataType = fdtBool TextDefault = 'none'", u"none"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Open<TLabel>(c.Element).Caption, c.Caption) << c.Element.constData();
        EXPECT_EQ(Problems(), c.Problems) << c.Element.constData();
    }
    auto& label = Open<TLabel>(analog + "'@.R'");
    Set(u"R", 1, fdtFloat);
    EXPECT_EQ(label.Caption, u" 1,00 ");
    EXPECT_THROW(label.Set(u"DataFormat", u"0.0 т"_s), EValue);
    EXPECT_FALSE(Open(any + "'' VisibleLink.FieldName = '@.Off'").Visible);
}

TEST_F(FieldView, APoolFillsAndTellsItsOverfillWithoutARepairField) {
    Set(u"V", 25, fdtFloat), Set(u"Fill", 0), Set(u"Over", 0);
    const QByteArray pool =
        "TDataPool2 Width = 40 Height = 200 Max = 100 ValueID.FieldName = '@.V' "
        "FillId.FieldName = '@.Fill' OverFillId.FieldName = '@.Over' ";
    const auto at = [this](int y) { return Picture(Elem<TControl>(*frame, u"E")).pixelColor(20, y); };
    Open(pool + "ShowType = bstEmptiness");
    EXPECT_EQ(std::pair(at(49), at(50)), std::pair(clBtnFace.Q(), clBlue.Q()));
    Open(pool);
    EXPECT_EQ(std::pair(at(149), at(150)), std::pair(clBtnFace.Q(), clBlue.Q()));
    Set(u"Fill", 1);
    EXPECT_EQ(at(150), Qt::yellow);
    Set(u"Over", 1);
    EXPECT_EQ(at(150), Qt::red);
    const auto isOffered = Elem<TDataPool2>(*frame, u"E").ValueID.CheckFieldName;
    EXPECT_TRUE(isOffered(u"K.A.B.V") && !isOffered(u"K.A.B.WithoutTag"));
    Open(pool + "RepairID.FieldName = '@.Over' DeadRestID.FieldName = '@.Over' Min = 100");
    EXPECT_EQ(std::pair(at(100), at(150)), std::pair(clBlack.Q(), clGray.Q()));
    EXPECT_EQ(Problems(),
              u"Минимальное значение не должно быть равно максимальному.|Неверная привязка поля DeadRest - K.A.B.Over");
}

TEST_F(FieldView, AnIntegratorUnfoldsItsHistoryAndOffersItsCommands) {
    plant.Blocks[1] = {.Name = u"K.A.B"_s, .Commands = {u"История"_s, u"Откат"_s, u"Очистить"_s}};
    Set(u"Command", 0, fdtLong), Set(u"VisHist", 0), Set(u"nAVS", 3, fdtWord), Set(u"MenuMask", 2, fdtWord);
    for (int i = 1; i <= 5; ++i) Set(Format(u"EdVal%d", i), i, fdtFloat), Set(Format(u"IsOk%d", i), i != 3);
    TControl& view = Open("TDataIntegr FbName = '@'");
    const auto rows = [&] {
        QString valid;
        for (int y = 10; y < view.Height; y += 20)
            valid += Picture(view).pixelColor(100, y) == Qt::yellow ? u'-' : u'+';
        return valid;
    };
    EXPECT_EQ(rows(), u"-");
    Set(u"VisHist", 1);
    EXPECT_EQ(rows(), u"-++");
    Set(u"nAVS", 5, fdtWord);
    EXPECT_EQ(rows(), u"++-++");
    Set(u"IsOk5", 0);
    EXPECT_EQ(rows(), u"-+-++");
    Set(u"VisHist", 0);
    EXPECT_EQ(rows(), u"-");

    const TMenuRows menu = view.MenuRows();
    ASSERT_EQ(menu.size(), 4);
    EXPECT_TRUE(!menu[0].Visible && !menu[1].Enabled && menu[2].Enabled && !menu[3].Enabled);
    menu[2].Action();
    EXPECT_EQ(plant.Writes, QStringList{u"K.A.B.Command = 2"_s});

    Set(u"VisHist", 1);
    EXPECT_EQ(view.Height, 100);
    view.Set(u"FbName", u"K.A.Gone"_s);
    EXPECT_EQ(view.Height, 20) << "the engineer's";
}

// ── Clips ───────────────────────────────────────────────────────────────────────────────────────────────────────────

QByteArray Wheel() {
    return ReadWholeFile(SourcePath(u"tests/frames/data/wheel.avi"_s));
}

TEST_F(FieldView, AClipOfAnotherProgramPlaysWhileItsFieldIsSet) {
    const TAviClip clip = ReadAviClip(Wheel());
    ASSERT_EQ(clip.Pictures.size(), 8);
    EXPECT_EQ(clip.Interval, 100);
    EXPECT_EQ(clip.Pictures[2].pixel(21, 19), 0xFF008037);  // a spoke, which has turned downwards
    EXPECT_EQ(clip.Pictures[2].pixel(21, 11), 0xFFFFFFFF);

    Set(u"S", 0);
    TControl& wheel =
        Open("TDataAnimate FbName = '@.S' HideIfNotActive = True FileName = " + File(u"w.avi"_s, Wheel()));
    frame->Open(nullptr);
    EXPECT_EQ(wheel.Bounds(), QRect(0, 0, 31, 30));
    EXPECT_FALSE(wheel.Visible);
    Set(u"S", 1);
    const auto shot = [&] { return frame->Widget()->grab(wheel.Bounds()).toImage(); };
    const QImage first = shot();
    EXPECT_EQ(first.pixelColor(0, 0), clBtnFace.Q());
    bool hasTurned = false;
    for (QDeadlineTimer limit(30'000); !hasTurned && !limit.hasExpired(); QApplication::processEvents())
        hasTurned = shot() != first;
    EXPECT_TRUE(hasTurned);

    Set(u"S", 0);
    EXPECT_FALSE(wheel.Visible);
    wheel.Set(u"FbName", u"K.A.B.Gone"_s);
    EXPECT_TRUE(wheel.Visible) << "hidden, it would say that the drive stands";
}

// Three pixels wide, so that rows are padded.
TEST_F(FieldView, UncompressedClipsOfEveryDepthKeepTheirColours) {
    const QList<QRgb> dots{0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF, 0xFF000000, 0xFFFF0000};
    constexpr QRgb upperBits = 0xFFF8F8F8;  // what a palette or five bits can keep
    for (const int bits : {8, 16, 32}) {
        const TAviClip clip = ReadAviClip(ReadWholeFile(SourcePath(Format(u"tests/frames/data/dots%d.avi", bits))));
        for (int i = 0; i < dots.size(); ++i)
            EXPECT_EQ(clip.Pictures[0].pixel(i % 3, i / 3) & upperBits, dots[i] & upperBits) << bits << " bits, " << i;
    }
}

TEST_F(FieldView, ADamagedClipIsTold) {
    Open("TDataAnimate FileName = " + File(u"cut.avi"_s, Wheel().first(9000)));
    EXPECT_TRUE(Problems().contains(u"cut.avi"));
    EXPECT_EQ(plant.Log.filter(u"cut.avi"_s).size(), 1);
    constexpr int headers = 240;
    const QByteArray whole = Wheel();
    for (int at = 0; at < headers; ++at) {
        QByteArray bytes = whole;
        bytes[at] = char(0xFF);
        try {
            EXPECT_FALSE(ReadAviClip(bytes).Pictures[0].isNull());
        } catch (const EError&) {  // told
        }
    }
}

TEST_F(FieldView, RunLengthCodedPicturesBuildOnEachOther) {
    const auto chunk = [](const char* id, const QByteArray& body) {
        TByteWriter w;
        w.U32(quint32(body.size()));
        return id + w.Data() + body;
    };
    const auto hex = QByteArray::fromHex;
    const QByteArray stream = chunk("strh", "vids" + QByteArray(16, 0) + hex("01000000 04000000")) +
                              chunk("strf", hex("28000000 04000000 02000000 0100 0800 01000000") + QByteArray(20, 0) +
                                                hex("00000000 0000FF00 FF000000"));
    const QByteArray pictures = chunk("00dc", hex("0901 0000 0003 010201 00 0001")) + chunk("01wb", "xx") +
                                chunk("00dc", {}) + chunk("00dc", hex("0002 0301 0102 0001"));
    const TAviClip clip = ReadAviClip(chunk(
        "RIFF", "AVI " + chunk("LIST", "hdrl" + chunk("LIST", "strl" + stream)) + chunk("LIST", "movi" + pictures)));
    QString seen;
    for (const QImage& picture : clip.Pictures) {
        for (int i = 0; i < 8; ++i)
            seen += qRed(picture.pixel(i % 4, i / 4)) ? u'r' : qBlue(picture.pixel(i % 4, i / 4)) ? u'b' : u'.';
        seen += u' ';
    }
    EXPECT_EQ(seen, u"rbr.rrrr rbr.rrrr rbrbrrrr ");
    EXPECT_EQ(clip.Interval, 250);
}

// ── Windows that come up ────────────────────────────────────────────────────────────────────────────────────────────

TEST_F(FieldView, ASignalOpensItsFrameAndLeavesTheKeyboardAlone) {
    const QByteArray alarm = File(u"alarm.dk"_s, "object F: TForm_TechKadr object TDataEdit end end");
    const auto open = [this] {
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        RefreshAll(*frame);
        return OpenFrames().size();
    };
    Set(u"S", 1);
    plant.Connected = false;
    Open<TComponent>("TDataSignalForms InvokedItems = <item FormName = " + alarm +
                     "Comment = 'formitem0' Options = [iioAutoSuppress] FieldIdentity.FieldName = '@.S' end "
                     "item FormName = 'gone.dk' FieldIdentity.FieldName = '@.S' end>");
    EXPECT_FALSE(WriteTextForm(StoreFile(*frame)).contains("Comment"));
    plant.Connect(*frame, true);
    now += 100;
    EXPECT_EQ(open(), 0);
    ++now;
    ASSERT_EQ(open(), 1);
    EXPECT_EQ(OpenFrames()[0]->focusWidget(), OpenFrames()[0]->Frame().Widget());
    OpenFrames()[0]->close();
    EXPECT_EQ(open(), 1);
    EXPECT_EQ(plant.Log.filter(u"gone.dk"_s).size(), 1);

    plant.Connect(*frame, false);
    OpenFrames()[0]->close();
    EXPECT_EQ(open(), 0) << "without a link the last state opens nothing";
    plant.Connect(*frame, true);
    EXPECT_EQ(open(), 1);
    plant.Connect(*frame, false);
    Set(u"S", 0);
    EXPECT_EQ(open(), 1);
    plant.Connect(*frame, true);
    EXPECT_EQ(open(), 0);

    Open<TComponent>("TDataSignalForms InvokedItems = <item FormName = " + alarm +
                     "FieldIdentity.FieldName = '@.S' end>");
    now += 101;
    Set(u"S", 1);
    ASSERT_EQ(open(), 1);
    OpenFrames()[0]->showMinimized();
    EXPECT_TRUE(open() == 1 && OpenFrames()[0]->isMinimized());
    Set(u"S", 0), Set(u"S", 1);
    EXPECT_FALSE(OpenFrames()[0]->isMinimized()) << "the same signal comes again";

    // A copy of the frame keeps the signal that opens it. What nobody has told holds up no other signal.
    const QByteArray itself = "object F: TForm_TechKadr object TDataSignalForms InvokedItems = <item FormName = ";
    const QByteArray rest = "FieldIdentity.FieldName = 'K.A.B.S' end> end end", copy = File(u"copy.dk"_s, "");
    File(u"copy.dk"_s, itself + copy + rest);
    plant.Untold << u"K.A.B.Later"_s;
    Set(u"Later", 1);
    Open<TComponent>("TDataSignalForms InvokedItems = <item FormName = " + copy +
                     "FieldIdentity.FieldName = '@.S' end "
                     "item FormName = " +
                     copy +
                     "FieldIdentity.FieldName = '@.S' end "
                     "item FormName = " +
                     alarm + "FieldIdentity.FieldName = '@.Later' end>");
    for (int second = 0; second < 4; ++second) {
        now += 101;
        EXPECT_EQ(open(), 1);
        for (TForm_TechKadr* shown : OpenFrames()) shown->RefreshTimer();
    }

    Open<TComponent>("TTESTEDFormInvoker InvokedItems = <item FormName = " + alarm +
                     "NormalState = True end item FormName = " + alarm + "end>");
    now += 101;
    EXPECT_EQ(open(), 1);
    frame.reset();
    EXPECT_TRUE(OpenFrames().empty());
}

TEST_F(FieldView, ALinkLabelOpensItsFrame) {
    TControl& link = Open("TDataFormLabel Caption = 'Mill' NormalFont.Color = clRed FormName = " +
                          File(u"mill.dk"_s, "object F: TForm_TechKadr end"));
    link.MouseOver(true);
    EXPECT_TRUE(link.Font.Color == clBlue && link.Font.Style.Has(fsUnderline));
    EXPECT_FALSE(WriteTextForm(StoreTree(link)).contains("clBlue"));
    link.MouseOver(false);
    EXPECT_TRUE(link.Font.Color == clRed);
    link.MouseDown({{1, 1}, Qt::LeftButton});
    EXPECT_EQ(OpenFrames().size(), 1);
}

TEST_F(FieldView, AMessagePopsUpAtEachChangeOfItsCounter) {
    const auto answered = [] {
        QStringList texts;
        for (QWidget* w : QApplication::topLevelWidgets())
            if (auto* box = qobject_cast<QMessageBox*>(w); box && box->isVisible()) {
                EXPECT_FALSE(box->isModal());
                texts << box->text();
                box->button(QMessageBox::Ok)->click();
            }
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return texts.join(u'|');
    };
    Set(u"N", 5, fdtWord);
    Open<TComponent>("TMessageInformer UpdatedLink.FieldName = '@.N' IndexLink.FieldName = '@.T' DefaultText = 'own'");
    for (const int n : {5, 6, 6, 7}) Set(u"N", n, fdtWord);
    EXPECT_EQ(answered(), u"own|own");
    plant.Connect(*frame, false);
    plant.Set(u"K.A.B.T"_s, u"told"_s);
    Set(u"N", 9, fdtWord);
    plant.Connect(*frame, true);
    EXPECT_EQ(answered(), u"");
    Set(u"N", 0, fdtWord);
    EXPECT_EQ(answered(), u"told");
    int unread = 0;
    const TLogScope log([&](const QString& text, quint8) { unread += text.endsWith(u"непрочитанным: told"); });
    for (int n = 1; n < 30; ++n) Set(u"N", n, fdtWord);
    EXPECT_EQ(answered().count(u'|') + 1, TMessageInformer::MaxUnanswered) << "a running counter fills no screen";
    EXPECT_EQ(unread, 29 - int(TMessageInformer::MaxUnanswered));
}

}  // namespace
