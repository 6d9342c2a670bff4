// The two formats with a ruled table: a document for word processors and a web page.
#include <algorithm>
#include <numeric>

#include "base/format.h"
#include "base/text.h"
#include "grid/export/writers.h"

namespace {

constexpr int twipsPerPixel = 15;
constexpr int paperShort = 11906, paperLong = 16838, paperMargin = 850;  // A4, in twips

// Every letter beyond ASCII goes as its number, so that no reader has to guess a code page.
QByteArray RtfText(const QString& text) {
    QByteArray out;
    for (const QChar c : text) {
        if (c == u'\\' || c == u'{' || c == u'}') out += '\\';
        if (c == u'\n')
            out += "\\line ";
        else if (c.unicode() > 127)
            out += "\\u" + QByteArray::number(qint16(c.unicode())) + "\\'3f";
        else if (c != u'\r')
            out += std::max(c.toLatin1(), ' ');
    }
    return out;
}

QByteArray RtfParagraph(const TExportCell& cell, bool bold) {
    const char* side = cell.Alignment == Qt::AlignRight ? "\\qr" : cell.Alignment == Qt::AlignHCenter ? "\\qc" : "\\ql";
    return side + QByteArray(bold ? "{\\b " : "{") + RtfText(cell.Text) + '}';
}

QByteArray RtfRow(const TExportRow& row, const std::vector<int>& rightEdges) {
    QByteArray borders = row.Kind == erHead ? "\\trowd\\trgaph60\\trhdr" : "\\trowd\\trgaph60", texts;
    size_t column = 0;
    for (const TExportCell& cell : row.Cells) {
        column += cell.Span;
        borders += "\\clbrdrt\\brdrs\\clbrdrl\\brdrs\\clbrdrb\\brdrs\\clbrdrr\\brdrs\\cellx" +
                   QByteArray::number(rightEdges[std::min(column, rightEdges.size() - 1)]);
        texts += "\\pard\\intbl" + RtfParagraph(cell, row.Kind == erHead) + "\\cell";
    }
    return borders + texts + "\\row\r\n";
}

QString HtmlText(const QString& text) {
    return text.toHtmlEscaped().remove(u'\r').replace(u'\n', u"<br>"_s);
}

QString HtmlCell(const TExportCell& cell, QStringView tag) {
    QString attributes = cell.Span > 1 ? Format(u" colspan=\"%d\"", cell.Span) : QString();
    if (cell.Alignment == Qt::AlignRight) attributes += u" align=\"right\""_s;
    if (cell.Alignment == Qt::AlignHCenter) attributes += u" align=\"center\""_s;
    return Format(u"<%s%s>%s</%0:s>", tag, attributes, HtmlText(cell.Text));
}

}  // namespace

// A table too wide for an upright page turns the page, and is narrowed if that is not enough.
QByteArray TableAsRtf(const TExportTable& table) {
    const int wanted = std::max(1, std::reduce(table.Widths.begin(), table.Widths.end()) * twipsPerPixel);
    const bool turned = wanted > paperShort - 2 * paperMargin;
    const double scale = twipsPerPixel * std::min(1.0, double(paperLong - 2 * paperMargin) / wanted);
    std::vector<int> rightEdges{0};
    for (const int width : table.Widths) rightEdges.push_back(rightEdges.back() + int(width * scale));

    QByteArray out = "{\\rtf1\\ansi\\ansicpg1251\\uc1\\deff0{\\fonttbl{\\f0\\fswiss\\fcharset204 Arial;}}";
    out += "{\\info{\\title " + RtfText(table.Title) + "}}";
    out += Format(u"\\paperw%d\\paperh%d\\margl%d\\margr%2:d\\margt%2:d\\margb%2:d%s\\f0\\fs18\r\n",
                  turned ? paperLong : paperShort, turned ? paperShort : paperLong, paperMargin,
                  turned ? u"\\landscape" : u"")
               .toLatin1();
    for (int i = 0; i < table.RowCount; ++i) {
        const TExportRow row = table.Row(i);
        if (row.Cells.empty()) continue;
        out += row.Kind == erParagraph ? "\\pard" + RtfParagraph(row.Cells.front(), false) + "\\par\r\n"
                                       : RtfRow(row, rightEdges);
    }
    return out + "\\pard\\par}\r\n";
}

QByteArray TableAsHtml(const TExportTable& table) {
    QByteArray out = "<!DOCTYPE html>\n<html><head><meta charset=\"utf-8\"><title>" +
                     table.Title.toHtmlEscaped().toUtf8() +
                     "</title>\n<style>body{font:10pt Arial,sans-serif} table{border-collapse:collapse} "
                     "td,th{border:1px solid #999;padding:2px 6px} th{background:#eee}</style></head><body>\n";
    bool inTable = false;
    const auto setInTable = [&](bool on) {
        if (std::exchange(inTable, on) != on) out += on ? "<table>\n" : "</table>\n";
    };
    for (int i = 0; i < table.RowCount; ++i) {
        const TExportRow row = table.Row(i);
        setInTable(row.Kind != erParagraph);
        const QStringView tag = !inTable ? u"p" : row.Kind == erHead ? u"th" : u"td";
        QString cells;
        for (const TExportCell& cell : row.Cells) cells += HtmlCell(cell, tag);
        out += (inTable ? u"<tr>"_s + cells + u"</tr>"_s : cells).toUtf8() + '\n';
    }
    setInTable(false);
    return out + "</body></html>\n";
}
