// One curve of a trend: a field of a block, named "K1.Mill.Level.XT", and its values as a staircase. A channel takes
// from the project what it needs when it is made and keeps no block, so it outlives a lost connection and can be filled
// in another thread. One that can have no curve keeps its place in the legend, and says there why.
#pragma once

#include <memory>

#include "archive/arc_data.h"
#include "widgets/chart/series_points.h"

class TProject;

constexpr QStringView UnarchivedText = u"не архивируется";

enum TChannelKind : quint8 {
    chDiscrete,
    chNumeric,
    chScaled,  // an analog value between its block's XBmin and XBmax
    chAlarmFlag,
    chAlarmByte,
    chUnsupported,
    chMissing,  // the project lacks the block or the field
};

constexpr bool IsTwoState(TChannelKind kind) {
    return kind == chDiscrete || kind == chAlarmFlag;
}
// Channels of these kinds share a chart, each stretched onto the axis of the active one.
constexpr bool SharesAxis(TChannelKind kind) {
    return kind == chScaled || kind == chAlarmByte || kind == chMissing;
}

// Throws without a project.
TChannelKind ClassifyChannel(TProject* project, const QString& name);

class TGraphDataList {
public:
    TGraphDataList(TProject* project, const QString& name);

    QString Name, Caption, Units;
    QString Lack;  // why it has no curve; empty: it has one
    TChannelKind Kind = chUnsupported;
    TStorage Storage = fdtUnknown;
    quint16 FBNumber = 0;
    quint8 FieldNumber = 0;
    double Minimum = 0, Maximum = 0;
    bool HasOwnLimits = false;  // somebody has typed them
    int TagIndex = -1;          // of a live channel

    // The values are those of the field: the chart applies scale and offset when it draws.
    std::shared_ptr<TSeriesPoints> Points = std::make_shared<TSeriesPoints>();

    const QString& DisplayName() const { return Caption.isEmpty() ? Name : Caption; }
    QString LegendText(const QString& value = {}) const;
    void SetLimits(double a, double b);      // in either order
    QString NumberText(double value) const;  // "12.50 т/ч"
    QString ValueText(double value) const;   // for flags and bytes the value's name

    // The value before is held until this time, where the line makes its step.
    void Append(TDateTime time, double value);
    double NumberOf(quint32 raw) const;
    void DropBefore(TDateTime time);  // but for the two points that lead the line into the window
    void FillFromArchive(const TArcReadData& data, TDateRange window);
    double NearestValue(TDateTime time) const;  // a gap before the first point

private:
    QStringList valueNames;  // by value
};
