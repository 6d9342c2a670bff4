// A prepared report as a file that the preview can open again: a template with its values filled in.
#pragma once

#include <memory>

#include <QByteArray>

class TPreparedReport;
class TReportProgress;

QByteArray SavedReportBytes(const TPreparedReport& report, TReportProgress& progress);
std::shared_ptr<const TPreparedReport> ReadSavedReport(const QByteArray& bytes, TReportProgress& progress);
