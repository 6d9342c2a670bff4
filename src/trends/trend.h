// What the live trend and the archive trend share: a scrolling stack of charts on one time axis, and its menu.
//
// Menus and dialogs never hold the event loop. A chart may go while one of them is open, when the link is lost; they
// then close, or finish with copies of their own.
#pragma once

#include "base/ask.h"
#include "frames/kernel/window_elem.h"
#include "trends/trend_chart.h"

class QMenu;

class TTrend : public TWindowElem {
public:
    static const TClassInfo Info;

    QStringList NamesList;     // an entry for each chart: channels between blanks, commas or semicolons
    QStringList CaptionsList;  // one for each channel, through all charts; an empty one keeps the channel's own
    qint32 Hig = 0;            // the height that the charts share, where it gives each at least 230 pixels

    TDateRange Window;  // the time that the charts show until somebody zooms

    std::function<void(TTrend&, const TMouse&)> OnMouseDown;  // on any chart, in that chart's coordinates

    void SetNamesList(const QStringList& names);  // takes the charts away
    const std::vector<std::unique_ptr<TTrendChart>>& Charts() const { return charts; }

    QMenu* BuildPopupMenu(TTrendChart* under);  // null: outside the charts. The menu frees itself when it closes.
    void ResetScale();
    void SetRangeDialog(TTrendChart& chart);
    void PrintChartPreview(TTrendChart& chart);
    void PrintPage();
    void CloseChart(TTrendChart& chart);  // its entry and its captions go with it

    QStringList LostBindings() override;
    void CheckDesign(QStringList& problems) override { problems << LostBindings(); }

protected:
    TTrend();
    QWidget* MakeWidget(QWidget* parent) override;

    virtual void NamesSet() {}
    virtual void InitChart(TTrendChart& chart) = 0;
    virtual QString LackOf(const TGraphDataList& channel) const = 0;  // why the present plant gives it no curve
    virtual TValueSpan NumericAxis(const TGraphDataList& channel) const = 0;
    virtual void AddOwnItems(QMenu&, TTrendChart* /*under*/) {}
    virtual void WindowActivated(bool /*isActive*/) {}  // that which shows the trend

    TTrendPlan Plan();  // regroups the names by the present project
    void BuildCharts(TTrendPlan plan);
    void FreeCharts();
    void ShowTime(TDateRange time);
    void WidenAxes();                                      // of plain numbers, to what they hold by now
    bool IsWorkedOn() const { return pressed || zoomed; }  // the mouse has been at a chart since they were built
    void AddItem(QMenu& menu, TTrendChart* under, const QString& caption, bool enabled, std::function<void()> run);
    // In a box that opens from the event loop, so that nothing half built waits for its answer.
    void TellLater(TAskKind kind, const QString& text) const;

private:
    class TStack;

    TValueSpan ValueAxis(const TTrendChart& chart) const;

    std::vector<std::unique_ptr<TTrendChart>> charts;
    bool zoomed = false, pressed = false;
};
