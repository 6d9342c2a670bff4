// The printers of this machine. Beside those of the system there is one that writes PDF files, when the machine's
// settings name a folder for them: the value PdfFolder below "SOFTWARE\Velkor\Printers".
#pragma once

#include <functional>

#include <QPrinter>

class QPrintDialog;

QStringList PrinterNames();
// Qt's print dialog has a printer for files of its own: it becomes the one of this machine, with its folder.
void OfferPdfPrinter(QPrintDialog& dialog, const QString& title);

// Qt hands a document to the system when its painter ends, however the painting went, and keeps the answer to itself.
void DropPrintJob(QPrinter& printer);         // before the painter ends: the pages so far are not printed
void CheckPrintJob(const QPrinter& printer);  // right after it has ended: throws when the system has refused them

// The printer of one window. The next window begins with the one that was chosen last.
class TChosenPrinter {
public:
    TChosenPrinter();  // throws when the machine has none

    QPrinter Printer{QPrinter::HighResolution};

    const QString& Name() const { return name; }
    void Choose(const QString& printerName);
    void Setup(QWidget* parent);  // the system's dialog, in which another printer may be chosen
    bool IsColor() const { return Printer.colorMode() == QPrinter::Color; }
    bool IsPaused() const;

    // One document: draw opens its painter on the printer. Gives the name of the PDF file, if one was written. Throws
    // when the printer refuses.
    QString Print(const QString& title, const std::function<void(QPrinter&)>& draw);

private:
    QString name;
    QString namedFile;  // in the setup dialog, for the next document
};
