// What becomes of an order. Anybody may write ADir, programs too, so each change of it is one. A stop is carried out
// however long that takes. A start is dropped by whatever makes the state doubtful: who gave it may be gone by then.
#include <cmath>

#include "blocks/dosers/driver.h"

namespace {

constexpr quint32 timeToStop = 200, timeToStart = 1000;

}  // namespace

// A command is an order even where ADir says the same already.
void TDriver::Order(bool on) {
    ADir = on;
    lastADir = !on;
    if (on) sinceTakenBack.Reset();
}

void TDriver::TakeOrders() {
    // A program that goes on writing its order gives no new one.
    if (ADir && sinceTakenBack.Running() && sinceTakenBack.Elapsed() < timeToStop) {
        ADir = false;
        sinceTakenBack.Start();
    }
    if (bool(ADir) == lastADir) return;
    lastADir = ADir;
    stopDue = !ADir;
    startDue = ADir && !inDoubt && !IsLate(false);  // once more: the first is on its way
    firstRead = false;
    if (startDue) {
        AL_STOP = fellOff = false;
        if (!peer.Simulated) RenewSettings();
    } else if (stopDue) {
        pollsFirst = false;
        if (request && request->Code == drStart) DropRequest();
    }
}

void TDriver::TakeBack() {
    ADir = lastADir = startDue = false;
    stopDue = true;  // it may have started unseen
    sinceTakenBack.Start();
}

void TDriver::DoubtState() {
    inDoubt = !peer.Simulated;  // a simulated doser loses nothing
    if (inDoubt) {
        startDue = false;
        RenewSettings();
    }
}

// Nobody knows what an instrument has kept that was without power for a moment. A server that has not sent shares yet
// takes those on the screen.
void TDriver::RenewSettings() {
    if (startDue && !AnyShareIsKnown() && SharesAddUp()) TakeShares();
    lastSP = NAN;
    for (size_t k = 0; k < shares.size(); ++k) shareDue[k] = shares[k].has_value();
}

bool TDriver::IsSetUp() const {
    if (peer.Simulated) return true;
    return (!std::isnan(lastSP) || setPointRefused) && (!AnyShareIsDue() || sharesRefused) && words.empty();
}

// The state as it was before a start or a stop says nothing for a while: the line needs its time to follow.
bool TDriver::IsLate(bool runs) const {
    const quint32 age = AgeOfState(runs);
    return sinceSwitch.Running() && switchedOn != runs &&
           sinceSwitch.Elapsed() < age + (runs ? timeToStop : timeToStart);
}

void TDriver::NoteSwitch(bool on) {
    switchedOn = on;
    sinceSwitch.Start();
    if (on) RenewSettings();  // it may have lost them since they were sent
}

std::optional<TDoserRequest> TDriver::DueSwitch() const {
    if (!peer.Port || pollsFirst || Nfdrs == 0) return {};
    int teller = 1;  // a feeder that runs, if one does
    for (int k = MaxFeeders; k > 0; --k)
        if (Feeder(k) && (Feeder(k)->St & fsFeederRuns)) teller = k;
    if (stopDue && !IsLate(true)) return TDoserRequest{drStop, teller};
    if (startDue && IsSetUp()) return TDoserRequest{drStart, teller};
    return {};
}

void TDriver::Switched(const TDoserRequest& done, const TDoserResult& result) {
    const bool on = done.Code == drStart;
    if (result.Switched) NoteSwitch(on);
    if (result.Done) (on ? startDue : stopDue) = !result.Switched && IsLate(on);
    pollsFirst = true;
    PollNext();
}

// After a whole poll. Where nobody has ordered anything yet, the order is what the line does.
void TDriver::SettleOrder() {
    inDoubt = false;
    const bool isFirst = std::exchange(firstRead, false);
    if (S1 == switchedOn && AgeOfState(S1) < sinceSwitch.Elapsed()) sinceSwitch.Reset();  // it has followed
    if (S1 && !IsLate(true)) startDue = false;
    if (isFirst && S1 && !L0 && !AL_STOP && !AL_ESC) ADir = lastADir = true;
    if (!ADir || S1 || startDue || IsLate(false)) return;
    TakeBack();
    if (!isFirst) AL_STOP = fellOff = true;
}

// Whoever works the line at its panel hands it back as it is. But a stop that has not been seen to work stays due.
void TDriver::GoToPanel() {
    firstRead = firstRead || ADir || !AnyFeeder(fsFeederRuns);
}
