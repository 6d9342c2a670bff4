// What works on a frame without being seen: lists of pictures, menus, sounds. The designer shows it as an icon, and the
// file keeps the icon's place.
#pragma once

#include "frames/kernel/component.h"

class TInvisibleElem : public TComponent {
public:
    static const TClassInfo Info;

    quint16 Left = 0, Top = 0;
};

// The base of the menus that the designer offers for the PopupMenu of a control. Its lines are its MenuRows.
class TPopupMenu : public TInvisibleElem {
public:
    static const TClassInfo Info;
};
