#include "trends/trend_chart.h"

#include <QColorDialog>
#include <QMouseEvent>
#include <QVBoxLayout>

#include "frames/kernel/look.h"

namespace {

constexpr int gripHeight = 5;
constexpr TColor seriesColors[ChannelsInChart] = {clRed, clGreen, clNavy, clPurple, clOlive};

}  // namespace

class TTrendChart::TGrip final : public QFrame {
public:
    explicit TGrip(TTrendChart& chart) : QFrame(&chart), chart(chart) {
        setFrameStyle(Panel | Raised);
        setFixedHeight(gripHeight);
        setCursor(Qt::SplitVCursor);
    }

private:
    void mousePressEvent(QMouseEvent* event) override {
        above = chart.View.height() - qRound(event->globalPosition().y());
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (event->buttons() & Qt::LeftButton) chart.SetHeight(above + qRound(event->globalPosition().y()));
    }

    TTrendChart& chart;
    int above = 0;
};

TTrendChart::TTrendChart(TChartPlan plan) : TChartPlan(std::move(plan)), View(*new TChart(this)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(&View);
    column->addWidget(new TGrip(*this));
    const QFontMetrics letters(ChartFont());
    const int m = letters.horizontalAdvance(u'm'), n = letters.horizontalAdvance(u'n');
    setMinimumWidth(7 * m / 2 + 30 * n);  // a legend of usual length, which stands below the curves

    const auto first = std::ranges::find_if(Channels, &QString::isEmpty, &TGraphDataList::Lack);
    if (first != Channels.end()) active = size_t(first - Channels.begin());
    for (size_t i = 0; i < Channels.size(); ++i)
        View.Content.Series.push_back({Channels[i].Points, Channels[i].LegendText(), seriesColors[i]});
    View.OnLegendClick = [this](int index, Qt::KeyboardModifiers keys) { LegendClick(size_t(index), keys); };
    Rescale();
}

void TTrendChart::SelectSeries(size_t index) {
    if (index == active || index >= Channels.size() || !Channels[index].Lack.isEmpty()) return;
    active = index;
    Rescale();
    View.Content.Values = AxisAround(ActiveChannel().Minimum, ActiveChannel().Maximum, 0.05);
}

void TTrendChart::Rescale() {
    View.Content.ValueLabelColor = View.Content.Series[active].Color;
    const TValueSpan target = AxisAround(ActiveChannel().Minimum, ActiveChannel().Maximum);
    for (size_t i = 0; i < Channels.size(); ++i) {
        const TGraphDataList& channel = Channels[i];
        TChartSeries& series = View.Content.Series[i];
        const bool stretched = SharesAxis(Kind()) && channel.Minimum != channel.Maximum;
        series.Scale = stretched ? (target.Max - target.Min) / (channel.Maximum - channel.Minimum) : 1;
        series.Offset = stretched ? target.Min - series.Scale * channel.Minimum : 0;
    }
    View.Redraw();
}

void TTrendChart::SetValueText(size_t channel, const QString& text) {
    View.Content.Series[channel].Title = Channels[channel].LegendText(text);
    View.Redraw();
}

void TTrendChart::LegendClick(size_t index, Qt::KeyboardModifiers keys) {
    TChartSeries& series = View.Content.Series[index];
    if (keys == Qt::NoModifier) {
        SelectSeries(index);
    } else if (keys == Qt::ControlModifier) {
        series.Hidden = !series.Hidden;
        View.Redraw();
    } else if (keys == Qt::AltModifier) {
        // It outlives a chart that goes, hidden: a box that has opened meanwhile stands on it.
        auto* dialog = new QColorDialog(series.Color, window());
        connect(this, &QObject::destroyed, dialog, &QWidget::hide);
        dialog->setAttribute(Qt::WA_DeleteOnClose);
        connect(dialog, &QColorDialog::colorSelected, this, [this, index](const QColor& color) {
            View.Content.Series[index].Color = color;
            Rescale();
        });
        dialog->open();
    }
}

int TTrendChart::LeastHeight() const {
    return ChartLegendLine() * int(View.Content.Series.size()) + 50;
}

void TTrendChart::SetHeight(int chartHeight) {
    constexpr int most = 8000;  // beyond any screen; the chart keeps a picture of its size
    setFixedHeight(std::clamp(chartHeight, LeastHeight(), most) + gripHeight);
}

void TTrendChart::FillRest() {
    setMinimumHeight(LeastHeight() + gripHeight);
    setMaximumHeight(QWIDGETSIZE_MAX);
}
