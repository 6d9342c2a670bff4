#include "reports/report_query.h"

#include "base/errors.h"
#include "base/text.h"

namespace {

TReportQueryService reportQueryService;

}  // namespace

TReportQueryService SetReportQueryService(TReportQueryService service) {
    return std::exchange(reportQueryService, std::move(service));
}

std::future<TReportRows> StartReportQuery(const TReportQuery& query) {
    if (!reportQueryService) throw EError(u"Нет связи с базой данных"_s);
    return reportQueryService(query);
}
