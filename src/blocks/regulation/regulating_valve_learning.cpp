// A regulating valve measures its own calibration whenever it moves: the codes at its ends, the time of travel, how far
// it coasts and how long it takes up its backlash.
#include "base/arithmetic.h"
#include "blocks/regulation/regulating_valve.h"

void TIVC::TMean::Take(double x) {
    ++Count;
    Value = Narrow<float>(Value + (x - Value) / Count);
}

void TIVC::Learn() {
    if (TLS == seen.TLS) return;
    if (TLS == tlCoasts || (TLS == tlStands && seen.TLS != tlCoasts)) coastStart = seen.FB;
    const auto moves = [](quint16 tls) { return tls != tlStands && tls != tlCoasts && tls != tlBacklash; };
    const bool springMoves = DO2 && !regulating && (SSF == BaseSt) != GS;
    if (Mode >= umForced && !springMoves) {
        if (seen.State == usStarting && State == usOn && FB > FB100 - wDOn) Learnt.FB100.Take(FB);
        if (seen.State == usStopping && State == usOff && FB < FB0 + wDOn) Learnt.FB0.Take(FB);

        if (moves(seen.TLS) && !moves(TLS) && strokeStart != 0) {
            const int stroke = std::abs(seen.FB - strokeStart);
            if (stroke >= Span() / 2) Learnt.TM.Take(double(seen.TLS - Gap) * Span() / stroke);
        }
        if (seen.TLS == tlBacklash && seen.TLSBefore == tlStands && moves(TLS) && FB != seen.FB) {
            const int travelled = TargetFB >= seen.FB ? FB - seen.FB : seen.FB - FB;
            Learnt.Gap.Take(TLS - FDiv(double(travelled) * CTm, Span()));
        }
        if (TLS == tlStands && strokeStart != 0 && PartOf(FB) == paMiddle)
            Learnt.SW.Take(coastStart >= strokeStart ? FB - coastStart : coastStart - FB);
    }
    if (TLS == tlBacklash || TLS == tlStands) strokeStart = FB;
    seen = {TLS, seen.TLS, FB, State};
}

// A learnt mean replaces its tuning only when the two differ by at most DB percent; larger changes are left to people.
void TIVC::ApplyLearnt() {
    if (!AutoCorrect || correctTimer.Elapsed() < 100) return;
    correctTimer.Start();
    const auto correct = [this]<class T>(T& field, TMean& mean) {
        constexpr int enough = 11;
        if (mean.Count < enough || std::abs(field - mean.Value) > std::abs(double(field)) * DB / 100) return;
        mean.Count = 0;
        using L = std::numeric_limits<T>;
        field = T(std::clamp(std::nearbyint(double(mean.Value)), double(L::min()), double(L::max())));
    };
    correct(CTm, Learnt.TM);
    correct(SW, Learnt.SW);
    correct(Gap, Learnt.Gap);
    correct(FB0, Learnt.FB0);
    correct(FB100, Learnt.FB100);
}
