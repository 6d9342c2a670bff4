#include "reports/windows/pages_view.h"

#include <algorithm>

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

#include "reports/pages/prepared_report.h"
#include "widgets/look.h"

namespace {

constexpr int pageGap = 12, scrollStep = 24;  // pixels
constexpr double smallestScale = 0.01;
const QColor foundShade(0xFF, 0xC8, 0x00, 0x60);

bool RowHolds(const TReportRow& row, const QString& text) {
    const auto holds = [&](const TReportCell& cell) { return cell.Text().contains(text, Qt::CaseInsensitive); };
    return std::ranges::any_of(row.Cells, holds);
}

}  // namespace

TReportPagesView::TReportPagesView() {
    setFrameShape(NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);  // or fitting the width would make it come and go
    verticalScrollBar()->setSingleStep(scrollStep);
    horizontalScrollBar()->setSingleStep(scrollStep);
}

void TReportPagesView::ShowReport(std::shared_ptr<const TPreparedReport> next) {
    report = std::move(next);
    found = nullptr;
    Arrange();
}

void TReportPagesView::SetZoom(double to) {
    zoom = to;
    Arrange();
}

double TReportPagesView::WantedScale() const {
    if (zoom > 0) return zoom * logicalDpiX() / ReportUnitsPerInch;
    const double across = (viewport()->width() - 2 * pageGap) / report->PaperSize().width();
    const double down = (viewport()->height() - 2 * pageGap) / report->PaperSize().height();
    return std::max(smallestScale, zoom == FitPage ? std::min(across, down) : across);
}

// The place that was at the top stays there.
void TReportPagesView::Arrange() {
    const double pagesAbove = double(verticalScrollBar()->value()) / pitch;
    scale = report ? WantedScale() : 1;
    paper = report ? (report->PaperSize() * scale).toSize() : QSize(0, 0);
    pitch = paper.height() + pageGap;
    const QSize room = viewport()->size();
    verticalScrollBar()->setRange(0, (report ? report->PageCount() : 0) * pitch + pageGap - room.height());
    verticalScrollBar()->setPageStep(room.height());
    verticalScrollBar()->setValue(qRound(pagesAbove * pitch));
    horizontalScrollBar()->setRange(0, paper.width() + 2 * pageGap - room.width());
    horizontalScrollBar()->setPageStep(room.width());
    scrollContentsBy(0, 0);
}

QRect TReportPagesView::PageRect(int page) const {
    const int left = std::max(pageGap, (viewport()->width() - paper.width()) / 2) - horizontalScrollBar()->value();
    return {QPoint(left, pageGap + page * pitch - verticalScrollBar()->value()), paper};
}

int TReportPagesView::CurrentPage() const {
    if (!report) return 0;
    const QScrollBar& bar = *verticalScrollBar();
    if (bar.value() > 0 && bar.value() == bar.maximum()) return report->PageCount() - 1;
    return std::min(report->PageCount() - 1, (bar.value() + std::min(pitch, viewport()->height()) / 2) / pitch);
}

void TReportPagesView::GoToPage(int page) {
    verticalScrollBar()->setValue(page * pitch);
}

bool TReportPagesView::FindNext(const QString& text) {
    if (!report || text.isEmpty()) return false;
    const std::vector<TReportRow>& body = report->Filled->Body;
    const size_t start = found ? size_t(found - body.data()) + 1 : 0;
    found = nullptr;
    for (size_t i = 0; i < body.size() && !found; ++i)
        if (const TReportRow& row = body[(start + i) % body.size()]; RowHolds(row, text)) found = &row;
    viewport()->update();

    for (int page = 0; found && page < report->PageCount(); ++page)
        for (const TRowPiece& piece : report->BodyOf(page))
            if (piece.Row == found) {
                verticalScrollBar()->setValue(page * pitch + int(piece.Top * scale) - viewport()->height() / 3);
                return true;
            }
    return false;
}

void TReportPagesView::paintEvent(QPaintEvent* e) {
    QPainter painter(viewport());
    painter.fillRect(e->rect(), Mix(palette().color(QPalette::Window), Qt::black, 0.35));
    if (!report) return;
    painter.setRenderHint(QPainter::Antialiasing);
    for (int page = verticalScrollBar()->value() / pitch; page < report->PageCount(); ++page) {
        const QRect rect = PageRect(page);
        if (rect.top() > e->rect().bottom()) break;
        painter.fillRect(rect, Qt::white);
        painter.setTransform(QTransform::fromTranslate(rect.left(), rect.top()).scale(scale, scale));
        report->PaintPage(painter, page);
        for (const TRowPiece& piece : report->BodyOf(page))
            if (piece.Row == found) painter.fillRect(report->RectOf(piece), foundShade);
        painter.resetTransform();
    }
}

void TReportPagesView::resizeEvent(QResizeEvent*) {
    Arrange();
}

void TReportPagesView::keyPressEvent(QKeyEvent* e) {
    if (e->key() != Qt::Key_Home && e->key() != Qt::Key_End) return QAbstractScrollArea::keyPressEvent(e);
    verticalScrollBar()->triggerAction(e->key() == Qt::Key_Home ? QScrollBar::SliderToMinimum
                                                                : QScrollBar::SliderToMaximum);
}

void TReportPagesView::scrollContentsBy(int, int) {
    viewport()->update();
    if (OnMove) OnMove();
}
