// The menu of a unit that takes commands: its property form, its detail frame, and then the commands of its block.
#pragma once

#include "frames/kernel/fb_menu.h"

inline TMenuRows UnitMenu(TControl& element, const TFbName& fb, bool forcesDetail) {
    TMenuRows rows = CommandRows(element, fb);
    rows.insert(rows.begin(), {DetailRow(fb.Name, forcesDetail), DetailFrameRow(element)});
    return rows;
}
