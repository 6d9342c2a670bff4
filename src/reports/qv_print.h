// The report manager: an invisible element by which a frame names its group of reports and gives them parameters. The
// workstation has one more of its own for frames without one: New<TQvPrint>().
#pragma once

#include "frames/kernel/invisible_elem.h"
#include "reports/report.h"
#include "reports/stored_param.h"

enum TReportChoice : quint8 { rcPrint = 1, rcCancel = 2, rcPreview = 4 };

class TQvPrint : public TInvisibleElem {
public:
    static const TClassInfo Info;
    TQvPrint();

    bool UseUserRights = true;  // for the owner
    qint32 TopicId = 0;
    TParams Params;

    // PreviewButtons, PrintIfEmpty, ShowProgress, the comment and the events of document and page are the report's.
    TReport Report;

    std::function<void(const QString& parName, TReportValue& parValue)> OnGetValue;  // for what Params does not hold
    decltype(TReportHandlers::OnUserFunction) OnUserFunction;

    // The handler works on a copy of Params, which is taken back afterwards: the frame may close while it asks.
    std::function<TReportChoice(int topicId, TParams& params, QString& reportName, int& copies, QByteArray& body)>
        OnChoiceReport;

    // Both throw what the report throws (see GuardedReport), and the manager may be gone when they return.
    // ChooseAndRun does nothing while another one is under way.
    void ChooseAndRun();
    void Run(const QByteArray& body, int copies, TReportChoice mode);

    std::optional<TReportValue> GetReportValue(const QString& parName) const;
    void CallUserFunction(const QString& name, const TReportValue& p1, const TReportValue& p2, const TReportValue& p3,
                          TReportValue& value) const;

private:
    void TakeStoredParams();

    std::vector<TStoredParam> storedParams;  // the engineer's; what a run adds to Params never gets into a file
};

// Makes the manager known to frame files and to the designer's palette; a program calls it once, at its start.
void RegisterReports();
