#include "reports/pages/prepared_report.h"

#include <algorithm>

#include "base/errors.h"
#include "base/text.h"
#include "reports/progress.h"
#include "reports/report.h"

namespace {

constexpr double gapAtMargin = 60;    // between the body and the header or footer
constexpr double gapAtTable = 50;     // above and below
constexpr double leastRoom = 1500;    // for the body, either way: two lines of the largest font
constexpr int linesAfterHeading = 4;  // for which there must be room, so that a heading never ends a page

QRectF InUnits(const QRectF& points) {
    return {points.topLeft() * ReportUnitsPerPoint, points.size() * ReportUnitsPerPoint};
}

// The rows one below the other from the top given, which moves to below them.
std::vector<TRowPiece> Stacked(const std::vector<TReportRow>& from, const TRowPainter& rows, double& top) {
    std::vector<TRowPiece> pieces;
    for (const TReportRow& row : from) {
        const int lines = rows.LineCount(row);
        if (lines > 0) pieces.push_back({&row, 0, lines, top});
        top += rows.Height(row, lines);
    }
    return pieces;
}

// Deals the rows of the body out to pages. A row is split only when no page could hold it whole.
class TPageCutter {
public:
    TPageCutter(const TRowPainter& rows, double top, double bottom, const TReportHandlers& owner,
                TReportProgress& progress)
        : rows(rows), top(top), bottom(bottom), owner(owner), progress(progress) {}

    std::vector<std::vector<TRowPiece>> Cut(const std::vector<TReportRow>& body) {
        BeginPage();
        for (const TReportRow& row : body) {
            if (row.Table != table) EnterTable(row.Table);
            Add(row);
            progress.Step(rpPaging, &row - body.data(), qint64(body.size()));
        }
        EnterTable(NoReportTable);
        progress.Call(owner.OnEndPage, int(pages.size()));
        return std::move(pages);
    }

private:
    void BeginPage() {
        if (!pages.empty()) progress.Call(owner.OnEndPage, int(pages.size()));
        pages.emplace_back();
        y = top;
        isHeadDue = true;
        isBreakDue = false;
        progress.Call(owner.OnBeginPage, int(pages.size()));
    }

    void NeedRoom(double height) {
        if (!pages.back().empty() && (isBreakDue || y + height > bottom)) BeginPage();
        isBreakDue = false;
    }

    void EnterTable(int next) {
        if (!hasBody && !head.empty()) {
            NeedRoom(headHeight);
            PlaceHead();
        }
        if (!pages.back().empty()) y += gapAtTable;
        table = next;
        head.clear();
        headHeight = 0;
        isHeadDue = true;
        hasBody = false;
    }

    void Add(const TReportRow& row) {
        if (row.Kind == rrPageBreak) isBreakDue = true;  // and not at once: the last one must not leave an empty page
        const int lines = rows.LineCount(row);
        if (lines == 0) return;
        const double height = rows.Height(row, lines);
        // A head waits for the first row below it. One that would take over half of each page is printed once.
        if (row.Kind == rrHead && !hasBody && headHeight + height <= (bottom - top) / 2) {
            head.push_back({&row, 0, lines, 0});
            headHeight += height;
            return;
        }
        const double own = headHeight + height <= bottom - top ? height : rows.Height(row, 1);
        const double following = row.Kind == rrHeading ? linesAfterHeading * rows.LineHeight(row) : 0;
        NeedRoom((isHeadDue ? headHeight : 0) + own + following);
        hasBody = true;
        PlaceLines(row, lines);
    }

    void PlaceLines(const TReportRow& row, int lines) {
        for (int first = 0;; BeginPage()) {
            PlaceHead();
            constexpr double rounding = 1e-6;
            const double spare = bottom - y - rows.Height(row, 1);
            const int fitting = std::clamp(1 + int(spare / rows.LineHeight(row) + rounding), 1, lines - first);
            Place({&row, first, fitting, 0});
            first += fitting;
            if (first == lines) return;
        }
    }

    void PlaceHead() {
        if (!std::exchange(isHeadDue, false)) return;
        for (const TRowPiece& piece : head) Place(piece);
    }

    void Place(TRowPiece piece) {
        piece.Top = y;
        pages.back().push_back(piece);
        y += rows.Height(*piece.Row, piece.Lines);
    }

    const TRowPainter& rows;
    const double top, bottom;
    const TReportHandlers& owner;
    TReportProgress& progress;

    std::vector<std::vector<TRowPiece>> pages;
    double y = 0;
    bool isBreakDue = false;

    int table = NoReportTable;
    std::vector<TRowPiece> head;  // of that table
    double headHeight = 0;
    bool isHeadDue = false;  // not yet on this page
    bool hasBody = false;
};

}  // namespace

TPreparedReport::TPreparedReport(std::shared_ptr<const TFilledReport> filled, const QPageLayout& page,
                                 const TReportHandlers& owner, TReportProgress& progress)
    : Filled(std::move(filled)),
      Page(page),
      area(InUnits(page.fullRect(QPageLayout::Point).marginsRemoved(page.margins(QPageLayout::Point)))),
      rows(*Filled, area.left(), area.width()) {
    double top = area.top(), footerHeight = 0;
    header = Stacked(Filled->Header, rows, top);
    footer = Stacked(Filled->Footer, rows, footerHeight);
    double bottom = area.bottom() - footerHeight;
    for (TRowPiece& piece : footer) piece.Top += bottom;
    if (!header.empty()) top += gapAtMargin;
    if (!footer.empty()) bottom -= gapAtMargin;
    if (bottom - top < leastRoom || area.width() < leastRoom)
        throw EError(u"поля и колонтитулы не оставляют места на странице"_s);
    pages = TPageCutter(rows, top, bottom, owner, progress).Cut(Filled->Body);
}

QSizeF TPreparedReport::PaperSize() const {
    return InUnits(Page.fullRect(QPageLayout::Point)).size();
}

void TPreparedReport::PaintPage(QPainter& painter, int page) const {
    PaintMargin(painter, header, page);
    for (const TRowPiece& piece : BodyOf(page)) rows.Paint(painter, piece);
    PaintMargin(painter, footer, page);
}

void TPreparedReport::PaintMargin(QPainter& painter, const std::vector<TRowPiece>& pieces, int page) const {
    for (TRowPiece piece : pieces) {
        TReportRow numbered = *piece.Row;
        for (TReportCell& cell : numbered.Cells)
            for (TReportRun& run : cell.Runs) {
                if (run.Style & rsPageNumber) run.Text = QString::number(page + 1);
                if (run.Style & rsPageCount) run.Text = QString::number(PageCount());
            }
        piece.Row = &numbered;
        rows.Paint(painter, piece);
    }
}
