// Asks which interval of the archive to read, and to which item set to keep. Remembers the intervals that were used and
// the set that was chosen.
#pragma once

#include <memory>
#include <optional>

#include "archive/read_filter.h"
#include "base/datetime.h"

class QWidget;
class TProject;

struct TItemSetFilter {
    QString SetName;
    TArcReadFilter Fields = {};
};

// The sets are looked at in the project given, an archive's. Without OK the span stays, and there is no filter any
// more.
bool ExecuteArcFilter(QWidget* parent, TDateRange& span, std::optional<TItemSetFilter>& filter,
                      std::shared_ptr<TProject> project);

QString ItemSetsKey();  // in the user's settings, for the default project
