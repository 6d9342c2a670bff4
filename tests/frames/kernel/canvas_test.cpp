#include <gtest/gtest.h>

#include "frames/elements/library/label.h"
#include "frames/elements/library/panel.h"
#include "frames/stage.h"

namespace {

struct TKey : TGraphicElem {
    static const TClassInfo Info;
    QStringList Events;
    void MouseDown(const TMouse& m) override { Events << u"down %1,%2"_s.arg(m.At.x()).arg(m.At.y()); }
    void MouseUp(const TMouse&) override { Events << u"up"_s; }
};

const TClassInfo TKey::Info = Published<TKey>("TKey", TGraphicElem::Info, {});

// A held button keeps a value in the controller, so its release must arrive whatever happens to the window.
TEST(Canvas, EveryPressEnds) {
    auto frame =
        ReadFrame("object TForm_TechKadr object Under: TLabel Width = 90 Height = 90 AutoSize = False end end");
    auto& key = Add<TKey>(*frame);
    key.SetBounds({10, 20, 50, 50});
    frame->Open(nullptr);
    QWidget& w = *frame->Widget();
    w.show();

    Send(w, QEvent::MouseButtonPress, {15, 30});
    Send(w, QEvent::MouseButtonRelease, {300, 300});
    EXPECT_EQ(key.Events, (QStringList{u"down 5,10"_s, u"up"_s}));

    const std::function<void()> ends[] = {[&] { w.hide(); }, [&] { frame->SetEnabled(false); },
                                          [&] {
                                              Send(w, QEvent::MouseMove, {16, 30});
                                          },  // with no button held
                                          [&] { frame->Close(); }};
    for (const auto& end : ends) {
        key.Events.clear();
        frame->SetEnabled(true);
        w.show();
        Send(w, QEvent::MouseButtonPress, {15, 30});
        end();
        EXPECT_EQ(key.Events, (QStringList{u"down 5,10"_s, u"up"_s}));
    }
}

TEST(Canvas, APenIsNoWiderThanItsFigure) {
    const auto drawn = [](const QByteArray& width) {
        return Picture(
            *ReadFrame("object TForm_TechKadr object TShape Shape = stEllipse Pen.Style = psDot Pen.Width = " + width +
                       " end end"));
    };
    EXPECT_TRUE(drawn("100000") == drawn("33"));
}

TEST(Canvas, WindowedElementsLieAboveThePaintedOnes) {
    auto frame = ReadFrame(R"(object TForm_TechKadr ClientWidth = 100 ClientHeight = 100
        object P: TPanel Left = 10 Top = 10 Width = 50 Height = 50 BevelOuter = bvNone Color = clRed
          object S: TShape Left = 20 Top = 20 Width = 10 Height = 10 Brush.Color = clLime Pen.Style = psClear end
        end
        object Later: TShape Left = 0 Top = 0 Width = 40 Height = 40 Brush.Color = clBlue end
        end)");
    const QImage image = Picture(*frame);
    EXPECT_EQ(image.pixelColor(5, 5), QColor(Qt::blue));
    EXPECT_EQ(image.pixelColor(20, 20), QColor(Qt::red));
    EXPECT_EQ(image.pixelColor(35, 35), QColor(Qt::green));
}

}  // namespace
