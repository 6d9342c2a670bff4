#include "reports/qv_print.h"

#include "base/ask.h"
#include "base/text.h"
#include "frames/kernel/registry.h"
#include "reports/progress.h"

namespace {

bool isChoosingReport = false;

// A row for a property that the manager's report holds.
template <auto Member>
TProp ReportProp(const char* name) {
    using TKind = TTypeOf<typename Rows::TMember<decltype(Member)>::TResult>;
    TProp p{name, &TKind::Type};
    p.Get = [](const TObj& o) { return TKind::Put(static_cast<const TQvPrint&>(o).Report.*Member); };
    p.Set = [](TObj& o, const TValue& v) { TKind::Take(static_cast<TQvPrint&>(o).Report.*Member, v); };
    return p;
}

}  // namespace

TQvPrint::TQvPrint() {
    Report.OnGetValue = [this](const QString& name) { return GetReportValue(name); };
    Report.OnUserFunction = std::bind_front(&TQvPrint::CallUserFunction, this);
}

void TQvPrint::TakeStoredParams() {
    Params = {};
    for (const TStoredParam& param : storedParams) Params.Set(param.Name, param.ReportValue());
}

std::optional<TReportValue> TQvPrint::GetReportValue(const QString& parName) const {
    if (auto value = Params.Find(parName)) return value;
    TReportValue value;
    try {
        if (OnGetValue) OnGetValue(parName, value);
    } catch (const std::exception&) {
        return value;  // the field stays empty, and the report goes on
    }
    return std::holds_alternative<std::monostate>(value) ? std::nullopt : std::optional(value);
}

void TQvPrint::CallUserFunction(const QString& name, const TReportValue& p1, const TReportValue& p2,
                                const TReportValue& p3, TReportValue& value) const {
    if (OnUserFunction) OnUserFunction(name, p1, p2, p3, value);
}

void TQvPrint::ChooseAndRun() {
    if (!OnChoiceReport || TReportProgress::MustWait() || isChoosingReport) return;
    const TScoped choosing(isChoosingReport, true);
    const TComponentPtr self(this);
    const auto choose = OnChoiceReport;
    TParams params = Params;
    QString reportName;
    int copies = 1;
    QByteArray body;
    const TReportChoice mode = choose(TopicId, params, reportName, copies, body);
    if (!self) return;
    Params = std::move(params);
    if (mode != rcPrint && mode != rcPreview) return;
    if (body.isEmpty()) {
        Ask(akError, u"Формирование данного отчета невозможно,\nт.к. его шаблон является пустым."_s);
        return;
    }
    Report.Title = reportName;
    Run(body, copies, mode);
}

void TQvPrint::Run(const QByteArray& body, int copies, TReportChoice mode) {
    Report.DefaultCopies = copies;
    Report.LoadTemplate(body);
    if (mode == rcPrint)
        Report.Print(copies);
    else if (mode == rcPreview)
        Report.Show();
}

const TClassInfo TQvPrint::Info =
    Published<TQvPrint>("TQvPrint", TInvisibleElem::Info,
                        {
                            P<&TQvPrint::UseUserRights>("UseUserRights"),
                            P<&TQvPrint::TopicId>("TopicId"),
                            ReportProp<&TReport::PreviewButtons>("PreviewButtons"),
                            P<&TQvPrint::storedParams, &TQvPrint::TakeStoredParams>("Params"),
                            ReportProp<&TReport::PrintIfEmpty>("PrintIfEmpty"),
                            ReportProp<&TReport::ShowProgress>("ShowProgress"),
                            ReportProp<&TReport::Comment>("ReportComment"),
                        });

void RegisterReports() {
    RegisterClass({TQvPrint::Info, PalettePage::Invisible, u"Менеджер отчетов"});
}
