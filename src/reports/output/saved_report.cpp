#include "reports/output/saved_report.h"

#include <QXmlStreamWriter>

#include "base/format.h"
#include "base/text.h"
#include "reports/pages/prepared_report.h"
#include "reports/progress.h"
#include "reports/template/filling.h"
#include "reports/template/report_template.h"

namespace {

constexpr std::pair<TReportStyle, QStringView> styleElements[] = {
    {rsBold, u"b"}, {rsItalic, u"i"}, {rsUnderline, u"u"}};

QString ExactNumbers(const std::vector<double>& numbers) {
    QStringList words;
    for (const double number : numbers) words << QString::number(number, 'g', QLocale::FloatingPointShortest);
    return words.join(u' ');
}

// What a template would read otherwise, brackets and blanks, goes as a literal.
QString TemplateText(const TReportRun& run) {
    if (run.Style & rsPageNumber) return u"[Page]"_s;
    if (run.Style & rsPageCount) return u"[TotalPages]"_s;
    if (!run.Text.isEmpty() && !run.Text.contains(u'[') && run.Text == run.Text.simplified()) return run.Text;
    return u"['"_s + QString(run.Text).replace(u'\'', u"''"_s) + u"']"_s;
}

class TSavedReportWriter {
public:
    TSavedReportWriter(const TPreparedReport& report, TReportProgress& progress)
        : report(*report.Filled), page(report.Page), progress(progress) {}

    QByteArray Write() {
        const QMarginsF mm = page.margins(QPageLayout::Millimeter);
        const QPageSize::PageSizeId paper = page.pageSize().id();
        xml.writeStartDocument();
        Begin(u"report");
        xml.writeAttribute(u"version"_s, u"1"_s);
        xml.writeAttribute(u"title"_s, report.Title);
        xml.writeAttribute(u"font"_s, report.Font);
        xml.writeAttribute(u"page"_s, QPageSize::key(paper == QPageSize::Custom ? QPageSize::A4 : paper) +
                                          (page.orientation() == QPageLayout::Landscape ? u" landscape"_s : QString()));
        xml.writeAttribute(u"margin"_s, ExactNumbers({mm.left(), mm.top(), mm.right(), mm.bottom()}));
        WritePart(u"header", report.Header);
        WritePart(u"body", report.Body);
        WritePart(u"footer", report.Footer);
        xml.writeEndDocument();
        if (xml.hasError()) throw EError(u"в отчете есть знаки, которые нельзя сохранить"_s);
        return bytes;
    }

private:
    void Begin(QStringView element) { xml.writeStartElement(element.toString()); }

    void WritePart(QStringView element, const std::vector<TReportRow>& rows) {
        Begin(element);
        for (const TReportRow& row : rows) {
            Enter(row.Table, row.Kind == rrHead);
            WriteRow(row);
            xml.writeCharacters(u"\n"_s);
            progress.Step(rpWriting, &row - rows.data(), qint64(rows.size()));
        }
        Enter(NoReportTable, false);
        xml.writeEndElement();
    }

    // Closes and opens what stands around rows.
    void Enter(int nextTable, bool isHead) {
        const bool isOther = nextTable != table;
        if (inHead && (isOther || !isHead)) xml.writeEndElement();
        if (isOther && table != NoReportTable) xml.writeEndElement();
        if (isOther && nextTable != NoReportTable) {
            Begin(u"table");
            xml.writeAttribute(u"widths"_s, ExactNumbers(report.Tables[size_t(nextTable)].Widths));
            if (!report.Tables[size_t(nextTable)].IsRuled) xml.writeAttribute(u"border"_s, u"0"_s);
        }
        if (isOther && isHead) Begin(u"thead");
        table = nextTable;
        inHead = isHead;
    }

    void WriteRow(const TReportRow& row) {
        if (row.Kind == rrPageBreak) return xml.writeEmptyElement(u"pagebreak"_s);
        const bool inTable = row.Table != NoReportTable;
        Begin(inTable ? u"tr" : row.Kind == rrHeading ? u"h1" : u"p");
        xml.writeAttribute(u"size"_s, ExactNumbers({row.Size}));
        for (const TReportCell& cell : row.Cells) inTable ? WriteCell(cell) : WriteText(cell);
        xml.writeEndElement();
    }

    void WriteCell(const TReportCell& cell) {
        Begin(u"td");
        if (cell.Span > 1) xml.writeAttribute(u"span"_s, QString::number(cell.Span));
        if (cell.Number) xml.writeAttribute(cell.IsMoment ? u"moment"_s : u"number"_s, ExactNumbers({*cell.Number}));
        WriteText(cell);
        xml.writeEndElement();
    }

    void WriteText(const TReportCell& cell) {
        if (cell.Alignment != Qt::AlignLeft)
            xml.writeAttribute(u"align"_s, cell.Alignment == Qt::AlignRight ? u"right"_s : u"center"_s);
        for (const TReportRun& run : cell.Runs) {
            for (const auto& [style, element] : styleElements)
                if (run.Style & style) Begin(element);
            xml.writeCharacters(TemplateText(run));
            for (const auto& [style, element] : styleElements)
                if (run.Style & style) xml.writeEndElement();
        }
    }

    const TFilledReport& report;
    const QPageLayout page;
    TReportProgress& progress;
    QByteArray bytes;
    QXmlStreamWriter xml{&bytes};
    int table = NoReportTable;
    bool inHead = false;
};

}  // namespace

QByteArray SavedReportBytes(const TPreparedReport& report, TReportProgress& progress) {
    return TSavedReportWriter(report, progress).Write();
}

std::shared_ptr<const TPreparedReport> ReadSavedReport(const QByteArray& bytes, TReportProgress& progress) {
    const TReportTemplate saved = ReadReportTemplate(bytes);
    if (!saved.Queries.empty()) throw EError(u"это шаблон, а не готовый отчет"_s);
    const TReportHandlers nobody;
    const auto filled = std::make_shared<const TFilledReport>(FillReport(saved, nobody, progress));
    return std::make_shared<const TPreparedReport>(filled, filled->Page, nobody, progress);
}
