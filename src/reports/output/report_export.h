// The files that a prepared report can be saved as. A file's extension says which it is.
#pragma once

#include <QStringList>

class TPreparedReport;
class TReportProgress;

QStringList ReportFileKinds();  // for file dialogs: "Документ PDF (*.pdf)"
QString SavedReportKind();      // the one among them that the preview can open again

// Writes the file whole or leaves the old one. Pictures of several pages go to "name-1.jpg", "name-2.jpg" and so on.
// The formats without pages leave out header and footer. Throws EError, and EAbort when it is cancelled.
void ExportReport(const TPreparedReport& report, const QString& fileName, TReportProgress& progress);
