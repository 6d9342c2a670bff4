#include "widgets/printers.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QLibrary>
#include <QLineEdit>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinterInfo>
#include <QPushButton>
#include <QRegularExpression>
#include <QTimer>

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

// Qt says nothing of a full disk, but a whole PDF file ends with its mark.
void CheckPdfFile(const QString& fileName) {
    constexpr int tail = 16;
    QFile file(fileName);
    if (file.open(QIODevice::ReadOnly) && file.size() >= tail && file.seek(file.size() - tail) &&
        file.readAll().contains("%%EOF"))
        return;
    throw EInOutError(Format(u"Печать не удалась: %s", fileName));
}

// Qt's plug-in for the system's printers has loaded the library; a machine without printers need not have it.
template <class TResult>
TResult AskCups(const char* function) {
    const auto ask = reinterpret_cast<TResult (*)()>(QLibrary::resolve(u"cups"_s, 2, function));
    return ask ? ask() : TResult();
}

}  // namespace

// QPrinter::abort does nothing here, so the job asks for what every queue refuses: no page on a sheet.
void DropPrintJob(QPrinter& printer) {
    constexpr auto cupsOptions = QPrintEngine::PrintEnginePropertyKey(0xFE00);
    printer.printEngine()->setProperty(cupsOptions, QStringList{u"number-up"_s, u"0"_s});
}

void CheckPrintJob(const QPrinter& printer) {
    constexpr int firstRefusal = 0x400;  // the statuses below it are kinds of success
    const bool isRefused = AskCups<int>("cupsLastError") >= firstRefusal;
    if (!isRefused && printer.printerState() != QPrinter::Error) return;
    const QString reason =
        isRefused ? u'\n' + QString::fromUtf8(AskCups<const char*>("cupsLastErrorString")) : QString();
    throw EInOutError(Format(u"Печать не удалась: %s%s", printer.printerName(), reason));
}

QStringList PrinterNames() {
    QStringList names = QPrinterInfo::availablePrinterNames();
    if (!PdfFolder().isEmpty()) names << pdfPrinterName;
    return names;
}

void OfferPdfPrinter(QPrintDialog& dialog, const QString& title) {
    auto* printers = dialog.findChild<QComboBox*>(u"printers"_s);
    auto* fileName = dialog.findChild<QLineEdit*>(u"filename"_s);
    if (PdfFolder().isEmpty() || !printers || !fileName || !QDir().mkpath(PdfFolder())) return;
    fileName->setText(NewPdfName(title));
    // It enters the list only when the dialog is shown.
    QTimer::singleShot(0, printers, [printers] { printers->setItemText(printers->count() - 1, pdfPrinterName); });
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
        fileName.isEmpty() ? CheckPrintJob(Printer) : CheckPdfFile(fileName);
    } catch (...) {
        if (!fileName.isEmpty()) QFile::remove(fileName);
        throw;
    }
    return fileName;
}
