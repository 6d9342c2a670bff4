#include "blocks/cement/mills/analysis_store.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "base/ticks.h"

void TAnalysCalc::TSiloRec::Blend(double mass, double value) {
    constexpr double leastMass = 0.001;
    const double total = TotalMass + mass;
    const double mean = total > leastMass ? (TotalMass * Value + mass * value) / total : 0;
    // When cement has left, or the mass was corrected, a portion that is taken back may carry more than the silo holds.
    if (mass > 0 || (mean >= 0 && total >= -leastMass)) Value = mean;
    TotalMass = std::max(total, 0.0);
}

float TAnalysCalc::Value(quint16 silo, TAnalysisKind kind) const {
    const auto found = silos.find(silo);
    return found == silos.end() ? 0 : Narrow<float>(found->second[kind].Value);
}

void TAnalysCalc::SetValue(quint16 silo, TAnalysisKind kind, float value) {
    TSiloRec& record = silos[silo][kind];
    record.Value = value;
    record.Mills.clear();
}

void TAnalysCalc::SetTotalMass(quint16 silo, double mass) {
    for (TSiloRec& record : silos[silo]) {
        record.TotalMass = std::max(mass, 0.0);
        record.Mills.clear();
    }
}

// The correction may exceed what is accounted for, since cement counts only once it is analysed.
void TAnalysCalc::ChangeMass(quint16 silo, double oldMass, double newMass) {
    for (TSiloRec& record : silos[silo]) record.TotalMass = std::max(record.TotalMass + newMass - oldMass, 0.0);
}

void TAnalysCalc::AddPortion(TOrigin origin, float mass) {
    if (mass > LeastPortion) Portions(origin).Waiting.push_back({mass, 0, CachedNow()});
}

void TAnalysCalc::MergeWaiting(TOrigin origin) {
    std::deque<TCementPortion>& waiting = Portions(origin).Waiting;
    if (waiting.empty()) return;
    double mass = 0;
    for (const TCementPortion& portion : waiting) mass += portion.Mass;
    const TDateTime latest = std::ranges::max(waiting, {}, &TCementPortion::Time).Time;
    waiting.assign(1, {Narrow<float>(mass), 0, latest});
}

std::optional<TCementPortion> TAnalysCalc::ApplyAnalysis(TOrigin origin, float value) {
    TMillRec& portions = Portions(origin);
    if (portions.Waiting.empty()) return {};
    TCementPortion portion = portions.Waiting.front();
    portion.Value = Narrow<float>(value);
    portions.Waiting.pop_front();
    portions.Analysed.push_back(portion);
    Item(origin).Blend(portion.Mass, value);
    return portion;
}

std::optional<TCementPortion> TAnalysCalc::UndoAnalysis(TOrigin origin) {
    TMillRec& portions = Portions(origin);
    if (portions.Analysed.empty()) return {};
    const TCementPortion portion = portions.Analysed.back();
    portions.Analysed.pop_back();
    portions.Waiting.push_front(portion);
    Item(origin).Blend(-portion.Mass, portion.Value);
    return portion;
}

std::optional<TCementPortion> TAnalysCalc::FirstWaiting(TOrigin origin) const {
    const TMillRec* portions = FindPortions(origin);
    if (!portions || portions->Waiting.empty()) return {};
    return portions->Waiting.front();
}

bool TAnalysCalc::HasAnalysed(TOrigin origin) const {
    const TMillRec* portions = FindPortions(origin);
    return portions && !portions->Analysed.empty();
}

const TAnalysCalc::TMillRec* TAnalysCalc::FindPortions(TOrigin origin) const {
    const auto silo = silos.find(origin.Silo);
    if (silo == silos.end()) return nullptr;
    const auto& mills = silo->second[origin.Kind].Mills;
    const auto mill = mills.find(origin.Mill);
    return mill == mills.end() ? nullptr : &mill->second;
}
