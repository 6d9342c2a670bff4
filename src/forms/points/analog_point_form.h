// The analog point: its range and bounds, its value in units and in codes, its alarms, and a value in the sensor's
// place. Settings in which the project check finds a mistake are not applied.
#pragma once

#include "forms/core/fb_props.h"

class TAPointProps final : public TFbProps {
    void Build() override;
    void CommitPages(bool checking) override;

    void BuildTunings();
    void BuildStatus();
    void BuildAlarms();
    void BuildSimulation();
    double LimitSimulated(double typed);
    void TellLimit();

    QString limitWarning;  // found under the lock, told without it
};
