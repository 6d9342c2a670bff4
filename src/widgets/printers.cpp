#include "widgets/printers.h"

#include <atomic>
#include <future>
#include <sys/socket.h>
#include <thread>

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
#include <QtEndian>

#include "base/ask.h"
#include "base/errors.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/pattern.h"
#include "base/settings.h"
#include "widgets/waiting.h"

using namespace std::chrono_literals;

namespace {

const QString pdfPrinterName = u"Файл PDF"_s;
const QString noAnswer = u"Сервер печати не отвечает."_s;
constexpr auto patience = 4s;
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

std::atomic<int> openQuestions = 0;

template <class TWork>
auto StartAsking(TWork work) {
    std::packaged_task<std::invoke_result_t<TWork>()> task(std::move(work));
    auto answer = task.get_future();
    ++openQuestions;
    std::thread([task = std::move(task)]() mutable {
        task();
        task = {};
        --openQuestions;
    }).detach();
    return answer;
}

auto AskServer(auto work, const QString& ifSilent = {}) {
    auto answer = StartAsking(std::move(work));
    const TWaitEnd end = WaitInEvents([&] { return answer.wait_for(0s) == std::future_status::ready; }, patience);
    if (end == weProgramEnds) throw EAbort();
    if (end == weTimeIsUp) throw EInOutError(noAnswer + ifSilent);
    return answer.get();
}

// In the thread in which the painter has ended.
void CheckPrintJob(const QPrinter& printer) {
    constexpr int firstRefusal = 0x400;  // the statuses below it are kinds of success
    const bool isRefused = AskCups<int>("cupsLastError") >= firstRefusal;
    if (!isRefused && printer.printerState() != QPrinter::Error) return;
    const QString reason =
        isRefused ? u'\n' + QString::fromUtf8(AskCups<const char*>("cupsLastErrorString")) : QString();
    throw EInOutError(Format(u"Печать не удалась: %s%s", printer.printerName(), reason));
}

// What the system's address of the print server ends with: its path, or its port.
QByteArray ServerAddress() {
    const QByteArray name = AskCups<const char*>("cupsServer");
    const quint16 port = qToBigEndian(quint16(AskCups<int>("ippPort")));
    return name.startsWith('/') ? name : QByteArray(reinterpret_cast<const char*>(&port), sizeof port);
}

// The library waits minutes for an answer, but takes a question whose connection ends for failed.
void HangUp(const QByteArray& server) {
    for (const QString& open : QDir(u"/proc/self/fd"_s).entryList(QDir::Files | QDir::System)) {
        QByteArray address(qsizetype(sizeof(sa_family_t)) + server.size(), '\0');
        socklen_t size = socklen_t(address.size());
        const bool isConnected = getsockopt(open.toInt(), SOL_SOCKET, SO_PEERNAME, address.data(), &size) == 0;
        if (isConnected && address.endsWith(server)) shutdown(open.toInt(), SHUT_RDWR);
    }
}

}  // namespace

void EndPrintJob(std::shared_ptr<QPrinter> printer, std::shared_ptr<void> painter) {
    if (!printer->outputFileName().isEmpty()) return;  // which ends with the painter
    AskServer(
        [printer = std::move(printer), painter = std::move(painter)]() mutable {
            painter.reset();
            CheckPrintJob(*printer);
        },
        u"\nДокумент будет напечатан, если он ответит позже."_s);
}

// QPrinter::abort does nothing here, so the job asks for what every queue refuses: no page on a sheet.
void DropPrintJob(std::shared_ptr<QPrinter> printer, std::shared_ptr<void> painter) {
    constexpr auto cupsOptions = QPrintEngine::PrintEnginePropertyKey(0xFE00);
    printer->printEngine()->setProperty(cupsOptions, QStringList{u"number-up"_s, u"0"_s});
    StartAsking([printer = std::move(printer), painter = std::move(painter)]() mutable { painter.reset(); });
}

bool ArePrintersAsked() {
    return openQuestions > 0;
}

std::shared_ptr<QPrinter> NewPrinter() {
    return AskServer([] { return std::make_shared<QPrinter>(QPrinter::HighResolution); });
}

bool WarnOfPausedPrinter(const QString& printerName) {
    if (AskServer([printerName] { return QPrinterInfo::printerInfo(printerName).state(); }) != QPrinter::Error)
        return false;
    Ask(akWarning,
        u"На выбранном принтере приостановлена печать. Подождите до возобновления печати и повторите операцию, или выберите другой принтер."_s);
    return true;
}

int ExecPrintDialog(QPrintDialog& dialog) {
    std::atomic<bool> isSilent = false;
    std::atomic<int> beatsMissed = 0;
    QTimer heart;
    QObject::connect(&heart, &QTimer::timeout, &dialog, [&] {
        beatsMissed = 0;
        if (!isSilent) return;
        // One that stands before it would stay modal, and nobody would see it any more.
        for (QDialog* inner : dialog.findChildren<QDialog*>()) inner->reject();
        dialog.reject();
    });
    heart.start(1s);
    const std::jthread rescue([&, server = ServerAddress()](const std::stop_token& isOver) {
        constexpr auto beat = 20ms;
        for (; !isOver.stop_requested(); std::this_thread::sleep_for(beat)) {
            if (++beatsMissed <= patience / beat) continue;
            isSilent = true;  // the dialog knows its printer only in part now
            HangUp(server);
        }
    });
    const int result = dialog.exec();
    if (isSilent) throw EInOutError(noAnswer);
    return result;
}

QStringList PrinterNames() {
    QStringList names = AskServer(&QPrinterInfo::availablePrinterNames);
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
    const QString usual = AskServer(&QPrinterInfo::defaultPrinterName);
    for (const QString& wanted : {lastChosenPrinter, usual, names.last()})
        if (names.contains(wanted)) {
            Choose(wanted);
            break;
        }
}

// A new one, since the windows may be looking at the present one.
void TChosenPrinter::Choose(const QString& printerName) {
    printer = AskServer([printerName] {
        auto chosen = std::make_shared<QPrinter>(QPrinter::HighResolution);
        if (printerName == pdfPrinterName) {
            chosen->setOutputFormat(QPrinter::PdfFormat);
        } else {
            chosen->setPrinterName(printerName);
            chosen->setColorMode(QPrinterInfo::printerInfo(printerName).defaultColorMode());
        }
        return chosen;
    });
    lastChosenPrinter = printerName;
}

QString TChosenPrinter::Name() const {
    return printer->outputFormat() == QPrinter::PdfFormat ? pdfPrinterName : printer->printerName();
}

void TChosenPrinter::Setup(QWidget* parent) {
    const bool hasPdf = !PdfFolder().isEmpty();
    const QString offered = NewPdfName({}), former = Name();
    const QPageLayout page = printer->pageLayout();
    if (former == pdfPrinterName && QDir().mkpath(PdfFolder())) printer->setOutputFileName(offered);
    PrinterNames();  // the dialog would wait for a server that hangs
    QPrintDialog dialog(printer.get(), parent);
    dialog.setWindowTitle(u"Настройка принтера"_s);
    dialog.setOptions({});
    dialog.setOption(QAbstractPrintDialog::PrintToFile, hasPdf);
    for (const QDialogButtonBox* buttons : dialog.findChildren<QDialogButtonBox*>())
        if (QPushButton* ok = buttons->button(QDialogButtonBox::Ok)) ok->setText(u"OK"_s);  // it prints nothing
    if (ExecPrintDialog(dialog) != QDialog::Accepted) {
        if (Name() == former) return;
        Choose(former);  // Qt has taken the one that was looked at
        printer->setPageLayout(page);
        return;
    }
    namedFile = printer->outputFileName() == offered ? QString() : printer->outputFileName();
    lastChosenPrinter = Name();
}

bool TChosenPrinter::IsPaused() const {
    return Name() != pdfPrinterName && WarnOfPausedPrinter(Name());
}

QString TChosenPrinter::Print(const QString& title, const std::function<void(const std::shared_ptr<QPrinter>&)>& draw) {
    QString fileName;
    if (Name() == pdfPrinterName) fileName = namedFile.isEmpty() ? NewPdfName(title) : std::exchange(namedFile, {});
    printer->setDocName(title);
    if (!fileName.isEmpty()) {
        QDir().mkpath(PdfFolder());
        printer->setOutputFileName(fileName);
    }
    try {
        draw(printer);
        if (!fileName.isEmpty()) CheckPdfFile(fileName);
    } catch (...) {
        if (!fileName.isEmpty()) QFile::remove(fileName);
        throw;
    }
    return fileName;
}
