// The regulating valve: its calibration beside what it has measured about itself, its position, a set point by hand,
// and the tests that make it measure.
#pragma once

#include "forms/drives/unit_form.h"
#include "forms/regulation/valve_tests.h"

class TIVCProps final : public TULUProps {
    void Build() override;
    void Refresh() override;
    void BuildStatus() override;
    void AddSensorSignals() override;
    void AddTimeRows() override;
    std::optional<qint64> Position() const override;
    std::pair<qint64, qint64> SliderRange() const override;
    std::vector<TSliderMark> SliderMarks() const override;
    bool ShowsSlider() const override { return true; }

    void AddMainTunings(TRows& t);
    void AddMeasuredTunings(TRows& t);
    void AddCoefficients(TRows& t);
    void AddPosition(TRows& rows);
    void AddCorrections(TRows& rows);
    void AddTestPause(TRows& rows);
    void AddTestButtons(TRows& rows);
    void StartTest(TValveStroke stroke);
    bool OffersTests() const { return Level() == smTuning || Level() == smSimulate; }

    TIVC& Valve() const { return FB<TIVC>(); }
    QString PositionText(int code) const;

    std::optional<TValveTest> test;
};
