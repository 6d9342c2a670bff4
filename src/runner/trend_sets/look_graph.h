// The window that shows a set of trends, live or out of the archive. There is one at most; the next set takes the place
// of the last, over the same time.
#pragma once

#include <QMainWindow>

#include "frames/kernel/frame.h"
#include "runner/trend_sets/trends_filter.h"

class QLabel;
class TTrend;

class TForm_LookGraph final : public QMainWindow {
public:
    TForm_LookGraph();
    ~TForm_LookGraph() override;

    TGraphObj Graph;
    void RefreshGraph();
    TTrend* Trend() const { return trend; }

protected:
    bool eventFilter(QObject* watched, QEvent* e) override;

private:
    TTrend& AddArchiveTrend();
    TTrend& AddLiveTrend();
    void UpdateCaption();

    std::unique_ptr<TFrame> frame;  // holds nothing but the trend
    TTrend* trend = nullptr;
    TDateRange shownTime;  // of the last archive set
    QAction* readAgain = nullptr;
    QLabel* const status;
    TTagNotify notify;
};

QString ArchiveGraphCaption(const QString& name, TDateRange window);

void LookGraphics(QWidget* parent);  // the menu's command: asks for a set and shows it
void CloseLookGraphics();
