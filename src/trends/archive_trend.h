// Values of a past time, out of the hour archive, with a cursor in each chart that tells them at a chosen moment. The
// archive is read in the background; the curves stay until the new ones are there, and when the connection goes.
#pragma once

#include "archive/background_work.h"
#include "base/errors.h"
#include "base/ticks.h"
#include "trends/trend.h"

class ETrendError : public EError {
    using EError::EError;
};

class THistTrend final : public TTrend {
public:
    static const TClassInfo Info;

    bool AutoCreate = false;             // reads Window when it is loaded and whenever its names are set
    QString ArcPath;                     // only stored: the archive is always that of TArchivePlace
    std::function<void()> OnChangeTime;  // a read has ended, well or not

    static TDateRange LastHalfDay();  // what is shown until somebody chooses a time

    void SetArcPath(const QString& path);
    size_t EventCount() const { return eventCount; }  // of the last read
    bool IsBusy() const { return reading.Busy() || searching.Busy(); }

    void ReadArchive();
    void LoadArchive();  // asks the operator for a window, and reads it
    void MoveCursor(TTrendChart& chart, TDateTime time);

    void Loaded() override;
    void Bind() override;

private:
    struct TReadResult;

    void NamesSet() override;
    void InitChart(TTrendChart& chart) override;
    QString LackOf(const TGraphDataList& channel) const override;
    TValueSpan NumericAxis(const TGraphDataList& channel) const override;
    void AddOwnItems(QMenu& menu, TTrendChart* under) override;
    void WindowActivated(bool isActive) override;
    TTrendPlan PlanOfCharts() const;
    void ShowBusy();
    static TReadResult Read(const QString& root, TTrendPlan plan, TDateRange window, std::shared_ptr<TProject> project,
                            std::stop_token stop);

    TBackgroundWork reading, searching;  // the second looks for the archive's bounds before the dialog
    size_t eventCount = 0;
    bool waitsForProject = false;
    bool showsPresent = false;          // the last half day, since nobody has chosen a time
    std::pair<TDateRange, bool> shown;  // Window and showsPresent of the charts; a read that fails returns to them
    QString toldFailure;                // a visit that meets the same again brings no second box
    TTickTimer away;                    // since the operator went to another window
};
