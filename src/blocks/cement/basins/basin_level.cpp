// How a basin knows its level: from the meter where that can be believed, otherwise from what flows in and out. By what
// the level then moves has run.
#include "base/arithmetic.h"
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/basins/basin_complex.h"

namespace {

constexpr double mostLag = 0.2;  // m, of a vertical basin's smoothed level
constexpr int lastingJump = 10;  // samples

}  // namespace

void TRawSilo::SetVolume(float volume, float emptiness) {
    const double out = double(std::exchange(Vnet, volume)) - volume;
    ran += out;
    reckoned += out;
    LCur = LCalc = emptiness;
}

// It tells what is there. What it finds has run where a meter had told the volume at the dose's start, or where so much
// can have run since the last correction. Otherwise the volume was wrong from the start, and the dose goes on.
void TRawSilo::CorrectLevel(float emptiness) {
    const float found = Volume(emptiness) - Vnet;
    const bool hasRun = std::abs(found) <= std::abs(reckoned);
    SetLevel(emptiness);
    SinkableVolume = Sinkable(Vnet);
    restLevel = LPrecTimeAgo = LCur;  // a correction is no leak
    reckoned = TrustsMeter() || std::isinf(reckoned) ? INFINITY : 0;
    if (hasRun) return;
    ran += found;
    if (!Locked()) return;
    if (DosingMode == umDosed && Step > phBeginDraining) VStop += found;
    if (TBasInfo* part = Complex->RunningDose(*this); part && BasType == basHorizontal) part->Volume += found;
}

// A reading that is no number, or gives no volume, is skipped.
bool TRawSilo::TakeReading() {
    const float reading = SimulatesMeter() ? *SimEmptiness : *HI;
    if (!std::isfinite(reading) || !std::isfinite(float(Shape().VolumeAt(reading)))) return false;
    rawLevel = reading;
    return true;
}

// What the reading is worth now. Deep in a vertical basin, beyond StableMeasureZone, the meter is blind. Nothing fills
// a basin in its dosing, so a meter that says so has failed, and one that jumps is believed only when that lasts.
bool TRawSilo::Believable() {
    const double jump = std::abs(rawLevel - LCalc);
    if (BasType != basVertical) return jump < DL_OK;
    const bool isInDosing = Locked() && oldIsLA;
    jumps = isInDosing && jump > mostLag ? jumps + SecondFlag() : 0;
    if (rawLevel >= StableMeasureZone) return false;
    return !isInDosing || (rawLevel > restLevel - mostLag && (jump <= mostLag || jumps >= lastingJump));
}

// Smoothing lags behind a flow, so whoever books asks the meter itself, unless slurry comes from the mills too. False:
// it could not tell.
bool TRawSilo::TakeStock() {
    const bool isMilled = BasType == basVertical && VLVIn.Passes();
    const bool told = TrustsMeter() && !isMilled && TakeReading() && Believable();
    if (told) SetLevel(rawLevel);
    SinkableVolume = Sinkable(Vnet);
    return told;
}

// A jump, and the first word of a meter that nobody trusted a moment ago, correct the level. All else has run.
void TRawSilo::Believe(float reading) {
    const bool jumped = std::exchange(jumps, 0) > 0;
    if (std::exchange(oldIsLA, true) && !jumped)
        SetLevel(reading);
    else
        CorrectLevel(reading);
}

// Whoever orders it vouches for a jump. The order may come late, when nobody trusts the meter any more, or from a depth
// at which it is blind.
void TRawSilo::TakeMeterLevel() {
    jumps = lastingJump;
    if (TrustsMeter() && (BasType != basVertical || Believable())) Believe(rawLevel);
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
    if (!sampleTimer.Running() && TakeReading()) sampleTimer.Start();
    if (!oldIsLA && sampleTimer.Running()) return Believe(rawLevel);
    if (!RunsLongerThan(sampleTimer, TCLF)) return;
    sampleTimer.Reset();
    const double expected = BasType == basHorizontal ? LCalc : LCur;  // an agitator's flows are hardly known
    if (const double change = rawLevel - expected; std::abs(change) < DL_OK) {
        jumps = 0;
        SetLevel(Narrow<float>(expected + CLF * change));
    } else if (++jumps >= lastingJump) {
        jumps = 0;
        if (DL_OK > 0) SetLevel(rawLevel);
    }
}

void TRawSilo::FollowVerticalMeter() {
    if (const TBasState before = std::exchange(oldBasState, BasState); before != BasState) {
        sampleTimer.Reset();
        firstSample = true;
        if (BasState == bvWaiting && before != bvUndefined) restLevel = settledLevel;
    }
    if (BasState == bvDraining || (Locked() && VLVOut.Open())) return FollowDrain();
    if (!SecondFlag() || (BasState != bvWaiting && BasState != bvFilling)) return;
    if (TakeReading()) {
        const bool seen = Believable();
        if (BasState == bvFilling) {
            Believe(seen ? rawLevel : Hbas);
        } else if (seen) {
            const double smoothed = LCur + (double(rawLevel) - LCur) * CLF;
            Believe(std::abs(smoothed - rawLevel) <= mostLag ? float(smoothed) : rawLevel);
        } else if (LCur < StableMeasureZone && restLevel >= StableMeasureZone) {
            SetLevel(restLevel);  // nothing can have left it, so the meter had failed when it said that something came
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
    if (read && Believable()) {
        if (oldIsLA && !RunsLongerThan(sampleTimer, TCLF)) return;
        sampleTimer.Reset();
        Believe(rawLevel);
        MeasureSinkRate(Vnet);
    } else if (SecondFlag()) {
        sampleTimer.Reset();
        const float rest = Vnet - std::min(read ? sinkRate : nominalSinkRate, Sinkable(Vnet));
        SetVolume(rest, LevelByVolume(rest));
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
        // Full to the brim: so reads a meter whose cabinet comes up after the server.
        if (LCur < LLB || Locked()) return;
        if (std::exchange(restLevel, settledLevel) - LCur > DLLB) {  // filled while no server ran
            Ready &= quint8(~rdAllAnalyses);
            KeepField(FieldNo<&TRawSilo::Ready>());  // at once: the file holds the new level already
        }
    }
}
