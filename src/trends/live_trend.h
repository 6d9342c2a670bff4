// The last minutes of some values, sampled while there is a connection. A fresh trend fills its window from the left;
// then the newest point stays at the right edge. When the link is lost the curves stay, and go on after a gap when it
// comes back: they show what led to the fault.
#pragma once

#include <QTimer>

#include "trends/trend.h"

class TRTTrend final : public TTrend {
public:
    static const TClassInfo Info;

    qint32 BandWidth = 5;           // minutes
    qint32 TimerResolution = 1000;  // milliseconds between samples; 0 or less: none are taken

    void SetBandWidth(qint32 minutes);
    void SetTimerResolution(qint32 milliseconds);

    void Bind() override;
    void Unbind() override;
    void TimerTick();

private:
    void InitChart(TTrendChart& chart) override;
    QString LackOf(const TGraphDataList& channel) const override;
    bool TakePast(TGraphDataList& channel) const;  // from the charts before
    TValueSpan NumericAxis(const TGraphDataList& channel) const override;
    void Sample(TTrendChart& chart);
    void StartWindow(TDateTime from);
    TDateTime Band() const { return BandWidth / 1440.0; }

    std::unique_ptr<QTimer> timer;  // while it is bound
};
