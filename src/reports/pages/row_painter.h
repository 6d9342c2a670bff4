// Measures and paints the rows of a report. Lengths are tenths of a point and fonts are not fitted to pixels, so that
// lines break alike on the screen, on paper and in a picture.
//
// A text document of Qt is not used: a table of 100,000 rows takes it minutes. Most cells are one line in one font, and
// are drawn as such; only the others get a text layout.
#pragma once

#include <map>

#include <QFontMetricsF>

#include "reports/pages/filled_report.h"

class QPainter;
class QTextLayout;

constexpr double ReportUnitsPerPoint = 10, ReportUnitsPerInch = 72 * ReportUnitsPerPoint;

// Some lines of a row, and where they stand on a page.
struct TRowPiece {
    const TReportRow* Row;
    int FirstLine, Lines;
    double Top;
};

class TRowPainter {
public:
    TRowPainter(const TFilledReport& report, double left, double width);

    int LineCount(const TReportRow& row) const;
    double LineHeight(const TReportRow& row) const;
    double Height(const TReportRow& row, int lines) const;  // with the space above and below
    QRectF Rect(const TRowPiece& piece) const;

    void Paint(QPainter& painter, const TRowPiece& piece) const;

private:
    struct TMeasuredFont {
        QFont Font;
        QFontMetricsF Metrics;
    };
    struct TCellRoom {
        double Left, Width;
    };

    const TMeasuredFont& FontOf(const TReportRow& row, int style) const;
    double Padding(const TReportRow& row) const;
    template <class F>
    void ForEachCell(const TReportRow& row, const F& take) const;
    std::optional<double> WidthAsOneLine(const TReportRow& row, const TReportCell& cell, double room) const;
    void LayOut(QTextLayout& layout, const TReportRow& row, const TReportCell& cell, double room) const;
    void PaintText(QPainter& painter, const TRowPiece& piece, const TReportCell& cell, TCellRoom room) const;

    const TFilledReport& report;
    const double left, width;
    std::vector<std::vector<double>> columnEdges;  // of each table
    mutable std::map<std::pair<double, int>, TMeasuredFont> fonts;
};
