// The two ways in which a form gives a block a command: its menu, and the lists on the page "Управление".
#pragma once

#include <QWidget>

#include "forms/core/plant_access.h"

class QMenu;

// Fills the menu anew. What the block does not take at present is disabled; a block without commands leaves it empty.
void BuildFBCommandMenu(QMenu& menu, TPlantAccess& access, TFB& fb);

class TFbControlProp final : public QWidget {
public:
    TFbControlProp(TPlantAccess& access, TFB& fb);

private:
    void AddList(const QString& title, TCommandListKind kind);
    void Execute(TCommandListKind kind, int command);

    TPlantAccess& access;
    TFB& fb;
};
