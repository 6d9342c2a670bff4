#include "widgets/printers.h"

#include <QDialogButtonBox>
#include <QDir>
#include <QPrintDialog>
#include <QPrinterInfo>
#include <QPushButton>
#include <QRegularExpression>

#include "base/errors.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/pattern.h"
#include "base/settings.h"

namespace {

const QString pdfPrinterName = u"Файл PDF"_s;
QString lastChosenPrinter;

QString PdfFolder() {
    const QString folder = MachineSettings(u"SOFTWARE\\Velkor\\Printers").GetStr(u"PdfFolder");
    return folder.isEmpty() ? folder : ResolvePath(folder);
}

// The title comes from a project, and must not lead out of the folder.
QString NewPdfName(QString title) {
    static const QRegularExpression unfit(u"[^\\w ()-]+"_s, QRegularExpression::UseUnicodePropertiesOption);
    const QString stem = QDir(PdfFolder())
                             .filePath(FormatDateTime(u"yyyy-mm-dd hh-nn-ss ", Now()) +
                                       title.replace(unfit, u" "_s).simplified().left(80));
    QString fileName = stem + u".pdf"_s;
    for (int n = 2; QFile::exists(fileName); ++n) fileName = Format(u"%s %d.pdf", stem, n);
    return fileName;
}

}  // namespace

QStringList PrinterNames() {
    QStringList names = QPrinterInfo::availablePrinterNames();
    if (!PdfFolder().isEmpty()) names << pdfPrinterName;
    return names;
}

TChosenPrinter::TChosenPrinter() {
    const QStringList names = PrinterNames();
    if (names.isEmpty())
        throw EError(u"В системе нет принтера по умолчанию.\nИспользуйте Панель Управления для установки принтера."_s);
    for (const QString& wanted : {lastChosenPrinter, QPrinterInfo::defaultPrinterName(), names.last()})
        if (names.contains(wanted)) {
            Choose(wanted);
            break;
        }
}

void TChosenPrinter::Choose(const QString& printerName) {
    lastChosenPrinter = name = printerName;
    if (name == pdfPrinterName) return Printer.setOutputFormat(QPrinter::PdfFormat);
    Printer.setOutputFileName({});
    Printer.setPrinterName(name);
    Printer.setColorMode(QPrinterInfo::printerInfo(name).defaultColorMode());
}

void TChosenPrinter::Setup(QWidget* parent) {
    const bool hasPdf = !PdfFolder().isEmpty();
    const QString offered = NewPdfName({});
    if (name == pdfPrinterName && QDir().mkpath(PdfFolder())) Printer.setOutputFileName(offered);
    QPrintDialog dialog(&Printer, parent);
    dialog.setWindowTitle(u"Настройка принтера"_s);
    dialog.setOptions({});
    dialog.setOption(QAbstractPrintDialog::PrintToFile, hasPdf);
    for (const QDialogButtonBox* buttons : dialog.findChildren<QDialogButtonBox*>())
        if (QPushButton* ok = buttons->button(QDialogButtonBox::Ok)) ok->setText(u"OK"_s);  // it prints nothing
    if (dialog.exec() != QDialog::Accepted) return;
    namedFile = Printer.outputFileName() == offered ? QString() : Printer.outputFileName();
    lastChosenPrinter = name = Printer.outputFormat() == QPrinter::PdfFormat ? pdfPrinterName : Printer.printerName();
}

bool TChosenPrinter::IsPaused() const {
    return name != pdfPrinterName && QPrinterInfo::printerInfo(name).state() == QPrinter::Error;
}

QString TChosenPrinter::Print(const QString& title, const std::function<void(QPrinter&)>& draw) {
    QString fileName;
    if (name == pdfPrinterName) fileName = namedFile.isEmpty() ? NewPdfName(title) : std::exchange(namedFile, {});
    Printer.setDocName(title);
    if (!fileName.isEmpty()) {
        QDir().mkpath(PdfFolder());
        Printer.setOutputFileName(fileName);
    }
    try {
        draw(Printer);
        // Qt says nothing of a full disk, but a whole PDF file ends with its mark.
        QFile file(fileName);
        const bool failed = fileName.isEmpty() ? Printer.printerState() == QPrinter::Error
                                               : !file.open(QIODevice::ReadOnly) || file.size() < 16 ||
                                                     !file.seek(file.size() - 16) || !file.readAll().contains("%%EOF");
        if (failed) throw EInOutError(Format(u"Печать не удалась: %s", fileName.isEmpty() ? name : fileName));
    } catch (...) {
        Printer.abort();
        if (!fileName.isEmpty()) QFile::remove(fileName);
        throw;
    }
    return fileName;
}
