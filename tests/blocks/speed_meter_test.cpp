#include "blocks/logic/speed_meter.h"

#include <gtest/gtest.h>

#include "support/bench.h"

namespace {

// Sends everything back, one letter in three as something else.
class TEchoPort final : public TFBType<TEchoPort, TFBPort> {
public:
    QByteArray Line;
    int Letters = 0;
    bool Broken = true;

    static TTypeDesc Describe() { return {{fkPort, 99}}; }
    void Open() override { Connected = Broken ? psTimeout : psConnected; }
    void Close() override { Connected = psClosed; }
    int Write(QByteArrayView bytes) override {
        Line.append(++Letters % 3 ? bytes : QByteArrayView("?"));
        return int(bytes.size());
    }
    QByteArray Read(int max) override {
        const QByteArray taken = Line.left(max);
        Line.remove(0, max);
        return taken;
    }
};

quint32 now = 0;

}  // namespace

TEST(SpeedMeter, CountsWhatComesBackInTime) {
    const auto clock = std::exchange(
        TickSource, +[] { return now; });
    TBench bench;
    auto& port = bench.Add<TEchoPort>(u"Port"_s);
    auto& meter = bench.Add<TSpeedMeter>(u"Meter"_s);
    meter.Refs[0] = {1, port.Index};
    meter.InitRefs();
    meter.ObsPeriod = 10;
    const auto serve = [&](quint32 until) {
        for (; now < until; ++now) meter.Serve();
    };
    serve(5);
    EXPECT_FALSE(meter.Ok);
    EXPECT_EQ(port.Connected, psTimeout);
    port.Broken = false;
    serve(15);
    EXPECT_EQ(port.Letters, 9);
    EXPECT_EQ(meter.Speed, 6);
    EXPECT_EQ(meter.Errors, 2);
    serve(16);
    EXPECT_EQ(meter.SpeedRes, 6);
    EXPECT_EQ(meter.Speed, 0);
    TickSource = clock;
}
