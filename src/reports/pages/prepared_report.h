// A filled report cut into pages. It keeps texts and page breaks, not pictures: a page is painted when it is wanted.
#pragma once

#include <memory>

#include "reports/pages/row_painter.h"

class TReportProgress;
struct TReportHandlers;

class TPreparedReport {
public:
    // Tells the owner of each page. Throws EError when the page has no room for the body.
    TPreparedReport(std::shared_ptr<const TFilledReport> filled, const QPageLayout& page, const TReportHandlers& owner,
                    TReportProgress& progress);

    const std::shared_ptr<const TFilledReport> Filled;
    const QPageLayout Page;

    // Pages are counted from 0; lengths are those of row_painter.h, from the paper's corner.
    int PageCount() const { return int(pages.size()); }
    QSizeF PaperSize() const;
    const std::vector<TRowPiece>& BodyOf(int page) const { return pages[size_t(page)]; }
    QRectF RectOf(const TRowPiece& piece) const { return rows.Rect(piece); }
    void PaintPage(QPainter& painter, int page) const;

private:
    void PaintMargin(QPainter& painter, const std::vector<TRowPiece>& pieces, int page) const;

    const QRectF area;  // inside the margins
    const TRowPainter rows;
    std::vector<TRowPiece> header, footer;
    std::vector<std::vector<TRowPiece>> pages;
};
