#include "widgets/chart/chart_plot.h"

#include "widgets/chart/chart.h"
#include "widgets/screen_locale.h"

namespace {

// The library's own ticker for dates counts in the local zone, and the plant's calendar has none.
class TTimeTicker final : public QCPAxisTicker {
    double getTickStep(const QCPRange& range) override {
        constexpr double minute = 60, hour = 3600, day = 86400;
        static constexpr double seconds[] = {0.001,      0.01,       0.05,        0.1,         0.5,         1,
                                             2,          5,          10,          15,          30,          minute,
                                             2 * minute, 5 * minute, 10 * minute, 15 * minute, 30 * minute, hour,
                                             2 * hour,   3 * hour,   6 * hour,    12 * hour};
        const double wanted = range.size() * day / tickCount();
        const double* fitting = std::ranges::lower_bound(seconds, wanted);
        const double step = fitting != std::end(seconds) ? *fitting : std::ceil(wanted / day) * day;
        pattern = step < 1 ? u"h:nn:ss.zzz"_s : range.size() > 1 ? u"dd.mm h:nn:ss"_s : u"h:nn:ss"_s;
        return step / day;
    }
    QString getTickLabel(double tick, const QLocale&, QChar, int) override { return FormatDateTime(pattern, tick); }

    QString pattern;
};

class TValueTicker final : public QCPAxisTicker {
    QString getTickLabel(double tick, const QLocale&, QChar, int) override {
        return FormatFloat(u"#,##0.####", tick, ScreenLocale);
    }
};

QPen GridPen(bool onPaper) {
    if (!onPaper) return {QColor(0xA4, 0xA4, 0xA4), 0};
    QPen dots(Qt::black, 0.5, Qt::DotLine, Qt::FlatCap);
    dots.setDashPattern({1, 9});
    return dots;
}

}  // namespace

// In pixels, so that a printer scales it with the rest of the picture.
QFont ChartFont() {
    QFont font = QApplication::font();
    font.setPixelSize(12);
    return font;
}

int ChartLegendLine() {
    constexpr int usual = 15;
    return std::max(usual, QFontMetrics(ChartFont()).height());
}

TChartPlot::TChartPlot(QWidget* parent, bool onPaper) : QCustomPlot(parent), onPaper(onPaper) {
    const QFont font = ChartFont();
    const QFontMetrics metrics(font);
    setBackground(onPaper ? QColor(Qt::white) : QColor(0xD8, 0xD8, 0xD8));
    setAutoAddPlottableToLegend(false);
    setNotAntialiasedElements(QCP::aeAll);
    layer(u"overlay"_s)->setMode(QCPLayer::lmLogical);                  // one buffer less to clear and to copy
    if (!onPaper) axisRect()->setBackground(QColor(0xB8, 0xB8, 0xB8));  // the cursor is white

    xAxis->setTicker(QSharedPointer<TTimeTicker>::create());
    yAxis->setTicker(QSharedPointer<TValueTicker>::create());
    for (QCPAxis* axis : {xAxis, yAxis}) {
        axis->setTickLabelFont(font);
        axis->setSubTicks(false);
        axis->setTickLength(0, 3);
        axis->setTickLabelPadding(2);
        axis->setPadding(1);
        axis->grid()->setPen(GridPen(onPaper));
        axis->grid()->setZeroLinePen(Qt::NoPen);
    }
    // Charts that stand above each other get the same margin for their labels, so that their times line up.
    const int labels = 7 * metrics.horizontalAdvance(u'0') + 8;
    axisRect()->setMinimumSize(1, 1);  // the library's 50 would squeeze the legend of a low chart, and cut its letters
    axisRect()->setMinimumMargins({labels, 8, 4 * metrics.horizontalAdvance(u'0'), 0});

    legend->setFont(font);
    legend->setBorderPen(Qt::NoPen);
    legend->setBrush(Qt::NoBrush);
    legend->setMargins({labels, 0, 0, 2});
    legend->setRowSpacing(0);
    legend->setIconSize(onPaper ? 44 : 22, ChartLegendLine() - 2);
    plotLayout()->setRowSpacing(0);
}

void TChartPlot::Arrange(const TChartContent& content) {
    if (!title && !content.Title.isEmpty()) {
        title = new QCPTextElement(this, QString(), ChartFont());
        plotLayout()->insertRow(0);
        plotLayout()->addElement(0, 0, title);
    }
    if (title) title->setText(content.Title);

    const size_t entries = content.Legend ? content.Series.size() : 0;
    if (lines.size() == content.Series.size() && size_t(legend->itemCount()) == entries) return;
    clearPlottables();
    lines.clear();
    for (size_t i = 0; i < content.Series.size(); ++i) {
        lines.push_back(new TSeriesPlottable(*this, onPaper));
        if (!content.Legend) continue;
        lines.back()->addToLegend();
        QCPLayoutElement* entry = legend->item(int(i));
        entry->setMinimumSize(1, ChartLegendLine());  // a long title is cut and does not push the curves aside
        entry->setMaximumSize(QWIDGETSIZE_MAX, ChartLegendLine());
    }
    legend->setVisible(entries > 0);
    if (entries > 0 && legend->layout() != plotLayout()) plotLayout()->addElement(plotLayout()->rowCount(), 0, legend);
}

void TChartPlot::Take(const TChartContent& content, QSize size) {
    Arrange(content);
    for (size_t i = 0; i < lines.size(); ++i) {
        lines[i]->Series = content.Series[i];
        lines[i]->setName(content.Series[i].Title);
    }
    const int plotHeight = size.height() - ChartLegendLine() * (legend->itemCount() + 2);
    xAxis->ticker()->setTickCount(std::max(1, size.width() / (content.Time.To - content.Time.From > 1 ? 130 : 90)));
    yAxis->ticker()->setTickCount(std::max(plotHeight < 30 ? 1 : 2, plotHeight / 30));
    xAxis->setRange(content.Time.From, content.Time.To);
    yAxis->setRange(content.Values.Min, content.Values.Max);
    yAxis->setTickLabelColor(content.ValueLabelColor);
}

int TChartPlot::LegendEntryAt(QPoint point) const {
    for (int i = 0; i < legend->itemCount(); ++i)
        if (legend->item(i)->outerRect().contains(point)) return i;
    return -1;
}
