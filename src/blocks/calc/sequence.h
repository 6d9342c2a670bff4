// A step sequence: steps in one aggregate, of which one is active, and the record that knows which. It stands in the
// block that manages the sequence; steps, operators and an interlock ask it for changes.
#pragma once

#include "engine/aggregate.h"
#include "engine/machine.h"

class TFBSfc;

class TSFCBlock {
public:
    quint16 Step = 0;  // member index of the active step; 0: none
    TBool AgrIL, Active = true, Debug;
    TIn<TBool> ILCond;

    // What a step's command field says: which step asks, and either for another step or for a new mode of one of its
    // conditions.
    void RequestStep(qint32 word);
    void InitRefs(TFB& owner);  // which has the references StartStep and ILStep
    void Reset();               // leaves the active step; the next cycle begins with the initial one
    void Serve();
    void FinishStepCommand();  // alone, where the steps run elsewhere
    void ActivateStep(int index);
    void ActivateInitialStep();  // as soon as it may begin
    // Its steps go by what their machines do, and start some that take no orders yet.
    bool MayBegin() const { return manager && HasHeard(*manager); }
    int BlockingStep() const { return blockingStep; }

    static int ReadStepRef(const TFB& owner, QStringView refName);
    QString CheckConfig(const TFB& owner) const;
    QString CheckStepRef(const TFB& owner, int index, const QString& what) const;

private:
    TFBSfc& StepAt(int index) const;  // throws for a member that is no step
    bool BelongsToIdleStep() const;   // a sequence inside a step begins with it, and never by itself
    void LeaveStep();

    TAgr* agr = nullptr;
    const TFB* manager = nullptr;
    int initialStep = 0, blockingStep = 0;
    int requestedStep = 0, requestedCondition = 0, requestingStep = 0;
    bool requestedGoOn = false, started = false, newScan = false;
};

// A block that manages a sequence; the steps find it through their first reference.
class TSFCOwner {
public:
    virtual ~TSFCOwner() = default;
    virtual TSFCBlock& SfcBlock() = 0;
};

// What people see of the sequence in the block that manages it.
template <class Owner, auto Member>
void* InSequence(TFB& fb) {
    return &(static_cast<Owner&>(fb).SfcBlock().*Member);
}
template <class Owner>
std::vector<TFieldRow> SequenceFields() {
    return {FieldAt(u"Step"_s, u"Номер текущего шага SFC"_s, dtStatus, fdtWord, InSequence<Owner, &TSFCBlock::Step>),
            FieldAt(u"AgrIL"_s, u"Признак - менеджер отрабатывает блокирову"_s, dtAlarm, fdtBool,
                    InSequence<Owner, &TSFCBlock::AgrIL>),
            FieldAt(u"Active"_s, u"SFC последовательность выполняется"_s, dtStatus, fdtBool,
                    InSequence<Owner, &TSFCBlock::Active>),
            FieldAt(u"Debug"_s, u"Выводить сообщения о переходе на новый шаг"_s, dtSetPoint, fdtBool,
                    InSequence<Owner, &TSFCBlock::Debug>)};
}

// The manager that does nothing else.
class TFBSFCBlk final : public TFBType<TFBSFCBlk, TFBObj>, public TSFCOwner {
public:
    TSFCBlock Block;

    static TTypeDesc Describe();
    TSFCBlock& SfcBlock() override { return Block; }
    void InitRefs() override;
    void Start() override { Block.Reset(); }
    void Serve() override;
    void ExecCommand(int n) override;
    void CommandToNU(int n) override { ExecCommand(n); }
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override { return JoinLines(TFBObj::CheckConfig(), Block.CheckConfig(*this)); }
};
