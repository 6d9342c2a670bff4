// The preview of a report. It holds all that it shows, so it outlives the frame or the list that the report came from,
// and it is not modal: alarms can be acknowledged while it stands.
#pragma once

#include <QMainWindow>

#include "reports/report.h"

class QLineEdit;
class QPageLayout;
class TReportPagesView;

class TReportPreview final : public QMainWindow {
    Q_OBJECT
public:
    TReportPreview(TReport::TPrepared report, TPreviewButtons buttons, int copies);

    TReportPagesView* const View;

protected:
    void closeEvent(QCloseEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;

private:
    void BuildToolBar(TPreviewButtons buttons);
    QWidget* NewZoomBox();
    void ShowPlace();
    void Perform(void (TReportPreview::*command)());

    void Load();
    void Save();
    void Print();
    void SetUpPage();
    void TakePage(const QPageLayout& page);  // cuts the report anew
    void Find();
    void Help();
    void Exit() { close(); }

    const int copies;
    QLineEdit* sought = nullptr;
    bool isPerforming = false;
    std::shared_ptr<bool> life = std::make_shared<bool>();  // until it is closed
};

TReportPreview& ShowReportPreview(TReport::TPrepared report, TPreviewButtons buttons, int copies);  // frees itself
