#include "widgets/chart/chart.h"

#include "base/ask.h"
#include "widgets/chart/chart_plot.h"

namespace {

template <class... T>
void TellChartOwner(const std::function<void(T...)>& handler, std::type_identity_t<T>... args) {
    if (handler) Guarded([&] { handler(args...); });
}

}  // namespace

class TChart::TView final : public TChartPlot {
public:
    explicit TView(TChart& chart) : TChartPlot(&chart, false), chart(chart) {
        setFocusPolicy(Qt::NoFocus);
        setMouseTracking(false);
        setAttribute(Qt::WA_NoMousePropagation, false);  // the right button and the wheel are for the owner
        setInteractions(QCP::iRangeDrag);
        selectionRect()->setPen(QPen(Qt::white, 0));
        connect(selectionRect(), &QCPSelectionRect::accepted, this, &TView::Zoom);
        connect(this, &QCustomPlot::beforeReplot, this, [this] {
            Stale = false;
            Take(this->chart.Content, size());
        });
    }
    void Freshen() {
        if (Stale) replot(rpQueuedRefresh);
    }

    bool Stale = true;

private:
    QSize minimumSizeHint() const override { return {}; }
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }  // it scrolls what the chart stands in

    // A live chart is new each time that it is painted. Drawn straight into the window, it saves the clearing and the
    // blending of the library's buffer, which is then only filled for the mouse.
    void paintEvent(QPaintEvent* event) override {
        if (!Stale) return QCustomPlot::paintEvent(event);
        Take(chart.Content, size());
        QCPPainter painter(this);
        painter.fillRect(event->rect(), mBackgroundBrush);
        draw(&painter);
    }
    void resizeEvent(QResizeEvent*) override {
        setViewport(rect());
        Stale = true;
    }
    void mousePressEvent(QMouseEvent* event) override {
        TellChartOwner(chart.OnMouseDown, *event);
        if (event->button() != Qt::LeftButton) return event->ignore();
        Freshen();
        pressedAt = event->pos();
        dragged = false;
        if (const int entry = LegendEntryAt(pressedAt); entry >= 0)
            return TellChartOwner(chart.OnLegendClick, entry, event->modifiers());
        setSelectionRectMode(event->modifiers() & Qt::ShiftModifier ? QCP::srmCustom : QCP::srmNone);
        QCustomPlot::mousePressEvent(event);
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        if (!chart.OnDoubleClick || event->button() != Qt::LeftButton) return mousePressEvent(event);
        TellChartOwner(chart.OnDoubleClick);
    }
    // A hand that trembles during a click moves nothing.
    void mouseMoveEvent(QMouseEvent* event) override {
        dragged |= !QRect(pressedAt - QPoint(2, 2), QSize(4, 4)).contains(event->pos());
        if (!dragged) return;
        const std::pair before(xAxis->range(), yAxis->range());
        QCustomPlot::mouseMoveEvent(event);
        if (before != std::pair(xAxis->range(), yAxis->range())) SetAxes(xAxis->range(), yAxis->range());
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (event->button() != Qt::LeftButton) return event->ignore();
        QCustomPlot::mouseReleaseEvent(event);
        if (!dragged && axisRect()->rect().contains(pressedAt))
            TellChartOwner(chart.OnClick, xAxis->pixelToCoord(event->pos().x()));
    }

    void Zoom(const QRect& drawn) {
        constexpr int leastPixels = 8;
        constexpr double leastTime = 0.01 / 86400;
        chart.Redraw();
        if (drawn.width() < -leastPixels) return TellChartOwner(chart.OnUndoZoom);
        const QCPRange times = selectionRect()->range(xAxis);
        if (drawn.width() < leastPixels || times.size() < leastTime) return;
        // A level stroke chooses a time and leaves the values.
        QCPRange values = std::abs(drawn.height()) < leastPixels ? yAxis->range() : selectionRect()->range(yAxis);
        values.normalize();
        SetAxes(times, values);
    }
    void SetAxes(QCPRange times, QCPRange values) {
        chart.Content.Time = {times.lower, times.upper};
        chart.Content.Values = {values.lower, values.upper};
        TellChartOwner(chart.OnZoomOrPan);
    }

    TChart& chart;
    QPoint pressedAt;
    bool dragged = false;
};

TChart::TChart(QWidget* parent) : QWidget(parent), view(new TView(*this)) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(view);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void TChart::Redraw() {
    view->Stale = true;
    view->update();
}

QRect TChart::PlotRect() {
    view->Freshen();
    return view->axisRect()->rect();
}

QRect TChart::LegendEntryRect(int series) {
    view->Freshen();
    const QCPAbstractLegendItem* entry = view->legend->item(series);
    return entry ? entry->outerRect() : QRect();
}

TChartPainter::TChartPainter(QPaintDevice& device) : painter(std::make_unique<QCPPainter>(&device)) {
    painter->setMode(QCPPainter::pmVectorized);
    painter->setMode(QCPPainter::pmNonCosmetic);
}

TChartPainter::~TChartPainter() = default;

QPainter& TChartPainter::Painter() {
    return *painter;
}

void TChartPainter::Draw(const TChartContent& content, const QRect& target, int width) {
    if (target.isEmpty() || width <= 0) return;
    const double scale = double(target.width()) / width;
    const QSize size(width, std::max(1, qRound(target.height() / scale)));
    TChartPlot plot(nullptr, true);
    plot.Take(content, size);
    painter->save();
    painter->translate(target.topLeft());
    painter->scale(scale, scale);
    plot.toPainter(painter.get(), size.width(), size.height());
    painter->restore();
}
