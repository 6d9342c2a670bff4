// Where the children of a control stand when it changes its size: aligned ones fill its edges in turn, the others keep
// their distance to the edges that they are anchored to.
#pragma once

#include "frames/kernel/control.h"

class TLayout {
public:
    static void Place(TControl& c, const QRect& r);  // moves and sizes it, and arranges its children
    static void Keep(TControl& c);                   // notes its present place as the one that its anchors keep
    static void KeepAll(TComponent& parent);         // the same for all below
    static void Arrange(TControl& parent);
};
