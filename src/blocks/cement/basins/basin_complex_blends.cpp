// The calculations of a basin complex: one at a time, in a thread, while further requests wait.
#include "base/format.h"
#include "blocks/cement/basins/basin_complex.h"
#include "blocks/cement/basins/tech_card.h"
#include "blocks/cement/operator_inputs.h"

namespace {

const TBCTechCard* CardOfRow(const TTableAgr* cards, size_t row) {
    return dynamic_cast<const TBCTechCard*>(TableRow(cards, row));
}

TComplexMessage MessageOfFailure(int code) {
    switch (code) {
        case mixNoVolume: return xmNoVolume;
        case mixUnexplained: return xmUnexplained;
        case mixNegativeDeviation: return xmNegativeDeviation;
        default: return xmNoSolution;
    }
}

}  // namespace

void TBasComplex::QueueCalculation() {
    constexpr size_t mostWaiting = 10;
    const int chosen = ChosenCalculation();
    Assert(chosen <= clctBlend, u"vmCalcDoses"_s);
    if (chosen == clctNone) return FieldChangeHook(xmNoCalcChosen);
    if (calcQueue.size() < mostWaiting) calcQueue.push_back(TCalcOper(chosen));
}

void TBasComplex::DispatchCalculations() {
    if (calcThread) {
        if (!calcThread->Terminated()) return;
        const TComplexMessage outcome = TakeResult(*calcThread);
        calcThread.reset();
        return FieldChangeHook(outcome);
    }
    if (calcQueue.empty()) return;
    currentCalcOper = calcQueue.front();
    calcQueue.pop_front();
    for (const TRawSilo* basin : basins | std::views::drop(BlendPoolCount))
        Assert(!basin->GivesDose() && !basin->Receives(),
               Format(u"Бассейн %s стоит дальше строки %d и не может участвовать в расчете", basin->Name(),
                      BlendPoolCount));
    if (const auto objection = Objection(currentCalcOper)) return FieldChangeHook(*objection);
    calcThread.emplace(*library, currentCalcOper == clctBlend ? library->MixBlend : library->MixOptBlend, MakeJob());
}

void TBasComplex::AwaitCalculation() const {
    if (calcThread) calcThread->Wait();
}

std::optional<TComplexMessage> TBasComplex::Objection(TCalcOper calculation) const {
    if (!CardOfRow(TechCards, TechCardIndex)) return xmNoCard;
    bool givers = false;
    double doses = 0;
    for (const TRawSilo* basin : basins) {
        if (!basin->GivesDose()) continue;
        if (basin->AdvSinkState == advMarked) return xmDrainedInAdvance;
        givers = true;
        doses += basin->VDose;
    }
    if (calculation == clctBlend && !givers) return xmNoVertical;
    if (std::ranges::none_of(basins, &TRawSilo::Receives)) return xmNoHorizontal;
    if (!givers) return xmNoVertical;
    if (calculation == clctBlend && doses <= LeastDose) return xmNoDoses;
    return {};
}

TBlendJob TBasComplex::MakeJob() const {
    TBlendJob job{.BasinCount = std::min(int(basins.size()), PoolCount)};
    for (size_t i = 0; i < size_t(job.BasinCount); ++i) {
        const TRawSilo& basin = *basins[i];
        job.Pools[i] = basin.Pool();
        if (i >= BlendPoolCount) continue;
        job.UseModes[i] = basin.UseMode;
        job.Volumes[i] = basin.GivesDose() ? basin.VDose : basin.Receives() ? basin.SinkableVolume() : 0;
    }
    if (const TBCTechCard* card = CardOfRow(TechCards, TechCardIndex)) job.Card = card->Record();
    return job;
}

// The library may be the plant's own, so its numbers are tested before any of them is stored.
TComplexMessage TBasComplex::TakeResult(const TOptCalcThread& ended) {
    if (const int code = ended.Result & 0x7F; code != mixDone) return MessageOfFailure(code);
    TRawSilo* calculated = BasinOfRow(TBlendJob::ResultPool + 1);
    if (!calculated || calculated->BasType != basCalculated) return xmNoSolution;
    const TPoolRecord& blend = ended.Job.Pools[TBlendJob::ResultPool];
    const float volume = blend.SinkableVolume + calculated->VO;
    const auto finite = [](float value) { return std::isfinite(value); };
    if (!blend.Slurry().IsFinite() || !finite(volume) || !finite(blend.OptCrit) ||
        !std::ranges::all_of(ended.Job.Volumes, finite))
        return xmNoSolution;

    calculated->SetSlurry(blend.Slurry());
    calculated->Vnet = volume;
    calculated->OptCrit = blend.OptCrit;
    calculated->HasResult = blend.HasResult;
    if (currentCalcOper == clctOptimalBlend)
        for (size_t i = 0; i < BlendPoolCount; ++i) ShowDose(*basins[i], ended.Job.Volumes[i]);
    return xmCalculated;
}
