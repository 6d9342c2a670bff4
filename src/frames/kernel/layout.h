// Where the children of a control stand when it changes its size: aligned ones fill its edges in turn, the others keep
// their distance to the edges that they are anchored to.
#pragma once

#include "frames/kernel/control.h"

class TLayout {
public:
    static void Place(TControl& c, const QRect& r);  // and everything on it
    static void Keep(TControl& c);                   // its anchors hold the present place from now on
    static void KeepAll(TComponent& parent);         // the same for all below
    static void Arrange(TControl& parent);
};
