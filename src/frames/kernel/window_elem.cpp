#include "frames/kernel/window_elem.h"

#include "frames/kernel/canvas.h"
#include "frames/kernel/frame.h"
#include "frames/kernel/keyboard.h"
#include "frames/kernel/text_line.h"

namespace {

void DrawClipped(QPainter& p, TGraphicElem& g) {
    p.save();
    p.translate(g.Left, g.Top);
    p.setClipRect(g.ClientRect());
    p.setFont(g.Font.Q());
    p.setPen(g.Font.Color);
    p.setBrush(Qt::NoBrush);
    g.Draw(p);
    p.restore();
}

void DrawUnclipped(QPainter& p, TGraphicElem& g) {
    const QPoint place(g.Left, g.Top);
    p.translate(place);
    SetTextColor(p, g.Font.Color);
    g.Draw(p);
    p.translate(-place);
}

}  // namespace

TWindowElem::~TWindowElem() {
    Close();
}

void TWindowElem::Close() {
    if (widget) ReleaseKeyboard(*widget);
    delete widget;
}

void TWindowElem::Open(QWidget* parent) {
    OpenWidgets(parent);
    ApplyTabOrder(*this);
    if (!IsDesigning() && Class().Is(TFrame::Info)) widget->setFocus();  // or Qt would choose the first control
}

void TWindowElem::ShowChild(TWindowElem& child) {
    if (!widget) return;
    child.OpenWidgets(widget);
    bool isLater = false;
    for (const auto& c : Children()) {
        if (auto* w = As<TWindowElem>(c.get()); isLater && w && w->widget) w->widget->raise();
        isLater |= c.get() == &child;
    }
    ApplyTabOrder(TopWindow());
}

TWindowElem& TWindowElem::TopWindow() {
    return WindowParent() ? WindowParent()->TopWindow() : *this;
}

void TWindowElem::ApplyEdit(const std::function<void()>& change) {
    const std::pair tab(TabOrder, TabStop);
    TControl::ApplyEdit(change);
    if (IsDesigning() && TabOrder != tab.first && TabOrder >= 0) RenumberTabs();
    if (tab != std::pair(TabOrder, TabStop)) ApplyTabOrder(TopWindow());
}

std::vector<TWindowElem*> TabRow(const TComponent& parent) {
    std::vector<TWindowElem*> row;
    for (const auto& c : parent.Children())
        if (auto* w = As<TWindowElem>(c.get())) row.push_back(w);
    std::ranges::stable_sort(row, {}, [](const TWindowElem* w) { return quint32(w->TabOrder); });
    return row;
}

// It takes the place that the engineer has given it, and its siblings close up around it.
void TWindowElem::RenumberTabs() {
    if (!Parent()) return;
    std::vector<TWindowElem*> row = TabRow(*Parent());
    std::erase(row, this);
    row.insert(row.begin() + std::min(TabOrder, qint32(row.size())), this);
    for (qint32 place = 0; TWindowElem * w : row) w->TabOrder = place++;
}

void TWindowElem::OpenWidgets(QWidget* parent) {
    Close();
    widget = MakeWidget(parent);
    widget->setStyle(&ClassicStyle());
    widget->setPalette(ClassicPalette());
    if (IsDesigning()) widget->setAttribute(Qt::WA_TransparentForMouseEvents);
    widget->setContextMenuPolicy(Qt::NoContextMenu);  // the frame knows what its elements offer
    ShowState();
    GuardKeyboard(*this);
    for (const auto& c : Children())
        if (auto* w = As<TWindowElem>(c.get())) w->OpenWidgets(widget);
}

QWidget* TWindowElem::MakeWidget(QWidget* parent) {
    return new TCanvas(*this, parent);
}

void TWindowElem::ShowState() {
    // A frame is shown by its window, whatever its file says.
    const bool isShown = Visible || IsDesigning() || Class().Is(TFrame::Info);
    // The frame's own lock and cursor are meant for the operator, not for the engineer who draws it.
    const bool isDesk = IsDesigning() && Class().Is(TFrame::Info);
    if (!Enabled || !isShown) ReleaseKeyboard(*widget);
    widget->setGeometry(WidgetRect());
    widget->setEnabled(Enabled || isDesk);
    widget->setFont(Font.Q());
    QPalette colors = widget->palette();
    colors.setColor(widget->backgroundRole(), Color);
    colors.setColor(widget->foregroundRole(), Font.Color);
    colors.setColor(QPalette::Disabled, widget->foregroundRole(), clGrayText);
    widget->setPalette(colors);
    widget->setToolTip(ShowHint ? Hint : QString());
    widget->setCursor(isDesk ? QCursor() : Cursor.Q());
    widget->setFocusPolicy(IsDesigning() ? Qt::NoFocus : TabStop ? Qt::StrongFocus : Qt::ClickFocus);
    if (widget->parentWidget()) widget->setVisible(isShown);
}

void TWindowElem::Changed() {
    if (widget && !IsReading()) {
        ShowState();
        widget->update();
    }
}

// A region of a thousand small rectangles costs far more than painting everything once.
void TWindowElem::Repaint(const QRect& r) const {
    constexpr int many = 16;
    if (!widget || toPaint > many) return;
    if (++toPaint > many)
        widget->update();
    else
        widget->update(r);
}

void TWindowElem::PaintAll(QPainter& p, const QRect& part) {
    toPaint = 0;
    if (IsOpaque()) p.fillRect(part, Color);
    Draw(p);
    for (const auto& c : Children()) {
        auto* g = As<TGraphicElem>(c.get());
        if (!g || !(g->Visible || IsDesigning()) || !g->Bounds().intersects(part)) continue;
        g->ClipsItself() ? DrawUnclipped(p, *g) : DrawClipped(p, *g);
    }
}

TControl* TWindowElem::GraphicAt(QPoint at) const {
    for (auto c = Children().rbegin(); c != Children().rend(); ++c)
        if (auto* g = As<TGraphicElem>(c->get()); g && g->Visible && g->Bounds().contains(at)) return g;
    return nullptr;
}

const TClassInfo TWindowElem::Info = Published<TWindowElem>("TWindowElem", TControl::Info,
                                                            {
                                                                P<&TWindowElem::TabOrder>("TabOrder"),
                                                                P<&TWindowElem::TabStop>("TabStop"),
                                                            });
