#include "frames/elements/cells/tuned_grid.h"

#include <algorithm>

#include <QKeyEvent>
#include <QScrollBar>
#include <QStyleOption>
#include <qdrawutil.h>

#include "frames/kernel/canvas.h"
#include "frames/kernel/order.h"

namespace {

constexpr int gridBorder = 2, gridBarWidth = 16;
constexpr int leastLines = 2;                         // the heading and one more
constexpr int bareColWidth = 64, bareRowHeight = 24;  // of those that have no description

template <class TGetInfo>
std::vector<int> LineSizes(int count, int bareSize, TGetInfo info) {
    std::vector<int> sizes(size_t(std::max(count, leastLines)), bareSize);
    for (int i = 0; i < count; ++i) sizes[size_t(i)] = info(i)->Size;
    return sizes;
}

}  // namespace

// ── Its widget ──────────────────────────────────────────────────────────────────────────────────────────────────────

class TCustomTunedGrid::TGridCanvas : public TCanvas {
public:
    TGridCanvas(TCustomTunedGrid& grid, QWidget* parent) : TCanvas(grid, parent), grid(grid) {
        for (QScrollBar* bar : {acrossBar, downBar}) {
            bar->setStyle(&ClassicStyle());
            bar->setPalette(ClassicPalette());
            bar->setAutoFillBackground(true);
            bar->setContextMenuPolicy(Qt::NoContextMenu);
            connect(bar, &QScrollBar::valueChanged, this, [this] {
                this->grid.ScrollTo({acrossBar->value(), downBar->value()});
            });
        }
    }

    void ShowBars() {
        const QRect& inner = grid.inner;
        ShowBar(*acrossBar, grid.across, {inner.left(), inner.bottom() + 1, inner.width(), gridBarWidth});
        ShowBar(*downBar, grid.down, {inner.right() + 1, inner.top(), gridBarWidth, inner.height()});
    }

    QRect BeingPainted;

protected:
    void paintEvent(QPaintEvent* e) override {
        BeingPainted = e->rect();
        TCanvas::paintEvent(e);
    }

    void keyPressEvent(QKeyEvent* e) override {
        bool isTaken = true;
        if (e->modifiers() & (Qt::AltModifier | Qt::ShiftModifier)) return e->ignore();
        Operate([&] { isTaken = grid.KeyDown(e->key(), e->modifiers() & Qt::ControlModifier); });
        e->setAccepted(isTaken);
    }

    // Where the table has nothing to scroll, the wheel is the frame's.
    void wheelEvent(QWheelEvent* e) override {
        const bool isAcross = std::abs(e->angleDelta().x()) > std::abs(e->angleDelta().y());
        QScrollBar* bar = isAcross ? acrossBar : downBar;
        if (bar->isHidden()) return e->ignore();
        bar->event(e);
        e->accept();
    }

private:
    static void ShowBar(QScrollBar& bar, const TGridAxis& axis, const QRect& place) {
        const QSignalBlocker quiet(bar);
        bar.setRange(1, axis.LastFirst());
        bar.setPageStep(axis.Page());
        bar.setValue(axis.First());
        bar.setGeometry(place);
        bar.setVisible(axis.LastFirst() > 1);
    }

    TCustomTunedGrid& grid;
    QScrollBar* const acrossBar = new QScrollBar(Qt::Horizontal, this);
    QScrollBar* const downBar = new QScrollBar(Qt::Vertical, this);
};

QWidget* TCustomTunedGrid::MakeWidget(QWidget* parent) {
    return new TGridCanvas(*this, parent);
}

void TCustomTunedGrid::ShowState() {
    TWindowElem::ShowState();
    LayOut();
}

// ── Following its Infos ─────────────────────────────────────────────────────────────────────────────────────────────

TCustomTunedGrid::TCustomTunedGrid() {
    Width = 320, Height = 120;
    Color = clWindow;
    ParentColor = false;
    TabStop = true;
}

TCustomTunedGrid::~TCustomTunedGrid() {
    Close();
    if (attached) attached->DetachControl(*this);
}

void TCustomTunedGrid::AttachToInfos() {
    if (attached == Infos.Get()) return;
    if (attached) attached->DetachControl(*this);
    attached = Infos.Get();
    if (attached) attached->AttachControl(*this);
    LayOut();
}

void TCustomTunedGrid::GridInfosGone() {
    attached = nullptr;
    LayOut();
}

void TCustomTunedGrid::Changed() {
    AttachToInfos();
    TWindowElem::Changed();
}

void TCustomTunedGrid::GridChanged(TGridChange change, int col, int row) {
    if (change == gcLayout) LayOut();
    if (const QRect part = change == gcCell ? CellRect({col, row}) : ClientRect(); !part.isEmpty()) Repaint(part);
}

// One scroll bar takes room, and may make the other one necessary.
void TCustomTunedGrid::LayOut() {
    across.SetSizes(LineSizes(attached ? attached->ColCount() : 0, bareColWidth,
                              [this](int col) { return attached->GetColInfo(col); }));
    down.SetSizes(LineSizes(attached ? attached->RowCount() : 0, bareRowHeight,
                            [this](int row) { return attached->GetRowInfo(row); }));
    const QPoint first(across.First(), down.First());
    const QRect whole = ClientRect().adjusted(gridBorder, gridBorder, -gridBorder, -gridBorder);
    for (QRect wanted = whole;;) {
        inner = wanted;
        across.SetView(inner.left(), inner.width());
        down.SetView(inner.top(), inner.height());
        wanted =
            whole.adjusted(0, 0, down.LastFirst() > 1 ? -gridBarWidth : 0, across.LastFirst() > 1 ? -gridBarWidth : 0);
        if (wanted == inner) break;
    }
    current = {std::min(current.x(), across.Count() - 1), std::min(current.y(), down.Count() - 1)};
    ScrollTo(first);
}

void TCustomTunedGrid::ScrollTo(QPoint first) {
    across.ScrollTo(first.x());
    down.ScrollTo(first.y());
    if (Widget()) static_cast<TGridCanvas*>(Widget())->ShowBars();
    Repaint(ClientRect());
}

QRect TCustomTunedGrid::CellRect(QPoint cell) const {
    const TGridAxis::TLine *col = across.Find(cell.x()), *row = down.Find(cell.y());
    return col && row ? QRect(col->Start, row->Start, col->Size, row->Size) : QRect();
}

QPoint TCustomTunedGrid::CellAt(QPoint at) const {
    const QPoint cell(across.LineAt(at.x()), down.LineAt(at.y()));
    return cell.x() < 0 || cell.y() < 0 ? QPoint(-1, -1) : cell;
}

// ── The operator ────────────────────────────────────────────────────────────────────────────────────────────────────

void TCustomTunedGrid::MouseDown(const TMouse& m) {
    if (const QPoint cell = CellAt(m.At); m.Button == Qt::LeftButton && cell.x() > 0 && cell.y() > 0) Select(cell);
}

bool TCustomTunedGrid::KeyDown(int key, bool withControl) {
    const QPoint last(across.Count() - 1, down.Count() - 1);
    QPoint to = current;
    switch (key) {
        case Qt::Key_Left: --to.rx(); break;
        case Qt::Key_Right: ++to.rx(); break;
        case Qt::Key_Up: --to.ry(); break;
        case Qt::Key_Down: ++to.ry(); break;
        case Qt::Key_PageUp: to.ry() -= down.Page(); break;
        case Qt::Key_PageDown: to.ry() += down.Page(); break;
        case Qt::Key_Home: to = {1, withControl ? 1 : to.y()}; break;
        case Qt::Key_End: to = {last.x(), withControl ? last.y() : to.y()}; break;
        default: return false;
    }
    to = {std::clamp(to.x(), 1, last.x()), std::clamp(to.y(), 1, last.y())};
    if (to != current) Select(to);
    return true;
}

void TCustomTunedGrid::Select(QPoint cell) {
    const TComponentPtr alive(this);  // an order that cannot go opens a box
    if (IsDesigning() || (attached && !attached->CanSelectCell(cell.y(), cell.x())) || !alive) return;
    current = cell;
    ScrollTo({across.FirstToShow(cell.x()), down.FirstToShow(cell.y())});
}

TComponent* TCustomTunedGrid::PopupMenuAt(QPoint at) {
    const QPoint cell = CellAt(at);
    TComponent* menu = attached ? attached->CellContextMenu(cell.y(), cell.x()) : nullptr;
    return menu ? menu : TWindowElem::PopupMenuAt(at);
}

// ── Painting ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TCustomTunedGrid::Paint(QPainter& p) {
    const auto* canvas = static_cast<const TGridCanvas*>(Widget());
    qDrawWinPanel(&p, ClientRect(), ClassicPalette(), true);
    p.fillRect(QRect(inner.bottomRight() + QPoint(1, 1), QPoint(Width - 1 - gridBorder, Height - 1 - gridBorder)),
               clBtnFace);  // between the two scroll bars
    if (inner.isEmpty()) return;
    p.save();
    p.setClipRect(inner, Qt::IntersectClip);
    PaintCells(p, canvas ? canvas->BeingPainted : ClientRect());
    PaintLines(p);
    if (canvas && canvas->hasFocus()) {  // keys are orders: the operator sees where they start from
        QStyleOptionFocusRect mark;
        mark.rect = CellRect(current);
        mark.backgroundColor = Qt::white;
        mark.state = QStyle::State_KeyboardFocusChange;
        if (!mark.rect.isEmpty()) ClassicStyle().drawPrimitive(QStyle::PE_FrameFocusRect, &mark, &p);
    }
    p.restore();
}

// A position without a description keeps the table's own white.
void TCustomTunedGrid::PaintCells(QPainter& p, const QRect& part) {
    for (const TGridAxis::TLine& row : down.InView())
        for (const TGridAxis::TLine& col : across.InView()) {
            const QRect r(col.Start, row.Start, col.Size, row.Size);
            if (r.isEmpty() || !r.intersects(part)) continue;
            if (attached)
                attached->DrawCell(row.Index, col.Index, p, r);
            else if (row.Index == 0 || col.Index == 0)
                p.fillRect(r, clBtnFace);
        }
}

// Silver between the cells, black around the headings.
void TCustomTunedGrid::PaintLines(QPainter& p) const {
    const auto &cols = across.InView(), &rows = down.InView();
    const auto rule = [&](int right, int bottom, TColor color) {
        for (const TGridAxis::TLine& col : cols)
            if (col.End() <= right) p.fillRect(QRect(QPoint(col.End(), inner.top()), QPoint(col.End(), bottom)), color);
        for (const TGridAxis::TLine& row : rows)
            if (row.End() <= bottom)
                p.fillRect(QRect(QPoint(inner.left(), row.End()), QPoint(right, row.End())), color);
    };
    rule(cols.back().End(), rows.back().End(), clSilver);
    rule(cols.back().End(), rows.front().End(), clBlack);
    rule(cols.front().End(), rows.back().End(), clBlack);
}

const TClassInfo TCustomTunedGrid::Info =
    Published<TCustomTunedGrid>("TCustomTunedGrid", TWindowElem::Info,
                                {
                                    P<&TCustomTunedGrid::Infos, &TCustomTunedGrid::AttachToInfos>("Infos"),
                                });

const TClassInfo TVOLQCommonDataGrid::Info =
    Published<TVOLQCommonDataGrid>("TVOLQCommonDataGrid", TCustomTunedGrid::Info,
                                   {Hide("Align"), Hide("Anchors"), Hide("Color"), Hide("Constraints"), Hide("Enabled"),
                                    Hide("Font"), Hide("ParentColor"), Hide("ParentFont"), Hide("ParentShowHint"),
                                    Hide("PopupMenu"), Hide("ShowHint"), Hide("TabOrder"), Hide("Visible")});
