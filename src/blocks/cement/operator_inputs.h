// How basins, mills and silos listen to the inputs, buttons and menus of their frames. Any of these may be missing.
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

// The block in a row of the table, from 1; nil where there is none.
inline TFB* TableRow(const TTableAgr* table, size_t row) {
    return table && row >= 1 && row <= table->Rows().size() ? table->Rows()[row - 1] : nullptr;
}

inline TFB* MenuRow(const TFBMenuDin* menu, size_t line) {
    return menu ? TableRow(menu->Table, line) : nullptr;
}
