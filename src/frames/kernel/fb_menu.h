// The lines that elements bound to a function block offer by a right click: its property form, the detail frame that
// the element names, and the block's commands.
#pragma once

#include "frames/kernel/control.h"
#include "frames/kernel/names.h"
#include "frames/kernel/order.h"

// The operator of a real plant is offered the property form only where the engineer wants it.
TMenuRow DetailRow(const QString& fbName, bool isForced);
TMenuRow DetailFrameRow(TControl& element);  // shown while its DetailFrame names one
// Command k of the block's list writes k + 1; bit k of the block's menu mask enables it, counted from firstBit.
TMenuRows CommandRows(TComponent& element, const TFbName& fb, int firstBit = 0);
quint32 MenuMask(const TFbName& fb);
// A line that sends an order. It is grey while that is not allowed, and the order asks again before it goes.
TMenuRow OrderRow(const QString& caption, TPlantOrder order, const std::function<bool()>& isAllowed);
