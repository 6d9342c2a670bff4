// How mills and silos listen to the inputs, buttons and menus of their frames. Any of these may be missing.
#pragma once

#include <utility>

#include "blocks/operator/menus.h"

// True once for each use.
inline bool TakeEdited(TInterf* input) {
    return input && std::exchange(input->Edited, false);
}

inline bool HasTable(const TFBMenuDin* menu) {
    return menu && menu->Table;
}

// The block in a line of the menu, from 1; nil where there is none.
inline TFB* MenuRow(const TFBMenuDin* menu, size_t line) {
    return HasTable(menu) && line >= 1 && line <= menu->Table->Rows().size() ? menu->Table->Rows()[line - 1] : nullptr;
}
