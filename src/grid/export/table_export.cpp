#include "grid/export/table_export.h"

#include "base/disk_file.h"
#include "base/format.h"
#include "base/text.h"
#include "grid/export/writers.h"

namespace {

constexpr struct {
    QStringView Caption, Extension;
    QByteArray (*Write)(const TExportTable&);
} exportFormats[ExportFormatCount] = {
    {u"Электронная таблица MS Excel", u"xlsx", TableAsSheet},
    {u"Текст в формате RTF", u"rtf", TableAsRtf},
    {u"Текст", u"txt", TableAsText},
    {u"Форматированный текст", u"csv", TableAsCsv},
    {u"Web-страница", u"htm", TableAsHtml},
};

}  // namespace

QString ExportCaption(TExportFormat format) {
    return exportFormats[format].Caption.toString();
}

QString ExportExtension(TExportFormat format) {
    return exportFormats[format].Extension.toString();
}

QString ExportFileKind(TExportFormat format) {
    return Format(u"%s (*.%s)", ExportCaption(format), ExportExtension(format));
}

void ExportTable(const TExportTable& table, TExportFormat format, const QString& fileName) {
    WriteWholeFile(fileName, exportFormats[format].Write(table));
}

void TTextFileBytes::Append(QStringView text) {
    if (!isUtf8) {
        const QByteArray ansi = To1251(text);
        if (Equals1251(text, ansi)) {
            Bytes += ansi;
            return;
        }
        Bytes = "\xEF\xBB\xBF" + From1251(Bytes).toUtf8();
        isUtf8 = true;
    }
    Bytes += text.toUtf8();
}

QByteArray TextFileBytes(const QString& text) {
    TTextFileBytes file;
    file.Append(text);
    return file.Bytes;
}
