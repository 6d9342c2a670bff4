// Vectors that tell how a machine was used since the mean values were last reset.
#pragma once

#include "base/arithmetic.h"
#include "engine/field_vector.h"

struct TRunning : TInput<TBool> {
    float Value = 0;

    qint32 Acc = 0;
};

// The time a contact was on, counted in ticks and shown in hours. T::Scales gives the ticks in an hour: those that the
// count is made with, and those that it is shown with.
template <class T>
class TFBHours : public TFBVector<T, TRunning> {
public:
    void Start() override { this->Ok = false; }
    void Serve() override {
        const auto [counted, shown] = static_cast<T*>(this)->Scales();
        if (!this->Ok) {
            this->Ok = true;
            timer.Start();
            this->ForEach([&](TRunning& e) { e.Acc = Narrow<qint32>(qint64(std::ceil(double(e.Value) * counted))); });
        }
        const quint32 ticks = timer.Elapsed();
        if (this->ProjectState().TEPInterval <= 0 || ticks == 0) return;
        timer.Start();
        this->ForEach([&](TRunning& e) {
            if (!*e.Source) return;
            e.Acc = Narrow<qint32>(qint64(e.Acc) + ticks);
            e.Value = float(FDiv(e.Acc, shown));
        });
    }
    void ResetTEPField(int n) override {
        timer.Start();
        TRunning& e = this->Element(n);
        e.Value = 0, e.Acc = 0;
    }

private:
    TTickTimer timer;
};

class TFBOnTime final : public TFBHours<TFBOnTime> {
public:
    static TVectorDesc Describe();
    // The measured length of an hour is used while it is within a twentieth of the nominal one.
    std::pair<qint32, qint32> Scales() const {
        const qint32 scale = ProjectState().HourScale, measured = ProjectState().HourScaleMeasured;
        return {scale, std::abs(scale - measured) <= scale / 20 ? measured : scale};
    }
};

// The running time in the current shift; in a project without shifts, in the accounting interval.
class TFBSOnTime final : public TFBHours<TFBSOnTime> {
public:
    static TVectorDesc Describe();
    std::pair<qint32, qint32> Scales() const { return {360000, 360000}; }
    void Serve() override;
    void ResetTEPs() override;

private:
    bool shiftBegins = false;
};

// 1, -2, 3, -4 … for on, off, on, off: the sign is the state, the size less one the number of switches.
class TFBLCnt final : public TFBVector<TFBLCnt, TRunning> {
public:
    static TVectorDesc Describe();
    void Start() override;
    void Serve() override;
    void ResetTEPField(int n) override;
};
