// What works on a frame without being seen: lists of pictures, menus, sounds. The designer shows it as an icon, and the
// file keeps the icon's place.
#pragma once

#include "frames/kernel/component.h"

class TInvisibleElem : public TComponent {
public:
    static const TClassInfo Info;

    quint16 Left = 0, Top = 0;
};
