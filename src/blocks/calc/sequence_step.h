// One step of a sequence: an action while it is active, and the conditions under which the sequence goes on.
#pragma once

#include <deque>

#include "blocks/calc/sequence.h"
#include "st/calc_host.h"

enum TSFCCondKind : quint8 { skRollback, skToStep, skElse, skDelayed };
enum TSFCGoOn : quint8 { goAlways, goNever, goCanForbid, goCanAllow };  // whether an operator must let it go on

class TFBSfc final : public TFBType<TFBSfc, TFBObj>, public TCalcHost {
public:
    enum TCondPart { cpName, cpGoOn, cpWaitMan, cpStep, CondFields };  // of each condition, behind the step's own
    struct TCondition {
        TFieldInfo Fields[CondFields];
        QString Name;  // of the step that it leads to
        TBool WaitMan;
        TCalc Calc;
        quint16 Step = 0;
        quint32 Delay = 0;  // ticks
        TSFCCondKind Kind = skToStep;
        quint8 GoOn = goNever;
        TTickTimer Timer;
    };

    TBool Active, WaitMan, ContExe, AL_IL, AL_Timer, AL_Cond;
    TCondition& Condition(int n) { return conditions.at(size_t(n - 1)); }

    // For whoever edits a step. The references of the conditions stand before those of the programs, so a change of
    // their number compiles the programs anew. The project's references to fields that move follow them, unless this
    // is a working copy.
    void AddCondition();  // an empty one, at the end
    void DeleteCondition(int n);
    void SetConditionStep(int n, int index);  // the member that it leads to, with its reference; 0: none

    static TTypeDesc Describe();
    void Constructed() override;
    void FindManager();  // usually the first one that stands in the aggregate

    const TSFCBlock* Block() const { return block; }
    const TSFCBlock* SubBlock() const { return subBlock; }
    void Activate();
    void Deactivate();
    void SetGoOn(int condition, bool allowed);  // an operator's word; fixed modes stay

    int ChildCount() const override { return int(conditions.size()); }
    void SetChildCount(int n) override;  // new conditions in the place of the old ones
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void InitFieldState(int n) override;
    void Start() override;
    void Serve() override;
    void ExecCommand(int n) override;
    void CommandToNU(int n) override { ExecCommand(n); }

    TCalc* GetCalc() override { return &action; }
    std::vector<TStProgram> Programs() override;
    TSTType ResultType() const override { return stBoolean; }
    std::vector<TFBAddr> OwnParams() override;

    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override {
        return {u"@program"_s, u"@condition STEP [\"KIND\"] [DELAY] [\"GO ON\"]"_s};
    }
    QString ValueName(int n, const TFieldValue& value) const override;
    QString GetExtraText() const override;
    QString CheckConfig() override;

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override;
    void* OwnFieldAddr(int n) override;

private:
    static int ManagerRef() { return StaticInfo().RefNamed(u"Blk"); }
    static int SubManagerRef() { return StaticInfo().RefNamed(u"SubMgr"); }
    int FirstFieldOfCondition(int n) const { return FixedFields() + CondFields * (n - 1) + 1; }
    size_t ConditionOf(int n) const { return size_t(n - FixedFields() - 1) / CondFields; }  // from 0
    int PartOf(int n) const { return n > FixedFields() ? (n - FixedFields() - 1) % CondFields : int(CondFields); }
    void SetConditionCount(int n);
    void DescribeCondition(int n);
    void ConditionsChanged();
    void ResetState();
    bool ServeCondition(TCondition& c, int n);
    bool Holds(TCondition& c, int n);
    void RunProgram(TCalc& calc, const QString& what);
    void Act();
    QString MemberName(int index) const { return index ? Aggregate()->MemberName(index) : u"<None>"_s; }
    template <class Fn>
    void ForEachCalc(Fn&& fn);

    std::deque<TCondition> conditions;  // a field keeps its place when others are added
    TCalc action;
    TSFCBlock *block = nullptr, *subBlock = nullptr;
    quint16 noStep = 0;  // shown without a manager; a workstation writes what it is told, here too
    TBool result;        // of the condition that ran last
    bool firstScan = false;
    bool placeholders = true;  // the conditions are still the two that a new step is made with
    TTickTimer timer;
};
