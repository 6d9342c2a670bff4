#include "frames/elements/fields/slider.h"

#include <cmath>

#include <QKeyEvent>

#include "frames/kernel/canvas.h"
#include "frames/kernel/text_line.h"

namespace {

constexpr int sliderButton = 15;  // the length of each button

class TSliderCanvas : public TCanvas {
public:
    TSliderCanvas(TProtoSlider& slider, QWidget* parent) : TCanvas(slider, parent), slider(slider) {}

private:
    void keyPressEvent(QKeyEvent* e) override { e->setAccepted(slider.KeyDown(e->key())); }
    void focusOutEvent(QFocusEvent*) override { slider.KeyboardLeft(); }

    TProtoSlider& slider;
};

}  // namespace

QWidget* TProtoSlider::MakeWidget(QWidget* parent) {
    return new TSliderCanvas(*this, parent);
}

// ── The value ───────────────────────────────────────────────────────────────────────────────────────────────────────

// A file has the value before the step. Adding 0 makes a plain zero of a negative one.
void TProtoSlider::SetValue(double v) {
    AValue = IsDesigning() || IsReading() ? v : PrecisionStep * std::nearbyint(v / PrecisionStep) + 0.0;
    Repaint(ClientRect());
}

void TProtoSlider::MoveTo(double v) {
    SetValue(v);
    AValue = AValue > Max ? Max : AValue >= Min ? AValue : Min;
}

void TProtoSlider::Step(int direction) {
    MoveTo(AValue + direction * PrecisionStep);
}

void TProtoSlider::SetMin(double v) {
    Min = IsReading() ? v : std::min(v, Max);
}

void TProtoSlider::SetMax(double v) {
    Max = IsReading() ? v : std::max(v, Min);
}

void TProtoSlider::SetPrecisionStep(double step) {
    if (step > 0) PrecisionStep = step;
    SetValue(AValue);
}

void TProtoSlider::Loaded() {
    if (Max < Min) AValue = Max = Min;
    SetValue(AValue);
}

// ── Where things lie: the minimum is at the left or at the bottom ───────────────────────────────────────────────────

QRect TProtoSlider::Band(int from, int size) const {
    return IsUpright() ? QRect(0, from, Width, size) : QRect(from, 0, size, Height);
}

QRect TProtoSlider::Button(int direction) const {
    return Band((direction > 0) == IsUpright() ? 0 : Length() - sliderButton, sliderButton);
}

QRect TProtoSlider::Dragger() const {
    return Band(Position() - 2, 4);
}

int TProtoSlider::PositionOf(double v) const {
    const double part = Max > Min ? (v - Min) / (Max - Min) : 0;
    const int way = int(std::lrint((part > 0 ? std::min(part, 1.0) : 0) * (Length() - 2 * sliderButton)));
    return IsUpright() ? Length() - sliderButton - way : sliderButton + way;
}

double TProtoSlider::ValueAt(int position) const {
    const int way = IsUpright() ? Length() - sliderButton - position : position - sliderButton;
    return Min + (Max - Min) * way / std::max(Length() - 2 * sliderButton, 1);
}

std::vector<int> TProtoSlider::HairLines() const {
    const double gap = Attributes.HairLinesRate * PrecisionStep, gaps = (Max - Min) / gap;
    std::vector<int> lines;
    if (!(gaps <= Length() - 2 * sliderButton)) return lines;  // less than a pixel apart
    for (int k = 1; k < gaps; ++k) lines.push_back(PositionOf(Min + k * gap));
    return lines;
}

// ── Painting ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TProtoSlider::Paint(QPainter& p) {
    p.fillRect(Dragger(), Attributes.DraggerColor);
    PaintScale(p, IsDesigning() ? u"Val."_s : Attributes.LabelVisible ? Attributes.LabelFormat(AValue) : QString());
}

void TProtoSlider::PaintBlank(QPainter& p) {
    PaintScale(p, NoValueText);
}

void TProtoSlider::PaintScale(QPainter& p, const QString& label) const {
    p.setPen(Attributes.LabelFont.Color);
    DrawTextLine(p, Attributes.LabelFont, ClientRect(), ClientRect().translated(1, 1), Qt::AlignCenter | KeepsDigits,
                 label);
    for (const int direction : {-1, 1}) PaintButton(p, direction);
    const int hair = int(std::lrint(Attributes.LinesPercentSize / 100.0 * (IsUpright() ? Width : Height)));
    for (const int at : HairLines())
        p.fillRect(IsUpright() ? QRect(0, at, hair, 1) : QRect(at, Height - hair, 1, hair), Attributes.HairLinesColor);
    p.setPen(QPen(Qt::black, 1, IsDesigning() ? Qt::DashLine : Qt::SolidLine));
    p.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}

void TProtoSlider::PaintButton(QPainter& p, int direction) const {
    constexpr int margin = 3, halfBase = 6;
    const QRect r = Button(direction);
    p.fillRect(r, Enabled ? Attributes.ButtonColor : Color);
    p.setPen(Qt::black);
    p.drawRect(r.adjusted(0, 0, -1, -1));
    if (!Enabled) return;
    int tip = Along(r.topLeft()) + margin, base = Along(r.topLeft()) + sliderButton - margin;
    if ((direction > 0) != IsUpright()) std::swap(tip, base);
    const int middle = (IsUpright() ? Width : Height) / 2;
    QPolygon arrow({{tip, middle}, {base, middle - halfBase}, {base, middle + halfBase}});
    if (IsUpright())
        for (QPoint& corner : arrow) corner = corner.transposed();
    p.drawPolygon(arrow);
}

// ── The operator's hand ─────────────────────────────────────────────────────────────────────────────────────────────

void TProtoSlider::MouseDown(const TMouse& m) {
    if (m.Button != Qt::LeftButton || IsDesigning() || (IsBlank() && IsUnbound())) return;
    const bool canStep = !IsBlank();  // from what is no number there is no step
    isPressed = true;
    for (const int direction : {1, -1})
        if (Button(direction).contains(m.At)) return canStep ? Repeat(direction) : void(isPressed = false);
    if (Along(m.At) != Position()) AValue = ValueAt(Along(m.At));  // it snaps to the step when it is moved or let go
    isDragging = true;
    Repaint(ClientRect());
}

void TProtoSlider::Repeat(int direction) {
    Step(direction);
    if (Attributes.ChangeMouseInterval == 0) return;
    repeat = std::make_unique<QTimer>();
    repeat->callOnTimeout([this, direction] { Step(direction); });
    repeat->start(int(std::min<quint32>(Attributes.ChangeMouseInterval, std::numeric_limits<int>::max())));
}

void TProtoSlider::MouseMove(const TMouse& m) {
    const int at = Along(m.At);
    if (isDragging && at >= sliderButton && at <= Length() - sliderButton) MoveTo(ValueAt(at));
}

void TProtoSlider::MouseUp(const TMouse& m) {
    repeat.reset();
    isDragging = false;
    if (!std::exchange(isPressed, false)) return;
    MoveTo(AValue);
    m.IsCutShort() ? PressCutShort() : Change();
}

bool TProtoSlider::KeyDown(int key) {
    const int more = IsUpright() ? Qt::Key_Up : Qt::Key_Right, less = IsUpright() ? Qt::Key_Down : Qt::Key_Left;
    if (IsBlank() || (key != more && key != less)) return false;
    Step(key == more ? 1 : -1);
    return true;
}

// ── Their tables ────────────────────────────────────────────────────────────────────────────────────────────────────

void TSliderAttributes::SetLabelFormat(const TFloatFormat& format) {
    format.Check(1567.34, u"'%s' - неверный формат");
    LabelFormat = format;
}

const TClassInfo TSliderAttributes::Info = PublishedObject(
    "TSliderAttributes",
    {
        P<&TSliderAttributes::LabelFont>("LabelFont"),
        P<&TSliderAttributes::LabelFormat, &TSliderAttributes::SetLabelFormat>("LabelFormat"),
        P<&TSliderAttributes::LabelVisible>("LabelVisible"),
        P<&TSliderAttributes::DraggerColor>("DraggerColor"),
        P<&TSliderAttributes::ButtonColor>("ButtonColor"),
        P<&TSliderAttributes::LinesPercentSize, &TSliderAttributes::SetLinesPercentSize>("LinesPercentSize"),
        P<&TSliderAttributes::ChangeMouseInterval>("ChangeMouseInterval"),
        P<&TSliderAttributes::HairLinesRate>("HairLinesRate"),
        P<&TSliderAttributes::HairLinesColor>("HairLinesColor"),
    });

const TClassInfo TProtoSlider::Info =
    Published<TProtoSlider>("TProtoSlider", TWindowElem::Info,
                            {
                                P<&TProtoSlider::Min, &TProtoSlider::SetMin>("Min"),
                                P<&TProtoSlider::Max, &TProtoSlider::SetMax>("Max"),
                                P<&TProtoSlider::PrecisionStep, &TProtoSlider::SetPrecisionStep>("PrecisionStep"),
                                P<&TProtoSlider::Orientation>("Orientation"),
                                P<&TProtoSlider::Attributes>("Attributes"),
                            });
const TClassInfo TTestedSlider::Info = Published<TTestedSlider>(
    "TTestedSlider", TProtoSlider::Info, {P<&TProtoSlider::AValue, &TProtoSlider::SetValue>("AValue")});
