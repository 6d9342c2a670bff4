// The window in which the operator chooses a report, its period and the number of copies.
#pragma once

#include "base/shift_list.h"
#include "reports/database/system_tables.h"
#include "reports/qv_print.h"
#include "runner/database/db_window.h"

class QLabel;
class QLineEdit;

constexpr int AllReportsTopic = -1;

class TReportsSelect final : public TDbDialog {
public:
    TReportsSelect(QWidget* parent, TShiftList shifts);

    void LoadReports(int topicId);
    void AddFile(const QString& fileName);

    TRowsGrid<TNamedRow>* const Grid = new TRowsGrid<TNamedRow>(u"grid_Reports"_s);
    TReportChoice ChoiceMode = rcCancel;
    TDateRange Period() const { return period; }
    int Copies() const;                 // throws for a text that is no number from 1 on
    QByteArray ReadReportBody() const;  // of the current row

private:
    QWidget* NewCommands();
    QWidget* NewPeriodCommands();
    void Choose(TReportChoice mode);
    void Step(int direction);
    void ShowPeriod(TDateRange span);
    void ShowRows(std::vector<TNamedRow> rows);

    TShiftList shiftList;  // a copy: the project may go meanwhile
    TDateRange period;
    QLineEdit* const edtCopies;
    QLabel* const status;
};

QString RecordCountText(int count);
bool SelectInterval(TDateRange& span, QWidget* parent = nullptr);

// What the workstation gives to every report manager as OnChoiceReport. The period comes back as Date1 and Date2.
TReportChoice SelectReport(QWidget* parent, int topicId, TParams& params, QString& reportName, int& copies,
                           QByteArray& body);

// Offers the reports of the current frame's manager; for a frame without one, all reports through the one given.
void PrintCurrentFrame(TQvPrint& own, QWidget* parent);
