#include "reports/output/report_export.h"

#include <algorithm>
#include <filesystem>
#include <numeric>

#include <QBuffer>
#include <QDir>
#include <QImageWriter>
#include <QPainter>
#include <QTemporaryDir>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/text.h"
#include "grid/export/table_export.h"
#include "reports/output/printing.h"
#include "reports/output/saved_report.h"
#include "reports/pages/prepared_report.h"
#include "reports/progress.h"

namespace {

constexpr double screenPixelsPerInch = 96, picturePixelsPerInch = 150, inchesPerMeter = 39.37;
constexpr int jpegQuality = 90, tiffLzw = 1;

// Those of the table with the most columns: the other programs know one set of columns for a document.
std::vector<int> ExportWidths(const TPreparedReport& report) {
    std::vector<double> shares{1};
    for (const TReportTable& table : report.Filled->Tables)
        if (table.Widths.size() > shares.size()) shares = table.Widths;
    const double scale = report.Page.paintRect(QPageLayout::Inch).width() * screenPixelsPerInch /
                         std::reduce(shares.begin(), shares.end());
    std::vector<int> widths;
    for (const double share : shares) widths.push_back(int(share * scale));
    return widths;
}

// A sheet writes every moment in full, and shows only "###" where that does not fit.
void WidenMomentColumns(const std::vector<TReportRow>& rows, std::vector<int>& widths) {
    constexpr int momentPixels = 150;
    for (const TReportRow& row : rows) {
        size_t column = 0;
        for (const TReportCell& cell : row.Cells) {
            if (cell.IsMoment) widths[column] = std::max(widths[column], momentPixels);
            column += size_t(cell.Span);
        }
    }
}

TExportRow ExportRow(const TReportRow& from) {
    constexpr TDateTime firstDate = 366;  // below it a moment is a time of day or a duration, and stays a text
    TExportRow row{{}, from.Kind == rrHead ? erHead : from.Kind == rrBody ? erBody : erParagraph};
    for (const TReportCell& cell : from.Cells) {
        TExportCell& to = row.Cells.emplace_back(TExportCell{cell.Text(), cell.Alignment, cell.Span});
        if (!cell.IsMoment) to.Number = cell.Number;
        if (cell.IsMoment && cell.Number >= firstDate) to.Moment = cell.Number;
    }
    return row;
}

void WriteAsTable(const TPreparedReport& report, TExportFormat format, const QString& fileName,
                  TReportProgress& progress) {
    const std::vector<TReportRow>& rows = report.Filled->Body;
    const auto row = [&](int i) {
        progress.Step(rpWriting, i, qint64(rows.size()));
        return ExportRow(rows[size_t(i)]);
    };
    std::vector<int> widths = ExportWidths(report);
    if (format == efSheet) WidenMomentColumns(rows, widths);
    ExportTable({report.Filled->Title, widths, int(rows.size()), row}, format, fileName);
}

QByteArray PagePicture(const TPreparedReport& report, int page, const QByteArray& format) {
    constexpr double scale = picturePixelsPerInch / ReportUnitsPerInch;
    QImage image((report.PaperSize() * scale).toSize(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(scale, scale);
    report.PaintPage(painter, page);
    painter.end();
    image.convertTo(QImage::Format_Grayscale8);
    image.setDotsPerMeterX(qRound(picturePixelsPerInch * inchesPerMeter));
    image.setDotsPerMeterY(image.dotsPerMeterX());

    QBuffer bytes;
    QImageWriter writer(&bytes, format);
    writer.setQuality(jpegQuality);
    writer.setCompression(tiffLzw);
    if (!writer.write(image)) throw EInOutError(Format(u"Не удалось создать рисунок: %s", writer.errorString()));
    return bytes.data();
}

// The pages gather in a folder beside their place, and move there only when all are written.
void WriteAsPictures(const TPreparedReport& report, const QString& fileName, TReportProgress& progress) {
    const QFileInfo file(fileName);
    const QTemporaryDir gathering(file.dir().filePath(u".report-XXXXXX"_s));
    if (!gathering.isValid()) throw EInOutError(Format(u"%s: %s", fileName, gathering.errorString()));
    QStringList names;
    for (const int page : AllPages(report)) {
        progress.Step(rpWriting, page, report.PageCount());
        names << (report.PageCount() == 1 ? file.fileName()
                                          : Format(u"%s-%d.%s", file.completeBaseName(), page + 1, file.suffix()));
        WriteWholeFile(gathering.filePath(names.back()), PagePicture(report, page, file.suffix().toLower().toLatin1()));
    }
    for (const QString& name : names) {
        std::error_code error;
        std::filesystem::rename(QFile::encodeName(gathering.filePath(name)).data(),
                                QFile::encodeName(file.dir().filePath(name)).data(), error);
        if (error) throw EInOutError(Format(u"%s: %s", name, qt_error_string(error.value())));
    }
}

void WriteAsPdf(const TPreparedReport& report, const QString& fileName, TReportProgress& progress) {
    WriteWholeFile(fileName, ReportAsPdf(report, AllPages(report), progress));
}

void WriteAsSaved(const TPreparedReport& report, const QString& fileName, TReportProgress& progress) {
    WriteWholeFile(fileName, SavedReportBytes(report, progress));
}

struct TReportFileKind {
    QString Caption, Extension;
    std::function<void(const TPreparedReport&, const QString&, TReportProgress&)> Write;
    QString LongExtension = {};  // another spelling of the same

    QString Filter() const {
        return Caption + (LongExtension.isEmpty() ? Format(u" (*.%s)", Extension)
                                                  : Format(u" (*.%s *.%s)", Extension, LongExtension));
    }
    bool Has(const QString& extension) const {
        return SameText(Extension, extension) || (!extension.isEmpty() && SameText(LongExtension, extension));
    }
};

std::vector<TReportFileKind> AllFileKinds() {
    std::vector<TReportFileKind> kinds{{u"Документ PDF"_s, u"pdf"_s, WriteAsPdf}};
    for (int i = 0; i < ExportFormatCount; ++i) {
        const auto format = TExportFormat(i);
        const auto write = [format](const TPreparedReport& report, const QString& name, TReportProgress& progress) {
            WriteAsTable(report, format, name, progress);
        };
        kinds.push_back(
            {ExportCaption(format), ExportExtension(format), write, format == efHtml ? u"html"_s : QString()});
    }
    kinds.push_back({u"Рисунки JPEG"_s, u"jpg"_s, WriteAsPictures, u"jpeg"_s});
    kinds.push_back({u"Рисунки TIFF"_s, u"tif"_s, WriteAsPictures, u"tiff"_s});
    kinds.push_back({u"Готовый отчет"_s, u"frp"_s, WriteAsSaved});
    return kinds;
}

}  // namespace

QStringList ReportFileKinds() {
    QStringList filters;
    for (const TReportFileKind& kind : AllFileKinds()) filters << kind.Filter();
    return filters;
}

QString SavedReportKind() {
    return AllFileKinds().back().Filter();
}

void ExportReport(const TPreparedReport& report, const QString& fileName, TReportProgress& progress) {
    for (const TReportFileKind& kind : AllFileKinds())
        if (kind.Has(QFileInfo(fileName).suffix())) return kind.Write(report, fileName, progress);
    throw EError(Format(u"неизвестный тип файла: %s", fileName));
}
