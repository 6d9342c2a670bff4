// A report with its values filled in, before it is cut into pages: rows of texts, where a paragraph is a row of one
// cell outside any table. Nothing in it is markup.
#pragma once

#include <optional>
#include <vector>

#include <QPageLayout>
#include <QVarLengthArray>

// Bits. The last two mark the places of numbers that only a page knows.
enum TReportStyle { rsPlain = 0, rsBold = 1, rsItalic = 2, rsUnderline = 4, rsPageNumber = 8, rsPageCount = 16 };
constexpr QStringView PageNumberRoom = u"00000";  // the text of such a place while rows are measured

struct TReportRun {
    QString Text;
    int Style = rsPlain;
};

struct TReportCell {
    QVarLengthArray<TReportRun, 1> Runs = {};
    Qt::AlignmentFlag Alignment = Qt::AlignLeft;
    int Span = 1;
    std::optional<double> Number = {};  // of a cell that is one number or moment and nothing else
    bool IsMoment = false;

    QString Text() const {
        if (Runs.size() == 1) return Runs.front().Text;
        QString text;
        for (const TReportRun& run : Runs) text += run.Text;
        return text;
    }
};

enum TReportRowKind : quint8 { rrParagraph, rrHeading, rrHead, rrBody, rrPageBreak };
constexpr int NoReportTable = -1;

struct TReportRow {
    TReportRowKind Kind = rrParagraph;
    double Size = 0;  // of the font, in points
    int Table = NoReportTable;
    std::vector<TReportCell> Cells = {};
};

struct TReportTable {
    std::vector<double> Widths;  // shares of the page's width
    bool IsRuled = true;
};

struct TFilledReport {
    QString Title, Font;
    QPageLayout Page;
    std::vector<TReportTable> Tables;
    std::vector<TReportRow> Header, Body, Footer;
    bool IsEmpty = false;  // its body walks rows, and there were none
};
