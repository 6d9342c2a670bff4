#include "trends/trend.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMenu>
#include <QScrollArea>
#include <QTimer>
#include <QVBoxLayout>

#include "base/arithmetic.h"
#include "base/log.h"
#include "frames/kernel/live_project.h"
#include "frames/kernel/names.h"
#include "trends/dialogs/range_dialog.h"
#include "trends/print/page_form.h"
#include "trends/print/preview_form.h"

namespace {

void OpenTrendDialog(QDialog* dialog) {
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->open();
}

}  // namespace

// Shows the charts, which belong to the trend and outlive it.
class TTrend::TStack final : public QScrollArea {
public:
    TStack(TTrend& trend, QWidget* parent) : QScrollArea(parent), trend(trend) {
        setWidgetResizable(true);
        setWidget(new QWidget);
        column = new QVBoxLayout(widget());
        column->setContentsMargins({});
        column->setSpacing(0);
        column->addStretch();
        widget()->installEventFilter(this);
    }
    ~TStack() override {
        for (QWidget* chart : widget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) chart->setParent(nullptr);
    }
    void Append(TTrendChart& chart) {
        column->insertWidget(column->count() - 1, &chart, 1);
        chart.show();
    }

private:
    bool event(QEvent* event) override {
        const bool isActive = event->type() == QEvent::WindowActivate;
        if (isActive || event->type() == QEvent::WindowDeactivate)
            Guarded([this, isActive] { trend.WindowActivated(isActive); });
        return QScrollArea::event(event);
    }
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched != widget() || event->type() != QEvent::ContextMenu)
            return QScrollArea::eventFilter(watched, event);
        const auto& click = static_cast<QContextMenuEvent&>(*event);
        TTrendChart* under = nullptr;
        for (const auto& chart : trend.charts)
            if (chart->geometry().contains(click.pos())) under = chart.get();
        trend.BuildPopupMenu(under)->popup(click.globalPos());
        event->accept();
        return true;
    }

    TTrend& trend;
    QVBoxLayout* column;
};

TTrend::TTrend() {
    Width = 400, Height = 200;
}

QWidget* TTrend::MakeWidget(QWidget* parent) {
    auto* stack = new TStack(*this, parent);
    for (const auto& chart : charts) stack->Append(*chart);
    return stack;
}

// The designer binds a trend anew after every change, and would bring the same box each time.
void TTrend::TellLater(TAskKind kind, const QString& text) const {
    if (IsDesigning()) return LogOnce(text, Name + u": "_s + text, llWarning);
    QTimer::singleShot(0, qApp, [kind, text] { Ask(kind, text); });
}

// ── The charts ──

// Without a project the names wait for the next build, which regroups them too.
void TTrend::SetNamesList(const QStringList& names) {
    FreeCharts();
    NamesList = names;
    if (IsReading()) return;
    if (LiveProject()) NamesList = RegroupNames(LiveProject(), names);
    NamesSet();
}

TTrendPlan TTrend::Plan() {
    try {
        NamesList = RegroupNames(LiveProject(), NamesList);
        return PlanCharts(LiveProject(), NamesList, CaptionsList);
    } catch (const EError& e) {
        return {.Charts = {}, .Problem = e.Message};
    }
}

void TTrend::BuildCharts(TTrendPlan plan) {
    constexpr int usualHeight = 150, leastShare = 229;
    FreeCharts();
    for (TChartPlan& planned : plan.Charts) {
        TTrendChart& chart = *charts.emplace_back(std::make_unique<TTrendChart>(std::move(planned)));
        InitChart(chart);
        chart.View.OnMouseDown = [this](const QMouseEvent& e) {
            pressed = true;
            if (OnMouseDown) OnMouseDown(*this, {e.pos(), e.button(), e.buttons(), e.modifiers()});
        };
        chart.View.OnUndoZoom = [this] { ResetScale(); };
        chart.View.OnZoomOrPan = [this, &chart] {
            zoomed = true;
            ShowTime(chart.View.Content.Time);
        };
        QStringList hint;
        for (const TGraphDataList& channel : chart.Channels) {
            hint << channel.DisplayName();
            const QString text = Format(u"%s: %s: %s", Name, channel.Name, channel.Lack);
            if (!channel.Lack.isEmpty()) LogOnce(text, text, llWarning);
        }
        if (ShowHint) chart.setToolTip(hint.join(u'\n'));

        const double share = double(Hig) / double(plan.Entries);
        const int height = share > leastShare ? Round<int>(std::min(share, 1e6)) : usualHeight;
        if (plan.Entries == 1 || (chart.Entry == plan.Entries - 1 && height > leastShare + 1))
            chart.FillRest();
        else
            chart.SetHeight(height + ChartLegendLine() * int(chart.View.Content.Series.size()));
        if (Widget()) static_cast<TStack*>(Widget())->Append(chart);
    }
    ResetScale();
    if (!plan.Problem.isEmpty()) TellLater(akError, plan.Problem);
}

void TTrend::FreeCharts() {
    charts.clear();
    zoomed = pressed = false;
}

void TTrend::CloseChart(TTrendChart& chart) {
    const qsizetype entry = chart.Entry, firstCaption = chart.FirstCaption, captions = std::ssize(chart.Channels);
    std::erase_if(charts, [&](const auto& c) { return c.get() == &chart; });
    NamesList.removeAt(entry);
    CaptionsList = CaptionsList.mid(0, firstCaption) + CaptionsList.mid(firstCaption + captions);
    for (const auto& other : charts)
        if (other->Entry > entry) --other->Entry, other->FirstCaption -= captions;
}

QStringList TTrend::LostBindings() {
    QStringList lost;
    if (!LiveProject()) return lost;
    for (const TChartPlan& chart : PlanCharts(LiveProject(), RegroupNames(LiveProject(), NamesList), {}).Charts)
        for (const TGraphDataList& channel : chart.Channels)
            if (const QString lack = LackOf(channel); !lack.isEmpty()) lost << channel.Name + u": "_s + lack;
    return lost;
}

// ── Their axes ──

void TTrend::ShowTime(TDateRange time) {
    for (const auto& chart : charts) {
        chart->View.Content.Time = time;
        chart->View.Redraw();
    }
}

TValueSpan TTrend::ValueAxis(const TTrendChart& chart) const {
    const TGraphDataList& channel = chart.ActiveChannel();
    if (IsTwoState(channel.Kind)) return {-0.2, 1.2};
    return channel.Kind == chNumeric ? NumericAxis(channel) : AxisAround(channel.Minimum, channel.Maximum, 0.05);
}

void TTrend::WidenAxes() {
    for (const auto& chart : charts)
        if (!zoomed && chart->ActiveChannel().Kind == chNumeric) chart->View.Content.Values = ValueAxis(*chart);
}

void TTrend::ResetScale() {
    for (const auto& chart : charts) chart->View.Content.Values = ValueAxis(*chart);
    ShowTime(Window);
    zoomed = false;
}

// ── The menu ──

// The item runs when the menu has closed, and only if its chart is still there.
void TTrend::AddItem(QMenu& menu, TTrendChart* under, const QString& caption, bool enabled, std::function<void()> run) {
    QAction* item = menu.addAction(caption);
    item->setEnabled(enabled);
    QObject* const life = under ? static_cast<QObject*>(under) : Widget();
    QObject::connect(item, &QAction::triggered, life,
                     [life, run = std::move(run)] { QTimer::singleShot(0, life, [run] { Guarded(run); }); });
}

QMenu* TTrend::BuildPopupMenu(TTrendChart* under) {
    auto* menu = new QMenu(Widget());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (under) QObject::connect(under, &QObject::destroyed, menu, &QWidget::close);
    AddOwnItems(*menu, under);
    AddItem(*menu, under, u"К исходному масштабу"_s, under && zoomed, [this] { ResetScale(); });
    const bool hasRange = under && !IsTwoState(under->Kind()) && under->ActiveChannel().Lack.isEmpty();
    AddItem(*menu, under, u"Задать границы диапазона"_s, hasRange, [this, under] { SetRangeDialog(*under); });
    AddItem(*menu, under, u"Печать"_s, under, [this, under] { PrintChartPreview(*under); });
    AddItem(*menu, under, u"Печать страницы"_s, !charts.empty(), [this] { PrintPage(); });
    menu->addSeparator();
    AddItem(*menu, under, u"Закрыть график"_s, under, [this, under] { CloseChart(*under); });
    return menu;
}

void TTrend::SetRangeDialog(TTrendChart& chart) {
    auto* dialog = new TSetRangeForm(Widget(), chart.Channels, [this, alive = QPointer(&chart)](const auto& limits) {
        if (!alive) return;
        for (size_t i = 0; i < limits.size(); ++i) {
            alive->Channels[i].SetLimits(limits[i].Min, limits[i].Max);
            alive->Channels[i].HasOwnLimits = true;
        }
        alive->Rescale();
        ResetScale();
    });
    // Hidden and not freed: a box of the dialog's own may be open above it.
    QObject::connect(&chart, &QObject::destroyed, dialog, &QWidget::hide);
    OpenTrendDialog(dialog);
}

void TTrend::PrintChartPreview(TTrendChart& chart) {
    const QString frameName = Root().Name;
    QString key;
    if (Parent() && IsIdentifierStr(Name) && IsIdentifierStr(frameName))
        key = Format(u"Software\\Brindex\\%s\\%s\\%s", frameName, StripClassPrefix(QString::fromLatin1(Class().Name)),
                     Name);
    OpenTrendDialog(new TGraphPreviewForm(Widget(), MakePrintCopy(chart), key));
}

void TTrend::PrintPage() {
    std::vector<TPrintCopy> copies;
    for (const auto& chart : charts) copies.push_back(MakePrintCopy(*chart));
    OpenTrendDialog(new TGraphSelectForm(Widget(), std::move(copies)));
}

const TClassInfo TTrend::Info =
    Published<TTrend>("TTrend", TWindowElem::Info,
                      {
                          P<&TTrend::NamesList, &TTrend::SetNamesList>("NamesList").As<TFieldNames>(),
                          P<&TTrend::CaptionsList>("CaptionsList"),
                          P<&TTrend::Hig>("Hig"),
                      });
