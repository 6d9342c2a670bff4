#include "trends/archive_trend.h"

#include <QMenu>
#include <QScrollArea>

#include "archive/arc_reader.h"
#include "base/log.h"
#include "engine/project.h"
#include "exchange/plant_settings.h"
#include "frames/kernel/live_project.h"
#include "trends/dialogs/archive_dates_dialog.h"
#include "widgets/screen_locale.h"

namespace {

const QString nothingThere = u"В архиве нет записей за это время."_s;

void CheckTrendWindow(TDateRange window) {
    if ((window.From <= 0 && window.To <= 0) || window.From > window.To)
        throw ETrendError(u"Неверные границы архива (возможно, по указанному пути нет архива)"_s);
    if (window.From <= 0) throw ETrendError(u"Неверная нижняя граница архива."_s);
}

TChartSeries& CursorOf(TTrendChart& chart) {
    return chart.View.Content.Series.back();
}

}  // namespace

struct THistTrend::TReadResult {
    TTrendPlan Plan;
    size_t Events = 0;
};

TDateRange THistTrend::LastHalfDay() {
    constexpr TDateTime halfADay = 0.5;
    const TDateTime now = PlantNow();
    return {now - halfADay, now};
}

void THistTrend::SetArcPath(const QString& path) {
    ArcPath = path.isEmpty() || path.endsWith(u'\\') || path.endsWith(u'/') ? path : path + u'\\';
}

// A frame may be opened before there is a connection; its names mean nothing until then.
void THistTrend::Loaded() {
    TTrend::Loaded();
    if (!AutoCreate || IsDesigning()) return;
    showsPresent |= Window.From == 0 && Window.To == 0;  // a frame's file cannot name a time
    if (showsPresent) Window = LastHalfDay();
    waitsForProject = !LiveProject();
    if (!waitsForProject) ReadArchive();
}

void THistTrend::Bind() {
    if (waitsForProject) Loaded();
}

// A frame stays open for days under the others. Whoever comes back to it means the present, unless he left a curve that
// he was studying.
void THistTrend::WindowActivated(bool isActive) {
    constexpr quint32 minute = 6'000, hour = 60 * minute;
    if (!isActive) return away.Start();
    const quint32 wasAway = away.Elapsed();
    away.Reset();
    const bool isOld = showsPresent && wasAway > (IsWorkedOn() ? hour : minute);
    const bool isBlank = Charts().empty() && !toldFailure.isEmpty();
    if ((isOld || isBlank) && !IsBusy() && LiveProject()) Loaded();
}

void THistTrend::NamesSet() {
    reading.Abandon();
    toldFailure.clear();
    ShowBusy();
    Loaded();
}

void THistTrend::ShowBusy() {
    if (!Widget()) return;
    QWidget* inside = static_cast<QScrollArea*>(Widget())->viewport();
    IsBusy() ? inside->setCursor(Qt::BusyCursor) : inside->unsetCursor();
}

// ── Reading ──

THistTrend::TReadResult THistTrend::Read(const QString& root, TTrendPlan plan, TDateRange window,
                                         std::shared_ptr<TProject> project, std::stop_token stop) {
    TArcReader reader(root, stop);
    if (const TDateRange bounds = reader.GetArcBounds(); bounds.From == 0 || bounds.To == 0)
        throw EArcError(NoArchiveText(root));
    CheckTrendWindow(window);

    TArcReadFilter filter;
    for (const TChartPlan& chart : plan.Charts)
        for (const TGraphDataList& channel : chart.Channels)
            if (channel.FBNumber != 0) filter.Add(channel.FBNumber, channel.FieldNumber);
    if (filter.IsEmpty()) return {std::move(plan)};  // it would take every event
    reader.TellsUnarchived = true;
    reader.Project = std::move(project);
    TArcReadData data;
    TDateTime initTime = 0;
    if (!reader.ReadData(data, &filter, window.From, window.To, initTime))
        throw EArcError(reader.ErrorText.isEmpty() ? nothingThere : u"Ошибка чтения архива: "_s + reader.ErrorText);
    if (data.Stretches.empty()) throw EArcError(nothingThere);
    if (TInitSection::Read(data.InitSection).Slice.isEmpty())
        LogMessage(u"В часовом архиве отсутствует срез данных."_s, llError);

    for (TChartPlan& chart : plan.Charts)
        for (TGraphDataList& channel : chart.Channels)
            if (channel.FBNumber != 0 && !stop.stop_requested()) channel.FillFromArchive(data, window);
    return {std::move(plan), data.Events.size()};
}

// Without a connection the charts themselves tell what to read: the archive is looked at most when something went
// wrong.
TTrendPlan THistTrend::PlanOfCharts() const {
    TTrendPlan plan{.Charts = {}, .Entries = NamesList.size(), .Problem = {}};
    for (const auto& chart : Charts())
        for (TGraphDataList& channel : plan.Charts.emplace_back(*chart).Channels)
            channel.Points = std::make_shared<TSeriesPoints>();
    return plan;
}

void THistTrend::ReadArchive() {
    TTrendPlan present = LiveProject() || Charts().empty() ? Plan() : PlanOfCharts();
    const auto work = [place = TArchivePlace::Present(), plan = std::move(present), window = Window,
                       project = SharedLiveProject()](std::stop_token stop) mutable {
        return Read(place.Find(), std::move(plan), window, std::move(project), std::move(stop));
    };
    reading.Start(work, [this](std::future<TReadResult> done) {
        ShowBusy();
        try {
            TReadResult result = done.get();
            const bool hasClosed = result.Plan.Problem.isEmpty() && result.Plan.Entries != NamesList.size();
            if (hasClosed) return ReadArchive();  // a chart, which would come back under the number of another
            eventCount = result.Events;
            BuildCharts(std::move(result.Plan));
            shown = {Window, showsPresent};
            toldFailure.clear();
        } catch (const EError& e) {
            if (!Charts().empty()) std::tie(Window, showsPresent) = shown;
            if (std::exchange(toldFailure, e.Message) != e.Message) TellLater(akError, e.Message);
        }
        if (OnChangeTime) OnChangeTime();
    });
    ShowBusy();
}

void THistTrend::LoadArchive() {
    const auto search = [place = TArchivePlace::Present()](std::stop_token stop) {
        const TArcReader reader(place.Find(), std::move(stop));
        return std::pair(reader.ArcPath, reader.GetArcBounds());
    };
    searching.Start(search, [this](std::future<std::pair<QString, TDateRange>> found) {
        ShowBusy();
        if (!Widget()) return;
        const auto [root, bounds] = found.get();
        ChooseArchiveWindow(Widget(), root, bounds, [this](TDateRange chosen) {
            Window = chosen;
            showsPresent = false;
            toldFailure.clear();
            ReadArchive();
        });
    });
    ShowBusy();
}

// ── The charts ──

void THistTrend::InitChart(TTrendChart& chart) {
    chart.View.Content.Series.push_back({.Color = Qt::white, .Width = 1});
    chart.View.OnClick = [this, &chart](TDateTime time) { MoveCursor(chart, time); };
    MoveCursor(chart, (Window.From + Window.To) / 2);
}

QString THistTrend::LackOf(const TGraphDataList& channel) const {
    if (!channel.Lack.isEmpty()) return channel.Lack;
    const TProjectDataLock locked(*LiveProject());
    const TFB* fb = LiveProject()->FBByGlobalId(channel.FBNumber);
    return fb && fb->FieldArchiveFlag(channel.FieldNumber) ? QString() : UnarchivedText.toString();
}

TValueSpan THistTrend::NumericAxis(const TGraphDataList& channel) const {
    TValueSpan span{channel.Minimum, channel.Maximum};
    span.Take(channel.Points->Span(0, channel.Points->Count()));
    return AxisAround(span.Min, span.Max, 0.05);
}

void THistTrend::MoveCursor(TTrendChart& chart, TDateTime time) {
    const bool inRange = std::ranges::any_of(chart.Channels, [time](const TGraphDataList& channel) {
        const TSeriesPoints& points = *channel.Points;
        return points.Count() > 0 && time >= points.Time(0) && time <= points.LastTime();
    });
    for (size_t i = 0; i < chart.Channels.size(); ++i) {
        const double value = inRange ? chart.Channels[i].NearestValue(time) : SeriesGap;
        chart.SetValueText(i, std::isfinite(value) ? chart.Channels[i].ValueText(value) : QString());
    }
    CursorOf(chart).Cursor = time;
    CursorOf(chart).Title = !inRange ? u" "_s
                                     : FormatDateTime(u"dd mmm yyyy hh:nn:ss", time, ScreenLocale) +
                                           ScreenLocale.Decimal + FormatDateTime(u"zzz", time);
}

void THistTrend::AddOwnItems(QMenu& menu, TTrendChart* under) {
    AddItem(menu, nullptr, u"Загрузить архив"_s, !NamesList.isEmpty(), [this] { LoadArchive(); });
    menu.addSeparator();
    AddItem(menu, under, u"Синхронизация"_s, under && Charts().size() > 1, [this, under] {
        const TDateTime time = *CursorOf(*under).Cursor;
        for (const auto& chart : Charts()) MoveCursor(*chart, time);
    });
}

const TClassInfo THistTrend::Info =
    Published<THistTrend>("THistTrend", TTrend::Info,
                          {
                              P<&THistTrend::AutoCreate>("AutoCreate"),
                              P<&THistTrend::ArcPath, &THistTrend::SetArcPath>("ArcPath"),
                          });
