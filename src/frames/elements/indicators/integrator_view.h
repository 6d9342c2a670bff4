// The values that an integrator keeps, a row each and the newest on top. It shows one row until the block asks for its
// history, and offers the block's commands.
#pragma once

#include <optional>

#include "frames/kernel/element.h"

class TIntegratorView : public TGraphicElem {
public:
    static const TClassInfo Info;
    static constexpr int RowHeight = 20;
    TIntegratorView() { Width = 120, Height = RowHeight; }

    TFloatFormat ValueFormat;
    TColor OKColor = clBtnFace, FaultColor = clYellow;  // behind valid values, and behind the others

    void Paint(QPainter& p) override;

protected:
    struct TKept {
        std::optional<double> Value;
        bool IsOk = false;
    };
    std::vector<TKept> kept;  // the oldest first
    bool showsHistory = false;

private:
    void SetValueFormat(const TFloatFormat& format);
};

class TDataIntegr : public TBound<TIntegratorView> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    bool ForceShowDetail = false;

    void ForgetValues() override;
    TMenuRows MenuRows() override;

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;

private:
    size_t count = 0;                 // of values, as the block tells it now
    std::optional<qint32> ownHeight;  // the engineer's, since the history has first been shown
};
