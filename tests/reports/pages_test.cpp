// How a report is cut into pages, and what becomes of them in files, on paper and in the preview.
#include <csignal>
#include <sys/resource.h>

#include <QAbstractButton>
#include <QAction>
#include <QDeadlineTimer>
#include <QDir>
#include <QImage>
#include <QLibrary>
#include <QLineEdit>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <QProcess>
#include <QScopeGuard>
#include <QTimer>
#include <QToolBar>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/settings.h"
#include "reports/output/printing.h"
#include "reports/output/saved_report.h"
#include "reports/progress.h"
#include "reports/report_desk.h"
#include "reports/windows/pages_view.h"
#include "reports/windows/preview_window.h"
#include "support/silent_print_server.h"
#include "widgets/printers.h"

namespace {

using Pages = TReportDesk;

QStringList PdfPages(const QString& fileName) {
    QProcess reader;
    reader.start(u"pdftotext"_s, {u"-layout"_s, fileName, u"-"_s});
    EXPECT_TRUE(reader.waitForFinished(60'000));
    QStringList pages = QString::fromUtf8(reader.readAll()).split(u'\f', Qt::SkipEmptyParts);
    for (QString& page : pages) page = page.simplified();
    return pages;
}

TEST_F(Pages, EachHasTheHeadAndItsNumberAndNoRowIsLost) {
    QString events;
    report.OnBeginDoc = [&] { events += u'{'; };
    report.OnEndDoc = [&] { events += u'}'; };
    report.OnBeginPage = [&](int page) { events += Format(u"(%d", page); };
    report.OnEndPage = [&](int page) { events += Format(u"%d)", page); };
    LoadNumbers(120);
    report.Export(folder.filePath(u"a.pdf"_s));
    EXPECT_EQ(events, u"{(11)(22)(33)}");

    const QStringList pages = PdfPages(folder.filePath(u"a.pdf"_s));
    ASSERT_EQ(pages.size(), 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(pages[i].startsWith(u"Номер") && pages[i].endsWith(Format(u"Лист %d из 3", i + 1))) << pages[i];
    for (int i = 1; i <= 120; ++i) EXPECT_EQ(pages.join(u' ').count(Format(u"строка %d.", i)), 1) << i;
}

TEST_F(Pages, ARowHigherThanAPageGoesOnBelowTheHeadOfTheNext) {
    QString words;
    for (int i = 1; i <= 1500; ++i) words += Format(u"w%d. ", i);
    params.Set(u"Long"_s, words);
    Load(
        uR"(<body><table widths="1 1"><thead><tr><td>Шапка</td></tr></thead>
             <tr><td>Один</td><td>[Long]</td></tr></table><pagebreak/><pagebreak/><p>Конец</p><pagebreak/></body>)"_s);
    const TReport::TPrepared prepared = report.Prepare();
    for (int page = 0; page < prepared->PageCount(); ++page)
        EXPECT_LE(prepared->RectOf(prepared->BodyOf(page).back()).bottom(),
                  prepared->Page.paintRect(QPageLayout::Point).bottom() * ReportUnitsPerPoint + 1);

    report.Export(folder.filePath(u"a.pdf"_s));
    QStringList pages = PdfPages(folder.filePath(u"a.pdf"_s));
    ASSERT_EQ(pages.size(), prepared->PageCount());
    ASSERT_GT(pages.size(), 3);
    EXPECT_EQ(pages.takeLast(), u"Конец");
    for (QString& page : pages) {
        EXPECT_TRUE(page.startsWith(u"Шапка ")) << page;
        page.remove(u"Шапка "_s);
    }
    EXPECT_EQ(pages.join(u' '), u"Один "_s + words.trimmed());
}

TEST_F(Pages, ASavedReportComesBackAsItWas) {
    params.Set(u"Odd"_s, u"  [Page] <i>'a'\r\n\x01 b "_s);
    report.LoadTemplate(R"(<report page="A5 landscape" margin="5 6 7 8" size="9"><header>[Page]/[TotalPages]</header>
        <body><h2 align="center">Итог <i>[Odd]</i></h2><p/><pagebreak/>
          <table widths="1 2 3" border="0"><thead><tr><td span="2">a</td></tr></thead>
            <tr size="7"><td align="right">[0.125|0.0]</td><td>[ENCODEDATE(2005, 1, 10)]</td></tr></table>
          <table widths="1"><tr><td><u>b</u></td></tr></table></body></report>)");
    const TReport::TPrepared first = report.Prepare();
    TReportProgress progress;
    const QByteArray saved = SavedReportBytes(*first, progress);
    const TReport::TPrepared second = ReadSavedReport(saved, progress);
    EXPECT_EQ(RowsText(second->Filled->Body), RowsText(first->Filled->Body));
    EXPECT_EQ(second->Page, first->Page);
    EXPECT_EQ(second->PageCount(), 2);
    EXPECT_EQ(second->Filled->Body[4].Cells[0].Number, 0.125);
    EXPECT_EQ(SavedReportBytes(*second, progress), saved);
}

TEST_F(Pages, AreWrittenAsTablesAndAsPictures) {
    Load(
        uR"(<body><h2>Итог</h2><table widths="1 1 1"><tr><td span="2">['=1+1']</td><td>[-2.5|0.00]</td></tr></table>
             <pagebreak/><p>Конец</p></body>)"_s);
    report.Export(folder.filePath(u"a.CSV"_s));
    EXPECT_EQ(From1251(ReadWholeFile(folder.filePath(u"a.CSV"_s))), u"Итог\r\n'=1+1;;-2.50\r\n\r\nКонец\r\n");
    for (const QString& kind : {u"jpg"_s, u"jpeg"_s, u"tif"_s, u"tiff"_s}) {
        report.Export(folder.filePath(u"a."_s + kind));
        const QImage first(folder.filePath(u"a-1."_s + kind)), second(folder.filePath(u"a-2."_s + kind));
        EXPECT_EQ(second.width(), 1240);  // A4 at 150 dots an inch
        EXPECT_NE(first, second);
    }
    report.Export(folder.filePath(u"a.html"_s));
    EXPECT_TRUE(ReadWholeFile(folder.filePath(u"a.html"_s)).contains("Итог"));
    for (const QString& name : {u"a"_s, u"a.doc"_s, u"missing/a.pdf"_s, u"missing/a.jpg"_s})
        EXPECT_THROW(report.Export(folder.filePath(name)), EError) << name;
}

// Within the work no file grows beyond its first bytes.
void OnAFullDisk(const std::function<void()>& work) {
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full{.rlim_cur = 100, .rlim_max = usual.rlim_max};
    const auto usualHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const auto restore = qScopeGuard([&] {
        setrlimit(RLIMIT_FSIZE, &usual);
        std::signal(SIGXFSZ, usualHandler);
    });
    work();
}

TEST_F(Pages, AFullDiskIsToldAndLeavesTheOldFile) {
    LoadNumbers(120);
    const TReport::TPrepared prepared = report.Prepare();
    const auto printer = std::make_shared<QPrinter>();
    printer->setOutputFileName(folder.filePath(u"a.pdf"_s));
    WriteWholeFile(printer->outputFileName(), "old");
    TReportProgress progress(false, nullptr);
    EXPECT_THROW(OnAFullDisk([&] { PrintReport(*prepared, printer, progress); }), EError);
    EXPECT_EQ(ReadWholeFile(printer->outputFileName()), "old");
}

TEST_F(Pages, CopiesAreCollated) {
    MachineSettings(u"SOFTWARE\\Velkor\\Printers").SetStr(u"PdfFolder", folder.filePath(u"printed"_s));
    if (PrinterNames().size() > 1) GTEST_SKIP() << "this machine has a real printer";
    Load(u"<body>Раз<pagebreak/>Два</body>"_s);
    report.Print(2);
    const QFileInfoList printed = QDir(folder.filePath(u"printed"_s)).entryInfoList(QDir::Files);
    ASSERT_EQ(printed.size(), 1);
    EXPECT_EQ(PdfPages(printed[0].filePath()).join(u' '), u"Раз Два Раз Два");

    MachineSettings(u"SOFTWARE\\Velkor\\Printers").Erase();
    report.Print();
    EXPECT_EQ(boxes, QStringList(u"Печать невозможна - в системе не установлено ни одного принтера"_s));
}

TEST_F(Pages, APrintServerThatHangsStopsNoWindow) {
    Load(u"<body>Раз</body>"_s);
    int ticks = 0;
    QTimer clock;
    QObject::connect(&clock, &QTimer::timeout, [&ticks] { ++ticks; });
    clock.start(100);
    {
        const TSilentPrintServer server;
        EXPECT_THROW(report.Print(), EInOutError);
        EXPECT_GT(ticks, 10);
        EXPECT_TRUE(ArePrintersAsked());
    }
    for (const QDeadlineTimer limit(30'000); ArePrintersAsked() && !limit.hasExpired();)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_FALSE(ArePrintersAsked());
}

// Qt asks about each printer that is chosen in its dialog, and does so in the thread of the windows.
TEST_F(Pages, APrintServerThatHangsBehindTheDialogFreesTheWindows) {
    QPrinter printer;
    printer.setOutputFormat(QPrinter::PdfFormat);
    QPrintDialog dialog(&printer);
    const TSilentPrintServer server;
    const auto setServer = reinterpret_cast<void (*)(const char*)>(QLibrary::resolve(u"cups"_s, 2, "cupsSetServer"));
    setServer(server.Address);  // this thread has known another
    const auto restore = qScopeGuard([&] { setServer(nullptr); });
    QTimer::singleShot(0, &dialog, [] { QPrinterInfo::defaultPrinterName(); });
    const QDeadlineTimer limit(30'000);  // the library would wait for minutes
    EXPECT_THROW(ExecPrintDialog(dialog), EInOutError);
    EXPECT_FALSE(limit.hasExpired());
}

TEST_F(Pages, ThePageThatIsChosenInThePrintDialogHolds) {
    if (!PrinterNames().isEmpty()) GTEST_SKIP() << "this machine has a real printer";
    LoadNumbers(300);
    TReportPreview preview(report.Prepare(), {pbPrint}, 1);
    const int upright = preview.View->Report()->PageCount();
    const QString file = folder.filePath(u"turned.pdf"_s);
    QTimer look;  // the dialog comes when the printers are known
    QObject::connect(&look, &QTimer::timeout, &preview, [&] {
        auto* dialog = preview.findChild<QPrintDialog*>();
        if (!dialog || !dialog->isVisible()) return;
        look.stop();
        dialog->findChild<QLineEdit*>(u"filename"_s)->setText(file);
        QTimer::singleShot(0, dialog, [dialog] {
            dialog->findChild<QAbstractButton*>(u"landscape"_s)->click();
            dialog->findChild<QDialog*>()->accept();
        });
        dialog->findChild<QAbstractButton*>(u"properties"_s)->click();
        dialog->accept();
    });
    look.start(1);
    preview.findChild<QToolBar*>()->actions().first()->trigger();
    EXPECT_GT(PdfPages(file).size(), upright);
}

TEST_F(Pages, ThePreviewFindsTextAndOffersOnlyItsButtons) {
    LoadNumbers(300);
    const QPointer<TReportPreview> preview = &ShowReportPreview(report.Prepare(), {pbPrint, pbExit}, 1);
    TReportPagesView& view = *preview->View;
    EXPECT_TRUE(view.FindNext(u"СТРОКА 170."_s));
    EXPECT_EQ(view.CurrentPage(), 3);
    EXPECT_TRUE(view.FindNext(u"строка 2."_s));  // from the top again
    EXPECT_EQ(view.CurrentPage(), 0);
    EXPECT_FALSE(view.FindNext(u"строка 301"_s));

    QList<QAction*> buttons = preview->findChild<QToolBar*>()->actions();
    ASSERT_EQ(buttons.size(), 2);
    buttons.last()->trigger();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_TRUE(preview.isNull());
}

}  // namespace
