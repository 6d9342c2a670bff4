#include "trends/live_trend.h"

#include "engine/project.h"
#include "frames/kernel/data_source.h"

namespace {

// The name of a state may hang on other fields, so the block is asked for it.
QString LiveValueText(const TGraphDataList& channel) {
    if (channel.Kind == chNumeric || channel.Kind == chScaled) return channel.NumberText(channel.Points->LastValue());
    TProject& project = *DataSource()->Project();
    const TProjectDataLock locked(project);
    const TFB* fb = project.FBByGlobalId(channel.FBNumber);
    return fb ? fb->FieldValueText(channel.FieldNumber) : QString();
}

}  // namespace

void TRTTrend::SetBandWidth(qint32 minutes) {
    if (minutes <= 0) return;
    BandWidth = minutes;
    if (Charts().empty()) return;
    StartWindow(Window.From);
    TimerTick();
}

void TRTTrend::SetTimerResolution(qint32 milliseconds) {
    TimerResolution = milliseconds;
    if (!timer) return;
    milliseconds > 0 ? timer->start(milliseconds) : timer->stop();
}

void TRTTrend::Bind() {
    Unbind();
    if (!IsConnected() || !DataSource()->Project()) return;
    TTrendPlan plan = Plan();
    bool hasPast = false;
    for (TChartPlan& chart : plan.Charts)
        for (TGraphDataList& channel : chart.Channels) {
            channel.Lack = LackOf(channel);
            if (!channel.Lack.isEmpty()) continue;
            channel.TagIndex = DataSource()->Find(channel.Name);
            hasPast |= TakePast(channel);
        }
    if (!hasPast) StartWindow(Now());
    BuildCharts(std::move(plan));
    if (hasPast) TimerTick();

    timer = std::make_unique<QTimer>();
    QObject::connect(timer.get(), &QTimer::timeout, [this] { Guarded([this] { TimerTick(); }); });
    SetTimerResolution(TimerResolution);
}

void TRTTrend::Unbind() {
    timer.reset();
}

QString TRTTrend::LackOf(const TGraphDataList& channel) const {
    if (!channel.Lack.isEmpty() || DataSource()->Find(channel.Name) >= 0) return channel.Lack;
    return u"не найден источник данных"_s;
}

bool TRTTrend::TakePast(TGraphDataList& channel) const {
    for (const auto& chart : Charts())
        for (const TGraphDataList& before : chart->Channels) {
            if (before.Name != channel.Name || before.Kind != channel.Kind) continue;
            if (before.HasOwnLimits) {
                channel.SetLimits(before.Minimum, before.Maximum);
                channel.HasOwnLimits = true;
            }
            if (before.Points->Count() == 0) continue;
            *channel.Points = *before.Points;
            channel.Append(channel.Points->LastTime(), SeriesGap);
            return true;
        }
    return false;
}

void TRTTrend::InitChart(TTrendChart& chart) {
    Sample(chart);
}

TValueSpan TRTTrend::NumericAxis(const TGraphDataList& channel) const {
    if (channel.HasOwnLimits) return AxisAround(channel.Minimum, channel.Maximum, 0.05);
    TValueSpan span{-10, 110};
    span.Take(channel.Points->Span(0, channel.Points->Count()));
    return span.Min < -10 || span.Max > 110 ? AxisAround(span.Min, span.Max, 0.05) : span;
}

void TRTTrend::StartWindow(TDateTime from) {
    ShowTime(Window = {from, from + Band()});
}

// A value that has changed since the last sample stands at the time of its change, any other at the plant's clock.
// Time that went by without samples is a gap: the plant's clock was put forward, or this program stood still.
void TRTTrend::Sample(TTrendChart& chart) {
    const TDataSource& source = *DataSource();
    const TDateTime unseen = std::max(60.0, TimerResolution / 1000.0 * 3) / 86400;
    for (size_t i = 0; i < chart.Channels.size(); ++i) {
        TGraphDataList& channel = chart.Channels[i];
        if (channel.TagIndex < 0) continue;
        const TFieldValue now = source.Value(channel.TagIndex);
        const bool isTold = now.Kind != fdtUnknown;
        const TDateTime stamp = source.Time(channel.TagIndex), clock = source.PlantTime();
        const TDateTime reached = channel.Points->Count() > 0 ? channel.Points->LastTime() : 0;
        if (reached > 0 && clock - reached > unseen) channel.Append(reached, SeriesGap);
        channel.Append(stamp > reached && stamp < clock ? stamp : clock,
                       isTold ? channel.NumberOf(now.Raw) : SeriesGap);
        chart.SetValueText(i, isTold ? LiveValueText(channel) : NoValueText);
    }
}

void TRTTrend::TimerTick() {
    if (!IsConnected()) return;
    const auto forEachChannel = [this](auto&& act) {
        for (const auto& chart : Charts())
            for (TGraphDataList& channel : chart->Channels)
                if (channel.Points->Count() > 0) act(channel);
    };
    // When the clock was put back, the newer points count for the time that they cover.
    constexpr TDateTime second = 1.0 / 86400;
    const TDateTime clock = DataSource()->PlantTime();
    forEachChannel([clock](TGraphDataList& channel) {
        if (channel.Points->LastTime() <= clock + second) return;
        const TSeriesPoints all = std::exchange(*channel.Points, {});
        for (size_t i = 0; i < all.FirstFrom(clock); ++i) channel.Points->Append(all.Time(i), all.Value(i));
    });
    if (clock < Window.From) StartWindow(clock);
    for (const auto& chart : Charts()) Sample(*chart);
    WidenAxes();

    TDateTime newest = Window.To;
    forEachChannel([&](const TGraphDataList& channel) { newest = std::max(newest, channel.Points->LastTime()); });
    if (newest == Window.To) return;
    ShowTime(Window = {newest - Band(), newest});
    forEachChannel([this](TGraphDataList& channel) { channel.DropBefore(Window.From); });
}

const TClassInfo TRTTrend::Info =
    Published<TRTTrend>("TRTTrend", TTrend::Info,
                        {
                            P<&TRTTrend::BandWidth, &TRTTrend::SetBandWidth>("BandWidth"),
                            P<&TRTTrend::TimerResolution, &TRTTrend::SetTimerResolution>("TimerResolution"),
                        });
