#include "forms/regulation/valve_tests.h"

#include <QRandomGenerator>

namespace {

// A stroke must be well clear of the dead band, and a rest well longer than the move through it.
constexpr double deadBandsInTest = 5;
constexpr double ticksASecond = 100;

}  // namespace

TValveTest::TValveTest(TIVC& valve, TSetPointWriter write)
    : Pause(valve.CTm * deadBandsInTest * double(valve.DB) / 100 / ticksASecond),
      valve(valve),
      write(std::move(write)) {}

bool TValveTest::ValveTakes(TValveStroke stroke) const {
    return valve.Mode == umManual && valve.CanOperatorSetField(FieldNo<&TIVC::SP>()) && valve.FB100 != valve.FB0 &&
           (stroke.IsFull() || !valve.RegLocked);
}

bool TValveTest::CanStart(TValveStroke stroke) const {
    const bool clearOfEnds = stroke.IsFull() || std::nearbyint(double(valve.DB) * deadBandsInTest) < stroke.Low;
    return !running && ValveTakes(stroke) && clearOfEnds;
}

void TValveTest::Start(TValveStroke stroke) {
    if (!CanStart(stroke)) return;
    running = stroke;
    wait = 0;
    timer.Start();
    Update();
}

void TValveTest::Update() {
    if (running && !ValveTakes(*running)) Stop();
    if (!running || timer.Elapsed() < wait || valve.TLS != TIVC::tlStands) return;
    timer.Start();
    const double position = double(valve.CodeToValue(valve.FB));
    const TValveStroke stroke = *std::exchange(running, {});
    const int target = position < (stroke.Low + stroke.High) / 2.0 ? stroke.High : stroke.Low;
    write(float(target));
    running = stroke;
    const double travel = std::abs(target - position) * valve.CTm / 100;
    const double settling = 2.0 * (double(valve.ImpulsTime) + valve.wTSW + valve.Gap);
    const int scatter = QRandomGenerator::global()->bounded(11);  // so that moves do not keep step with the sensor
    wait = std::nearbyint(travel + settling + Pause * ticksASecond + scatter);
}
