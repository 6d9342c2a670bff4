// A cement mill. While it runs it makes portions, whose mass follows from its nominal output. What becomes of them
// (fixed for the laboratory, analysed, taken back, merged) it tells its complex by events; the complex does the books.
#pragma once

#include <deque>

#include "blocks/cement/laboratory/dose_history.h"
#include "blocks/cement/mills/mill_keys.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"

class TCemComplexDemo;

struct TMillEvent {
    enum TWhat : quint8 { portionFixed = 1, analysisEntered, rollBack, merge };

    TWhat Event = portionFixed;
    quint16 Silo = 0;
    TAnalysisKind Kind = akFineness;
    float Value = 0;  // the mass of the portion, or the analysis
};

class TCemMillDemo final : public TFBType<TCemMillDemo, TFB> {
public:
    // Each indicator has portions of its own, since the laboratory samples them at different times.
    struct TIndicator {
        float Portion = 0;  // ground since the last fixation, t
        float Fixed = 0;    // how much of that was fixed in the last cycle
        // The complex writes these four. The first two lock the buttons: True means that there is nothing to do.
        TBool CanCommit = true, CanRollBack = true;
        QString FirstWaitingTime;
        float FirstWaitingMass = 0;

        TFBInpFP* Input = nullptr;
        TFBBtn *RollBackButton = nullptr, *MergeButton = nullptr;
        TIn<TBool> FixationDue;
        TDosesHistory* History = nullptr;
    };

    quint16 SiloIndex = 0;  // a GlobalId; 0: none
    TBool Working;
    float Productivity = 0;  // t/h
    TBool RESERV1, NoSiloWhenWrkng;
    QString SiloName;
    quint16 InitRefTime = 500;  // ticks a portion
    float DustBurden = 5;       // %
    quint16 SetSiloCmd = 0;
    QString SilosStr;
    TByAnalysisKind<TIndicator> Indicators;
    TFBMenuDin *SiloMenu = nullptr, *MarksMenu = nullptr;
    TIn<TBool> WorkingRef;
    quint16 ComplexId = 0;  // the complex that has taken it

    static TTypeDesc Describe();
    void Serve() override;
    void ExecCommand(int n) override;
    std::optional<QStringList> ChoiceRows(int n) const override;
    std::optional<TMsgInfo> MessageInfo(int n) const override;

    std::optional<TMillEvent> TakeEvent();
    quint32 PortionNumber() const { return portionNumber; }    // of the latest portion
    float PortionMass() const { return portion.value_or(0); }  // when it was finished in this cycle

protected:
    void FieldWritten(int n) override;

private:
    enum TMessage { gradeOnlyAtRest = 1, siloNeeded, siloOnlyAtRest };

    struct TSiloChoice {
        QString Name;
        quint16 Id = 0;
    };

    const TCemComplexDemo* Complex() const;
    void SetUp();
    void ShowSiloNames();
    void Grind();
    bool KeepsItsSilo() const;
    void ChooseSiloFromMenu();
    void ChooseSiloByCommand();
    void ChooseGrade();
    void TakeInputs(TAnalysisKind kind);
    void FixPortion(TAnalysisKind kind);
    void Queue(TMillEvent::TWhat what, TAnalysisKind kind, float value = 0);

    std::vector<TSiloChoice> silos;  // what SetSiloCmd chooses from; the first is "none"
    std::optional<size_t> commandedSilo;
    quint16 siloLine = 0, gradeLine = 0;  // of the menus, as last accepted
    TTickTimer portionTimer;
    quint32 interval = 0;  // ticks
    std::optional<float> portion;
    quint32 portionNumber = 0;
    std::deque<TMillEvent> events;
};
