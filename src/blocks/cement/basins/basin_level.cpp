// How a basin knows its level: from the meter where that can be believed, otherwise from what flows in and out. By what
// the level then moves has run.
//
// At rest a reading counts, and a horizontal basin's jump once it has lasted. While slurry runs for a book it counts
// only where so much can have run since the level was last known.
#include "base/arithmetic.h"
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/basins/basin_complex.h"

namespace {

constexpr double mostLag = 0.2;  // m, of a vertical basin's smoothed level

}  // namespace

void TRawSilo::SetLevel(float emptiness) {
    ran += Vnet;
    Vnet = Volume(emptiness);
    ran -= Vnet;
    LCur = LCalc = emptiness;
}

void TRawSilo::KnowLevel() {
    known = LCur;
    flowed = 0;
}

// Since the level was last known. Up to twice as much as the valves should let through, for that is only an estimate.
bool TRawSilo::CanHaveRun(float emptiness) const {
    return known && std::abs(double(Volume(*known)) - Volume(emptiness) - flowed) <= std::abs(flowed);
}

// Near where it was known to be, or moved by what has run: any other reading is a jump.
bool TRawSilo::IsLikely(float emptiness) const {
    const double lag = BasType == basVertical ? mostLag : DL_OK;
    return known && (std::abs(*known - emptiness) <= lag || CanHaveRun(emptiness));
}

// It tells what is there. What it finds has run where so much can have; otherwise the level had been wrong, and the
// dose goes on.
void TRawSilo::CorrectLevel(float emptiness) {
    const float found = Volume(emptiness) - Vnet;
    const bool hasRun = CanHaveRun(emptiness);
    SetLevel(emptiness);
    KnowLevel();
    LPrecTimeAgo = LCur;  // a correction is no leak
    if (hasRun) return;
    ran += found;
    if (!Locked()) return;
    if (DosingMode == umDosed && Step > phBeginDraining) VStop += found;
    if (BasType == basVertical) return;
    if (TBasInfo* part = Complex->RunningDose(*this)) part->Volume += found;
    known.reset();  // by what has come before, the givers know better
}

// Of a meter that is trusted. One that is no number, or gives no volume, is skipped.
std::optional<float> TRawSilo::Reading() const {
    if (!TrustsMeter()) return {};
    const float reading = SimulatesMeter() ? *SimEmptiness : *HI;
    if (!std::isfinite(reading) || !std::isfinite(float(Shape().VolumeAt(reading)))) return {};
    return reading;
}

// Smoothing lags behind a flow, so whoever books asks the meter itself, unless slurry comes from the mills too.
void TRawSilo::TakeStock() {
    const bool isMilled = BasType == basVertical && VLVIn.Passes();
    if (const auto reading = Reading(); reading && !isMilled && Sees(*reading) && IsLikely(*reading))
        Believe(*reading);
    else if (TrustsMeter() && BasType == basHorizontal)
        SetLevel(LCalc);  // its last sample may be old
}

// The first word of a meter that nobody trusted a moment ago corrects the level. What it tells from then on has run.
// One that stands still although slurry runs leaves in doubt whether it works.
void TRawSilo::Believe(float reading) {
    if (!std::exchange(followsMeter, true)) return CorrectLevel(reading);
    SetLevel(reading);
    if (IsLikely(reading) && std::abs(Volume(*known) - Vnet) >= std::abs(flowed) / 2) KnowLevel();
}

// Whoever orders it vouches for a jump.
void TRawSilo::TakeMeterLevel() {
    const std::optional<float> reading = Reading();
    if (reading && Sees(*reading)) IsLikely(*reading) ? Believe(*reading) : CorrectLevel(*reading);
}

void TRawSilo::ForgetMeter() {
    followsMeter = false;
    sampleTimer.Reset();
}

void TRawSilo::FollowLevel() {
    if (TrustsMeter()) return BasType == basVertical ? FollowVerticalMeter() : FilterBySamples();
    ForgetMeter();
    if (SecondFlag()) SetLevel(LCalc);
}

// Only what no known flow explains is smoothed, or a large basin would lag behind its doses. A jump is believed only
// when it lasts, and never while slurry runs that somebody books.
void TRawSilo::FilterBySamples() {
    constexpr int lastingJump = 10;
    const std::optional<float> reading = Reading();
    if (!reading || (sampleTimer.Running() && !RunsLongerThan(sampleTimer, TCLF))) return;
    sampleTimer.Start();
    if (!followsMeter) return Believe(*reading);
    const double expected = BasType == basHorizontal ? LCalc : LCur;  // an agitator's flows are hardly known
    if (const double change = *reading - expected; std::abs(change) < DL_OK) {
        jumps = 0;
        Believe(Narrow<float>(expected + CLF * change));
    } else if (IsBooked() && IsLikely(*reading)) {
        Believe(*reading);
    } else if (IsBooked()) {
        SetLevel(LCalc);
        if (Locked()) known.reset();  // as in a correction
    } else if (++jumps == lastingJump) {
        jumps = 0;
        if (DL_OK > 0) SetLevel(*reading);
    }
}

void TRawSilo::FollowVerticalMeter() {
    if (std::exchange(oldBasState, BasState) != BasState) {
        sampleTimer.Reset();
        rateTimer.Reset();
        sinkRate = NominalSinkRate();
    }
    if (BasState == bvDraining || (Locked() && VLVOut.Open())) return FollowDrain();
    const std::optional<float> reading = Reading();
    if (!SecondFlag() || !reading) return;
    if (BasState == bvFilling) {
        Believe(Sees(*reading) ? *reading : Hbas);
    } else if (BasState == bvWaiting && Believable(*reading)) {
        const double smoothed = LCur + (double(*reading) - LCur) * CLF;
        Believe(std::abs(smoothed - *reading) <= mostLag ? float(smoothed) : *reading);
    } else if (BasState == bvWaiting && LCur < StableMeasureZone && known.value_or(0) >= StableMeasureZone) {
        SetLevel(*known);  // nothing can have left it, so the meter had failed when it said that something came
    }
}

// Where the meter is blind the volume falls by the measured rate, and no further than the closing outlet lets it. When
// the meter fails during a dose, or the inlet opens so that the level no longer tells what has left, it falls by the
// nominal one, or nothing would close the outlet.
void TRawSilo::FollowDrain() {
    if (!sampleTimer.Running()) sampleTimer.Start();
    const std::optional<float> reading = BasState == bvDraining ? Reading() : std::nullopt;
    if (!reading && !Locked()) return;
    if (reading && Believable(*reading)) {
        if (followsMeter && !RunsLongerThan(sampleTimer, TCLF)) return;
        sampleTimer.Reset();
        Believe(*reading);
        MeasureSinkRate();
    } else if (SecondFlag()) {
        const float seconds = std::max(float(sampleTimer.Elapsed()) / 100, 1.f);  // its last sample may be old
        const float flow = (reading ? sinkRate : NominalSinkRate()) * seconds;
        sampleTimer.Start();
        const float rest = Vnet - std::min(flow, std::max(Vnet - std::max(VO, VStop), 0.f));
        SetLevel(LevelByVolume(rest));
    }
}

// Over some time, or a meter that trembles would tell more of that than of the flow.
void TRawSilo::MeasureSinkRate() {
    constexpr double interval = 20;  // s
    if (rateTimer.Running() && !RunsLongerThan(rateTimer, interval)) return;
    const double drained = double(std::exchange(sampledVolume, Vnet)) - Vnet;
    const double error = rateTimer.Running() ? drained * 100 / rateTimer.Elapsed() - sinkRate : 0;
    sinkRate = std::abs(error) <= NominalSinkRate() ? Narrow<float>(sinkRate + error * CLF) : NominalSinkRate();
    rateTimer.Start();
}

// The mills must never be left without an open basin, so the request is repeated until another one has opened.
void TRawSilo::RequestNextBasin() {
    if (!NearlyFull() || Complex->nFillVBs > 1 || VLVIn.Moving()) {
        requestTimer.Reset();
    } else if (!requestTimer.Running()) {
        requestTimer.Start();
        Complex->Raise(vmChooseNextToFill);
    } else if (requestTimer.Elapsed() > Complex->NextFillTimeOut) {
        requestTimer.Reset();
    }
}

void TRawSilo::TestSettling() {
    if (std::abs(settledLevel - LCur) > DLLB) {
        Ready &= quint8(~rdLevelSettled);
        DLcnt = 0;
        settledLevel = LCur;
    } else if (++DLcnt >= DLcntHB) {
        DLcnt = 0;
        Ready |= rdLevelSettled;
        // What has lasted is true. But full to the brim reads a meter whose cabinet comes up after the server.
        if (LCur >= LLB && !IsBooked()) KnowLevel();
    }
}

// A basin that gains slurry loses its analysis. Where none is fed in it may be the meter that jumps, so that has to
// last, and is told.
void TRawSilo::WatchAnalysis() {
    constexpr float worthTelling = 10;  // m³
    const bool gainsNone = TrustsMeter() && !IsFed() && Volume(analysedLevel) - VO > worthTelling;
    if (std::abs(analysedLevel - LCur) <= DLLB || (gainsNone && known && !IsLikely(LCur))) return;
    if (std::exchange(analysedLevel, LCur) < LCur) return;
    const bool isTold = gainsNone && Ready & rdFixed;
    Ready &= quint8(~rdAllAnalyses);
    UseMode = umNotUsed;
    if (!isTold) return;
    FieldChangeHook(smAnalysisDropped);
    KeepField(FieldNo<&TRawSilo::Ready>());  // at once: the file may hold the new level already
}
