#include "runner/archive_viewer/event_report.h"

#include "base/text.h"
#include "runner/archive_viewer/event_grid.h"

namespace {

constexpr char eventsTemplate[] = R"(
<report version="1" title="Архив технологических сообщений" page="A4 portrait" font="Arial" size="9">
  <body>
    <h3 align="center">
      Архив технологических сообщений с [Date1|dd.mm.yy hh:nn:ss] по [Date2|dd.mm.yy hh:nn:ss]
    </h3>
    <table widths="17 28 35 20">
      <thead><tr><td>Время и дата</td><td>Узел</td><td>Комментарий</td><td>Значение</td></tr></thead>
      <rows><tr><td>[DATETIME|dd.mm.yy hh:nn:ss]</td><td>[FB]</td><td>[Comment]</td><td>[VAL]</td></tr></rows>
    </table>
  </body>
  <footer align="right">Страница [Page] из [TotalPages]</footer>
</report>)";

}  // namespace

TDMReport::TDMReport(const TEventGrid& grid, const TDateRange& interval) {
    Report.LoadTemplate(eventsTemplate);
    Report.PrintIfEmpty = true;
    Report.PreviewButtons = {pbPrint, pbExit};
    Report.OnBeginDoc = [this, &grid, &interval] {
        table = grid.Events();
        events = grid.Items.VisibleItems();
        span = interval;
    };
    Report.OnFirst = [this] { reportRow = 0; };
    Report.OnNext = [this] { ++reportRow; };
    Report.OnCheckEOF = [this] { return reportRow >= events.size(); };
    Report.OnGetValue = [this](const QString& name) { return GetValue(name); };
}

std::optional<TReportValue> TDMReport::GetValue(const QString& name) const {
    if (SameText(name, u"Date1")) return TReportMoment{span.From};
    if (SameText(name, u"Date2")) return TReportMoment{span.To};
    const std::shared_ptr<const TEventTable> from = table.lock();
    if (!from || reportRow >= events.size()) return {};
    const int event = events[reportRow];
    if (SameText(name, u"DateTime")) return TReportMoment{from->Event(event).Time};
    if (SameText(name, u"FB")) return from->Name(event, srBlock);
    if (SameText(name, u"Comment")) return from->Comment(event, srField);
    if (SameText(name, u"VAL")) return from->FieldVal(event);
    if (SameText(name, u"AGR")) return from->Name(event, srAggregate);
    return {};
}
