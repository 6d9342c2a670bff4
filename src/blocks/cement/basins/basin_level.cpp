// How a basin knows its level: from the meter where that can be believed, otherwise from what flows in and out.
#include "base/arithmetic.h"
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/basins/basin_complex.h"

namespace {

constexpr double mostLag = 0.2;  // m, of a vertical basin's smoothed level

}  // namespace

void TRawSilo::SetLevel(float emptiness) {
    Vnet = Volume(emptiness);
    LCur = LCalc = knownLevel = emptiness;
}

// A reading that is no number, or gives no volume, is skipped.
bool TRawSilo::TakeReading() {
    const float reading = SimulatesMeter() ? *SimEmptiness : *HI;
    if (!std::isfinite(reading) || !std::isfinite(float(Shape().VolumeAt(reading)))) return false;
    rawLevel = reading;
    return true;
}

// Smoothing lags behind a flow, so whoever books asks the meter itself, unless it has just jumped, or slurry comes from
// the mills too.
void TRawSilo::TakeStock() {
    const auto plausible = [this] {
        return BasType == basVertical ? !VLVIn.Passes() && Seen() : std::abs(rawLevel - LCur) < DL_OK;
    };
    if (TrustsMeter() && TakeReading() && plausible()) SetLevel(rawLevel);
    SinkableVolume = Sinkable(Vnet);
}

// Deep in a vertical basin, beyond StableMeasureZone, the meter is blind. While the basin gives its dose nothing fills
// it, so one that says so has failed.
bool TRawSilo::Seen() const {
    const bool fills = oldIsLA && rawLevel < knownLevel - mostLag;
    return rawLevel < StableMeasureZone && !(Locked() && fills);
}

// The first word of a meter that nobody trusted a moment ago corrects the level. What it tells from then on has run.
void TRawSilo::Believe(float reading) {
    if (std::exchange(oldIsLA, true))
        SetLevel(reading);
    else
        CorrectLevel(reading);
}

// The estimate goes on from the last level that was believed, and a meter that is trusted again from a new reading.
void TRawSilo::NoteDistrust() {
    if (std::exchange(oldIsLA, IsLA) != IsLA) LCalc = LCur;
    sampleTimer.Reset();
}

void TRawSilo::FollowLevel() {
    if (TrustsMeter()) return BasType == basVertical ? FollowVerticalMeter() : FilterBySamples();
    NoteDistrust();
    if (!SecondFlag()) return;
    SetLevel(LCalc);
    if (BasType == basVertical && BasState == bvFilling) RequestNextBasin();
}

// Only what no known flow explains is smoothed, or a large basin would lag behind its doses. A jump is believed only
// when it lasts.
void TRawSilo::FilterBySamples() {
    constexpr int lastingJump = 10;
    if (!sampleTimer.Running() && TakeReading()) sampleTimer.Start();
    if (!oldIsLA && sampleTimer.Running()) return Believe(rawLevel);
    if (!RunsLongerThan(sampleTimer, TCLF)) return;
    sampleTimer.Reset();
    const double expected = BasType == basHorizontal ? LCalc : LCur;  // an agitator's flows are hardly known
    if (const double change = rawLevel - expected; std::abs(change) < DL_OK) {
        jumps = 0;
        SetLevel(Narrow<float>(expected + CLF * change));
    } else if (++jumps == lastingJump) {
        jumps = 0;
        if (DL_OK > 0) SetLevel(rawLevel);
    }
}

void TRawSilo::FollowVerticalMeter() {
    if (std::exchange(oldBasState, BasState) != BasState) {
        sampleTimer.Reset();
        firstSample = true;
    }
    if (BasState == bvDraining || (Locked() && VLVOut.Open())) return FollowDrain();
    if (!SecondFlag() || (BasState != bvWaiting && BasState != bvFilling)) return;
    if (TakeReading()) {
        if (BasState == bvFilling) {
            Believe(Seen() ? rawLevel : Hbas);
        } else if (Seen()) {
            const double smoothed = LCur + (double(rawLevel) - LCur) * CLF;
            Believe(std::abs(smoothed - rawLevel) <= mostLag ? float(smoothed) : rawLevel);
        }
    }
    if (BasState == bvFilling) RequestNextBasin();
}

// Where the meter is blind the volume falls by the measured rate. When the meter fails during a dose, or the inlet
// opens so that the level no longer tells what has left, it falls by the nominal one, or nothing would close the
// outlet.
void TRawSilo::FollowDrain() {
    if (!sampleTimer.Running()) sampleTimer.Start();
    const bool read = BasState == bvDraining && TakeReading();
    if (!read && !Locked()) return;
    if (read && Seen()) {
        if (oldIsLA && !RunsLongerThan(sampleTimer, TCLF)) return;
        sampleTimer.Reset();
        Believe(rawLevel);
        MeasureSinkRate(Vnet);
    } else if (SecondFlag()) {
        sampleTimer.Reset();
        Vnet = Narrow<float>(std::max(Vnet - (read ? sinkRate : nominalSinkRate), 0.f));
        LCur = LCalc = LevelByVolume(Vnet);
    }
}

void TRawSilo::MeasureSinkRate(float volume) {
    const double drained = double(std::exchange(sampledVolume, volume)) - volume;
    const bool measured = !std::exchange(firstSample, false) && TCLF > 0;
    const double error = measured ? drained / TCLF - sinkRate : 0;
    const bool plausible = measured && std::abs(error) <= nominalSinkRate;
    sinkRate = plausible ? Narrow<float>(sinkRate + error * CLF) : nominalSinkRate;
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

// One second ahead.
void TRawSilo::PredictLevel() {
    LCalc = LevelByVolume(std::max(Shape().VolumeAt(LCalc), 0.0) + DVcur / 3600.0);
}

void TRawSilo::TestSettling() {
    const float gained = settledLevel - LCur;
    if (std::abs(gained) > DLLB) {
        if (gained > 0) {  // the analysis was of other slurry
            Ready &= quint8(~rdAllAnalyses);
            UseMode = umNotUsed;
        }
        Ready &= quint8(~rdLevelSettled);
        DLcnt = 0;
        settledLevel = LCur;
    } else if (++DLcnt >= DLcntHB) {
        DLcnt = 0;
        Ready |= rdLevelSettled;
        if (LCur < LLB) return;  // full to the brim: so reads a meter whose cabinet comes up after the server
        if (std::exchange(levelBeforeStart, NAN) - LCur > DLLB) {  // filled meanwhile
            Ready &= quint8(~rdAllAnalyses);
            KeepField(FieldNo<&TRawSilo::Ready>());  // at once: the file holds the new level already
        }
    }
}
