// The valves of the chamber pumps: two triangles that meet in the middle. A closed one has a bar across its neck, and
// one of which the plant tells nothing is hollow.
#pragma once

#include <optional>

#include <QPainter>

#include "frames/kernel/look.h"

using TPumpSignal = std::optional<bool>;

// The way is that of the flow.
void DrawPumpValve(QPainter& p, const QRect& r, Qt::Orientation way, TPumpSignal isOpen, TColor open, TColor closed);
