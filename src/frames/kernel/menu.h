// One line of a menu that an element offers: to the operator by a right click, or to the engineer in the designer.
#pragma once

#include <functional>
#include <vector>

#include <QString>

struct TMenuRow {
    QString Caption;
    std::function<void()> Action = {};
    bool Enabled = true, Visible = true, Checked = false;
    bool IsDetail = false;            // carries the mark of the detail items
    std::vector<TMenuRow> Rows = {};  // a sub-menu
};
using TMenuRows = std::vector<TMenuRow>;
