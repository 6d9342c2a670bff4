#include "forms/core/marked_slider.h"

#include <QBoxLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QStyle>

namespace {

constexpr int markLines = 3, markGap = 4;

int SliderNumber(qint64 value) {
    constexpr qint64 most = std::numeric_limits<int>::max() / 2;  // the range must fit too
    return int(std::clamp(value, -most, most));
}

}  // namespace

TMarkedSlider::TMarkedSlider() {
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, markLines * QFontMetrics(MarkFont()).height() + markGap);
    all->addWidget(slider);
    slider->installEventFilter(this);
    connect(slider, &QSlider::valueChanged, this, [this](int value) {
        if (OnMoved) OnMoved(value);
    });
}

void TMarkedSlider::SetRange(qint64 min, qint64 max) {
    const int low = SliderNumber(min), high = std::max(low, SliderNumber(max));
    if (low == slider->minimum() && high == slider->maximum()) return;
    const QSignalBlocker quiet(slider);
    slider->setRange(low, high);
    slider->setPageStep(std::max(1, (high - low) / 20));
    update();
}

void TMarkedSlider::SetValue(qint64 value) {
    const QSignalBlocker quiet(slider);
    slider->setValue(SliderNumber(value));
}

void TMarkedSlider::SetReadOnly(bool on) {
    slider->setEnabled(!on);
}

void TMarkedSlider::SetMarks(std::vector<TSliderMark> now) {
    if (now == marks) return;
    marks = std::move(now);
    update();
}

QFont TMarkedSlider::MarkFont() const {
    QFont small = font();
    small.setBold(true);
    small.setPointSizeF(small.pointSizeF() * 0.8);
    return small;
}

int TMarkedSlider::ThumbWidth() const {
    return style()->pixelMetric(QStyle::PM_SliderLength, nullptr, slider);
}

int TMarkedSlider::XOf(qint64 value) const {
    const int at = std::clamp(SliderNumber(value), slider->minimum(), slider->maximum());
    return ThumbWidth() / 2 +
           QStyle::sliderPositionFromValue(slider->minimum(), slider->maximum(), at, width() - ThumbWidth());
}

// A text that would cover another goes a line lower.
void TMarkedSlider::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setFont(MarkFont());
    const int top = slider->geometry().bottom() + 2, lineHeight = painter.fontMetrics().height();
    std::vector<QRect> used;
    for (const TSliderMark& mark : marks) {
        const int x = XOf(mark.Value), wide = painter.fontMetrics().horizontalAdvance(mark.Text);
        const int left = mark.TextRight ? x + markGap : x - markGap - wide;
        QRect text(std::max(0, std::min(left, width() - wide)), top + 2, wide, lineHeight);
        const auto covers = [&](const QRect& other) { return other.adjusted(-2, 0, 2, 0).intersects(text); };
        for (int line = 1; line < markLines && std::ranges::any_of(used, covers); ++line) text.translate(0, lineHeight);
        used.push_back(text);
        const QColor color = mark.Red ? QColor(Qt::red) : palette().color(QPalette::Active, QPalette::WindowText);
        painter.fillRect(x - 1, top, 2, text.center().y() - top, color);
        painter.setPen(color);
        painter.drawText(text, Qt::AlignCenter | Qt::TextDontClip, mark.Text);
    }
}

bool TMarkedSlider::eventFilter(QObject*, QEvent* e) {
    if (e->type() != QEvent::MouseButtonDblClick || !OnDoubleClick || !isEnabled()) return false;
    mouseDoubleClickEvent(static_cast<QMouseEvent*>(e));
    return true;
}

void TMarkedSlider::mouseDoubleClickEvent(QMouseEvent* e) {
    if (!OnDoubleClick) return;
    OnDoubleClick(QStyle::sliderValueFromPosition(
        slider->minimum(), slider->maximum(), e->position().toPoint().x() - ThumbWidth() / 2, width() - ThumbWidth()));
}
