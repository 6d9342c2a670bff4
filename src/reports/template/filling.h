// Fills a template with values: runs its queries, walks its rows and asks the report's owner.
#pragma once

#include "reports/pages/filled_report.h"
#include "reports/report.h"

class TReportProgress;

// Throws EReportTemplate for what fails, and EAbort when the run is cancelled.
TFilledReport FillReport(const TReportTemplate& source, const TReportHandlers& owner, TReportProgress& progress);
