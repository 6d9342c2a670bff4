// The list in which the engineer ticks the plug-ins that he wants.
#pragma once

#include <optional>

#include "screenwright/plugins.h"

class QWidget;

// A tick for each plug-in of the list; nothing when he cancels.
std::optional<std::vector<bool>> ShowPluginsDialog(QWidget* parent, const std::vector<TPlugin>& plugins);
