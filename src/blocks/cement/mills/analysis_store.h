// Follows each portion of cement from its mill into a silo until the laboratory has analysed it, and keeps for every
// silo the mean of each indicator, weighted by mass. Mills and silos are named by their GlobalIds.
#pragma once

#include <deque>
#include <map>
#include <optional>
#include <vector>

#include "base/datetime.h"
#include "blocks/cement/mills/mill_keys.h"

struct TCementPortion {
    float Mass = 0;   // t
    float Value = 0;  // 0 until it is analysed
    TDateTime Time = 0;
};

class TAnalysCalc {
public:
    // Whose portions are meant.
    struct TOrigin {
        quint16 Silo = 0, Mill = 0;
        TAnalysisKind Kind = akFineness;
    };

    float Value(quint16 silo, TAnalysisKind kind) const;
    // These two forget the portions that went into what they replace.
    void SetValue(quint16 silo, TAnalysisKind kind, float value);
    void SetTotalMass(quint16 silo, double mass);
    void ChangeMass(quint16 silo, double oldMass, double newMass);  // the means stay

    void AddPortion(TOrigin origin, float mass);
    void MergeWaiting(TOrigin origin);
    // Each gives the portion concerned, or nothing when there is none.
    std::optional<TCementPortion> ApplyAnalysis(TOrigin origin, float value);  // to the oldest that waits
    std::optional<TCementPortion> UndoAnalysis(TOrigin origin);                // the latest; its portion waits again
    std::optional<TCementPortion> FirstWaiting(TOrigin origin) const;
    bool HasAnalysed(TOrigin origin) const;

private:
    struct TMillRec {
        std::deque<TCementPortion> Waiting;
        std::vector<TCementPortion> Analysed;
    };
    struct TSiloRec {
        double TotalMass = 0, Value = 0;
        std::map<quint16, TMillRec> Mills;

        void Blend(double mass, double value);  // a negative mass takes out
    };

    TSiloRec& Item(TOrigin origin) { return silos[origin.Silo][origin.Kind]; }
    TMillRec& Portions(TOrigin origin) { return Item(origin).Mills[origin.Mill]; }
    const TMillRec* FindPortions(TOrigin origin) const;

    std::map<quint16, TByAnalysisKind<TSiloRec>> silos;
};
