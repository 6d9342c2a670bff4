// Runs participants one after another, in the order of their numbers. A participant is three flags somewhere in the
// project: whether it takes part, the order to act, and its report. The queue only ever sets the order; the participant
// resets both.
#pragma once

#include <array>

#include "engine/fb.h"

class TFBSequence final : public TFBType<TFBSequence, TFBObj> {
public:
    static constexpr size_t Participants = 20;

    TBool Reserv;
    quint8 CurQueNo = 0, MaxQueNo = 0;  // whose turn it is, from 1, and of how many
    TBool AutoDrop;                     // the conditions are reset when they have been read
    TBool XT;                           // it runs
    std::array<QString, Participants> MemberName;
    std::array<quint8, Participants> QueNo = {};
    std::array<TBool, Participants> IsPart;

    TOut<TBool> StartCond, StopCond;
    std::array<TIn<TBool>, Participants> IsMember, OperDone;
    std::array<TOut<TBool>, Participants> OnControl;

    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override;
    void Start() override;
    void Serve() override;

private:
    bool TakeCondition(const TOut<TBool>& condition) const;
    void FindParticipants();
    void BuildQueue();
    void GiveTurn(size_t next);
    void End();

    std::vector<size_t> queue;  // participants; fixed for a run
    size_t turn = 0;            // in the queue
    bool running = false;
};
