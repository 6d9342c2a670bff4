// A report: a template (docs/reports.md), the handlers through which its owner answers it, and the ways out to screen,
// paper and file.
//
//   TReport report;
//   report.OnGetValue = [&](const QString& name) { return params.Find(name); };
//   report.LoadTemplate(bytes);
//   report.Show();
//
// Everything runs in the window thread, in slices behind a progress window, so events are served meanwhile and one of
// them may free the report. That cancels the run: no handler is called afterwards, and the call returns quietly. The
// caller must then not touch what it has lost either.
#pragma once

#include <functional>
#include <memory>

#include "frames/kernel/types.h"
#include "reports/report_value.h"

class TPreparedReport;
class TReportProgress;
struct TReportTemplate;

FRAME_ENUM(TPreviewButton, pbZoom, pbLoad, pbSave, pbPrint, pbFind, pbHelp, pbExit, pbPageSetup)
using TPreviewButtons = TSetOf<TPreviewButton>;

// What a template may ask of the report's owner. Any of them may be missing.
struct TReportHandlers {
    std::function<void()> OnBeginDoc, OnEndDoc;
    std::function<void(int page)> OnBeginPage, OnEndPage;                        // counted from 1
    std::function<std::optional<TReportValue>(const QString& name)> OnGetValue;  // nothing: the name is not known
    std::function<void(const QString& name, const TReportValue& p1, const TReportValue& p2, const TReportValue& p3,
                       TReportValue& value)>
        OnUserFunction;

    // The owner's data set, which <rows> without a query walks; its columns are answered by OnGetValue.
    std::function<void()> OnFirst, OnNext;
    std::function<bool()> OnCheckEOF;
};

class TReport : public TReportHandlers {
public:
    using TPrepared = std::shared_ptr<const TPreparedReport>;

    TReport() = default;
    TReport(const TReport&) = delete;

    QString Title, Comment;
    bool PrintIfEmpty = false;  // a report is empty when it has <rows> and none of them gave a row
    bool ShowProgress = true;
    int DefaultCopies = 1;  // for the preview's print dialog
    TPreviewButtons PreviewButtons{pbZoom, pbLoad, pbSave, pbPrint, pbFind, pbExit, pbPageSetup};

    void LoadTemplate(const QByteArray& bytes);  // throws EError with line and reason, and then holds none

    // These throw EError when the template, a query, the printer or the disk fails. A run that is cancelled, an empty
    // one without PrintIfEmpty, and one begun while another runs, which the operator is told, give nothing.
    TPrepared Prepare();
    void Show();                           // opens a preview that lives by itself, and returns
    void Print(int copies = 1);            // on the default printer; a box says so when there is none
    void Export(const QString& fileName);  // by its extension: pdf, xlsx, rtf, txt, csv, htm, jpg, tif, frp

    void Cancel() { life = std::make_shared<bool>(); }  // the run under way, if any

private:
    void Produce(const std::function<void(const TPrepared&, TReportProgress&)>& use);

    std::shared_ptr<const TReportTemplate> loaded;
    std::shared_ptr<bool> life = std::make_shared<bool>();  // a run goes on only while this one exists
};

// The box of a report that failed: "Ошибка отчета: " and the reason. False after it, and after an EAbort.
bool GuardedReport(const std::function<void()>& work);
