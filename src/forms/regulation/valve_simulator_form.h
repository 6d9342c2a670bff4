// The simulated actuator: its parameters in percent of the travel, its inputs and outputs, and a slider on which it is
// moved by hand and a double click lays a stone in its way.
#pragma once

#include "blocks/regulation/valve_simulator.h"
#include "forms/core/fb_props.h"
#include "forms/core/marked_slider.h"

class TIvcImitProps final : public TFbProps {
    // What a percent is of: the codes between the ends, the same counted from the closed end, the time of travel.
    enum TPercentOf : quint8 { poSpan, poPosition, poTravel };
    struct TPercentBase {
        double Zero, Whole;
    };

    void Build() override;
    void Refresh() override;

    void BuildTunings();
    TEditRow& AddWord(TRows& rows, int field);
    void AddPercent(TRows& rows, int field, TPercentOf of);
    TPercentBase BaseOf(TPercentOf of) const;

    void BuildSimulation();
    void AddInputs(TRows& rows);
    void AddPosition(TRows& rows);
    void AddOutputs(TRows& rows, int from, int to);
    void MoveSlider();
    std::vector<TSliderMark> SliderMarks() const;
    void ToggleStone(int ticks);

    TIvcI& Simulator() const { return FB<TIvcI>(); }
    bool HasTravel() const { return Simulator().TM != 0 && Simulator().FB100 != Simulator().FB0; }

    TEditRow *travelRow = nullptr, *closedRow = nullptr, *openRow = nullptr;
    TMarkedSlider* slider = nullptr;
};
