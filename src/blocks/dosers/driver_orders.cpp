// What becomes of an order. Anybody may write ADir, programs too, so each change of it is one. A stop is carried out
// however long that takes. A start is dropped by whatever makes the state doubtful: who gave it may be gone by then.
#include <cmath>

#include "blocks/dosers/driver.h"

// A command is an order even where ADir says the same already.
void TDriver::TakeCommand(bool on) {
    ADir = on;
    if (on) sinceTakenBack.Reset();
    if (on == wanted) Order(on);
}

void TDriver::TakeOrders() {
    // A program that goes on writing its order gives no new one.
    constexpr quint32 pauseBetweenOrders = 200;
    if (ADir && sinceTakenBack.Running() && sinceTakenBack.Elapsed() < pauseBetweenOrders) {
        ADir = false;
        sinceTakenBack.Start();
    }
    if (ADir != wanted) Order(ADir);
}

// A start in doubt is dropped, and so is another while the first is on its way: the polls tell what has become of it.
void TDriver::Order(bool on) {
    if (!on && request && request->Code == drStart) DropRequest();
    ADir = wanted = on;
    order = on && (inDoubt || IsLate(false)) ? orTold : orDue;
    if (IsDue(true)) {
        AL_STOP = false;
        RenewSettings();
    }
    if (peer.Simulated) Tell(on);
}

// The line has got the order, or perhaps has.
void TDriver::Tell(bool on) {
    told = on;
    sinceTold.Start();
    if (on == wanted) order = orTold;
    if (on) RenewSettings();  // it may have lost them since they were sent
}

// The state as it was before a start or a stop says nothing for a while: the line needs its time to follow.
bool TDriver::IsLate(bool runs) const {
    const quint32 timeToFollow = told ? 1000 : 200;
    return sinceTold.Running() && told != runs && sinceTold.Elapsed() < AgeOfState(runs) + timeToFollow;
}

// After a poll: what the line does, against what was ordered.
void TDriver::CompareWithOrder(bool runs) {
    if (told == runs && sinceTold.Elapsed() > AgeOfState(runs)) sinceTold.Reset();  // it has followed
    if (order == orNone) TakeOver(runs);
    if (order != orTold || wanted == runs || IsLate(runs)) return;
    if (runs) return Order(false);  // nobody here has ordered that
    TakeBack();
    AL_STOP = true;  // it has fallen off
}

// Where nobody has ordered anything yet, the order is what the line does.
void TDriver::TakeOver(bool runs) {
    const bool goesOn = runs && !L0;
    if (ADir && !goesOn) sinceTakenBack.Start();
    ADir = wanted = goesOn;
    order = orTold;
}

void TDriver::TakeBack() {
    Order(false);  // it may have started unseen
    sinceTakenBack.Start();
}

void TDriver::DoubtState() {
    inDoubt = !peer.Simulated;
    if (IsDue(true)) order = orTold;
    RenewSettings();
}

// Nobody knows what an instrument has kept that was without power for a moment. A server that has not sent shares yet
// takes those on the screen.
void TDriver::RenewSettings() {
    if (peer.Simulated) return;  // it loses nothing
    if (IsDue(true) && !AnyShareIsKnown() && SharesAddUp()) TakeShares();
    lastSP = NAN;
    for (size_t k = 0; k < shares.size(); ++k) shareDue[k] = shares[k].has_value();
}

bool TDriver::IsSetUp() const {
    return (!std::isnan(lastSP) || setPointRefused) && (!AnyShareIsDue() || sharesRefused) && words.empty();
}

// One command starts and stops an instrument. So a stop waits for the effect of the one before, and each for the poll
// that has been asked for.
std::optional<TDoserRequest> TDriver::DueSwitch() const {
    if (!peer.Port || !pollTimer.Running() || Nfdrs == 0) return {};
    int teller = 1;  // a feeder that runs, if one does
    for (int k = MaxFeeders; k > 0; --k)
        if (Feeder(k) && (Feeder(k)->St & fsFeederRuns)) teller = k;
    if (IsDue(false) && !IsLate(true)) return TDoserRequest{drStop, teller};
    if (IsDue(true) && IsSetUp()) return TDoserRequest{drStart, teller};
    return {};
}

void TDriver::Switched(bool on, const TDoserResult& result) {
    if (result.Switched) Tell(on);
    if (result.Done && on == wanted && !IsLate(on)) order = orTold;
    PollNext();
}
