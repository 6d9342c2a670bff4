#pragma once

#include <array>

#include "engine/fb.h"

// The mean of a laboratory or measured value over the material that it belongs to: each new value comes with a weight.
// The last entries stay as a history, the last step can be taken back.
class TAIntegr final : public TFBType<TAIntegr, TFBObj> {
public:
    static constexpr int HistorySize = 20;

    float XS = 0, SXS = 0, PXS = 0, CfX = 0, XBL = 0, XBH = 0, CurAV = 0;
    TBool XAL, XAH, mFltr, VisHist, Back, Clr, AutoReset;
    quint16 nAVS = 0, InitMask = 0;
    quint8 Mode = 0;
    std::array<float, HistorySize> EdVal{};
    std::array<TBool, HistorySize> IsOk{};
    float RangeMin = 0, RangeMax = 0;  // of the source, for those who show the mean
    QString EU, FltFmt;
    TIn<float> XP;
    TOut<TBool> New;
    TFB* AVsrc = nullptr;

    static TTypeDesc Describe();
    QString CommandList(TCommandListKind kind) const override {
        return kind == cmdTable ? TFBObj::CommandList(cmdCaptions) : TFBObj::CommandList(kind);
    }
    void ExecCommand(int n) override;
    void Serve() override;

private:
    int Length() const { return std::clamp(int(nAVS), 0, HistorySize); }
    void TakeSource();
    void TakeValue();
    void StepBack();
    void Clear();

    float weight = 0;      // of the last value; 0 when that has been taken back
    bool cleared = false;  // after Clear, PXS still shows the last weight, which the next value must not add to
};
