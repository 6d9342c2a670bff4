// The printed report of the archive viewer: the rows that its list shows, in their order.
#pragma once

#include "reports/report.h"

class TEventGrid;
class TEventTable;

class TDMReport {
public:
    // Both are looked at when a run begins; the list may be sorted or filtered anew while it lasts.
    TDMReport(const TEventGrid& grid, const TDateRange& interval);

    TReport Report;

private:
    std::optional<TReportValue> GetValue(const QString& name) const;

    std::weak_ptr<const TEventTable> table;  // the list's; a new read frees it, and cancels the run
    std::vector<int> events;
    TDateRange span;
    size_t reportRow = 0;
};
