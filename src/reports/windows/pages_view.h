// The pages of a prepared report, one below the other. Only those in sight are painted, so their number costs nothing.
#pragma once

#include <functional>
#include <memory>

#include <QAbstractScrollArea>

class TPreparedReport;
struct TReportRow;

class TReportPagesView final : public QAbstractScrollArea {
public:
    static constexpr double FitWidth = 0, FitPage = -1;

    TReportPagesView();

    void ShowReport(std::shared_ptr<const TPreparedReport> report);  // nothing: an empty desk
    const std::shared_ptr<const TPreparedReport>& Report() const { return report; }

    void SetZoom(double to);  // 1 is the size of the paper
    int CurrentPage() const;  // counted from 0
    void GoToPage(int page);

    // Marks the next row of the body that holds the text, and goes on at the top after the last.
    bool FindNext(const QString& text);

    std::function<void()> OnMove;  // the current page or the report may be another

protected:
    void paintEvent(QPaintEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    double WantedScale() const;
    void Arrange();
    QRect PageRect(int page) const;  // in the viewport

    std::shared_ptr<const TPreparedReport> report;
    double zoom = 1;
    double scale = 1;  // pixels for a length of the report
    QSize paper;       // in pixels
    int pitch = 1;     // from one page to the next
    const TReportRow* found = nullptr;
};
