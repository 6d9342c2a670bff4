#include "reports/pages/row_painter.h"

#include <algorithm>
#include <numeric>

#include <QPainter>
#include <QPainterPath>
#include <QTextLayout>

namespace {

constexpr double cellIndent = 30, ruleWidth = 4;
constexpr int fontStyles = rsBold | rsItalic | rsUnderline;
const QColor headShade(0xEE, 0xEE, 0xEE);

double Indent(Qt::AlignmentFlag alignment, double spare) {
    return alignment == Qt::AlignRight ? spare : alignment == Qt::AlignHCenter ? spare / 2 : 0;
}

}  // namespace

TRowPainter::TRowPainter(const TFilledReport& report, double left, double width)
    : report(report), left(left), width(width) {
    for (const TReportTable& table : report.Tables) {
        const double scale = width / std::reduce(table.Widths.begin(), table.Widths.end());
        std::vector<double>& edges = columnEdges.emplace_back(1, left);
        for (const double share : table.Widths) edges.push_back(edges.back() + share * scale);
    }
}

const TRowPainter::TMeasuredFont& TRowPainter::FontOf(const TReportRow& row, int style) const {
    const std::pair key{row.Size, style & fontStyles};
    if (const auto known = fonts.find(key); known != fonts.end()) return known->second;
    QFont font(report.Font);
    font.setPixelSize(qRound(row.Size * ReportUnitsPerPoint));
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    font.setBold(style & rsBold);
    font.setItalic(style & rsItalic);
    font.setUnderline(style & rsUnderline);
    return fonts.emplace(key, TMeasuredFont{font, QFontMetricsF(font)}).first->second;
}

double TRowPainter::LineHeight(const TReportRow& row) const {
    return FontOf(row, rsPlain).Metrics.lineSpacing();
}

double TRowPainter::Padding(const TReportRow& row) const {
    const double share = row.Kind == rrHeading ? 0.45 : row.Kind == rrParagraph ? 0.3 : 0.2;
    return row.Size * ReportUnitsPerPoint * share;
}

double TRowPainter::Height(const TReportRow& row, int lines) const {
    return lines == 0 ? 0 : lines * LineHeight(row) + 2 * Padding(row);
}

QRectF TRowPainter::Rect(const TRowPiece& piece) const {
    return {left, piece.Top, width, Height(*piece.Row, piece.Lines)};
}

// Gives each cell with its borders and the room for its text.
template <class F>
void TRowPainter::ForEachCell(const TReportRow& row, const F& take) const {
    size_t column = 0;
    for (const TReportCell& cell : row.Cells) {
        if (row.Table == NoReportTable) return take(cell, TCellRoom{left, width}, TCellRoom{left, width});
        const std::vector<double>& edges = columnEdges[size_t(row.Table)];
        const TCellRoom borders{edges[column], edges[column + size_t(cell.Span)] - edges[column]};
        take(cell, borders, TCellRoom{borders.Left + cellIndent, std::max(1.0, borders.Width - 2 * cellIndent)});
        column += size_t(cell.Span);
    }
}

std::optional<double> TRowPainter::WidthAsOneLine(const TReportRow& row, const TReportCell& cell, double room) const {
    if (cell.Runs.size() != 1 || cell.Runs.front().Text.contains(u'\n')) return {};
    const double needed = FontOf(row, cell.Runs.front().Style).Metrics.horizontalAdvance(cell.Runs.front().Text);
    return needed <= room ? std::optional(needed) : std::nullopt;
}

void TRowPainter::LayOut(QTextLayout& layout, const TReportRow& row, const TReportCell& cell, double room) const {
    QList<QTextLayout::FormatRange> formats;
    int start = 0;
    for (const TReportRun& run : cell.Runs) {
        QTextCharFormat format;
        format.setFont(FontOf(row, run.Style).Font);
        formats.append({start, int(run.Text.size()), format});
        start += int(run.Text.size());
    }
    QTextOption option(cell.Alignment);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(true);
    layout.setText(cell.Text().replace(u'\n', QChar::LineSeparator));
    layout.setFont(FontOf(row, rsPlain).Font);
    layout.setFormats(formats);
    layout.setTextOption(option);
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) line.setLineWidth(room);
    layout.endLayout();
}

int TRowPainter::LineCount(const TReportRow& row) const {
    // A paragraph whose fields all came to nothing, such as the one that only asks for an interval, takes no room.
    const auto isMute = [](const TReportCell& cell) { return !cell.Runs.isEmpty() && cell.Text().isEmpty(); };
    if (row.Table == NoReportTable && std::ranges::all_of(row.Cells, isMute)) return 0;

    int lines = 1;
    ForEachCell(row, [&](const TReportCell& cell, TCellRoom, TCellRoom room) {
        if (cell.Runs.isEmpty() || WidthAsOneLine(row, cell, room.Width)) return;
        QTextLayout layout;
        LayOut(layout, row, cell, room.Width);
        lines = std::max(lines, layout.lineCount());
    });
    return lines;
}

void TRowPainter::PaintText(QPainter& painter, const TRowPiece& piece, const TReportCell& cell, TCellRoom room) const {
    const TReportRow& row = *piece.Row;
    const double baseline = piece.Top + Padding(row) + FontOf(row, rsPlain).Metrics.ascent();
    if (const std::optional<double> needed = WidthAsOneLine(row, cell, room.Width)) {
        if (piece.FirstLine > 0) return;
        painter.setFont(FontOf(row, cell.Runs.front().Style).Font);
        painter.drawText(QPointF(room.Left + Indent(cell.Alignment, room.Width - *needed), baseline), cell.Text());
        return;
    }
    QTextLayout layout;
    LayOut(layout, row, cell, room.Width);
    for (int i = 0; i < piece.Lines && piece.FirstLine + i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(piece.FirstLine + i);
        line.draw(&painter, QPointF(room.Left, baseline + i * LineHeight(row) - line.ascent()));
    }
}

void TRowPainter::Paint(QPainter& painter, const TRowPiece& piece) const {
    const TReportRow& row = *piece.Row;
    const QRectF all = Rect(piece);
    const bool isRuled = row.Table != NoReportTable && report.Tables[size_t(row.Table)].IsRuled;
    if (isRuled && row.Kind == rrHead) painter.fillRect(all, headShade);
    painter.setPen(QPen(Qt::black, ruleWidth));

    QPainterPath rules;
    rules.addRect(all);
    ForEachCell(row, [&](const TReportCell& cell, TCellRoom borders, TCellRoom room) {
        if (!cell.Runs.isEmpty()) PaintText(painter, piece, cell, room);
        if (borders.Left == left) return;
        rules.moveTo(borders.Left, all.top());
        rules.lineTo(borders.Left, all.bottom());
    });
    if (isRuled) painter.strokePath(rules, painter.pen());
}
