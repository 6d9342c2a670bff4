// The gate valve: what it adds to the pages of every drive.
#pragma once

#include "forms/drives/unit_form.h"

class TVLV2Props final : public TULUProps {
    void Build() override;
    std::pair<qint64, qint64> SliderRange() const override;
    std::vector<TSliderMark> SliderMarks() const override;
    void ResetStatistics() override;
    void AddSwitchTime() override;

    TMeanTime offTimes;  // until the gate leaves its end switch
};
