// The latest analyses of cement portions, newest first: from which mill into which silo, when, how much, with what
// result. They live only in memory.
#pragma once

#include <array>
#include <map>

#include "engine/fb.h"

extern const TValueNames AnalysisTypeNames, AnalysisStateNames;

struct TAnalysRec {
    enum TType : quint8 { noType, gypsum, fineness, additives };
    enum TState : quint8 { unused, fresh, confirmed, cancelled };
    static constexpr float NoMass = -1;
    static constexpr float NotEntered = -1, Cancelled = -2, NothingToShow = -3;  // in the place of a percentage

    TType Type = noType;
    TState State = unused;
    quint32 MillSilo = 0;               // two GlobalIds, the mill's in the low half
    quint32 TimeLow = 0, TimeHigh = 0;  // no field holds a double
    float Mass = NoMass, Percent = NothingToShow;

    quint16 Mill() const { return quint16(MillSilo); }
    quint16 Silo() const { return quint16(MillSilo >> 16); }
    void SetMillAndSilo(quint16 mill, quint16 silo) { MillSilo = mill | quint32(silo) << 16; }
    TDateTime Time() const;
    void SetTime(TDateTime time);
};
using TAnalysManager = std::array<TAnalysRec, 30>;

// The blocks of one type by their GlobalIds, as they stand in the project now.
class TFbCache {
public:
    TFbCache(TProject* project, TFBKey type);
    TFB* ByNumber(quint16 id) const;  // nil: there is none
    TFB* FirstFB() const { return blocks.empty() ? nullptr : blocks.begin()->second; }
    const std::map<quint16, TFB*>& Blocks() const { return blocks; }

private:
    std::map<quint16, TFB*> blocks;
};

class TFbAnalysManager final : public TFBType<TFbAnalysManager, TFB> {
public:
    quint16 CHID = 0;  // counts the changes, for whoever polls
    TAnalysManager Analyses;

    static TTypeDesc Describe();

    void AddAnalysis(quint16 mill, quint16 silo, TDateTime time, float mass);
    void Clear();
    quint16 ChangeCount() const { return CHID; }
    TFbCache MillCache() const;
    TFbCache SiloCache() const;

private:
    void CountChange();

    TBool reserve;
};
