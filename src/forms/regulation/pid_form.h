// The PID regulator: its tunings, its values beside charts of the last minutes, its alarms and commands.
#pragma once

#include "forms/core/fb_props.h"

class TLiveChart;

class TPidProps final : public TFbProps {
    void Build() override;

    void BuildTunings();
    void AddLawTunings(TRows& t);
    void AddLimitTunings(TRows& t);
    void AddWatchTunings(TRows& t);
    void AddModeTunings(TRows& t);
    void BuildStatus();
    void AddValues(TRows& rows);
    void AddCharts(TRows& rows);
    void BuildAlarms();

    TCodec Decimals() const;
    void UndoZoom();

    TLiveChart *valueChart = nullptr, *outputChart = nullptr;
};
