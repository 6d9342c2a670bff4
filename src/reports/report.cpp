#include "reports/report.h"

#include "base/ask.h"
#include "base/log.h"
#include "base/text.h"
#include "reports/output/printing.h"
#include "reports/output/report_export.h"
#include "reports/pages/prepared_report.h"
#include "reports/progress.h"
#include "reports/template/filling.h"
#include "reports/template/report_template.h"
#include "reports/windows/preview_window.h"
#include "widgets/printers.h"

namespace {

void PrintOnDefaultPrinter(const TPreparedReport& report, int copies, TReportProgress& progress) {
    if (PrinterNames().isEmpty()) {
        Ask(akError, u"Печать невозможна - в системе не установлено ни одного принтера"_s);
        return;
    }
    TChosenPrinter chosen;
    if (chosen.IsPaused()) return;
    chosen.Printer().setCopyCount(copies);
    chosen.Printer().setCollateCopies(true);
    chosen.Print(report.Filled->Title, [&](const auto& printer) { PrintReport(report, printer, progress); });
}

}  // namespace

void TReport::LoadTemplate(const QByteArray& bytes) {
    loaded.reset();
    loaded = std::make_shared<const TReportTemplate>(ReadReportTemplate(bytes));
}

// Works on copies of what it needs: the report itself may be freed at any step.
void TReport::Produce(const std::function<void(const TPrepared&, TReportProgress&)>& use) {
    if (TReportProgress::MustWait()) return;
    if (!loaded) throw EError(u"шаблон не загружен"_s);
    const std::shared_ptr<const TReportTemplate> source = loaded;
    const TReportHandlers owner = *this;
    const QString title = Title;
    const bool printIfEmpty = PrintIfEmpty;
    TReportProgress progress(ShowProgress, life);
    try {
        progress.Call(owner.OnBeginDoc);
        const auto filled = std::make_shared<TFilledReport>(FillReport(*source, owner, progress));
        if (!title.isEmpty()) filled->Title = title;
        TPrepared prepared;
        if (printIfEmpty || !filled->IsEmpty)
            prepared = std::make_shared<const TPreparedReport>(filled, filled->Page, owner, progress);
        progress.Call(owner.OnEndDoc);
        if (prepared) use(prepared, progress);
    } catch (const EAbort&) {
    }
}

TReport::TPrepared TReport::Prepare() {
    TPrepared result;
    Produce([&](const TPrepared& prepared, TReportProgress&) { result = prepared; });
    return result;
}

void TReport::Show() {
    const TPreviewButtons buttons = PreviewButtons;
    const int copies = DefaultCopies;
    if (const TPrepared prepared = Prepare()) ShowReportPreview(prepared, buttons, copies);
}

void TReport::Print(int copies) {
    Produce([&](const TPrepared& prepared, TReportProgress& progress) {
        PrintOnDefaultPrinter(*prepared, copies, progress);
    });
}

void TReport::Export(const QString& fileName) {
    Produce([fileName](const TPrepared& prepared, TReportProgress& progress) {
        ExportReport(*prepared, fileName, progress);
    });
}

bool GuardedReport(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const EAbort&) {
    } catch (const std::exception& e) {
        const QString text = u"Ошибка отчета: "_s + QString::fromUtf8(e.what());
        LogMessage(text, llError);
        Ask(akError, text);
    }
    return false;
}
