// A prepared report on paper or as a PDF file. All of it throws EError, and EAbort when it is cancelled.
#pragma once

#include <memory>
#include <vector>

#include <QByteArray>

class QPrinter;
class TPreparedReport;
class TReportProgress;

std::vector<int> AllPages(const TPreparedReport& report);
QByteArray ReportAsPdf(const TPreparedReport& report, const std::vector<int>& pages, TReportProgress& progress);

// The pages and copies that the printer is set to. A PDF file is written whole or not at all.
void PrintReport(const TPreparedReport& report, const std::shared_ptr<QPrinter>& printer, TReportProgress& progress);
