#include "reports/windows/preview_window.h"

#include <algorithm>

#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrinter>
#include <QScreen>
#include <QScrollBar>
#include <QStatusBar>
#include <QToolBar>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/text.h"
#include "grid/dialogs/dialogs.h"
#include "reports/output/printing.h"
#include "reports/output/report_export.h"
#include "reports/output/saved_report.h"
#include "reports/pages/prepared_report.h"
#include "reports/progress.h"
#include "reports/windows/pages_view.h"
#include "widgets/dialogs_on_top.h"
#include "widgets/icon.h"
#include "widgets/placement.h"
#include "widgets/printers.h"

namespace {

QString lastReportFolder = QDir::homePath();

// A report taken from a file has that file's path for its title.
QString OfferedFileName(const TPreparedReport& report) {
    QString name = QFileInfo(report.Filled->Title).fileName();
    if (name.endsWith(u".frf", Qt::CaseInsensitive)) name = QFileInfo(name).completeBaseName();
    return QDir(lastReportFolder).filePath(name.isEmpty() ? u"Отчет"_s : name.replace(u'.', u'-'));
}

// Only then is the printer's page the operator's choice: otherwise the dialog has put the printer's own defaults there.
bool HasConfirmedProperties(const QPrintDialog& dialog) {
    return std::ranges::any_of(dialog.findChildren<QDialog*>(), [](const QDialog* inner) {
        return inner->inherits("QPrintPropertiesDialog") && inner->result() == QDialog::Accepted;
    });
}

}  // namespace

TReportPreview::TReportPreview(TReport::TPrepared report, TPreviewButtons buttons, int copies)
    : View(new TReportPagesView), copies(copies) {
    setWindowIcon(NamedIcon("system/reports"));
    setContextMenuPolicy(Qt::NoContextMenu);
    setCentralWidget(View);
    BuildToolBar(buttons);
    statusBar()->addWidget(new QLabel);
    View->OnMove = [this] { ShowPlace(); };
    View->ShowReport(std::move(report));
    View->setFocus();

    constexpr int besidePaper = 80;
    const QSize desk = screen()->availableSize() * 0.9;
    const int paperWidth = int(View->Report()->PaperSize().width() * logicalDpiX() / ReportUnitsPerInch);
    resize(std::min(std::max(paperWidth + besidePaper, sizeHint().width()), desk.width()), desk.height());
    CenterOnScreen(*this);
    TDialogsOnTop::OnTopWhileActive(*this);
    connect(qApp, &QCoreApplication::aboutToQuit, this, &QWidget::close);
}

void TReportPreview::BuildToolBar(TPreviewButtons buttons) {
    const struct {
        TPreviewButton Button;
        const char* Icon;
        QString Caption;
        QKeySequence Key;
        void (TReportPreview::*Command)();
    } commands[] = {
        {pbLoad, "open", u"Открыть"_s, QKeySequence::Open, &TReportPreview::Load},
        {pbSave, "save", u"Сохранить"_s, QKeySequence::Save, &TReportPreview::Save},
        {pbPrint, "system/print", u"Печать"_s, QKeySequence::Print, &TReportPreview::Print},
        {pbPageSetup, "sliders", u"Страница"_s, {}, &TReportPreview::SetUpPage},
        {pbFind, "system/search", u"Найти"_s, QKeySequence::Find, &TReportPreview::Find},
        {pbHelp, "system/about", u"Справка"_s, Qt::Key_F1, &TReportPreview::Help},
        {pbExit, "system/close", u"Закрыть"_s, Qt::Key_Escape, &TReportPreview::Exit},
    };
    QToolBar* bar = addToolBar(QString());
    bar->setMovable(false);
    bar->setIconSize({16, 16});
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    if (buttons.Has(pbZoom)) bar->addWidget(NewZoomBox());
    for (const auto& c : commands) {
        if (!buttons.Has(c.Button)) continue;
        if (c.Button == pbFind) {
            sought = new QLineEdit;
            sought->setPlaceholderText(u"Текст для поиска"_s);
            connect(sought, &QLineEdit::returnPressed, this, &TReportPreview::Find);
            bar->addWidget(sought);
        }
        bar->addAction(NamedIcon(c.Icon), c.Caption, c.Key, this, [this, command = c.Command] { Perform(command); });
    }
}

QWidget* TReportPreview::NewZoomBox() {
    auto* box = new QComboBox;
    box->setFocusPolicy(Qt::TabFocus);  // the arrows go on scrolling after a choice
    for (const int percent : {200, 150, 100, 75, 50, 25}) box->addItem(Format(u"%d%%", percent), percent / 100.0);
    box->addItem(u"По ширине"_s, TReportPagesView::FitWidth);
    box->addItem(u"Вся страница"_s, TReportPagesView::FitPage);
    box->setCurrentIndex(box->findData(1.0));
    connect(box, &QComboBox::currentIndexChanged, this, [=, this] { View->SetZoom(box->currentData().toDouble()); });
    return box;
}

void TReportPreview::ShowPlace() {
    const TPreparedReport& report = *View->Report();
    const QString& title = report.Filled->Title;
    setWindowTitle(title.isEmpty() ? u"Просмотр отчета"_s : u"Просмотр отчета - "_s + title);
    statusBar()->findChild<QLabel*>()->setText(
        Format(u"Страница %d из %d", View->CurrentPage() + 1, report.PageCount()));
}

// A command serves events, and the window may be closed by one of them: it is freed only afterwards.
void TReportPreview::Perform(void (TReportPreview::*command)()) {
    if (command == &TReportPreview::Exit) return Exit();  // also amid another command, which that cancels
    if (TReportProgress::MustWait() || isPerforming) return;
    isPerforming = true;
    GuardedReport([&] { (this->*command)(); });
    isPerforming = false;
    if (!life) deleteLater();
}

void TReportPreview::closeEvent(QCloseEvent*) {
    life.reset();
    if (!isPerforming) deleteLater();
}

// The pages turn also while the keyboard is in the line of the search.
void TReportPreview::keyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_PageUp) View->verticalScrollBar()->triggerAction(QScrollBar::SliderPageStepSub);
    if (e->key() == Qt::Key_PageDown) View->verticalScrollBar()->triggerAction(QScrollBar::SliderPageStepAdd);
}

void TReportPreview::Load() {
    const QString fileName = AskToOpen(this, u"Открыть готовый отчет"_s, lastReportFolder, {SavedReportKind()}).Name;
    if (fileName.isEmpty()) return;
    lastReportFolder = QFileInfo(fileName).path();
    TReportProgress progress(true, life);
    View->ShowReport(ReadSavedReport(ReadWholeFile(fileName), progress));
    View->GoToPage(0);
}

void TReportPreview::Save() {
    const TPreparedReport& report = *View->Report();
    const QString fileName = AskToSave(this, u"Сохранить отчет"_s, OfferedFileName(report), ReportFileKinds()).Name;
    if (fileName.isEmpty()) return;
    lastReportFolder = QFileInfo(fileName).path();
    TReportProgress progress(true, life);
    ExportReport(report, fileName, progress);
}

void TReportPreview::Print() {
    const QString fileName = OfferedFileName(*View->Report());
    const std::shared_ptr<QPrinter> printer = NewPrinter();
    printer->setPageLayout(View->Report()->Page);
    printer->setCopyCount(copies);
    printer->setCollateCopies(true);
    printer->setDocName(QFileInfo(fileName).fileName());
    if (printer->outputFormat() == QPrinter::PdfFormat) printer->setOutputFileName(fileName + u".pdf"_s);
    QPrintDialog dialog(printer.get(), this);
    dialog.setMinMax(1, View->Report()->PageCount());
    OfferPdfPrinter(dialog, printer->docName());
    if (ExecPrintDialog(dialog) != QDialog::Accepted) return;
    if (printer->outputFileName().isEmpty() && WarnOfPausedPrinter(printer->printerName())) return;
    if (HasConfirmedProperties(dialog)) TakePage(printer->pageLayout());
    TReportProgress progress(true, life);
    PrintReport(*View->Report(), printer, progress);
}

void TReportPreview::SetUpPage() {
    const std::shared_ptr<QPrinter> printer = NewPrinter();
    printer->setOutputFormat(QPrinter::PdfFormat);  // which takes any paper
    printer->setPageLayout(View->Report()->Page);
    if (QPageSetupDialog(printer.get(), this).exec() == QDialog::Accepted) TakePage(printer->pageLayout());
}

void TReportPreview::TakePage(const QPageLayout& page) {
    TReportProgress progress(true, life);
    View->ShowReport(std::make_shared<TPreparedReport>(View->Report()->Filled, page, TReportHandlers(), progress));
}

void TReportPreview::Find() {
    constexpr int noticeMs = 3000;
    sought->setFocus();
    sought->selectAll();
    statusBar()->clearMessage();
    if (!sought->text().isEmpty() && !View->FindNext(sought->text()))
        statusBar()->showMessage(u"Текст не найден"_s, noticeMs);
}

void TReportPreview::Help() {
    Ask(akInfo,
        u"PageUp, PageDown, Home, End - листать\nCtrl+F - найти, Enter - найти далее\nCtrl+P - печать\n"
        u"Ctrl+S - сохранить, Ctrl+O - открыть готовый отчет\nEsc - закрыть"_s);
}

TReportPreview& ShowReportPreview(TReport::TPrepared report, TPreviewButtons buttons, int copies) {
    auto* preview = new TReportPreview(std::move(report), buttons, copies);
    preview->show();
    preview->activateWindow();
    return *preview;
}
