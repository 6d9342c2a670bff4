// The motors whose starter reports by a contact: its time, and where on the travel the contact changes.
#pragma once

#include "forms/drives/unit_form.h"

class TMtr2Props : public TULUProps {
protected:
    void Build() override;
    std::pair<qint64, qint64> SliderRange() const override;
    std::vector<TSliderMark> SliderMarks() const override;
    void ResetStatistics() override;
    void AddSwitchTime() override;

private:
    TMeanTime starterTimes;
};

class TMtr3Props final : public TMtr2Props {
    void Build() override;
    void AddSensorSignals() override;
    std::vector<TSliderMark> SliderMarks() const override;
};
