#include "reports/output/printing.h"

#include <algorithm>
#include <numeric>

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/text.h"
#include "reports/pages/prepared_report.h"
#include "reports/progress.h"
#include "widgets/printers.h"

namespace {

// A printer with smaller paper than the report's gets the pages shrunk.
void PaintPages(const TPreparedReport& report, const std::vector<int>& pages, QPagedPaintDevice& device,
                QPainter& painter, TReportProgress& progress) {
    const QSizeF paper = device.pageLayout().fullRect(QPageLayout::Point).size() * ReportUnitsPerPoint;
    const double fit =
        std::min({1.0, paper.width() / report.PaperSize().width(), paper.height() / report.PaperSize().height()});
    painter.scale(fit * device.logicalDpiX() / ReportUnitsPerInch, fit * device.logicalDpiY() / ReportUnitsPerInch);
    for (size_t i = 0; i < pages.size(); ++i) {
        progress.Step(rpPrinting, qint64(i) + 1, qint64(pages.size()));
        if (i > 0 && !device.newPage()) throw EInOutError(u"Принтер не принял страницу"_s);
        report.PaintPage(painter, pages[i]);
    }
}

std::vector<int> PagesToPrint(const TPreparedReport& report, const QPrinter& printer) {
    std::vector<int> pages = AllPages(report);
    if (printer.printRange() == QPrinter::PageRange && !printer.pageRanges().isEmpty())
        std::erase_if(pages, [ranges = printer.pageRanges()](int page) { return !ranges.contains(page + 1); });
    if (pages.empty()) throw EError(u"в отчете нет таких страниц"_s);
    if (printer.pageOrder() == QPrinter::LastPageFirst) std::ranges::reverse(pages);
    if (printer.supportsMultipleCopies()) return pages;

    std::vector<int> copies;
    const size_t count = size_t(printer.copyCount());
    for (size_t i = 0; i < pages.size() * count; ++i)
        copies.push_back(pages[printer.collateCopies() ? i % pages.size() : i / count]);
    return copies;
}

}  // namespace

std::vector<int> AllPages(const TPreparedReport& report) {
    std::vector<int> pages(size_t(report.PageCount()));
    std::iota(pages.begin(), pages.end(), 0);
    return pages;
}

QByteArray ReportAsPdf(const TPreparedReport& report, const std::vector<int>& pages, TReportProgress& progress) {
    QBuffer bytes;
    bytes.open(QIODevice::WriteOnly);
    QPdfWriter pdf(&bytes);
    pdf.setTitle(report.Filled->Title);
    pdf.setResolution(int(ReportUnitsPerInch));
    pdf.setPageLayout({report.Page.pageSize(), report.Page.orientation(), QMarginsF()});
    QPainter painter(&pdf);
    PaintPages(report, pages, pdf, painter, progress);
    painter.end();
    return bytes.data();
}

void PrintReport(const TPreparedReport& report, const std::shared_ptr<QPrinter>& printer, TReportProgress& progress) {
    const std::vector<int> pages = PagesToPrint(report, *printer);
    // Qt would report success for a file that the disk had no room for.
    if (!printer->outputFileName().isEmpty())
        return WriteWholeFile(printer->outputFileName(), ReportAsPdf(report, pages, progress));

    printer->setDocName(report.Filled->Title);
    printer->setFullPage(true);
    printer->setPageSize(report.Page.pageSize());
    printer->setPageOrientation(report.Page.orientation());
    auto painter = std::make_shared<QPainter>();
    if (!painter->begin(printer.get())) throw EInOutError(Format(u"Печать не удалась: %s", printer->printerName()));
    try {
        PaintPages(report, pages, *printer, *painter, progress);
    } catch (...) {
        DropPrintJob(printer, std::move(painter));
        throw;
    }
    EndPrintJob(printer, std::move(painter));
}
