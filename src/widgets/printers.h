// The printers of this machine. Beside those of the system there is one that writes PDF files, when the machine's
// settings name a folder for them: the value PdfFolder below "SOFTWARE\Velkor\Printers".
//
// A print server may hang, and Qt and the system's library wait for it without end. So whatever asks it runs in a
// thread, for which these functions wait some seconds (widgets/waiting.h) before they throw. Nobody joins that thread.
#pragma once

#include <functional>
#include <memory>

#include <QPrinter>

class QPrintDialog;

QStringList PrinterNames();
std::shared_ptr<QPrinter> NewPrinter();  // the default one; a QPrinter made in the window thread would ask there
bool WarnOfPausedPrinter(const QString& printerName);  // True when its queue is held: the paper would not come

// Qt's dialog itself asks the print server, in the windows' thread, about each printer that is chosen in it. So whoever
// waits there for some seconds is freed, and the dialog closes.
int ExecPrintDialog(QPrintDialog& dialog);
// Qt's print dialog has a printer for files of its own: it becomes the one of this machine, with its folder.
void OfferPdfPrinter(QPrintDialog& dialog, const QString& title);

// Qt hands a document to the system when its painter ends, however the painting went, and keeps the answer to itself.
// So the painter, or what holds it, is given away here.
void EndPrintJob(std::shared_ptr<QPrinter> printer, std::shared_ptr<void> painter);   // throws when it is refused
void DropPrintJob(std::shared_ptr<QPrinter> printer, std::shared_ptr<void> painter);  // the pages so far aren't printed

bool ArePrintersAsked();  // at the program's end: a thread that hangs in a library would hold the exit too

// The printer of one window. The next window begins with the one that was chosen last.
class TChosenPrinter {
public:
    TChosenPrinter();  // throws when the machine has none

    QPrinter& Printer() const { return *printer; }
    QString Name() const;
    void Choose(const QString& printerName);
    void Setup(QWidget* parent);  // the system's dialog, in which another printer may be chosen
    bool IsColor() const { return printer->colorMode() == QPrinter::Color; }
    bool IsPaused() const;  // and somebody has been told

    // One document: draw opens its painter on the printer, and ends the job. Gives the name of the PDF file, if one was
    // written. Throws when the printer refuses.
    QString Print(const QString& title, const std::function<void(const std::shared_ptr<QPrinter>&)>& draw);

private:
    std::shared_ptr<QPrinter> printer;
    QString namedFile;  // in the setup dialog, for the next document
};
